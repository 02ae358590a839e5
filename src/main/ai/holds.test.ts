import { expect, test } from "vitest";
import { createHolds } from "./holds.ts";

// "(" and ")" are a dialog, "<" and ">" the desktop, "s" and "h" ask for the window and send it away; under each step stands whether the window is shown after it.
test.each([
  [true, "(())", "...+"],
  [false, "(())<>", "......"],
  [true, "(<)>", "...+"],
  [true, "(<>)", "...+"],
  [true, "<(>)", "...."],
  [true, "<>)()", ".++.+"],
  // A notice may stand while somebody asks.
  [false, "(s)", "..+"],
  [true, "(h)", "..."],
  [false, "<s>", "..."],
])("a window (shown: %s) goes through %s as %s", (shownAtFirst, steps, expected) => {
  let shown = shownAtFirst;
  const set = (to: boolean) => () => {
    shown = to;
  };
  const holds = createHolds({ isShown: () => shown, hide: set(false), showAgain: set(true) });
  const actions: Record<string, () => void> = {
    "(": holds.holdForDialog,
    ")": holds.releaseForDialog,
    "<": holds.holdForDesktop,
    ">": holds.releaseForDesktop,
    s() {
      shown ||= holds.mayShow();
    },
    h: holds.forget,
  };
  const seen = [...steps].map((step) => {
    actions[step]?.();
    return shown ? "+" : ".";
  });
  expect(seen.join("")).toBe(expected);
});
