/*
 * Checks on a fake clock when the splash gate fades and closes the splash and shows the board, in
 * milliseconds since the splash opened.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createSplashGate } from "./gate.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

function open() {
  const steps: string[] = [];
  const since = performance.now();
  const note = (step: string) => () => steps.push(`${step} ${performance.now() - since}`);
  const gate = createSplashGate({ startFade: note("fade"), closeSplash: note("close") });
  gate.splashOpened();
  return { gate, steps, showBoard: note("board") };
}

test("a board that is ready early waits for the splash to hold and fade", () => {
  const { gate, steps, showBoard } = open();
  gate.splashShown();
  setTimeout(() => gate.boardReady(showBoard), 500);
  vi.advanceTimersByTime(20_000);
  // The hold ends at 2000 and the fade at 3000. The limit still fires at 8000, but finds no board
  // left to show.
  expect(steps).toEqual(["fade 2000", "close 3000", "board 3000"]);
});

test("a splash that never shows holds the board for 8 s at most", () => {
  const early = open();
  early.gate.boardReady(early.showBoard);
  vi.advanceTimersByTime(20_000);
  expect(early.steps).toEqual(["close 8000", "board 8000"]);

  const late = open();
  // At 8000 no board is waiting, so the splash stays until one is ready at 9000.
  setTimeout(() => late.gate.boardReady(late.showBoard), 9000);
  vi.advanceTimersByTime(20_000);
  expect(late.steps).toEqual(["close 9000", "board 9000"]);
});
