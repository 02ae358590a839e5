// Everything is laid out on one grid, whose two axes are scaled to the window separately.

export const DESIGN_W = 1024;
export const DESIGN_H = 696;
/** The title row and the tab row. */
const DESIGN_CHROME = 100;
export const DESIGN_CONTENT_H = DESIGN_H - DESIGN_CHROME;

export interface Scale {
  fx: number;
  fy: number;
  /** Design units as whole px. */
  sx(n: number): number;
  sy(n: number): number;
  fontH: number;
}

export function scaleOf(width: number, height: number): Scale {
  const [fx, fy] = [width / DESIGN_W, height / DESIGN_H];
  const sy = (n: number) => Math.round(n * fy);
  return { fx, fy, sx: (n) => Math.round(n * fx), sy, fontH: sy(18) };
}

/** The room that the signal chart leaves around its bands. */
export const chartMargins = ({ sy, fontH }: Scale) => ({
  midGap: sy(9),
  yMargin: fontH + sy(5),
  topPad: sy(7),
  nonDraw: 2 * fontH,
});
