/*
 * Feeds frames of pressed and lifted contacts to an armed identify and moves fake time past its
 * 250 ms delay, to check that only a fresh touch answers.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { BoardFrame } from "../../../../shared/boards.ts";
import { createIdentify } from "./identify.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const frame = (deviceIndex: number, pressed: boolean): BoardFrame => ({
  deviceIndex,
  points: [{ contactId: 1, pressed, x: 0, y: 0, width: 30, height: 30, pressure: 0 }],
});

test("the next board touched answers, not one that was held before", () => {
  const identify = createIdentify();
  const done = vi.fn();
  identify.arm(done);
  identify.frame(frame(1, true));
  vi.advanceTimersByTime(260);
  // Board 1 landed within the delay and was noted as touched, so holding on is no new landing.
  identify.frame(frame(1, true));
  expect(done).not.toHaveBeenCalled();
  identify.frame(frame(2, true));
  expect(done.mock.calls).toEqual([[2]]);
  expect(identify.armed()).toBe(false);
});

test("a touch that is held does not answer when another board's touch ends", () => {
  const identify = createIdentify();
  const done = vi.fn();
  identify.arm(done);
  identify.frame(frame(1, true));
  identify.frame(frame(2, true));
  vi.advanceTimersByTime(260);
  // Lifting board 2 forgets that board alone; board 1 must lift and land again to answer.
  identify.frame(frame(2, false));
  identify.frame(frame(1, true));
  expect(done).not.toHaveBeenCalled();
  identify.frame(frame(1, false));
  identify.frame(frame(1, true));
  expect(done.mock.calls).toEqual([[1]]);
});
