import { clamp } from "../../../../shared/clamp.ts";
import { isRecord, type JsonRecord } from "../../../../shared/json.ts";
import { isSignId } from "../../../../shared/phone.ts";
import type { Size } from "../../../../shared/size.ts";
import { argbToCss, opaqueCss } from "../../document/color.ts";
import type {
  BoardDocument,
  BoardPage,
  PageImage,
  PageText,
  PlacedItem,
  Stroke,
  StrokePoint,
  SubBoard,
} from "../../document/document.ts";
import { createPage, maxPages } from "../../document/pages.ts";
import { isVisibleBox } from "../../document/rotatedBox.ts";
import { type MeasureText, measureText } from "../../document/textLayout.ts";
import { raiseToText } from "../../document/texts.ts";
import { defaultHighlighterWidth, defaultPenWidth, isGuid, maxSubBoardPages } from "./format.ts";
import { createLongJson } from "./longJson.ts";
import { asLength, pick, pickFlag, pickLength, pickList, pickNumber, pickText } from "./values.ts";

interface BoardFileResult {
  document: BoardDocument;
  /** The file held more pages than were read. */
  truncated: boolean;
  /** Pages read. */
  loaded: number;
}

/** From the canvas that a page was written on to the present one. */
interface Fit {
  x: number;
  y: number;
  /** The factor of stroke widths. */
  ink: number;
}

const unfitted: Fit = { x: 1, y: 1, ink: 1 };
const scaleEpsilon = 1e-4;
const leastSide = 0.5;
const leastFont = 8;

const white = 0xffffffff;
const black = 0xff000000;
const defaultHighlighter = 0xfffdd835;
const defaultPen = 0xff1a1a1a;

function fitBetween(saved: Size, canvas: Size): Fit | undefined {
  if (saved.width < 1 || saved.height < 1 || !(canvas.width >= 1 && canvas.height >= 1)) return undefined;
  const x = canvas.width / saved.width;
  const y = canvas.height / saved.height;
  if (Math.abs(x - 1) < scaleEpsilon && Math.abs(y - 1) < scaleEpsilon) return undefined;
  return { x, y, ink: (x + y) / 2 };
}

/** Selections and edits find their item by its id, so no two of a document may share one. */
function createIds(): (stored: string) => string {
  const taken = new Set<string>();
  return (stored) => {
    const id = isGuid(stored) && !taken.has(stored) ? stored : crypto.randomUUID();
    taken.add(id);
    return id;
  };
}

/** A length that is absurd on the present canvas counts as missing too. */
const fitted = (length: number | undefined, factor: number) =>
  length === undefined ? undefined : asLength(length * factor);

function readPoints(record: JsonRecord, base: number, widths: unknown[], fit: Fit): StrokePoint[] {
  const entries = pickList(record, "Points");
  const points = new Array<StrokePoint>(entries.length);
  let count = 0;
  for (let index = 0; index < entries.length; index++) {
    const entry = entries[index];
    if (!isRecord(entry)) continue;
    const x = fitted(pickLength(entry, "X"), fit.x);
    const y = fitted(pickLength(entry, "Y"), fit.y);
    if (x === undefined || y === undefined) continue;
    const listed = fitted(asLength(widths[index]), fit.ink) ?? 0;
    const width = listed > 0 ? listed : base;
    points[count++] = {
      x,
      y,
      pressure: clamp(width / base, 0.02, 1),
      width,
    };
  }
  points.length = count;
  return points;
}

function readStroke(record: JsonRecord, fit: Fit): Stroke | undefined {
  const highlighter = pickFlag(record, "IsHighlighter");
  const stored = pickLength(record, "BaseWidth") ?? 0;
  const standard = highlighter ? defaultHighlighterWidth : defaultPenWidth;
  const base = (stored > 0.01 && fitted(stored, fit.ink)) || standard * fit.ink;
  const points = readPoints(record, base, highlighter ? [] : pickList(record, "Widths"), fit);
  if (points.length === 0) return undefined;
  const color = pickNumber(record, "ColorArgb");
  const shapeGroupId = pickText(record, "ShapeGroupId");
  const signClientId = pickText(record, "SignClientId");
  return {
    color: highlighter ? opaqueCss(color ?? defaultHighlighter) : argbToCss(color ?? defaultPen),
    size: base,
    kind: highlighter ? "highlighter" : "pen",
    pointer: "pen",
    points,
    baseWidth: base,
    ...(!highlighter && pickFlag(record, "GlassContour") ? { glass: true } : {}),
    ...(isGuid(shapeGroupId) ? { shapeGroupId } : {}),
    ...(isSignId(signClientId) ? { signClientId } : {}),
  };
}

function readStrokes(list: unknown[], fit: Fit): Stroke[] {
  return list.flatMap((entry) => (isRecord(entry) ? (readStroke(entry, fit) ?? []) : []));
}

function readItem(record: JsonRecord, fit: Fit | undefined, newId: (stored: string) => string): PlacedItem {
  const { x, y } = fit ?? unfitted;
  const side = (length: number) => (fit ? Math.max(leastSide, length) : length);
  return {
    id: newId(pickText(record, "Id")),
    centerX: (pickLength(record, "CenterX") ?? 0) * x,
    centerY: (pickLength(record, "CenterY") ?? 0) * y,
    width: side((pickLength(record, "Width") ?? 0) * x),
    height: side((pickLength(record, "Height") ?? 0) * y),
    angleDegrees: pickLength(record, "AngleDegrees") ?? 0,
    zIndex: Math.round(pickLength(record, "ZIndex") ?? 0),
    aboveInk: pickFlag(record, "IsAboveInk"),
  };
}

interface BoardReader {
  /** Takes the next stretch of the file's text. Fails when that isn't JSON. */
  push(stretch: string): void;
  /** None when the file has no pages. */
  end(): BoardFileResult | undefined;
}

/** Reads a board file of any length, fitted to the present canvas. */
export function createBoardReader(
  canvasWidth: number,
  canvasHeight: number,
  pageCap = maxPages,
  measure: MeasureText = measureText,
): BoardReader {
  const newId = createIds();

  function readImage(record: JsonRecord, fit: Fit | undefined): PageImage | undefined {
    const pngBase64 = pickText(record, "PngBase64");
    return pngBase64 ? { ...readItem(record, fit, newId), pngBase64 } : undefined;
  }

  function readText(record: JsonRecord, fit: Fit | undefined): PageText {
    const fontSize = pickLength(record, "FontSize") ?? 0;
    const text: PageText = {
      ...readItem(record, fit, newId),
      text: pickText(record, "Text"),
      fontFamily: pickText(record, "FontFamily"),
      fontSize: fit ? Math.max(leastFont, fitted(fontSize, Math.min(fit.x, fit.y)) ?? 0) : fontSize,
      fontBold: pickFlag(record, "FontBold"),
      color: argbToCss(pickNumber(record, "ColorArgb") ?? black),
    };
    // In another font or size the lines may break anew, and the last ones would be cut off.
    return isVisibleBox(text) ? raiseToText(text, measure) : text;
  }

  function readPage(record: JsonRecord): BoardPage {
    const saved = {
      width: pickLength(record, "CanvasWidthDip") ?? 0,
      height: pickLength(record, "CanvasHeightDip") ?? 0,
    };
    const fit = fitBetween(saved, { width: canvasWidth, height: canvasHeight });
    const page: BoardPage = {
      ...createPage(),
      background: argbToCss(pickNumber(record, "BackgroundArgb") || white),
      strokes: readStrokes(pickList(record, "Strokes"), fit ?? unfitted),
      images: pickList(record, "Images").flatMap((entry) =>
        isRecord(entry) ? (readImage(entry, fit) ?? []) : [],
      ),
      texts: pickList(record, "Texts").flatMap((entry) => (isRecord(entry) ? readText(entry, fit) : [])),
    };
    const backgroundImage = pickText(record, "BackgroundImagePngBase64");
    if (backgroundImage) page.backgroundImage = backgroundImage;
    const projectionWidth = pickLength(record, "ProjectionWidthDip") ?? -1;
    const projectionHeight = pickLength(record, "ProjectionHeightDip") ?? -1;
    if (projectionWidth >= 0) page.projectionWidth = projectionWidth * (fit?.x ?? 1);
    if (projectionHeight >= 0) page.projectionHeight = projectionHeight * (fit?.y ?? 1);
    return page;
  }

  const read: BoardPage[] = [];
  const json = createLongJson((entry) => read.push(readPage(isRecord(entry) ? entry : {})));
  return {
    push: json.push,
    end() {
      const file = json.end();
      const entries = isRecord(file) ? pickList(file, "Pages") : [];
      if (!isRecord(file) || entries.length === 0) return undefined;
      const pages = entries.slice(0, pageCap).map((entry) => read[Number(entry)]!);
      const document: BoardDocument = { pageIndex: 0, pages };
      const subBoard = readSubBoard(pick(file, "BoardInBoard"));
      if (subBoard) document.subBoard = subBoard;
      return { document, truncated: entries.length > pages.length, loaded: pages.length };
    },
  };
}

export function readQuillet(
  json: string,
  ...options: Parameters<typeof createBoardReader>
): BoardFileResult | undefined {
  const reader = createBoardReader(...options);
  reader.push(json.startsWith("\uFEFF") ? json.slice(1) : json);
  return reader.end();
}

/** Its strokes keep the size they were written in. */
function readSubBoard(record: unknown): SubBoard | undefined {
  if (!isRecord(record)) return undefined;
  const entries = pickList(record, "Pages").slice(0, maxSubBoardPages);
  if (entries.length === 0) return undefined;
  const side = (key: string) => {
    const length = pickLength(record, key) ?? 0;
    return length >= 1 ? length : 0;
  };
  const pageIndex = Math.round(pickLength(record, "CurrentPageIndex") ?? 0);
  return {
    pageIndex: clamp(pageIndex, 0, entries.length - 1),
    width: side("CanvasWidthDip"),
    height: side("CanvasHeightDip"),
    pages: entries.map((entry) => (Array.isArray(entry) ? readStrokes(entry, unfitted) : [])),
  };
}
