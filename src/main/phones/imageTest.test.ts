import { expect, test } from "vitest";
import { blackPng } from "../../../test/phones/wire.ts";
import { imageOk } from "./imageTest.ts";

const bytes = (hex: string) => Buffer.from(hex.replaceAll(" ", ""), "hex");
/** A preview with an end mark of its own comes first, as in a phone's photos. */
const jpeg = (size: string, end: string) =>
  bytes(`ffd8 ffe1 0006 ffd8ffd9 ffc0 000b 08 ${size} 01011100 ffda 0008 010100003f00 1234 ${end}`);
const gif = (size: string) => Buffer.concat([Buffer.from("GIF89a"), bytes(`${size} 0000`)]);
/** Says that it has one pixel; colours and a comment come before its frame. */
const framedGif = (size: string) =>
  bytes(`474946383961 01000100 800000 000000ffffff 21fe 012c 00 2c 00000000 ${size} 00`);
/** A marker without a length, then the true size, and a harmless one where that marker's "length" would lead. */
const disguised = Buffer.concat([
  bytes("ffd8 ff01 ffc0 000b 08 7530 7530 01011100"),
  Buffer.alloc(0xffc0),
  jpeg("0010 0010", "ffd9").subarray(10),
]);
const webp = (size: string) =>
  Buffer.concat([Buffer.from("RIFF....WEBPVP8X"), bytes(`0a000000 00000000 ${size}`)]);
const taller = blackPng(8, 8).fill(9, 23, 24);
/** Put in after the file's start, and harmless but for the time it takes to read. */
const padded = (file: Buffer, start: number, piece: string) =>
  Buffer.concat([file.subarray(0, start), Buffer.alloc(3 * 2 ** 18, bytes(piece)), file.subarray(start)]);
const png = blackPng(8, 8);

test.each([
  ["a photo", jpeg("0bb8 0fa0", "ffd9"), true],
  ["a photo cut short", jpeg("0bb8 0fa0", ""), false],
  ["a photo that would fill the memory", jpeg("7530 7530", "ffd9"), false],
  ["such a photo in disguise", disguised, false],
  ["a PNG", blackPng(4000, 3000), true],
  ["a PNG with too few rows", taller, false],
  ["a PNG whose data is spoiled", blackPng(8, 8).fill(255, 41, 46), false],
  ["a GIF", gif("1000 1000"), true],
  ["a GIF that would fill the memory", gif("ffff ffff"), false],
  ["a GIF with a small frame", framedGif("1000 1000"), true],
  ["a small GIF with a frame that would fill the memory", framedGif("3075 3075"), false],
  ["a WebP", webp("ff0000 ff0000"), true],
  ["a WebP that would fill the memory", webp("ff3f00 ff3f00"), false],
  ["a photo of empty segments", padded(jpeg("0010 0010", "ffd9"), 2, "ffe10002"), false],
  ["a photo of bare marks", padded(jpeg("0010 0010", "ffd9"), 2, "ff01"), false],
  ["a PNG of empty chunks", padded(png, 33, "00000000 6e6f6e65 00000000"), false],
  ["a GIF of tiny comments", padded(framedGif("1000 1000"), 21, "0101"), false],
  ["a text", Buffer.from("not a picture at all"), false],
])("%s", async (_name, file, ok) => {
  expect(await imageOk(file)).toBe(ok);
});
