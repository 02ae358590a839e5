/*
 * Points as the data of a vector path.
 *   drawing("path", { d: polygon(corners) })
 */

type Points = readonly { x: number; y: number }[];

export const polyline = (points: Points): string =>
  points.map(({ x, y }, index) => `${index === 0 ? "M" : "L"}${x.toFixed(2)} ${y.toFixed(2)}`).join("");

export const polygon = (corners: Points): string => `${polyline(corners)}Z`;
