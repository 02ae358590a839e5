import type { BoardDocument, BoardPage } from "../document/document.ts";
import type { BoardHistory } from "../document/history.ts";
import { deletePage } from "../document/pages.ts";
import { text } from "../language.ts";
import { notify } from "../ui/notice.ts";
import { ask } from "../ui/prompt.ts";

interface PageTurningHost {
  doc: BoardDocument;
  history: Pick<BoardHistory, "clear">;
  finishWork(): void;
  /** The page in view is another one, or holds other things. */
  documentChanged(): void;
  beforeRemoval(): void;
  /** What phones send waits until the question is answered. */
  withoutArrivals<Answer>(question: () => Promise<Answer>): Promise<Answer>;
  /** Whether writing boards use the first page. */
  boardsPlaced(): boolean;
}

export interface PageTurning {
  show(index: number): void;
  /** The first page, the only one that boards write on. */
  showWritingPage(): void;
  /** Asks first. */
  remove(index: number): Promise<void>;
}

export function createPageTurning(host: PageTurningHost): PageTurning {
  const { doc, history } = host;
  let removing = false;

  function show(index: number): void {
    if (index === doc.pageIndex || !(index in doc.pages)) return;
    host.finishWork();
    doc.pageIndex = index;
    host.documentChanged();
  }

  async function confirmAndRemove(page: BoardPage, index: number): Promise<void> {
    if (index === 0 && host.boardsPlaced()) {
      return notify("message.cannot_delete_hid_recording_page", { mark: "blocked" });
    }
    if (doc.pages.length === 1) return notify("message.cannot_delete_last_page", { mark: "blocked" });
    const answer = await host.withoutArrivals(() =>
      ask({
        title: text("dialog.delete_page_title"),
        body: text("dialog.delete_page_confirm", index + 1),
        mark: "question",
        choices: [
          { id: "ok", label: text("common.yes") },
          { id: "cancel", label: text("common.no") },
        ],
        focus: "cancel",
      }),
    );
    if (answer !== "ok") return;
    host.finishWork();
    // A board may have put a page before this one while the question was open.
    if (!deletePage(doc, doc.pages.indexOf(page))) return;
    history.clear();
    host.documentChanged();
  }

  return {
    show,
    showWritingPage: () => show(0),
    async remove(index) {
      const page = doc.pages[index];
      if (!page || removing) return;
      host.beforeRemoval();
      removing = true;
      try {
        await confirmAndRemove(page, index);
      } finally {
        removing = false;
      }
    },
  };
}
