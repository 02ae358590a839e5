import { wait } from "../../../../shared/wait.ts";
import { newTextColor } from "../../document/color.ts";
import type { BoardDocument, BoardPage } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { createPage, currentPage, isBlank, maxPages } from "../../document/pages.ts";
import { fittedPage, writtenPage } from "../../ink/pageFit.ts";

/** An opened PDF. */
export interface Slides {
  count: number;
  /** The page of that number from 1, fitted into a size in dip over the colour, as a page keeps its background picture. */
  render(number: number, size: { width: number; height: number }, boardColor: string): Promise<string>;
  close(): Promise<void>;
}

export interface ImportPlan {
  replace: boolean;
  /** The writing boards need an empty page in front of the slides. */
  keepWritingPage: boolean;
  size: { width: number; height: number };
  boardColor: string;
}

export interface ImportHost {
  doc: BoardDocument;
  history: Pick<BoardHistory, "pause" | "keep">;
  /** Keeps what is being written, before another page comes into view. */
  finishWork(): void;
  /** Another page is in view. */
  documentChanged(): void;
  /** Pages came, and whoever writes on the one in view writes on. */
  contentChanged(): void;
  report(current: number, total: number): void;
  cancel: AbortSignal;
}

/** While one is packed, the next is painted. */
const slidesAtOnce = 2;

/** How many slides the board has room for. */
export function roomFor({ pages }: BoardDocument, { replace, keepWritingPage }: ImportPlan): number {
  return maxPages - (replace ? Number(keepWritingPage) : pages.length);
}

/**
 * Adds the slides one by one, each shown as it arrives, and answers how many. None stays after a cancel or a failure.
 * The writing boards work on meanwhile and may insert pages, so pages are told apart by identity, never by number.
 */
export async function addSlides(
  host: ImportHost,
  opening: Promise<Slides>,
  plan: ImportPlan,
): Promise<number> {
  const { doc, history, cancel } = host;
  const before = new Set(doc.pages);
  const inView = currentPage(doc);
  const there = new Set(doc.pages.flatMap(({ images, texts }) => [...images, ...texts]).map(({ id }) => id));
  const added: BoardPage[] = [];
  /** There before the file is open, so that nothing new is written on pages that are to go. */
  const writingPage = plan.keepWritingPage ? createPage() : undefined;

  const isFull = () => doc.pages.filter((page) => !plan.replace || !before.has(page)).length >= maxPages;

  /** What lies on one page as it lies on another. Texts in the colour that shows on the one get that of the other. */
  function movedPage(from: BoardPage, to: BoardPage): BoardPage {
    const page = fittedPage(from, to);
    const [before, color] = [newTextColor(from, plan.boardColor), newTextColor(to, plan.boardColor)];
    const texts = page.texts.map((text) => (text.color === before ? { ...text, color } : text));
    return { ...page, texts };
  }

  /** What a cancel, an undo or the end of the program leaves. Whatever a phone has put on a slide doesn't go with it. */
  function withoutSlides(): BoardDocument {
    const pages = doc.pages.filter(
      (page) => !added.includes(page) && !(page === writingPage && isBlank(page)),
    );
    const shown = pages.includes(currentPage(doc)) ? currentPage(doc) : inView;
    const pageIndex = Math.max(0, pages.indexOf(shown));
    const home = writtenPage(inView);
    const slides = added.map((slide) => movedPage(slide, home));
    const images = [...home.images, ...slides.flatMap((slide) => slide.images)];
    const texts = [...home.texts, ...slides.flatMap((slide) => slide.texts)];
    return {
      ...doc,
      pageIndex,
      pages: pages.map((page) => (page === inView ? { ...home, images, texts } : page)),
    };
  }

  /** Phones were told that it is on the board, and a board's keys turn the pages meanwhile. */
  function keepArrivals(slide: BoardPage) {
    const isNew = ({ id }: { id: string }) => !there.has(id);
    for (const page of before) {
      const came = { images: page.images.filter(isNew), texts: page.texts.filter(isNew) };
      const { images, texts } = movedPage(writtenPage({ ...page, strokes: [], ...came }), slide);
      slide.images.push(...images);
      slide.texts.push(...texts);
    }
  }

  function add(slide: BoardPage) {
    // A board that writes has turned to its page, and is left there.
    const follows = currentPage(doc) === (added.at(-1) ?? inView);
    if (follows) host.finishWork();
    added.push(slide);
    doc.pages.push(slide);
    if (!follows) return host.contentChanged();
    doc.pageIndex = doc.pages.length - 1;
    host.documentChanged();
  }

  const cancelled = new Promise<undefined>((resolve) => {
    cancel.addEventListener("abort", () => resolve(undefined));
  });
  // An undo would put copies in the place of the pages.
  const resume = history.pause(withoutSlides);
  let complete = false;
  try {
    if (writingPage) {
      host.finishWork();
      doc.pages.unshift(writingPage);
      doc.pageIndex++;
    }
    // A large file or slide may take seconds, and Cancel waits for neither.
    const slides = await Promise.race([opening, cancelled]);
    if (!slides) return 0;
    const total = Math.min(slides.count, roomFor(doc, plan));
    const coming: Promise<string>[] = [];
    while (added.length < total && !isFull() && !cancel.aborted) {
      host.report(added.length + 1, total);
      while (coming.length < slidesAtOnce && added.length + coming.length < total) {
        const slide = slides.render(added.length + coming.length + 1, plan.size, plan.boardColor);
        // After a cancel nobody waits for it.
        slide.catch(() => {});
        coming.push(slide);
      }
      const backgroundImage = await Promise.race([coming.shift()!, cancelled]);
      if (!backgroundImage || cancel.aborted || isFull()) break;
      add({ ...createPage(), ...plan.size, backgroundImage });
      await wait(0);
    }
    complete = added.length > 0 && !cancel.aborted;
  } finally {
    host.finishWork();
    resume();
    if (!complete) {
      Object.assign(doc, withoutSlides());
      host.documentChanged();
    }
  }
  if (!complete) return 0;
  if (plan.replace) {
    keepArrivals(added[0]!);
    doc.pages = doc.pages.filter((page) => !before.has(page));
  } else history.keep(withoutSlides());
  doc.pageIndex = doc.pages.indexOf(added[0]!);
  return added.length;
}
