import type { Size } from "../../../shared/size.ts";
import type { BoardDocument, PageText, Stroke } from "../document/document.ts";
import { currentPage } from "../document/pages.ts";
import { restPage, showPage } from "../ink/pageFit.ts";

/**
 * Keeps the page in view fitted to the board, and every other one as it was written. Called whenever either may have
 * changed; `replaced` hears of the strokes that lie on the page in the place of the old ones, one for one.
 */
export function createPageInView(
  doc: BoardDocument,
  replaced: (old: readonly Stroke[], next: readonly Stroke[]) => void,
): (board: Size) => void {
  let inView = currentPage(doc);
  let board: Size = { width: 0, height: 0 };
  /** Texts as they were typed on this board, by what they are written as. They would come back smaller. */
  let typed = new WeakMap<PageText, PageText>();

  return ({ width, height }) => {
    if (board.width !== width || board.height !== height) typed = new WeakMap();
    board = { width, height };
    // New pages, and those of files that name no size, are written on this board.
    for (const page of doc.pages) if (page.width < 1) Object.assign(page, { width, height });
    const page = currentPage(doc);
    const { strokes } = page;
    const wasTurned = doc.pages.includes(inView);
    showPage(page, board, wasTurned ? page : inView, typed);
    replaced(strokes, page.strokes);
    if (inView !== page) restPage(inView);
    inView = page;
  };
}
