import { wait } from "../../../../shared/wait.ts";
import type { BoardDocument, BoardPage } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { copyDocument, createPage, currentPage, maxPages } from "../../document/pages.ts";

/** An opened PDF. */
export interface Slides {
  count: number;
  /** The page of that number from 1, fitted into a size in dip over the colour, as a PNG in base64. */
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
  documentChanged(): void;
  report(current: number, total: number): void;
  cancelled(): boolean;
}

/** How many slides the board has room for. */
export function roomFor({ pages }: BoardDocument, { replace, keepWritingPage }: ImportPlan): number {
  return maxPages - (replace ? Number(keepWritingPage) : pages.length);
}

/**
 * Adds the slides one by one, each shown as it arrives, and answers how many. None stays after a cancel or a failure.
 * The writing boards work on meanwhile and may insert pages, so pages are told apart by identity, never by number.
 */
export async function addSlides(host: ImportHost, slides: Slides, plan: ImportPlan): Promise<number> {
  const { doc, history } = host;
  const before = new Set(doc.pages);
  const inView = currentPage(doc);
  const undoCopy = copyDocument(doc);
  const room = roomFor(doc, plan);
  const total = Math.min(slides.count, room);
  const added: BoardPage[] = [];

  function settle(stays: (page: BoardPage) => boolean, shown: BoardPage, front: BoardPage[] = []) {
    doc.pages = [...front, ...doc.pages.filter(stays)];
    if (doc.pages.length === 0) doc.pages.push(createPage());
    doc.pageIndex = Math.max(0, doc.pages.indexOf(shown));
  }

  const isFull = () => doc.pages.filter((page) => !before.has(page)).length >= room;

  // An undo would put copies in the place of the pages, and a step taken now would bring cancelled slides back.
  const resume = history.pause();
  let complete = false;
  try {
    while (added.length < total && !isFull() && !host.cancelled()) {
      host.report(added.length + 1, total);
      const backgroundImage = await slides.render(added.length + 1, plan.size, plan.boardColor);
      if (host.cancelled() || isFull()) break;
      host.finishWork();
      const page = { ...createPage(), ...plan.size, backgroundImage };
      added.push(page);
      doc.pageIndex = doc.pages.push(page) - 1;
      host.documentChanged();
      await wait(0);
    }
    complete = added.length > 0 && !host.cancelled();
  } finally {
    host.finishWork();
    resume();
    if (!complete) {
      // What a phone has put on a slide meanwhile doesn't go with it.
      inView.images.push(...added.flatMap(({ images }) => images));
      inView.texts.push(...added.flatMap(({ texts }) => texts));
      settle((page) => !added.includes(page), inView);
      host.documentChanged();
    }
  }
  if (!complete) return 0;
  settle((page) => !plan.replace || !before.has(page), added[0]!, plan.keepWritingPage ? [createPage()] : []);
  if (!plan.replace) history.keep(undoCopy);
  return added.length;
}
