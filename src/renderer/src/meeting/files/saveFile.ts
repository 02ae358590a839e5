import type { BoardApi } from "../../../../shared/channels.ts";
import type { FileWrites } from "../../storage/fileWrites.ts";
import { createFailure, notify } from "../../ui/notice.ts";

const button = "dialog.ok";

/** Returns "Save file": it writes the PDF into the share folder, tells how that went, and answers whether it did. */
export function createSaveFile(
  api: Pick<BoardApi, "saveMeetingPdf">,
  pdf: () => Promise<Uint8Array | null>,
  writes: FileWrites,
): () => Promise<boolean> {
  const failure = createFailure();
  let busy = false;

  /** The file's path; null when there is nothing to save. */
  async function write(): Promise<string | null> {
    const bytes = await pdf();
    return bytes && api.saveMeetingPdf(bytes);
  }

  const tellFailure = () =>
    failure.tell("message.export_pdf_fail", { title: "message.save_fail_title", mark: "error", button });

  return async () => {
    if (busy) {
      writes.pressedAgain();
      return false;
    }
    busy = true;
    failure.forget();
    try {
      const path = await writes.during(write(), tellFailure);
      if (path) {
        await notify("message.record_complete_path", {
          title: "message.save_success_title",
          mark: "success",
          button,
          args: [path],
        });
      } else if (path === null) {
        await notify("message.export_no_content", { title: "meeting.chrome.save_file", button });
      }
      return !!path;
    } finally {
      busy = false;
    }
  };
}
