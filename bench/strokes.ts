import type { Stroke } from "../src/renderer/src/document/document.ts";

/** Short wavy lines all over a page of 1920 x 1080, each of the same length and the given number of points. */
export function strokes(count: number, points = 40): Stroke[] {
  return Array.from({ length: count }, (_, stroke) => ({
    color: "#ffffff",
    size: 4,
    kind: "pen",
    pointer: "pen",
    points: Array.from({ length: points }, (_, point) => {
      const way = point / points;
      return {
        x: ((stroke * 37.13) % 1840) + 56 * way + 6 * Math.sin(13 * way),
        y: 20 + ((stroke * 17.71) % 1000) + 14 * Math.cos(10 * way),
        pressure: 0.3 + (point % 7) / 10,
      };
    }),
  }));
}
