import type { BoardApi } from "../../../../shared/channels.ts";
import type { MessageKey } from "../../language.ts";
import type { FileWrites } from "../../storage/fileWrites.ts";
import { type NoticeOptions, notify } from "../../ui/notice.ts";

const tell = (body: MessageKey, options: NoticeOptions) => notify(body, { ...options, button: "dialog.ok" });

/** Returns "Save file": it writes the PDF into the share folder, tells how that went, and answers whether it did. */
export function createSaveFile(
  api: Pick<BoardApi, "saveMeetingPdf">,
  pdf: () => Promise<Uint8Array | null>,
  writes: FileWrites,
): () => Promise<boolean> {
  let busy = false;

  /** The file's path. */
  async function write(): Promise<string | undefined> {
    try {
      const bytes = await pdf();
      if (bytes) return await api.saveMeetingPdf(bytes);
      await tell("message.export_no_content", { title: "meeting.chrome.save_file" });
    } catch {
      await tell("message.export_pdf_fail", { title: "message.save_fail_title", mark: "error" });
    }
    return undefined;
  }

  return async () => {
    if (busy) {
      await writes.pressedAgain();
      return false;
    }
    busy = true;
    try {
      const path = await writes.during(write());
      if (!path) return false;
      await tell("message.record_complete_path", {
        title: "message.save_success_title",
        mark: "success",
        args: [path],
      });
      return true;
    } finally {
      busy = false;
    }
  };
}
