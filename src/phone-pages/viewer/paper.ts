import type { Size } from "../../shared/size.ts";
import type { Point } from "../page.ts";

/** Where the board lies on the stage. */
export interface Paper extends Size {
  left: number;
  top: number;
}

export const positive = (value: unknown): number | undefined =>
  typeof value === "number" && Number.isFinite(value) && value > 0 ? value : undefined;

/** A phone held across the board shows it turned, so that it fills the screen. Nobody turns a desktop's screen. */
export const isTurned = (area: Size, aspect: number | undefined, handheld: boolean): boolean =>
  handheld && aspect !== undefined && aspect >= 1 !== area.width >= area.height;

export function fitPaper(stage: Size, aspect: number | undefined): Paper {
  const width = aspect ? Math.min(stage.width, stage.height * aspect) : stage.width;
  const height = aspect ? width / aspect : stage.height;
  return { left: (stage.width - width) / 2, top: (stage.height - height) / 2, width, height };
}

/** Widths are told by this length. */
export const reference = (paper: Paper): number => Math.min(paper.width, paper.height);

export const onPaper = (paper: Paper, x: number, y: number): Point => ({
  x: paper.left + x * paper.width,
  y: paper.top + y * paper.height,
});
