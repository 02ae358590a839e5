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

  /** The file's path; null when there is nothing to save. */
  async function write(): Promise<string | null> {
    const bytes = await pdf();
    return bytes && api.saveMeetingPdf(bytes);
  }

  const tellFailure = () =>
    tell("message.export_pdf_fail", { title: "message.save_fail_title", mark: "error" });

  return async () => {
    if (busy) {
      writes.pressedAgain();
      return false;
    }
    busy = true;
    try {
      const path = await writes.during(write(), tellFailure);
      if (path) {
        await tell("message.record_complete_path", {
          title: "message.save_success_title",
          mark: "success",
          args: [path],
        });
      } else if (path === null) {
        await tell("message.export_no_content", { title: "meeting.chrome.save_file" });
      }
      return !!path;
    } finally {
      busy = false;
    }
  };
}
