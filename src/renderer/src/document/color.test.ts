/*
 * Pins down how colour texts are read, including the two places an eight-digit colour may carry
 * its alpha.
 */
import { expect, it } from "vitest";
import { boardTone, cssToArgb, highlighterArgb, mixTowardWhite, sameColor } from "./color.ts";

it.each([
  ["#FFFFFF", "#ffffff", true],
  ["#801b3a2d", "#1b3a2d", false],
  ["#808080", "#808080", false],
  ["#818181", "#818181", true],
  ["#abc", "#1b3a2d", false],
  ["red", "#1b3a2d", false],
])("the board colour %s shows as %s", (color, css, light) => {
  // The threshold is exclusive: #808080 weighs exactly 128000 and counts as dark, #818181 weighs
  // 129000 and is light. Unreadable texts fall back to the default board.
  expect(boardTone(color)).toMatchObject({ css, light });
});

it("the same colour may be written in several ways", () => {
  expect(sameColor("#FFFFFF", " #ffffff ")).toBe(true);
  expect(sameColor("#ffffff", "#fffffe")).toBe(false);
});

it.each([
  ["#abc", 0xffaabbcc],
  [" #abc8 ", 0x88aabbcc],
  ["#aabbcc80", 0x80aabbcc],
  ["rgb(10, 20, 30)", 0xff0a141e],
  ["RGBA( 300 ,0,0, 0.502)", 0x80ff0000],
  ["#12345g", 0xff1a1a1a],
  ["#12345", 0xff1a1a1a],
  ["rgb(1.2.3,0,0)", 0xff1a1a1a],
])("the ink colour %s becomes a number", (css, argb) => {
  // CSS order puts alpha last, so #abc8 doubles to aabbcc88 and becomes 0x88aabbcc.
  expect(cssToArgb(css)).toBe(argb);
});

it("a highlighter's number carries the opacity it is painted with", () => {
  expect(highlighterArgb("#ffeb3b")).toBe(0x50ffeb3b);
});

it("mixes toward white what is plain #rrggbb", () => {
  // Red goes from 0 to 255 * 0.16 = 40.8, rounded to 41, which is 29 in hex; blue goes from 100 to
  // 124.8, which is 7d.
  expect(mixTowardWhite("#000064", 0.16)).toBe("#29297d");
  expect(mixTowardWhite("rgba(0,0,0,0.5)", 0.16)).toBe("rgba(0,0,0,0.5)");
});
