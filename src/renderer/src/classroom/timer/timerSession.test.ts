/*
 * Runs the countdown and the stopwatch on fake time and checks what they show, send and sound. The
 * sounds module is replaced by one that logs to `tones`; `beforeEach` empties that list and drops
 * pending timers, so that a clock left running by one test can't reach into the next.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createTimerSession, type DigitPlace, type TimerSession } from "./timerSession.ts";

const tones = vi.hoisted((): (number | "warm")[] => []);
vi.mock("./timerSounds.ts", () => ({
  warmTimerTone: () => tones.push("warm"),
  playTimerTone: (remaining: number) => tones.push(remaining),
}));

const pass = (seconds: number) => vi.advanceTimersByTime(seconds * 1000);
const shown = ({ hours, minutes, seconds }: TimerSession) => `${hours}:${minutes}:${seconds}`;

/**
 * A new session is set to 5 minutes. Taking ten from the minutes stops at 0, and each press then
 * adds one second, so `seconds` may be at most 59.
 */
function countdown(seconds: number): TimerSession {
  const timer = createTimerSession();
  timer.adjust("minute10", -1);
  for (let second = 0; second < seconds; second++) timer.adjust("second1", 1);
  return timer;
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllTimers();
  tones.length = 0;
});

test.each([
  [7, ["warm", 5, 4, 3, 2, 1, 0]],
  [6, [5, 4, 3, 2, 1, 0]],
  [5, [4, 3, 2, 1, 0]],
  [0, [0]],
])("a countdown of %i s sounds its last seconds and finishes a second after zero", (seconds, expected) => {
  // The second in which a run starts makes no sound, so 7 warms up at 6, while 6 starts too late
  // for that. A countdown of 0 is the exception: its start rewinds, and the chime sounds.
  const timer = countdown(seconds);
  timer.toggle();
  pass(seconds + 0.9);
  expect([shown(timer), timer.urgent, timer.finished]).toEqual(["0:0:0", true, false]);
  pass(0.2);
  timer.toggle();
  expect([timer.runState, timer.urgent, timer.finished]).toEqual(["paused", false, true]);
  expect(tones).toEqual(expected);
  expect(vi.getTimerCount()).toBe(0);
});

test("a page that was held up past the end still chimes, once", () => {
  countdown(9).toggle();
  // The first poll sees about 60 s gone of 9, finishes at once and skips the beeps in between.
  const late = vi.spyOn(performance, "now").mockReturnValue(performance.now() + 60_000);
  pass(1);
  late.mockRestore();
  expect(tones).toEqual([0]);
});

test("a pause counts nothing, and listeners hear of each second once", () => {
  const timer = createTimerSession();
  const heard: string[] = [];
  timer.setMode("stopwatch");
  timer.subscribe((event) => heard.push(event));
  for (const seconds of [1.5, 60, 0.6]) {
    timer.toggle();
    pass(seconds);
  }
  // 1.5 s and 0.6 s of running make 2.1 s; the 60 s between them fall into the pause.
  expect(shown(timer)).toBe("0:0:2");
  expect(heard).toEqual(["state", "time", "state", "state", "time"]);
  timer.adjust("hour1", 1);
  timer.stopAndClear();
  expect([timer.mode, timer.runState, shown(timer)]).toEqual(["countdown", "idle", "0:5:0"]);
});

test("a paused countdown is adjusted from what remains; paused at zero it starts over", () => {
  const timer = countdown(20);
  timer.toggle();
  pass(8.5);
  // Ignored, because the countdown is running. It shows 12 after 8.5 s, and taking ten while
  // paused makes 2 the new set time.
  timer.adjust("minute1", 1);
  timer.toggle();
  timer.adjust("second10", -1);
  timer.toggle();
  pass(1.1);
  expect(shown(timer)).toBe("0:0:1");
  pass(1);
  timer.toggle();
  timer.toggle();
  expect([shown(timer), timer.runState]).toEqual(["0:0:2", "running"]);
});

test.each<[DigitPlace, 1 | -1, number, string]>([
  ["hour10", 1, 11, "99:5:0"],
  ["minute10", 1, 7, "0:59:0"],
  ["second1", -1, 1, "0:5:0"],
  ["second10", 1, 2, "0:5:20"],
])("%s by %i, %i times, carries nothing", (place, delta, times, expected) => {
  // Each limit applies to one unit: seven tens on 5 minutes stop at 59 and leave the hours at 0.
  const timer = createTimerSession();
  for (let press = 0; press < times; press++) timer.adjust(place, delta);
  expect(shown(timer)).toBe(expected);
});
