import { clamp } from "../../../../shared/clamp.ts";
import { isSignId } from "../../../../shared/phone.ts";
import type { Size } from "../../../../shared/size.ts";
import { cssToArgb, highlighterArgb } from "../../document/color.ts";
import type {
  BoardDocument,
  BoardPage,
  PageImage,
  PageText,
  Stroke,
  StrokePoint,
  SubBoard,
} from "../../document/document.ts";
import { inkWidth } from "../../ink/width.ts";
import {
  type BoardFile,
  type BoardFileImage,
  type BoardFilePage,
  type BoardFileStroke,
  type BoardFileSubBoard,
  type BoardFileText,
  defaultHighlighterWidth,
  defaultPenWidth,
  maxSubBoardPages,
} from "./format.ts";

/** A smaller canvas is one that is not laid out yet. */
const minCanvasDip = 64;

/** Nib strokes keep the nib's share of the pressure, other strokes the width that the board paints. */
function fileWidth(stroke: Stroke, point: StrokePoint): number {
  if (!stroke.baseWidth || stroke.baseWidth <= 0) return inkWidth(stroke, point);
  return stroke.baseWidth * clamp(point.pressure, 0, 1);
}

function savedBase(stroke: Stroke): number {
  if (stroke.baseWidth && stroke.baseWidth > 0.01) return stroke.baseWidth;
  if (stroke.kind === "highlighter") return stroke.size > 0.5 ? stroke.size : defaultHighlighterWidth;
  const widest = stroke.points.reduce((most, point) => Math.max(most, inkWidth(stroke, point)), 0);
  return widest >= 0.5 ? widest : defaultPenWidth;
}

function writeStroke(stroke: Stroke): BoardFileStroke {
  const highlighter = stroke.kind === "highlighter";
  return {
    Points: stroke.points.map(({ x, y }) => ({ X: x, Y: y })),
    Widths: highlighter ? null : stroke.points.map((point) => fileWidth(stroke, point)),
    ColorArgb: highlighter ? highlighterArgb(stroke.color) : cssToArgb(stroke.color),
    BaseWidth: savedBase(stroke),
    IsHighlighter: highlighter || null,
    ShapeGroupId: stroke.shapeGroupId ?? null,
    GlassContour: stroke.glass || null,
    ...(stroke.signClientId && isSignId(stroke.signClientId) ? { SignClientId: stroke.signClientId } : {}),
  };
}

function writeStrokes(strokes: readonly Stroke[]): BoardFileStroke[] {
  return strokes.filter(({ points }) => points.length > 0).map(writeStroke);
}

function writeImage(image: PageImage): BoardFileImage {
  return {
    Id: image.id,
    PngBase64: image.pngBase64,
    CenterX: image.centerX,
    CenterY: image.centerY,
    Width: image.width,
    Height: image.height,
    AngleDegrees: image.angleDegrees,
    ZIndex: image.zIndex,
    IsAboveInk: image.aboveInk,
  };
}

function writeText(text: PageText): BoardFileText {
  return {
    Id: text.id,
    Text: text.text,
    CenterX: text.centerX,
    CenterY: text.centerY,
    Width: text.width,
    Height: text.height,
    AngleDegrees: text.angleDegrees,
    ZIndex: text.zIndex,
    IsAboveInk: text.aboveInk,
    FontFamily: text.fontFamily,
    FontSize: text.fontSize,
    FontBold: text.fontBold,
    ColorArgb: cssToArgb(text.color),
  };
}

/** A page that was laid out for another canvas keeps that one, or its ink would leave its background picture. */
function writeCanvas(page: Size, board: Size): Pick<BoardFilePage, "CanvasWidthDip" | "CanvasHeightDip"> {
  const { width, height } = page.width >= 1 && page.height >= 1 ? page : board;
  const known = width >= minCanvasDip && height >= minCanvasDip;
  return { CanvasWidthDip: known ? width : null, CanvasHeightDip: known ? height : null };
}

function writePage(page: BoardPage, board: Size): BoardFilePage {
  return {
    BackgroundArgb: cssToArgb(page.background),
    BackgroundImagePngBase64: page.backgroundImage ?? null,
    Strokes: writeStrokes(page.strokes),
    Images: page.images.length > 0 ? page.images.map(writeImage) : null,
    Texts: page.texts.length > 0 ? page.texts.map(writeText) : null,
    ...writeCanvas(page, board),
    ProjectionWidthDip: page.projectionWidth ?? null,
    ProjectionHeightDip: page.projectionHeight ?? null,
  };
}

/** Empty pages after the last inked one and the one in view are left out. */
function writeSubBoard(subBoard: SubBoard): BoardFileSubBoard | undefined {
  const pages = subBoard.pages.map(writeStrokes);
  const lastInked = pages.findLastIndex((strokes) => strokes.length > 0);
  if (lastInked < 0) return undefined;
  const written = pages.slice(0, Math.min(Math.max(lastInked, subBoard.pageIndex) + 1, maxSubBoardPages));
  return {
    CurrentPageIndex: clamp(subBoard.pageIndex, 0, written.length - 1),
    CanvasWidthDip: subBoard.width >= 1 ? subBoard.width : null,
    CanvasHeightDip: subBoard.height >= 1 ? subBoard.height : null,
    Pages: written,
  };
}

/** The text of a board file; the canvas is the present one of the board. */
export function writeQuillet(
  document: BoardDocument,
  canvasWidth: number,
  canvasHeight: number,
  pageCap = Number.POSITIVE_INFINITY,
): string {
  const board = { width: canvasWidth, height: canvasHeight };
  const subBoard = document.subBoard && writeSubBoard(document.subBoard);
  const file: BoardFile = {
    Pages: document.pages.slice(0, pageCap).map((page) => writePage(page, board)),
    ...(subBoard ? { BoardInBoard: subBoard } : {}),
  };
  return JSON.stringify(file, null, 2);
}

/** A stretch of a board file's text. */
interface FilePart {
  /** Stays the same while other pages grow. */
  key: string;
  /** What it is made of: as long as these values are the same, so is the text. */
  of: readonly unknown[];
  text(): string;
}

function* listParts<Item>(
  start: string,
  items: readonly Item[],
  write: (item: Item) => object,
  length: number,
): Generator<Omit<FilePart, "key">> {
  for (let at = 0; at === 0 || at < items.length; at += length) {
    const before = at === 0 ? start : ",";
    const some = items.slice(at, at + length);
    yield { of: [before, ...some], text: () => before + some.map((item) => JSON.stringify(write(item))) };
  }
}

function* pageParts(start: string, page: BoardPage, board: Size): Generator<Omit<FilePart, "key">> {
  const { strokes, images, texts, ...fields } = page;
  yield {
    of: [start, board.width, board.height, ...Object.entries(fields).flat()],
    text() {
      const empty = { ...fields, strokes: [], images: [], texts: [] };
      const { Strokes, Images, Texts, ...rest } = writePage(empty, board);
      return start + JSON.stringify(rest).slice(0, -1);
    },
  };
  yield* listParts(',"Images":[', images, writeImage, 1);
  yield* listParts('],"Texts":[', texts, writeText, 100);
  const inked = strokes.filter(({ points }) => points.length > 0);
  yield* listParts('],"Strokes":[', inked, writeStroke, 50);
}

/** The same content in parts that are small enough to be made while people write. */
export function* fileParts(
  { pages, subBoard }: BoardDocument,
  canvasWidth: number,
  canvasHeight: number,
): Generator<FilePart> {
  const board = { width: canvasWidth, height: canvasHeight };
  for (const [index, page] of pages.entries()) {
    let count = 0;
    for (const part of pageParts(index === 0 ? '{"Pages":[' : "]},", page, board)) {
      yield { ...part, key: `${index}.${count++}` };
    }
  }
  const second = subBoard && writeSubBoard(subBoard);
  const end = second ? `]}],"BoardInBoard":${JSON.stringify(second)}}` : "]}]}";
  yield { key: "end", of: [end], text: () => end };
}
