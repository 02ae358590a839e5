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
import { writtenPage } from "../../ink/pageFit.ts";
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

/** Each page keeps the canvas that it was written on; one that names none was written on the present one. */
function writeCanvas(page: Size, board: Size): Pick<BoardFilePage, "CanvasWidthDip" | "CanvasHeightDip"> {
  const { width, height } = page.width >= 1 && page.height >= 1 ? page : board;
  const known = width >= minCanvasDip && height >= minCanvasDip;
  return { CanvasWidthDip: known ? width : null, CanvasHeightDip: known ? height : null };
}

/** A part of a board file's text, without blanks. */
export interface FilePart {
  /** Stays the same while other lists grow. */
  key: string;
  /** What it is made of: as long as these values are the same, so is the text. */
  of: readonly unknown[];
  /** In stretches that are made in a moment each. They may end within a string, but within no escape sequence. */
  texts(): Iterable<string>;
}

/** So many of a picture's characters are written at a time, of which there may be millions. */
const stretchLength = 100_000;

function* pictureText(picture: string): Generator<string> {
  yield '"';
  for (let at = 0; at < picture.length; at += stretchLength) {
    yield JSON.stringify(picture.slice(at, at + stretchLength)).slice(1, -1);
  }
  yield '"';
}

function* imageText(image: PageImage): Generator<string> {
  const { Id, PngBase64, ...rest } = writeImage(image);
  yield `{"Id":${JSON.stringify(Id)},"PngBase64":`;
  yield* pictureText(PngBase64);
  yield `,${JSON.stringify(rest).slice(1)}`;
}

/** A list in parts of so many items. */
function* listParts<Item>(
  key: string,
  start: string,
  items: readonly Item[],
  write: (item: Item) => Iterable<string>,
  length: number,
): Generator<FilePart> {
  for (let at = 0; at === 0 || at < items.length; at += length) {
    const some = items.slice(at, at + length);
    const before = at === 0 ? `${start}[` : ",";
    const after = at + length < items.length ? "" : "]";
    yield {
      key: `${key}.${at}`,
      of: [before, after, ...some],
      *texts() {
        yield before;
        for (const [index, item] of some.entries()) {
          if (index > 0) yield ",";
          yield* write(item);
        }
        yield after;
      },
    };
  }
}

const hasPoints = ({ points }: Stroke) => points.length > 0;

const strokeParts = (key: string, start: string, strokes: readonly Stroke[]) =>
  listParts(key, start, strokes.filter(hasPoints), (stroke) => [JSON.stringify(writeStroke(stroke))], 25);

function* pageParts(key: string, start: string, page: BoardPage, board: Size): Generator<FilePart> {
  const { background, backgroundImage, images, texts } = page;
  yield {
    key,
    of: [start, background, backgroundImage],
    *texts() {
      yield `${start}{"BackgroundArgb":${cssToArgb(background)},"BackgroundImagePngBase64":`;
      yield* backgroundImage === undefined ? ["null"] : pictureText(backgroundImage);
    },
  };
  yield* strokeParts(`${key}.strokes`, ',"Strokes":', page.strokes);
  let next = ',"Images":';
  if (images.length > 0) yield* listParts(`${key}.images`, next, images, imageText, 1);
  next = images.length > 0 ? ',"Texts":' : `${next}null,"Texts":`;
  if (texts.length > 0) {
    yield* listParts(`${key}.texts`, next, texts, (text) => [JSON.stringify(writeText(text))], 100);
  }
  next = texts.length > 0 ? "," : `${next}null,`;
  const end: Omit<
    BoardFilePage,
    "BackgroundArgb" | "BackgroundImagePngBase64" | "Strokes" | "Images" | "Texts"
  > = {
    ...writeCanvas(page, board),
    ProjectionWidthDip: page.projectionWidth ?? null,
    ProjectionHeightDip: page.projectionHeight ?? null,
  };
  const text = next + JSON.stringify(end).slice(1);
  yield { key: `${key}.end`, of: [text], texts: () => [text] };
}

/** Empty pages after the last inked one and the one in view are left out, and the whole board when it has no ink. */
function* subBoardParts(subBoard: SubBoard): Generator<FilePart> {
  const { pageIndex, width, height } = subBoard;
  const lastInked = subBoard.pages.findLastIndex((strokes) => strokes.some(hasPoints));
  if (lastInked < 0) return;
  const pages = subBoard.pages.slice(0, Math.min(Math.max(lastInked, pageIndex) + 1, maxSubBoardPages));
  const head: Omit<BoardFileSubBoard, "Pages"> = {
    CurrentPageIndex: clamp(pageIndex, 0, pages.length - 1),
    CanvasWidthDip: width >= 1 ? width : null,
    CanvasHeightDip: height >= 1 ? height : null,
  };
  const start = `,"BoardInBoard":${JSON.stringify(head).slice(0, -1)},"Pages":[`;
  for (const [index, strokes] of pages.entries()) {
    yield* strokeParts(`second.${index}`, index === 0 ? start : ",", strokes);
  }
  yield { key: "second.end", of: [], texts: () => ["]}"] };
}

/** The text of a board file; the canvas is the present one of the board. */
export function* fileParts(
  { pages, subBoard }: BoardDocument,
  canvasWidth: number,
  canvasHeight: number,
): Generator<FilePart> {
  const board = { width: canvasWidth, height: canvasHeight };
  for (const [index, page] of pages.entries()) {
    yield* pageParts(`${index}`, index === 0 ? '{"Pages":[' : ",", writtenPage(page), board);
  }
  yield { key: "pages.end", of: [], texts: () => ["]"] };
  if (subBoard) yield* subBoardParts(subBoard);
  yield { key: "end", of: [], texts: () => ["}"] };
}

/** The same in one piece, as it stands in a file: the host indents what it writes. */
export function writeQuillet(
  board: BoardDocument,
  canvasWidth: number,
  canvasHeight: number,
  pageCap = Number.POSITIVE_INFINITY,
): string {
  const pages = board.pages.slice(0, pageCap);
  const parts = [...fileParts({ ...board, pages }, canvasWidth, canvasHeight)];
  const file: BoardFile = JSON.parse(parts.flatMap((part) => [...part.texts()]).join(""));
  return JSON.stringify(file, null, 2);
}
