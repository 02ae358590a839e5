/*
 * Feeds made-up pointer reports to the tap detector to pin down its limits in distance and time.
 * Each case gets a new detector, as it remembers the press between calls.
 */
import { expect, it } from "vitest";
import { createTaps } from "./selectionTaps.ts";

const at = (pointerType: string, clientX: number, timeStamp: number) => ({
  pointerType,
  clientX,
  clientY: 0,
  timeStamp,
});
const text = { id: "text" };

it.each([
  ["mouse", 9, 200, false],
  ["touch", 9, 200, false],
  ["mouse", 10, 20, true],
  ["mouse", 1, 250, true],
  ["touch", 2, 900, false],
  ["touch", 3, 250, true],
])("tells whether a %s that is %d px away after %d ms drags: %s", (pointer, way, ms, expected) => {
  const taps = createTaps();
  taps.press(at(pointer, 0, 0));
  // From 10 px on it is a drag at once; below that, the finer slip of mouse or finger counts from
  // 250 ms on.
  expect(taps.drags(at(pointer, way, ms))).toBe(expected);
  // Once it does, things follow it all the way back.
  expect(taps.drags(at(pointer, 0, ms + 1))).toBe(expected);
});

it.each([
  ["slipped", 9, 550, true],
  ["was slow", 9, 551, false],
  ["dragged", 10, 300, false],
])("counts a second press after a first one that %s", (_, way, ms, expected) => {
  const taps = createTaps();
  expect(taps.again(text, at("touch", 0, 0))).toBe(false);
  taps.press(at("touch", 0, 0));
  // Moving 10 px makes it forget the first tap, 9 px doesn't; 550 ms still counts as a double tap.
  taps.drags(at("touch", way, 100));
  expect(taps.again(text, at("touch", 0, ms))).toBe(expected);
});
