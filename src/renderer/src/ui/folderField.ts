/*
 * The field for the share folder, and the button that opens the system's dialog for it.
 *   const folder = createFolderField(api.pickFolder);   folder.show(config.shareFolder);
 *   row.append(folder.input, folder.browse);   api.saveConfig({ ...patch, ...folder.chosen() });
 */
import type { AppConfig } from "../../../shared/config.ts";
import { textButton } from "./controls.ts";
import { element } from "./element.ts";

interface FolderField {
  input: HTMLInputElement;
  browse: HTMLButtonElement;
  show(folder: string): void;
  /**
   * What somebody has entered. The folder that shows may only stand in for one that is out of reach, so it counts as
   * chosen only when it comes from the dialog.
   */
  chosen(): Partial<Pick<AppConfig, "shareFolder">>;
}

export function createFolderField(pick: (current: string) => Promise<string | null>): FolderField {
  let shown = "";
  let picked: string | null = null;
  // Paths read from left to right in every language.
  const input = element("input", {
    type: "text",
    id: "share-folder",
    class: "text-field",
    dir: "ltr",
    spellcheck: "false",
  });

  async function browse(): Promise<void> {
    picked = (await pick(input.value).catch(() => null)) ?? picked;
    input.value = picked ?? input.value;
  }

  return {
    input,
    browse: textButton("dialog.browse", browse),
    show(folder) {
      input.value = shown = folder;
      picked = null;
    },
    chosen() {
      const shareFolder = input.value.trim();
      return shareFolder && (shareFolder !== shown || shareFolder === picked) ? { shareFolder } : {};
    },
  };
}
