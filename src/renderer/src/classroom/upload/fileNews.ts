import { text } from "../../language.ts";
import { notify } from "../../ui/notice.ts";
import { ask } from "../../ui/prompt.ts";

/** A phone sends its files one by one; they are announced together once no more come. */
const quietMs = 2000;

/** Tells of the files that the host has saved, or could not save, with one prompt at a time for each. */
export function createFileNews(openFolder: (folder: string) => void) {
  const saved: { name: string; folder: string }[] = [];
  let quiet: ReturnType<typeof setTimeout> | undefined;
  let announcing = false;
  let warning = false;

  async function announce(): Promise<void> {
    if (announcing) return;
    announcing = true;
    while (saved.length > 0) {
      const files = saved.splice(0);
      const names = files.map(({ name }) => name).join("\n");
      const answer = await ask({
        title: text("upload.title"),
        body:
          files.length === 1
            ? text("upload.file_saved", names)
            : text("upload.file_saved_count", files.length, names),
        mark: "success",
        choices: [
          { id: "ok", label: text("upload.open_folder") },
          { id: "cancel", label: text("dialog.ok") },
        ],
        focus: "cancel",
      });
      const folder = files.at(-1)?.folder;
      if (answer === "ok" && folder) openFolder(folder);
    }
    announcing = false;
  }

  return {
    saved(name: string, folder: string): void {
      saved.push({ name, folder });
      clearTimeout(quiet);
      quiet = setTimeout(announce, quietMs);
    },
    async failed(): Promise<void> {
      if (warning) return;
      warning = true;
      await notify("upload.file_save_fail", { title: "upload.title", mark: "error", button: "dialog.ok" });
      warning = false;
    },
  };
}
