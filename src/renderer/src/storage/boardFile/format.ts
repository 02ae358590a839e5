/** The records of a board file, spelled and ordered as they stand in its JSON text. Lengths are in dip. */

export interface BoardFile {
  Pages: BoardFilePage[];
  BoardInBoard?: BoardFileSubBoard;
}

export interface BoardFilePage {
  /** Colours are unsigned AARRGGBB numbers. */
  BackgroundArgb: number;
  BackgroundImagePngBase64: string | null;
  Strokes: BoardFileStroke[];
  Images: BoardFileImage[] | null;
  Texts: BoardFileText[] | null;
  /** The canvas that the page was written on, so that it can be fitted to another one. */
  CanvasWidthDip: number | null;
  CanvasHeightDip: number | null;
  ProjectionWidthDip: number | null;
  ProjectionHeightDip: number | null;
}

export interface BoardFileStroke {
  Points: BoardFilePoint[];
  /** One a point; none for a highlighter, which is BaseWidth wide throughout. */
  Widths: number[] | null;
  ColorArgb: number;
  BaseWidth: number;
  IsHighlighter: true | null;
  ShapeGroupId: string | null;
  GlassContour: true | null;
  SignClientId?: string;
}

interface BoardFilePoint {
  X: number;
  Y: number;
}

interface BoardFileItem {
  Id: string;
  CenterX: number;
  CenterY: number;
  Width: number;
  Height: number;
  AngleDegrees: number;
  ZIndex: number;
  IsAboveInk: boolean;
}

export interface BoardFileImage extends BoardFileItem {
  PngBase64: string;
}

export interface BoardFileText extends BoardFileItem {
  Text: string;
  FontFamily: string;
  FontSize: number;
  FontBold: boolean;
  ColorArgb: number;
}

export interface BoardFileSubBoard {
  CurrentPageIndex: number;
  CanvasWidthDip: number | null;
  CanvasHeightDip: number | null;
  Pages: BoardFileStroke[][];
}

export const maxSubBoardPages = 50;
/** The thickness of a stroke whose own is unknown. */
export const defaultHighlighterWidth = 16;
export const defaultPenWidth = 4;

export function isGuid(text: string): boolean {
  return /^[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/i.test(text);
}
