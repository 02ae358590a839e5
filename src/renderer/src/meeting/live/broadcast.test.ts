/*
 * Runs a broadcast against a fake host under fake timers and checks which packets reach `send`, in
 * which order and when. `onAir` starts one and collects its packets in `sent`; `during` lets time
 * pass and empties that list, so its next call reports only what came later. The host reads the
 * caller's own stroke array and size object, which tests change in place to alter the page or the
 * canvas mid-run.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Stroke } from "../../document/document.ts";
import { type Broadcast, startBroadcast } from "./broadcast.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const pen = (own: Partial<Stroke> = {}): Stroke => ({
  color: "#c0392b",
  size: 2,
  kind: "pen",
  pointer: "pen",
  points: [{ x: 250, y: -50, pressure: 0.5, width: 2 }],
  ...own,
});

function onAir(strokes: Stroke[], answer: () => Promise<void> = async () => {}) {
  const sent: string[] = [];
  const size = { width: 1000, height: 500 };
  const broadcast = startBroadcast({
    send(packet) {
      sent.push(packet);
      return answer();
    },
    strokes: () => strokes,
    size: () => size,
    color: () => "#00aaff",
  });
  /** The kinds of what is sent in that time. */
  async function during(ms: number): Promise<string> {
    // The async form also lets promise callbacks run between timers; the queue awaits each send
    // and would not get past its first packet without them.
    await vi.advanceTimersByTimeAsync(ms);
    return sent
      .splice(0)
      .map((packet) => JSON.parse(packet).t)
      .join(" ");
  }
  return { broadcast, sent, size, during };
}

test("viewers first get the style and the page, in the form that they read", async () => {
  const { sent } = onAir([
    pen(),
    pen({ kind: "laser" }),
    pen({ points: [] }),
    pen({ color: "#abc", baseWidth: 5 }),
  ]);
  await vi.advanceTimersByTimeAsync(0);
  // On the 1000 by 500 canvas, x 250 becomes 0.25 and y -50 becomes -0.1. Widths are shares of the
  // shorter side: 2 / 500 = 0.004 and 5 / 500 = 0.01. The laser stroke and the one without points
  // send nothing, and the short colour turns black.
  expect(sent).toEqual([
    '{"t":"style","canvasBg":"#D4E6E8","pen":"#00AAFF","ar":2}',
    '{"t":"snapBegin"}',
    '{"t":"stroke","c":"#C0392B","wN":0.004,"p":[[0.25,-0.1]]}',
    '{"t":"stroke","c":"#000000","wN":0.01,"p":[[0.25,-0.1]]}',
    '{"t":"snapEnd"}',
  ]);
});

test("a long stroke goes in lines that each relay takes, and that leave no gap", async () => {
  const points = Array.from({ length: 1200 }, (_, at) => ({
    x: at / 7000,
    y: 1 / 3,
    pressure: 0.5,
    width: 2,
  }));
  // Lines start at points 0, 499 and 998 and hold 500, 500 and 202 points, as neighbours share
  // one.
  const { sent } = onAir([pen({ points })]);
  await vi.advanceTimersByTimeAsync(0);
  const lines = sent.slice(2, -1);
  expect(Math.max(...lines.map((line) => JSON.stringify(line).length))).toBeLessThan(30_000);
  const [first, ...others] = lines.map((line): [number, number][] => JSON.parse(line).p);
  let drawn = first!;
  for (const [begin, ...rest] of others) {
    expect(begin).toEqual(drawn.at(-1));
    drawn = [...drawn, ...rest];
  }
  expect(drawn).toEqual(points.map(({ x, y }) => [x / 1000, y / 500]));
});

const snapshot = "snapBegin stroke snapEnd";
const write = (air: Broadcast) => air.noteStroke(pen());
const settle = (air: Broadcast) => air.settled();

test.each([
  ["a stroke goes alone", [write], "stroke", ""],
  ["changes in quick succession are one snapshot", [settle, settle, write, settle], "", snapshot],
  ["a view that has ended owes nothing", [settle, (air: Broadcast) => air.end()], "", ""],
])("%s", async (_, steps, atOnce, later) => {
  const { broadcast, during } = onAir([pen()]);
  await during(0);
  let meanwhile = "";
  // Steps are 40 ms apart, less than the 50 ms that a snapshot waits, so in the second row each
  // step restarts that wait.
  for (const step of steps) {
    step(broadcast);
    meanwhile += await during(40);
  }
  expect([meanwhile, await during(1000)]).toEqual([atOnce, later]);
});

test("another size of the canvas is told at once and the page after it; a collapsed one is not", async () => {
  const { broadcast, size, during } = onAir([pen()]);
  await during(0);
  for (const height of [500, 64]) {
    size.height = height;
    broadcast.measure();
  }
  expect(await during(1000)).toBe("");
  size.height = 600;
  broadcast.measure();
  expect([await during(49), await during(1)]).toEqual(["style", snapshot]);
});

test("sends wait for each other and outlive failures; a newer snapshot or the end drops what still waits", async () => {
  const strokes = [pen(), pen(), pen()];
  // Each send takes 100 ms and then fails, so 210 ms see three begin, at 0, 100 and 200, while two
  // strokes and `snapEnd` still wait.
  const { broadcast, during } = onAir(strokes, () => new Promise((_, fail) => setTimeout(fail, 100)));
  expect(await during(210)).toBe("style snapBegin stroke");
  strokes.length = 1;
  broadcast.recolor();
  broadcast.settled();
  expect(await during(1000)).toBe(`style ${snapshot}`);
  broadcast.settled();
  expect(await during(50)).toBe("snapBegin");
  broadcast.end();
  expect(await during(1000)).toBe("");
});
