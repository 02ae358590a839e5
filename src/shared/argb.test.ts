/*
 * Checks that colour texts become unsigned numbers with the alpha on top, that unsupported texts
 * give null, and that a translucent colour survives being written as CSS and read again.
 */
import { expect, test } from "vitest";
import { argbToCss, parseFunctionalArgb, parseHexArgb } from "./argb.ts";

test.each([
  [" #1a2B3c ", 0xff1a2b3c],
  ["#801A2B3C", 0x801a2b3c],
  ["#fff", null],
  ["#12345", null],
  ["1a2b3c", null],
])("reads the hexadecimal colour %s with its alpha first", (text, color) => {
  expect(parseHexArgb(text)).toBe(color);
});

test.each([
  ["rgb(1, 2, 3)", 0xff010203],
  ["RGBA(300,0,12.4,0.5)", 0x80ff000c],
  ["rgb(1,2,3,2)", 0xff010203],
  ["rgb(-1,2,3)", null],
  ["rgb(1,2)", null],
  ["red", null],
])("reads the functional colour %s", (text, color) => {
  expect(parseFunctionalArgb(text)).toBe(color);
});

test("a translucent colour keeps its alpha on the way to CSS and back", () => {
  expect(argbToCss(0xff00000a)).toBe("#00000a");
  expect(argbToCss(0x80ffffff)).toBe("rgba(255,255,255,0.502)");
  // 255 is left out because `argbToCss` writes it as "#rrggbb", which `parseFunctionalArgb`
  // refuses. Three decimals are enough: 128 becomes 0.502, and 0.502 * 255 rounds to 128.
  for (let alpha = 0; alpha < 255; alpha++) {
    const color = (alpha * 2 ** 24 + 0x010203) >>> 0;
    expect(parseFunctionalArgb(argbToCss(color))).toBe(color);
  }
});
