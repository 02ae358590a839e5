import { afterEach, expect, test, vi } from "vitest";
import { watchPointers } from "./pointers.ts";

afterEach(() => vi.unstubAllGlobals());

type Touch = [pointerType: "touch" | "pen" | "mouse", px: number, x?: number];

const finger: Touch = ["touch", 14];
const palm: Touch = ["touch", 60];
/** Some screens tell no size, or only after the landing. */
const sizeless: Touch = ["touch", 1];

/** Answers what tells of a touch there. */
function watch(host: Pick<Parameters<typeof watchPointers<number>>[1], "handPx" | "begin" | "takeBack">) {
  vi.stubGlobal("navigator", { userAgent: "Windows" });
  vi.stubGlobal("window", { addEventListener() {} });
  const listeners = new Map<string, (event: object) => void>();
  const area = {
    addEventListener: (type: string, listener: (event: object) => void) => listeners.set(type, listener),
    setPointerCapture() {},
  };
  watchPointers<number>(area as unknown as HTMLElement, { ...host, go() {}, end() {}, alone: () => true });
  return (type: string, pointerId: number, [pointerType, px]: Touch, clientX: number, timeStamp: number) =>
    listeners.get(type)!({
      ...{ type, pointerId, pointerType, clientX, clientY: 0, width: px, height: px, button: 0, timeStamp },
      getCoalescedEvents: () => [],
    });
}

test.each<
  [what: string, first: Touch, farthest: number, second: Touch, ms: number, holder: number, nudge?: number]
>([
  ["a palm gives way at once", palm, 20, finger, 100, 2],
  ["a fingertip that leans gives way", finger, 20, finger, 1200, 2],
  ["a hand that tells no size gives way", sizeless, 0, finger, 1200, 2],
  ["a hand gives way to the mouse", palm, 0, ["mouse", 1], 1200, 2],
  ["a hand gives way to its screen pen", finger, 20, ["pen", 1], 10, 2],
  ["and to its pen that is a touch", finger, 20, ["touch", 4, 150], 100, 2],
  ["who has just taken hold of something keeps it", finger, 20, finger, 300, 1],
  ["he also does beside a finer one", finger, 20, ["touch", 4], 100, 1],
  ["he also does beside a touch that lands without a size", finger, 20, sizeless, 300, 1],
  ["and beside the mouse", finger, 20, ["mouse", 1], 300, 1],
  ["nobody gives way to a palm", finger, 20, palm, 1200, 1],
  ["who has dragged something may wait with it", finger, 60, ["pen", 1], 5000, 1],
  ["who places something finely keeps it", finger, 20, finger, 1200, 1, 12],
  ["a palm that sways gives way", palm, 20, finger, 1200, 2, 12],
])("of two who want the same, %s", (_, first, farthest, second, ms, expected, nudge = 0) => {
  let holder: number | undefined;
  const tell = watch({
    // Beside somebody who draws a shape others write.
    handPx: () => (holder === undefined ? undefined : 40),
    begin({ pointerId }) {
      if (holder !== undefined) return undefined;
      holder = pointerId;
      return pointerId;
    },
    takeBack() {
      holder = undefined;
    },
  });
  tell("pointerdown", 1, first, 0, 0);
  for (const x of [farthest, 0]) tell("pointermove", 1, first, x, 5);
  if (nudge) tell("pointermove", 1, first, nudge, ms);
  tell("pointerdown", 2, second, second[2] ?? 1000, ms);
  expect(holder).toBe(expected);
});

test("a screen pen that presses a button keeps its palm from beginning anything", () => {
  const begin = vi.fn(() => undefined);
  const tell = watch({ begin, takeBack() {} });
  tell("pointerdown", 1, ["pen", 1], 0, 0);
  tell("pointerdown", 2, palm, 100, 50);
  expect(begin).toHaveBeenCalledOnce();
});
