import { expect, test } from "vitest";
import { createHolds } from "./holds.ts";

// "(" and ")" are a dialog, "<" and ">" the desktop; under each step stands whether the window is shown after it.
test.each([
  [true, "(())", "...+"],
  [false, "(())<>", "......"],
  [true, "(<)>", "...+"],
  [true, "(<>)", "...+"],
  [true, "<(>)", "...."],
  [true, "<>)()", ".++.+"],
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
  };
  const seen = [...steps].map((step) => {
    actions[step]?.();
    return shown ? "+" : ".";
  });
  expect(seen.join("")).toBe(expected);
});
