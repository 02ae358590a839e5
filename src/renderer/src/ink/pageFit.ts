import type { Size } from "../../../shared/size.ts";
import type {
  BoardPage,
  PageFit,
  PageImage,
  PageText,
  Point,
  Stroke,
  StrokePoint,
} from "../document/document.ts";
import { isBlank } from "../document/pages.ts";
import { shownText, writtenText } from "../document/shownText.ts";
import { isTooSmall } from "../document/textLayout.ts";
import { retypedText, settledText } from "../document/texts.ts";
import { inkWidth } from "./width.ts";

/*
 * A page is kept as it was written, with the size of the board it was written on. While it is in view it is fitted to
 * the present board, always from what was written: a size that comes back gives the page back as it was, whatever
 * sizes lay in between. Undo steps and files hold pages as they were written.
 */

/** From one board to another. */
interface Scale extends Point {
  readonly ink: number;
}

type Records = Stroke | PageImage | PageText;

/** What becomes of the records of a page. */
interface Change {
  stroke(stroke: Stroke): Stroke;
  image(image: PageImage): PageImage;
  text(text: PageText): PageText;
}

const sameRatio = 1e-4;
const leastSide = 0.5;

/** None between sizes that are the same, or where one isn't known. */
function scaleBetween(from: Size, to: Size): Scale | undefined {
  if (!(Math.min(from.width, from.height, to.width, to.height) >= 1)) return undefined;
  const [x, y] = [to.width / from.width, to.height / from.height];
  if (Math.max(Math.abs(x - 1), Math.abs(y - 1)) < sameRatio) return undefined;
  return { x, y, ink: (x + y) / 2 };
}

const backwards = ({ x, y, ink }: Scale): Scale => ({ x: 1 / x, y: 1 / y, ink: 1 / ink });

/** Texts have ways of their own. */
function scaling({ x, y, ink }: Scale, text: Change["text"]): Change {
  return {
    stroke(stroke) {
      let points: StrokePoint[] | undefined;
      const { points: _, ...look } = stroke;
      return {
        ...look,
        size: stroke.size * ink,
        ...(stroke.baseWidth && { baseWidth: stroke.baseWidth * ink }),
        // When it is first painted or touched. While a window's edge is dragged most strokes of a full page never are.
        get points() {
          points ??= stroke.points.map((point) => ({
            x: point.x * x,
            y: point.y * y,
            pressure: point.pressure,
            width: inkWidth(stroke, point) * ink,
          }));
          return points;
        },
      };
    },
    image: (image) => ({
      ...image,
      centerX: image.centerX * x,
      centerY: image.centerY * y,
      width: image.width * x,
      height: image.height * y,
    }),
    text,
  };
}

/** The same, with every picture large enough to be seen. */
function fitting(scale: Scale, text: Change["text"]): Change {
  const scaled = scaling(scale, text);
  return {
    ...scaled,
    image(image) {
      const fitted = scaled.image(image);
      const { width, height } = fitted;
      return { ...fitted, width: Math.max(leastSide, width), height: Math.max(leastSide, height) };
    },
  };
}

/** Asks for each record only once, and notes what it came from. */
function remembering(change: Change, results: PageFit["shown"], sources: PageFit["written"]): Change {
  const once =
    <Each extends Records>(make: (record: Each) => Each) =>
    (record: Each): Each => {
      const known = results.get(record) as Each | undefined;
      if (known) return known;
      const made = make(record);
      results.set(record, made);
      sources.set(made, record);
      return made;
    };
  return { stroke: once(change.stroke), image: once(change.image), text: once(change.text) };
}

/**
 * The text as it is on a board that is larger by that scale. Earlier versions stored what was typed on a larger board in
 * fonts smaller than any is drawn in. There it is as large as it was, and has no scale.
 */
function textOn(text: PageText, scale: Scale): PageText {
  const growth = Math.min(scale.x, scale.y);
  return growth > 1 && isTooSmall(text) ? retypedText(text, scale, growth) : shownText(text, scale);
}

const textBackFrom = (text: PageText, back: Scale): PageText =>
  text.scale ? writtenText(text, back) : retypedText(text, back, Math.max(back.x, back.y));

const changedLists = ({ strokes, images, texts }: BoardPage, change: Change) => ({
  strokes: strokes.map(change.stroke),
  images: images.map(change.image),
  texts: texts.map(change.text),
});

/** The page as it was written; what was changed on a fitted one goes back with the rest. */
export function writtenPage(page: BoardPage): BoardPage {
  const { fit, ...others } = page;
  if (!fit) return page;
  const back = backwards(scaleBetween(fit, page)!);
  const { width, height } = fit;
  const change = scaling(back, (text) => {
    const written = textBackFrom(text, back);
    fit.typed.set(written, text);
    return written;
  });
  return {
    ...others,
    ...changedLists(page, remembering(change, fit.written, fit.shown)),
    width,
    height,
  };
}

/** A copy of the page for another board, where that is needed. */
export function fittedPage(page: BoardPage, { width, height }: Size): BoardPage {
  const written = writtenPage(page);
  const scale = scaleBetween(written, { width, height });
  if (!scale) return written;
  const { projectionWidth, projectionHeight } = written;
  const change = fitting(scale, (text) => settledText(text, scale));
  return {
    ...written,
    ...changedLists(written, change),
    width,
    height,
    ...(projectionWidth && { projectionWidth: projectionWidth * scale.x }),
    ...(projectionHeight && { projectionHeight: projectionHeight * scale.y }),
  };
}

/** Fits pages for good, where none of them keeps the size that it is laid out for. */
export const refitPages = (pages: readonly BoardPage[], board: Size): BoardPage[] =>
  pages.map((page) => ({ ...fittedPage(page, board), width: 0, height: 0 }));

/** Has the page as it was written again. */
export function restPage(page: BoardPage): void {
  const written = writtenPage(page);
  delete page.fit;
  Object.assign(page, written);
}

/**
 * Fits the page to the board for as long as it is in view. `before` is the page in whose place it has come, as by an
 * undo: records that both have are the same ones again, or all of them would have to be painted anew. `typed` are the
 * texts that were typed on this board, by what they are written as.
 */
export function showPage(
  page: BoardPage,
  { width, height }: Size,
  before = page,
  typed = new WeakMap<PageText, PageText>(),
): void {
  const board = { width, height };
  if (isBlank(page) && !page.backgroundImage) {
    delete page.fit;
    Object.assign(page, board);
  }
  if (!scaleBetween(page, board)) return;
  const known = before.fit && !scaleBetween(before, board) ? before.fit : undefined;
  restPage(page);
  const scale = scaleBetween(page, board);
  if (!scale) return;
  const home = { width: page.width, height: page.height };
  const fit =
    known?.width === home.width && known.height === home.height
      ? known
      : { ...home, stretch: scale, shown: new WeakMap(), written: new WeakMap(), typed };
  const change = fitting(scale, (text) => typed.get(text) ?? textOn(text, scale));
  Object.assign(page, changedLists(page, remembering(change, fit.shown, fit.written)), board, { fit });
}
