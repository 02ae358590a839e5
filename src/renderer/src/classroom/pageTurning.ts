import type { BoardDocument, BoardPage } from "../board/document.ts";
import type { BoardHistory } from "../board/history.ts";
import { deletePage } from "../board/pages.ts";
import { type MessageKey, text } from "../language.ts";
import { ask, type PromptMark } from "../ui/prompt.ts";

export interface PageTurningHost {
  doc: BoardDocument;
  history: Pick<BoardHistory, "clear">;
  commitTexts(): void;
  /** The page in view is another one, or holds other things. */
  documentChanged(): void;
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

/** A notice with one button. */
export async function tell(body: MessageKey, mark: PromptMark = "info", ...args: number[]): Promise<void> {
  await ask({
    title: text("app.name"),
    body: text(body, ...args),
    mark,
    choices: [{ id: "ok", label: text("common.ok") }],
  });
}

export function createPageTurning(host: PageTurningHost): PageTurning {
  const { doc, history } = host;
  let removing = false;

  function show(index: number): void {
    if (index === doc.pageIndex || !(index in doc.pages)) return;
    host.commitTexts();
    doc.pageIndex = index;
    host.documentChanged();
  }

  async function confirmAndRemove(page: BoardPage, index: number): Promise<void> {
    if (index === 0 && host.boardsPlaced())
      return tell("message.cannot_delete_hid_recording_page", "blocked");
    if (doc.pages.length === 1) return tell("message.cannot_delete_last_page", "blocked");
    const answer = await ask({
      title: text("dialog.delete_page_title"),
      body: text("dialog.delete_page_confirm", index + 1),
      mark: "question",
      choices: [
        { id: "ok", label: text("common.yes") },
        { id: "cancel", label: text("common.no") },
      ],
      focus: "cancel",
    });
    if (answer !== "ok") return;
    host.commitTexts();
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
      removing = true;
      try {
        await confirmAndRemove(page, index);
      } finally {
        removing = false;
      }
    },
  };
}
