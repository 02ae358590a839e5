import type { BoardDocument, BoardPage } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { createPage, isBlank, maxPages } from "../../document/pages.ts";
import { writtenPage } from "../../ink/pageFit.ts";

export interface WritingPageHost {
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember">;
  paint(): void;
  updateLabel(): void;
}

/** A number that changes with what a page holds, on whatever display it is shown. */
function contentSig(shown: BoardPage): number {
  const page = writtenPage(shown);
  let sig = 1;
  const mix = (value: number) => {
    sig = Math.imul(sig, 31) + value;
  };
  mix(page.strokes.length);
  for (const stroke of page.strokes) {
    mix(stroke.points.length);
    mix(stroke.kind === "highlighter" ? 1 : 0);
    mix(stroke.size);
    for (let at = 0; at < stroke.color.length; at++) mix(stroke.color.charCodeAt(at));
  }
  mix(page.backgroundImage?.length ?? 0);
  mix(page.images.length);
  mix(page.texts.length);
  for (const item of page.texts) mix(item.text.length);
  return sig;
}

/**
 * Keeps the first page free for the writing boards: work that was there when they came moves back by one page.
 * Called with whether any board has a place on the screen, after every change of the boards.
 */
export function createWritingPage(host: WritingPageHost): (boardsPlaced: boolean) => void {
  const { doc, history } = host;
  let inUse = false;
  /** What the page held when the boards left it; unchanged, it takes them back. */
  let left: number | undefined;

  function adopt(): boolean {
    const first = doc.pages[0];
    if (!first || isBlank(first) || contentSig(first) === left) return true;
    if (doc.pages.length >= maxPages) return false;
    history.remember(doc);
    doc.pages.unshift(createPage());
    doc.pageIndex++;
    host.paint();
    host.updateLabel();
    return true;
  }

  return (boardsPlaced) => {
    if (boardsPlaced) {
      inUse ||= adopt();
      return;
    }
    const first = doc.pages[0];
    if (inUse && first) left = contentSig(first);
    inUse = false;
  };
}
