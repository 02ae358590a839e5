import type { BoardApi } from "../../../../shared/channels.ts";
import type { GridKind } from "../../../../shared/config.ts";
import type { SaveTarget } from "../../../../shared/files.ts";
import { withTimeout } from "../../../../shared/withTimeout.ts";
import type { BoardDocument } from "../../document/document.ts";
import { decodeView } from "../../document/images.ts";
import { maxPages } from "../../document/pages.ts";
import { boardBox } from "../../document/zoom.ts";
import { pagesToPdf } from "../../export/pdf.ts";
import { type MessageKey, text } from "../../language.ts";
import { askToSave, type LossQuestion } from "../../storage/askToSave.ts";
import { documentHasContent } from "../../storage/boardFile/index.ts";
import { createFileWrites, type FileWrites, fileLimitMs } from "../../storage/fileWrites.ts";
import type { Handover } from "../../storage/handover.ts";
import { tellOpenFailed } from "../../storage/openFailed.ts";
import { readBoardFile } from "../../storage/stretches.ts";
import { createFailure, type NoticeOptions, notify } from "../../ui/notice.ts";
import type { CoursewareFiles } from "../courseware/join.ts";

interface FileActionsHost {
  api: Pick<BoardApi, "pickSave" | "writeSave" | "writeParts" | "cancelSave" | "openBoard" | "openedNext">;
  doc: BoardDocument;
  /** Its layout size is the board area. */
  canvas: HTMLCanvasElement;
  color(): string;
  grid(): GridKind;
  closeChrome(): void;
  drawing(): boolean;
  /** Ends and keeps what is being drawn, and takes nothing more until it is told otherwise. */
  leaving(on: boolean): void;
  /** What phones send meanwhile waits: with the lesson it would go. */
  withoutArrivals<Result>(work: () => Promise<Result>): Promise<Result>;
  beforeLongJob(): Promise<unknown>;
  handOver: Handover;
  /** Shows another document, without a way back to this one. */
  replaceWith(next: BoardDocument): void;
  importPdf(data: Uint8Array, files: CoursewareFiles): Promise<void>;
}

export interface FileActions {
  save(): Promise<void>;
  open(): Promise<void>;
  /**
   * True when the work on the board may go: there is none, it was saved, or it is not wanted. While a file is under way
   * until it is `saved`, there is work.
   */
  mayDropWork(title: MessageKey, question?: LossQuestion): Promise<boolean>;
  /** The same before another lesson comes in its place, which gets what phones send meanwhile. */
  mayReplaceWork(title: MessageKey): Promise<boolean>;
  /** Shows another document; the file it came from is the next one to save to. */
  show(next: BoardDocument, file?: string): void;
  writes: FileWrites;
}

type Notice = [body: MessageKey, notice: NoticeOptions];

const saveFailed: Notice = ["message.save_fail_title", { title: "message.save_fail_title", mark: "error" }];
const exportFailed: Notice = ["message.export_pdf_fail", { title: "message.export_fail", mark: "error" }];
const nothingToExport: Notice = [
  "message.export_no_content",
  { title: "message.export_fail", mark: "warning" },
];

export function createFileActions(host: FileActionsHost): FileActions {
  const { api, doc } = host;
  let busy = false;
  /** The board file last opened or saved: the next dialog starts from it. */
  let currentFile = "";
  const writes = createFileWrites();
  const saveFailure = createFailure();
  const openFailure = createFailure();

  /**
   * Saves the board to a file that the user chooses; true when it was written. Whoever draws draws on, and has it in the
   * lesson; where that `goes` afterwards, nobody can draw what the file would lack.
   */
  async function write(goes = false): Promise<boolean> {
    host.closeChrome();
    const { width, height } = boardBox(host.canvas);
    let notice = saveFailed;

    async function writeTo({ path, format }: SaveTarget): Promise<true> {
      await host.beforeLongJob();
      if (goes) host.leaving(true);
      if (format === "pdf") {
        notice = exportFailed;
        const pdf = await pagesToPdf(doc, host.color(), host.grid(), width, height);
        if (!pdf) {
          notice = nothingToExport;
          throw new Error("no pages");
        }
        await api.writeSave(path, pdf);
      } else {
        await host.handOver(doc, { width, height }, ({ keys }) => api.writeParts(path, keys));
        // Another file follows what goes, perhaps before this one is there.
        if (!goes) currentFile = path;
      }
      return true;
    }

    async function tellFailure(): Promise<void> {
      await api.cancelSave().catch(() => {});
      await saveFailure.tell(...notice);
    }

    const target = await api
      .pickSave(currentFile, text("filetype.quillet"), text("filetype.pdf"))
      .catch(() => void tellFailure());
    if (!target) return false;
    saveFailure.forget();
    const written = writeTo(target);
    const outcome = writes.during(written, tellFailure).then((done) => done ?? false);
    if (!goes) return outcome;
    const late = await withTimeout(Promise.allSettled([written]), fileLimitMs).then(
      () => false,
      () => true,
    );
    // Nobody waits with his board for a drive that hangs, unless he wants to.
    const mayGo = late && (await mayDropWork("message.sharing", { saved: written, beside: "works" }));
    host.leaving(false);
    return late ? mayGo : outcome;
  }

  async function save() {
    if (await write()) {
      await notify("message.save_success", { title: "message.save_success_title", mark: "success" });
    }
  }

  async function mayDropWork(title: MessageKey, question?: LossQuestion): Promise<boolean> {
    const nothing = !question?.saved && !documentHasContent(doc) && !host.drawing();
    return nothing || askToSave(title, () => write(true), question);
  }

  const mayReplaceWork = (title: MessageKey) => host.withoutArrivals(() => mayDropWork(title));

  function show(next: BoardDocument, file = "") {
    host.replaceWith(next);
    currentFile = file;
  }

  function forgetFile() {
    currentFile = "";
  }

  /** One at a time: a dialog for a file may be open. */
  async function whenFree(work: () => Promise<void>) {
    if (busy) return writes.pressedAgain();
    busy = true;
    try {
      await work();
    } finally {
      busy = false;
    }
  }

  async function open() {
    host.closeChrome();
    try {
      const file = await api.openBoard(
        currentFile,
        text("filetype.open_all"),
        text("filetype.quillet"),
        text("filetype.pdf"),
      );
      if (!file) return;
      openFailure.forget();
      await host.beforeLongJob();
      if (file.kind === "pdf") {
        await host.importPdf(file.data, { mayReplaceWork, tellFailure: openFailure.tell, forgetFile });
        return;
      }
      const reading = readBoardFile(api.openedNext);
      // The work may be saved over this very file, and what people write after the question would go with the old pages.
      // What is wrong with the file is told after the question.
      await reading.then((read) => read && decodeView(read.document)).catch(() => {});
      if (!(await mayReplaceWork("dialog.open_file_title"))) return;
      const read = await reading;
      if (!read) throw new Error("no pages");
      show(read.document, file.path);
      if (read.truncated) {
        // Saved over the file, the lesson would take the other pages with it.
        const args = [maxPages, read.loaded];
        void openFailure.tell("message.courseware_truncated", { args, beside: "works" });
      }
    } catch {
      void tellOpenFailed(openFailure.tell);
    }
  }

  return {
    save: () => whenFree(save),
    open: () => whenFree(open),
    mayDropWork,
    mayReplaceWork,
    show,
    writes,
  };
}
