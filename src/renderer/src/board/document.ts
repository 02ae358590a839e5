import type { GridKind } from "../../../shared/config.ts";

/** Lengths are in dip of the board canvas before zoom; colours are CSS texts. */

export type StrokeKind = "pen" | "highlighter" | "laser";
export type PointerKind = "pen" | "touch" | "mouse";

export interface Point {
  x: number;
  y: number;
}

export interface StrokePoint extends Point {
  /** 0 to 1. */
  pressure: number;
  /** The painted width here; above 0 it overrides the computed one. */
  width?: number;
}

export interface Stroke {
  color: string;
  /** Width level: 2, 4 or 6 for pens, 12, 16 or 20 for highlighters; a nib diameter where baseWidth is set. */
  size: number;
  kind: StrokeKind;
  pointer: PointerKind;
  points: StrokePoint[];
  baseWidth?: number;
  flat?: boolean;
  glass?: boolean;
  /** Noise slice of the light groove, fixed at the first paint so that repaints look the same. */
  grooveSlice?: number;
  shapeGroupId?: string;
  signClientId?: string;
}

/** A rectangle turned about its centre, clockwise on screen. */
export interface RotatedBox {
  centerX: number;
  centerY: number;
  width: number;
  height: number;
  angleDegrees: number;
}

export interface PlacedItem extends RotatedBox {
  id: string;
  zIndex: number;
  aboveInk: boolean;
}

export interface PageImage extends PlacedItem {
  /** Without a "data:" prefix. */
  pngBase64: string;
}

export interface PageText extends PlacedItem {
  text: string;
  fontFamily: string;
  fontSize: number;
  fontBold: boolean;
  color: string;
}

export interface BoardPage {
  /** Carried through files; the painted colour and grid come from the settings. */
  background: string;
  grid: GridKind;
  /** The canvas the content was laid out for; 0 means the current one. */
  width: number;
  height: number;
  strokes: Stroke[];
  images: PageImage[];
  texts: PageText[];
  /** A PNG as base64 text, bare or as a "data:" address. */
  backgroundImage?: string;
  projectionWidth?: number;
  projectionHeight?: number;
}

/** The floating second board: strokes only. */
export interface SubBoard {
  pageIndex: number;
  width: number;
  height: number;
  pages: Stroke[][];
}

export interface BoardDocument {
  pageIndex: number;
  pages: BoardPage[];
  subBoard?: SubBoard;
}
