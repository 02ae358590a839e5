import type { GridKind } from "../../../shared/config.ts";
import type { Size } from "../../../shared/size.ts";

/**
 * Lengths are in dip of the board canvas before zoom; colours are CSS texts.
 *
 * Strokes, points, pictures and texts are values: once one stands in a page it is never changed, only replaced
 * by a new record (`replaceRecords` in pages.ts). Undo steps and the live pages share these records, so a change
 * in place would rewrite the past. Pages and their lists belong to the document and change freely. A stroke that
 * is still being written is a `LiveStroke` and grows in place until it is handed to a page.
 */

export type StrokeKind = "pen" | "highlighter" | "laser";
export type PointerKind = "pen" | "touch" | "mouse";

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface StrokePoint extends Point {
  /** 0 to 1. */
  readonly pressure: number;
  /** The painted width here; above 0 it overrides the computed one. */
  readonly width?: number;
}

export interface Stroke {
  readonly color: string;
  /** Width level: 2, 4 or 6 for pens, 12, 16 or 20 for highlighters; a nib diameter where baseWidth is set. */
  readonly size: number;
  readonly kind: StrokeKind;
  readonly pointer: PointerKind;
  readonly points: readonly StrokePoint[];
  readonly baseWidth?: number;
  readonly flat?: boolean;
  readonly glass?: boolean;
  /** Noise slice of the light groove. Set once, by the first paint, so that repaints look the same. */
  grooveSlice?: number;
  readonly shapeGroupId?: string;
  readonly signClientId?: string;
}

/** A stroke under the pen. Whoever writes it lets go of it when a page takes it. */
export interface LiveStroke extends Stroke {
  readonly points: StrokePoint[];
}

/** A rectangle turned about its centre, clockwise on screen. */
export interface RotatedBox {
  readonly centerX: number;
  readonly centerY: number;
  readonly width: number;
  readonly height: number;
  readonly angleDegrees: number;
}

export interface PlacedItem extends RotatedBox {
  readonly id: string;
  readonly zIndex: number;
  readonly aboveInk: boolean;
}

export interface PageImage extends PlacedItem {
  /** Without a "data:" prefix; a photograph may be a JPEG. */
  readonly pngBase64: string;
}

export interface PageText extends PlacedItem {
  readonly text: string;
  readonly fontFamily: string;
  readonly fontSize: number;
  readonly fontBold: boolean;
  readonly color: string;
  /** Being typed for the first time: no undo step holds it yet. */
  readonly fresh?: true;
  /** By how much it is larger than it was written, on a page that is fitted to another board (shownText.ts). */
  readonly scale?: number;
}

/** What a page was like before it was fitted to another board: its size there, and its records by each other. */
export interface PageFit extends Size {
  /** By how much it is larger now. */
  readonly stretch: Point;
  readonly shown: WeakMap<object, object>;
  readonly written: WeakMap<object, object>;
  /** What was typed on any page of this board, by what it is written as. */
  readonly typed: WeakMap<PageText, PageText>;
}

export interface BoardPage {
  /** Carried through files; the painted colour and grid come from the settings. */
  background: string;
  grid: GridKind;
  /** The canvas the content is laid out for; 0 means the current one. */
  width: number;
  height: number;
  /** Only on a page that was written on a canvas of another size. */
  fit?: PageFit;
  strokes: Stroke[];
  images: PageImage[];
  texts: PageText[];
  /** A PNG as base64 text, or a "data:" address of any picture. */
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
