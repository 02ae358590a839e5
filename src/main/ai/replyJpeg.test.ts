import jpeg from "jpeg-js";
import { expect, test } from "vitest";
import { asReplyJpeg } from "./replyJpeg.ts";

const bytes = (width: number) => jpeg.encode({ width, height: 8, data: Buffer.alloc(width * 32) }).data;
const address = (picture: Buffer) => `data:image/jpeg;base64,${picture.toString("base64")}`;

test.each([
  ["the largest picture", address(bytes(2000)), true],
  ["a wider one", address(bytes(30_000)), false],
  ["one cut off before its size", address(bytes(100).subarray(0, 40)), false],
  ["another kind under its name", address(Buffer.from("GIF89a".repeat(9))), false],
  ["an address of a file", "file:///etc/passwd", false],
])("%s as a page's answer", (_name, answer, taken) => {
  expect(asReplyJpeg(answer)).toBe(taken ? answer : null);
});
