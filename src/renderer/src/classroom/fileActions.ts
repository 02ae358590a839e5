import type { BoardApi } from "../../../shared/channels.ts";
import type { GridKind } from "../../../shared/config.ts";
import type { SessionSnapshot } from "../../../shared/files.ts";
import type { BoardDocument } from "../board/document.ts";
import { documentHasContent, readQuillet, writeQuillet } from "../board/file/index.ts";
import type { BoardHistory } from "../board/history.ts";
import { maxPages, replaceDocument } from "../board/pages.ts";
import { pagesToPdf } from "../board/pdf.ts";
import { boardBox } from "../board/zoom.ts";
import { type MessageKey, text } from "../language.ts";
import { type NoticeOptions, notify } from "../ui/notice.ts";
import { ask } from "../ui/prompt.ts";

type FileApi = Pick<
  BoardApi,
  | "pickSave"
  | "writeSave"
  | "cancelSave"
  | "openBoard"
  | "sessionSave"
  | "sessionLoad"
  | "sessionDelete"
  | "holdExit"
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
  save(): Promise<void>;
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

type Failure = [body: MessageKey, notice: NoticeOptions];

const openFailed: Failure = ["message.open_fail", { title: "message.open_fail", mark: "error" }];
const saveFailed: Failure = ["message.save_fail_title", { title: "message.save_fail_title", mark: "error" }];
const exportFailed: Failure = ["message.export_pdf_fail", { title: "message.export_fail", mark: "error" }];
const nothingToExport: Failure = [
  "message.export_no_content",
  { title: "message.export_fail", mark: "warning" },
];

export function createFileActions(host: FileActionsHost): FileActions {
  const { api, doc, history } = host;
  let busy = false;
  /** The board file last opened or saved: the next dialog starts from it. */
  let currentFile = "";
  let lastSize: Size | undefined;
  /** The user decided about the last session's work, so this one's may take its place. */
  let decided = false;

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

  /** Saves the board to a file that the user chooses; true when it was written. */
  async function write(): Promise<boolean> {
    host.closeChrome();
    const { width, height } = currentSize();
    let failure = saveFailed;
    try {
      const target = await api.pickSave(currentFile, text("filetype.quillet"), text("filetype.pdf"));
      if (!target) return false;
      if (target.format === "pdf") {
        failure = exportFailed;
        const pdf = await pagesToPdf(doc, host.color(), host.grid(), width, height);
        if (!pdf) {
          failure = nothingToExport;
          throw new Error("no pages");
        }
        await api.writeSave(target.path, pdf);
      } else {
        await api.writeSave(target.path, writeQuillet(doc, width, height));
        currentFile = target.path;
      }
    } catch {
      await api.cancelSave().catch(() => {});
      await notify(...failure);
      return false;
    }
    return true;
  }

  async function save() {
    if (await write()) {
      await notify("message.save_success", { title: "message.save_success_title", mark: "success" });
    }
  }

  /** True when the work on the board may go: there is none, it was saved, or it is not wanted. */
  async function mayDropWork(title: MessageKey): Promise<boolean> {
    if (!documentHasContent(doc)) return true;
    const answer = await ask({
      title: text(title),
      body: text("dialog.unsaved_prompt"),
      mark: "question",
      choices: [
        { id: "save", label: text("dialog.save_btn") },
        { id: "discard", label: text("common.dont_save") },
        { id: "cancel", label: text("common.cancel") },
      ],
    });
    return answer === "discard" || (answer === "save" && (await write()));
  }

  /** One at a time: a dialog for a file may be open. */
  async function whenFree(work: () => Promise<void>) {
    if (busy) return;
    busy = true;
    try {
      await work();
    } finally {
      busy = false;
    }
  }

  async function open() {
    host.closeChrome();
    let size = currentSize();
    try {
      const file = await api.openBoard(currentFile, text("filetype.open_all"), text("filetype.quillet"), "");
      if (file?.kind !== "board") return;
      if (!usable(size)) size = currentSize();
      if (!(await mayDropWork("dialog.open_file_title"))) return;
      const read = readQuillet(file.json, size.width, size.height);
      if (!read) throw new Error("no pages");
      replaceWith(read.document);
      currentFile = file.path;
      if (read.truncated) await notify("message.courseware_truncated", { args: [maxPages, read.loaded] });
    } catch {
      await notify(...openFailed);
    }
  }

  function readSession({ currentIndex, json }: SessionSnapshot, { width, height }: Size): BoardDocument {
    const read = readQuillet(json, width, height);
    if (!read) throw new Error("no pages");
    const pageIndex = Math.min(currentIndex, read.document.pages.length - 1);
    return { ...read.document, pageIndex };
  }

  async function offerSession() {
    noteCanvas();
    const session = await api.sessionLoad().catch(() => null);
    while (session && !decided) {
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
        decided = true;
        await api.sessionDelete().catch(() => {});
      } else if (await mayDropWork("meeting.session.load_title")) {
        try {
          replaceWith(readSession(session, lastSize ?? currentSize()));
        } catch {
          return notify(...openFailed);
        }
        currentFile = "";
        decided = true;
      }
    }
  }

  /** The board; until the user has decided about the last session's pages, behind those. */
  async function sessionNow(size: Size): Promise<BoardDocument> {
    const last = decided ? null : await api.sessionLoad();
    if (!last) return doc;
    const { pages, subBoard } = readSession(last, size);
    const pageIndex = pages.length + doc.pageIndex;
    return { ...(subBoard && { subBoard }), ...doc, pageIndex, pages: [...pages, ...doc.pages] };
  }

  async function captureExit(): Promise<boolean> {
    try {
      host.closeChrome();
      if (!documentHasContent(doc)) {
        if (decided) await api.sessionDelete();
      } else if (lastSize) {
        const now = await sessionNow(lastSize).catch(() => doc);
        const json = writeQuillet(now, lastSize.width, lastSize.height);
        await api.sessionSave({ currentIndex: now.pageIndex, json });
      }
      return true;
    } catch {
      // A full disk, say: the work would be gone without a word.
      api.holdExit();
      return mayDropWork("message.save_fail_title");
    }
  }

  return {
    save: () => whenFree(save),
    noteCanvas,
    captureExit,
    offerSession,
    open: () => whenFree(open),
  };
}
