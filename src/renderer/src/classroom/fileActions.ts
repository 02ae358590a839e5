import type { BoardApi } from "../../../shared/channels.ts";
import type { GridKind } from "../../../shared/config.ts";
import type { SessionSnapshot } from "../../../shared/files.ts";
import type { BoardDocument } from "../board/document.ts";
import { documentHasContent, readQuillet, writeQuillet } from "../board/file/index.ts";
import type { BoardHistory } from "../board/history.ts";
import { replaceDocument } from "../board/pages.ts";
import { pagesToPdf } from "../board/pdf.ts";
import { boardBox } from "../board/zoom.ts";
import { type MessageKey, text } from "../language.ts";
import { ask, type PromptMark } from "../ui/prompt.ts";

type FileApi = Pick<
  BoardApi,
  "pickSave" | "writeSave" | "cancelSave" | "openBoard" | "sessionSave" | "sessionLoad" | "sessionDelete"
>;

export interface FileActionsHost {
  api: FileApi;
  doc: BoardDocument;
  history: BoardHistory;
  /** Its layout size is the board area. */
  canvas: HTMLCanvasElement;
  color(): string;
  grid(): GridKind;
  closeChrome(): void;
  /** After the document was replaced: drops live ink and selection and repaints everything. */
  replaced(): void;
}

export interface FileActions {
  /** True when the board was saved. */
  save(): Promise<boolean>;
  /** Remembers the board area's size while it is a usable one. */
  noteCanvas(): void;
  /** Stores the work for the next start; false when it could not be stored and the user wants to stay. */
  captureExit(): Promise<boolean>;
  offerSession(): Promise<void>;
  open(): Promise<void>;
}

interface Size {
  width: number;
  height: number;
}

/** Below this a window is on its way in or out, and its size says nothing about the board. */
const leastSide = 64;
const usable = (size: Size) => size.width >= leastSide && size.height >= leastSide;
const pageCap = 100;

const notify = (title: MessageKey, body: MessageKey, mark: PromptMark, ...args: number[]) =>
  ask({
    title: text(title),
    body: text(body, ...args),
    mark,
    choices: [{ id: "ok", label: text("dialog.ok") }],
  });

/** What shall become of the work on the board before something else takes its place. */
const askAboutWork = () =>
  ask({
    title: text("dialog.open_file_title"),
    body: text("dialog.unsaved_prompt"),
    mark: "question",
    choices: [
      { id: "save", label: text("dialog.save_btn") },
      { id: "discard", label: text("common.dont_save") },
      { id: "cancel", label: text("common.cancel") },
    ],
  });

export function createFileActions(host: FileActionsHost): FileActions {
  const { api, doc, history } = host;
  let busy = false;
  /** The board file last opened or saved: the next dialog starts from it. */
  let currentFile = "";
  let lastSize: Size | undefined;
  /** The last session's work while the user has not decided about it. */
  let onOffer: SessionSnapshot | null = null;
  /** The user decided about the stored work, so an empty board may remove it at exit. */
  let decided = false;
  let captured = false;

  const currentSize = (): Size => boardBox(host.canvas);

  function noteCanvas() {
    const size = currentSize();
    if (usable(size)) lastSize = size;
  }

  function replaceWith(next: BoardDocument) {
    replaceDocument(doc, next);
    history.clear();
    host.replaced();
  }

  async function write(announce: boolean): Promise<boolean> {
    host.closeChrome();
    const { width, height } = currentSize();
    const dropGrant = () => api.cancelSave().catch(() => {});
    try {
      const target = await api.pickSave(currentFile, text("filetype.quillet"), text("filetype.pdf"));
      if (!target) return false;
      if (target.format === "pdf") {
        try {
          const pdf = await pagesToPdf(doc, host.color(), host.grid(), width, height);
          if (!pdf?.length) {
            await dropGrant();
            await notify("message.export_fail", "message.export_no_content", "warning");
            return false;
          }
          await api.writeSave(target.path, pdf);
        } catch {
          await dropGrant();
          await notify("message.export_fail", "message.export_pdf_fail", "error");
          return false;
        }
      } else {
        await api.writeSave(target.path, writeQuillet(doc, width, height));
        currentFile = target.path;
      }
    } catch {
      await dropGrant();
      await notify("message.save_fail_title", "message.save_fail_title", "error");
      return false;
    }
    if (announce) await notify("message.save_success_title", "message.save_success", "success");
    return true;
  }

  /** True when the work on the board may go: there is none, it was saved, or it is not wanted. */
  async function mayReplaceWork(): Promise<boolean> {
    if (!documentHasContent(doc)) return true;
    const answer = await askAboutWork();
    return answer === "discard" || (answer === "save" && (await write(false)));
  }

  async function whileBusy<T>(idle: T, work: () => Promise<T>): Promise<T> {
    if (busy) return idle;
    busy = true;
    try {
      return await work();
    } finally {
      busy = false;
    }
  }

  async function openFile() {
    host.closeChrome();
    let size = currentSize();
    try {
      const file = await api.openBoard(currentFile, text("filetype.open_all"), text("filetype.quillet"), "");
      if (file?.kind !== "board") return;
      if (!usable(size)) size = currentSize();
      if (!(await mayReplaceWork())) return;
      const read = readQuillet(file.json, size.width, size.height);
      if (!read) throw new Error("no pages");
      replaceWith(read.document);
      currentFile = file.path;
      if (read.truncated) await notify("app.name", "message.courseware_truncated", "info", pageCap, read.loaded);
    } catch {
      await notify("message.open_fail", "message.open_fail", "error");
    }
  }

  function restore(snapshot: SessionSnapshot) {
    const { width, height } = lastSize ?? currentSize();
    const read = readQuillet(snapshot.json, width, height);
    if (!read) throw new Error("no pages");
    read.document.pageIndex = Math.min(snapshot.currentIndex, read.document.pages.length - 1);
    replaceWith(read.document);
    currentFile = "";
  }

  async function offerSession() {
    noteCanvas();
    onOffer = await api.sessionLoad().catch(() => null);
    while (onOffer) {
      const answer = await ask({
        title: text("meeting.session.load_title"),
        body: text("meeting.session.load_prompt"),
        mark: "question",
        choices: [
          { id: "yes", label: text("common.yes") },
          { id: "no", label: text("common.no") },
        ],
        focus: "yes",
        // A hand that rests on the board must not throw yesterday's work away.
        outside: false,
      });
      if (answer !== "yes") {
        onOffer = null;
        decided = true;
        await api.sessionDelete().catch(() => {});
      } else if (await mayReplaceWork()) {
        const snapshot = onOffer;
        onOffer = null;
        try {
          restore(snapshot);
          decided = true;
        } catch {
          await notify("message.open_fail", "message.open_fail", "error");
        }
      }
    }
  }

  /** What the next start shall offer: the board, behind the last session's pages while those still wait for an answer. */
  function exitSnapshot({ width, height }: Size): SessionSnapshot {
    const earlier = onOffer && readQuillet(onOffer.json, width, height)?.document;
    if (!earlier) return { currentIndex: doc.pageIndex, json: writeQuillet(doc, width, height) };
    const pages = [...earlier.pages, ...doc.pages];
    return {
      currentIndex: earlier.pages.length + doc.pageIndex,
      json: writeQuillet({ ...earlier, pages }, width, height),
    };
  }

  async function captureExit(): Promise<boolean> {
    if (captured) return true;
    captured = true;
    host.closeChrome();
    if (!documentHasContent(doc)) {
      if (decided) await api.sessionDelete().catch(() => {});
      return true;
    }
    if (!lastSize) return true;
    try {
      await api.sessionSave(exitSnapshot(lastSize));
      return true;
    } catch {
      // A full disk, say: the work would be gone without a word.
      captured = await mayReplaceWork();
      return captured;
    }
  }

  return {
    save: () => whileBusy(false, () => write(true)),
    noteCanvas,
    captureExit,
    offerSession,
    open: () => whileBusy(undefined, openFile),
  };
}
