import { describe, expect, it } from "vitest";
import type { StrokePoint } from "../document/document.ts";
import { createPenSession, sampleQuadratic } from "./penSession.ts";

const at = (x: number, y = 0, pressure = 0.5): StrokePoint => ({ x, y, pressure });

/** A stroke written from `start` with one sample every `step` dip to the right. */
function write(samples: number, step: number, even = false) {
  const points = [at(0, 0, 0.8)];
  const session = createPenSession(even);
  session.seed(points[0]!);
  for (let i = 1; i <= samples; i++) session.pushRaw(at(i * step, 0, 0.8), false, points);
  return { session, points };
}

describe("pen session", () => {
  it("ends a flushed stroke on its last smoothed sample", () => {
    const points = [at(0)];
    const session = createPenSession();
    session.seed(points[0]!);
    session.pushRaw(at(40, 20), true, points);
    expect(points.at(-1)).toMatchObject({ x: 30, y: 15 });
  });

  it("never runs backwards, not even at the end of a fast stroke", () => {
    const { session, points } = write(4, 90);
    session.pushRaw(at(450), true, points);
    const xs = points.map((point) => point.x);
    expect(xs).toEqual([...xs].sort((a, b) => a - b));
  });

  it("narrows the newest ten points and gives settled points their pressure back", () => {
    const { points } = write(40, 4);
    const tail = points.length - 10;
    expect(points.slice(0, tail).every((point) => Math.abs(point.pressure - 0.8) < 1e-9)).toBe(true);
    const tip = points.slice(tail).map((point) => point.pressure);
    tip.forEach((pressure, index) => {
      expect(pressure).toBeCloseTo(Math.max(0.05, (0.8 * (10 - index)) / 11), 1);
    });
  });

  it("changes only its ten newest points, and never the first three", () => {
    const { session, points } = write(3, 4);
    for (let i = 4; i < 60; i++) {
      const settled = points.slice(0, Math.max(3, points.length - 10));
      session.pushRaw(at(i * 4, i % 7, 0.3 + (i % 5) / 10), false, points);
      expect(points.slice(0, settled.length)).toEqual(settled);
    }
  });

  it("keeps full pressure in an even session", () => {
    const { points } = write(20, 15, true);
    expect(points.slice(1).every((point) => point.pressure === 1)).toBe(true);
  });

  it("adds nothing for a repeated or a broken sample and goes on from the last point", () => {
    const { session, points } = write(10, 10);
    const last = { ...points.at(-1)! };
    const count = points.length;
    session.pushRaw(at(Number.NaN), false, points);
    expect(points).toHaveLength(count);
    session.pushRaw(at(last.x + 8, 0), false, points);
    session.pushRaw(at(last.x + 16, 0), false, points);
    expect(points.length).toBeGreaterThan(count);
    expect(points.every((point) => Number.isFinite(point.x) && Number.isFinite(point.pressure))).toBe(true);
  });

  it("previews what comes next without touching stroke or session", () => {
    const { session, points } = write(12, 9);
    const before = structuredClone(points);
    const ahead = session.preview(points, [at(130), at(140)]);
    expect(points).toEqual(before);
    session.pushRaw(at(130), false, points);
    session.pushRaw(at(140), true, points);
    expect(ahead).toEqual(points);
  });

  it("samples a curve piece about every ten dip, at most 48 times", () => {
    for (const [length, count] of [
      [0, 0],
      [5, 1],
      [95, 10],
      [500, 48],
    ] as const) {
      const out: StrokePoint[] = [];
      sampleQuadratic(at(0), at(length / 2), at(length), out);
      expect(out).toHaveLength(count);
      if (count > 0) expect(out.at(-1)!.x).toBeCloseTo(length);
    }
  });
});
