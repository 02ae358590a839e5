/*
 * Keeps the time of a countdown or stopwatch and tells its listeners what changed. Elapsed time is
 * `accumulated` plus the length of the present run, read from `performance.now()`, so late or
 * missed polls don't make the clock drift. While it runs, an interval calls `refresh`, which
 * updates the display and ends a countdown, and then `considerTone`, which relies on the elapsed
 * time that `refresh` has settled. Listeners get only the kind of event and read the state from
 * the getters, so state is changed before `send`.
 */
import { clamp } from "../../../../shared/clamp.ts";
import { playTimerTone, warmTimerTone } from "./timerSounds.ts";

export type TimerMode = "countdown" | "stopwatch";
export type TimerUnit = "hour" | "minute" | "second";
export type DigitPlace = `${TimerUnit}${10 | 1}`;
/** The shown time changed, or one of mode, run state and `finished`. */
type TimerEvent = "time" | "state";

/** The clock behind the timer: a countdown or a stopwatch. */
export interface TimerSession {
  readonly mode: TimerMode;
  readonly runState: "idle" | "running" | "paused";
  readonly hours: number;
  readonly minutes: number;
  readonly seconds: number;
  readonly canAdjust: boolean;
  readonly canFullscreen: boolean;
  readonly finished: boolean;
  readonly urgent: boolean;
  setMode(mode: TimerMode): void;
  /** Makes the shown time, with one digit changed, the set time. */
  adjust(place: DigitPlace, delta: 1 | -1): void;
  /** Starts or pauses. */
  toggle(): void;
  reset(): void;
  /** Back to an idle countdown of the set time. */
  stopAndClear(): void;
  subscribe(listener: (event: TimerEvent) => void): void;
}

const pollMs = 20;
const warmupRemaining = 6;
const alertMaxRemaining = 5;
const urgentRemaining = 10;

/**
 * 3725 s becomes 1 hour, 2 minutes and 5 seconds.
 */
const split = (time: number): Record<TimerUnit, number> => ({
  hour: Math.floor(time / 3600),
  minute: Math.floor(time / 60) % 60,
  second: time % 60,
});

/** No digit carries into another unit. */
function adjusted(time: number, place: DigitPlace, delta: number): number {
  const parts = split(time);
  const part = (unit: TimerUnit, most: number) => {
    // The step is 10 or 1 for the unit that `place` names and 0 for the other two. From 0:05:00,
    // "minute10" down gives 5 - 10, clamped to 0, and the hours keep their value.
    const step = place === `${unit}10` ? 10 : Number(place === `${unit}1`);
    return clamp(parts[unit] + step * delta, 0, most);
  };
  return part("hour", 99) * 3600 + part("minute", 59) * 60 + part("second", 59);
}

export function createTimerSession(): TimerSession {
  const listeners: ((event: TimerEvent) => void)[] = [];
  let mode: TimerMode = "countdown";
  let runState: TimerSession["runState"] = "idle";
  /** The set time and the one on the display, in seconds. */
  let total = 300;
  let shown = total;
  let finished = false;
  /** What earlier runs have counted, in ms. */
  let accumulated = 0;
  // Set exactly while the clock counts; `elapsedMs` adds the time since `since` only then.
  let run: { since: number; poll: ReturnType<typeof setInterval> } | undefined;
  let lastAlertSecond = -1;

  const elapsedMs = () => accumulated + (run ? performance.now() - run.since : 0);
  const elapsedSecond = () => Math.floor(elapsedMs() / 1000);
  const canAdjust = () => mode === "countdown" && runState !== "running";

  function send(event: TimerEvent): void {
    for (const listener of listeners) listener(event);
  }

  function stopClock(): void {
    // Must come before `run` is cleared, or the time of this run would be lost. With no run it
    // leaves the value as it is, so stopping twice does no harm.
    accumulated = elapsedMs();
    clearInterval(run?.poll);
    run = undefined;
  }

  function rewind(): void {
    stopClock();
    accumulated = 0;
    finished = false;
    // No second equals -1, so the next check for a tone treats the very first second as new.
    lastAlertSecond = -1;
    shown = mode === "countdown" ? total : 0;
  }

  function refresh(): void {
    const second = elapsedSecond();
    // Zero stays on the display for a whole second.
    if (mode === "countdown" && runState === "running" && second > total) {
      stopClock();
      // Drops what ran past the end, so that elapsed time is exactly the set time. A countdown of
      // 5 shows zero during second 5 and gets here in second 6.
      accumulated = total * 1000;
      runState = "paused";
      finished = true;
      send("state");
    }
    // `second` was read before the finish and may exceed `total`, hence the lower bound of zero.
    const next = mode === "countdown" ? Math.max(0, total - second) : second;
    if (next === shown) return;
    shown = next;
    send("time");
  }

  /** A finished countdown stands at zero, so that a chime which a late poll has missed still sounds. */
  function considerTone(): void {
    const second = Math.min(elapsedSecond(), total);
    if (mode !== "countdown" || second === lastAlertSecond) return;
    // Polls come many times a second; remembering the second lets each one sound at most once.
    lastAlertSecond = second;
    const remaining = total - second;
    if (remaining === warmupRemaining) warmTimerTone();
    else if (remaining <= alertMaxRemaining) playTimerTone(remaining);
  }

  function start(): void {
    // A countdown paused at zero, but not finished, starts over from the set time. Otherwise the
    // present second is marked as done, so that resuming doesn't repeat its beep.
    if (mode === "countdown" && shown <= 0) rewind();
    else lastAlertSecond = elapsedSecond();
    const poll = setInterval(() => {
      refresh();
      considerTone();
    }, pollMs);
    run = { since: performance.now(), poll };
    runState = "running";
  }

  function becomeIdle(next: TimerMode): void {
    mode = next;
    runState = "idle";
    rewind();
    send("state");
  }

  function reset(next = mode): void {
    becomeIdle(next);
    send("time");
  }

  return {
    get mode() {
      return mode;
    },
    get runState() {
      return runState;
    },
    get hours() {
      return split(shown).hour;
    },
    get minutes() {
      return split(shown).minute;
    },
    get seconds() {
      return split(shown).second;
    },
    get canAdjust() {
      return canAdjust();
    },
    get canFullscreen() {
      return runState !== "idle";
    },
    get finished() {
      return finished;
    },
    get urgent() {
      // An idle countdown set to 10 s or less isn't urgent until it starts, and a finished one no
      // longer is.
      return mode === "countdown" && !finished && runState !== "idle" && shown <= urgentRemaining;
    },

    setMode(next) {
      if (next !== mode) reset(next);
    },

    adjust(place, delta) {
      if (!canAdjust()) return;
      // The base is the shown time: paused at 0:12 of a set 0:20, taking ten seconds makes 0:02
      // the set time, to which a reset then returns.
      total = adjusted(shown, place, delta);
      // Clears `finished` but leaves the run state, so a finished countdown becomes a paused one
      // that can be started again.
      rewind();
      send("time");
    },

    toggle() {
      if (finished) return;
      if (runState === "running") {
        stopClock();
        runState = "paused";
      } else {
        start();
      }
      send("state");
      // A pause can fall between a change of second and the next poll; this brings the display up
      // to date, since no further poll will.
      refresh();
    },

    // The wrapper drops any argument, so a caller that passes this on as a click handler can't
    // hand an event to `reset` as the mode.
    reset: () => reset(),
    stopAndClear: () => becomeIdle("countdown"),

    subscribe(listener) {
      listeners.push(listener);
    },
  };
}
