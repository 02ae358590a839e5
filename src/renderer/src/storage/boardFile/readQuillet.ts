/*
 * Turns the JSON text of a board file into a BoardDocument, putting defaults in place of missing
 * or malformed values, while text that isn't JSON throws. Stretches of text go to createLongJson,
 * which hands back the entries of the lists below the top record one at a time; each becomes a
 * page at once and waits in an array. After the last stretch, the remaining frame names those
 * pages by number, and from it the document and its sub-board are put together. One register of
 * ids serves all images and texts.
 */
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
import { type MeasureText, measureText } from "../../document/textLayout.ts";
import { raiseToText, widenToText } from "../../document/texts.ts";
import { refitPages } from "../../ink/pageFit.ts";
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

/** Where what a file claims is measured: lengths that are absurd on such a board count as missing. */
const usualBoard: Size = { width: 1920, height: 1080 };

/**
 * Fallbacks as unsigned AARRGGBB, each with full alpha: white for a page, black for a text, the
 * other two for strokes.
 */
const white = 0xffffffff;
const black = 0xff000000;
const defaultHighlighter = 0xfffdd835;
const defaultPen = 0xff1a1a1a;

/** Selections and edits find their item by its id, so no two of a document may share one. */
function createIds(): (stored: string) => string {
  const taken = new Set<string>();
  return (stored) => {
    // Of two items with the same id the first one read keeps it, and the later one gets a fresh
    // id.
    const id = isGuid(stored) && !taken.has(stored) ? stored : crypto.randomUUID();
    taken.add(id);
    return id;
  };
}

/** How much larger than in its file a page is on a usual board. */
const growthOf = ({ width, height }: Size) =>
  width >= 1 && height >= 1 ? Math.max(1, usualBoard.width / width, usualBoard.height / height) : 1;

/** The length, unless it would be absurd there. */
const sound = (length: number | undefined, growth: number) =>
  length !== undefined && asLength(length * growth) !== undefined ? length : undefined;

/**
 * Checks each length at the size it would have on a usual board, but returns it as written. On a
 * 960 by 540 canvas growth is 2, so an X of 600000 would become 1200000, beyond the limit of a
 * million, and the point is dropped.
 */
function readPoints(record: JsonRecord, base: number, widths: unknown[], growth: number): StrokePoint[] {
  const entries = pickList(record, "Points");
  const points = new Array<StrokePoint>(entries.length);
  let count = 0;
  for (let index = 0; index < entries.length; index++) {
    const entry = entries[index];
    if (!isRecord(entry)) continue;
    const x = sound(pickLength(entry, "X"), growth);
    const y = sound(pickLength(entry, "Y"), growth);
    if (x === undefined || y === undefined) continue;
    // Widths go by the place in the file, not by count, so a dropped point doesn't shift the
    // widths of those after it.
    const listed = sound(asLength(widths[index]), growth) ?? 0;
    const width = listed > 0 ? listed : base;
    // With a base of 4, a listed width of 2 gives pressure 0.5. A width of 0 or none gives the
    // base and pressure 1, and a width of 6 stays 6 while its pressure stops at 1.
    points[count++] = {
      x,
      y,
      pressure: clamp(width / base, 0.02, 1),
      width,
    };
  }
  // The array was made for all entries; without this cut, dropped points would leave holes at its
  // end.
  points.length = count;
  return points;
}

function readStroke(record: JsonRecord, growth: number): Stroke | undefined {
  const highlighter = pickFlag(record, "IsHighlighter");
  const stored = sound(pickLength(record, "BaseWidth"), growth) ?? 0;
  const standard = highlighter ? defaultHighlighterWidth : defaultPenWidth;
  // The base is a divisor in readPoints, so zero, negative and tiny values give way to the
  // standard width.
  const base = stored > 0.01 ? stored : standard;
  // A highlighter gets no list of widths, so each of its points takes the base.
  const points = readPoints(record, base, highlighter ? [] : pickList(record, "Widths"), growth);
  if (points.length === 0) return undefined;
  // Colours need pickNumber: opaque ones are above four billion, which pickLength would count as
  // missing.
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

function readStrokes(list: unknown[], growth = 1): Stroke[] {
  // An empty list in flatMap adds nothing, so entries that aren't records and strokes without
  // usable points vanish.
  return list.flatMap((entry) => (isRecord(entry) ? (readStroke(entry, growth) ?? []) : []));
}

/**
 * The angle and the z-index pass the same limit as lengths: beyond a million they become 0.
 */
function readItem(record: JsonRecord, newId: (stored: string) => string): PlacedItem {
  return {
    id: newId(pickText(record, "Id")),
    centerX: pickLength(record, "CenterX") ?? 0,
    centerY: pickLength(record, "CenterY") ?? 0,
    width: pickLength(record, "Width") ?? 0,
    height: pickLength(record, "Height") ?? 0,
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

/** Reads a board file of any length. Its pages stay as they were written, each with the size of its canvas. */
export function createBoardReader(pageCap = maxPages, measure: MeasureText = measureText): BoardReader {
  // Shared by all pages, so that ids are unique across the document and not just within a page.
  const newId = createIds();

  function readImage(record: JsonRecord): PageImage | undefined {
    const pngBase64 = pickText(record, "PngBase64");
    // An image without data is dropped before readItem runs, so it takes up no id.
    return pngBase64 ? { ...readItem(record, newId), pngBase64 } : undefined;
  }

  function readText(record: JsonRecord): PageText {
    const text: PageText = {
      ...readItem(record, newId),
      text: pickText(record, "Text"),
      fontFamily: pickText(record, "FontFamily"),
      fontSize: pickLength(record, "FontSize") ?? 0,
      fontBold: pickFlag(record, "FontBold"),
      color: argbToCss(pickNumber(record, "ColorArgb") ?? black),
    };
    // In the fonts of another computer the lines may break anew, and the last ones would be cut off.
    return raiseToText(widenToText(text, measure), measure);
  }

  function readPage(record: JsonRecord): BoardPage {
    const canvas = {
      width: pickLength(record, "CanvasWidthDip") ?? 0,
      height: pickLength(record, "CanvasHeightDip") ?? 0,
    };
    // The canvas replaces what createPage gives only when both sides are at least 1. A background
    // of 0 counts as missing, hence || and not ??.
    const page: BoardPage = {
      ...createPage(),
      ...(Math.min(canvas.width, canvas.height) >= 1 ? canvas : {}),
      background: argbToCss(pickNumber(record, "BackgroundArgb") || white),
      strokes: readStrokes(pickList(record, "Strokes"), growthOf(canvas)),
      images: pickList(record, "Images").flatMap((entry) =>
        isRecord(entry) ? (readImage(entry) ?? []) : [],
      ),
      texts: pickList(record, "Texts").flatMap((entry) => (isRecord(entry) ? readText(entry) : [])),
    };
    const backgroundImage = pickText(record, "BackgroundImagePngBase64");
    if (backgroundImage) page.backgroundImage = backgroundImage;
    // The -1 sets a missing size apart from a stored 0, which is kept.
    const projectionWidth = pickLength(record, "ProjectionWidthDip") ?? -1;
    const projectionHeight = pickLength(record, "ProjectionHeightDip") ?? -1;
    if (projectionWidth >= 0) page.projectionWidth = projectionWidth;
    if (projectionHeight >= 0) page.projectionHeight = projectionHeight;
    return page;
  }

  const read: BoardPage[] = [];
  // Each entry must add exactly one page, even when it isn't a record, because end() finds pages
  // by the number that the entry got on arrival.
  const json = createLongJson((entry) => read.push(readPage(isRecord(entry) ? entry : {})));
  return {
    push: json.push,
    end() {
      const file = json.end();
      const entries = isRecord(file) ? pickList(file, "Pages") : [];
      if (!isRecord(file) || entries.length === 0) return undefined;
      // The entries are now numbers into the array of pages. The cap applies only here, so pages
      // beyond it have been parsed too: of 5 entries with a cap of 3, loaded is 3 and truncated is
      // true.
      const pages = entries.slice(0, pageCap).map((entry) => read[Number(entry)]!);
      const document: BoardDocument = { pageIndex: 0, pages };
      const subBoard = readSubBoard(pick(file, "BoardInBoard"));
      if (subBoard) document.subBoard = subBoard;
      return { document, truncated: entries.length > pages.length, loaded: pages.length };
    },
  };
}

/** Reads a board file that is one text, and fits its pages to the canvas. */
export function readQuillet(
  json: string,
  canvasWidth: number,
  canvasHeight: number,
  ...options: Parameters<typeof createBoardReader>
): BoardFileResult | undefined {
  const reader = createBoardReader(...options);
  // JSON.parse doesn't take a byte order mark for a blank and would throw.
  reader.push(json.startsWith("\uFEFF") ? json.slice(1) : json);
  const result = reader.end();
  if (!result) return undefined;
  // Only the main pages are fitted; the sub-board passes through unchanged.
  const pages = refitPages(result.document.pages, { width: canvasWidth, height: canvasHeight });
  return { ...result, document: { ...result.document, pages } };
}

/** Its strokes keep the size they were written in. */
function readSubBoard(record: unknown): SubBoard | undefined {
  if (!isRecord(record)) return undefined;
  const entries = pickList(record, "Pages").slice(0, maxSubBoardPages);
  if (entries.length === 0) return undefined;
  // Each side is judged by itself, and 0 stands for an unknown one.
  const side = (key: string) => {
    const length = pickLength(record, key) ?? 0;
    return length >= 1 ? length : 0;
  };
  const pageIndex = Math.round(pickLength(record, "CurrentPageIndex") ?? 0);
  // The index is held within the pages kept: of 60 pages 50 remain, and a stored index of 55
  // becomes 49. An entry that isn't a list becomes an empty page, so that the index still points
  // to the right one.
  return {
    pageIndex: clamp(pageIndex, 0, entries.length - 1),
    width: side("CanvasWidthDip"),
    height: side("CanvasHeightDip"),
    pages: entries.map((entry) => (Array.isArray(entry) ? readStrokes(entry) : [])),
  };
}
