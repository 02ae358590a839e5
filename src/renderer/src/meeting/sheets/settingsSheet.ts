/*
 * Builds the settings sheet from the current config and saves it on OK. The controls hold the
 * edited values until `save` gathers them into one patch and sends it; Cancel just closes, so the
 * edits are dropped. The host supplies the saving call, the folder picker, and what happens after
 * a save or on closing.
 */
import type { BoardApi } from "../../../../shared/channels.ts";
import type { AppConfig, ShareMode } from "../../../../shared/config.ts";
import type { MessageKey } from "../../language.ts";
import { createChoice, createSwitch, textButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { createFolderField } from "../../ui/folderField.ts";
import { createLanguagePicker } from "../../ui/languagePicker.ts";
import type { SheetContent } from "./sheet.ts";

interface SettingsHost {
  api: Pick<BoardApi, "saveConfig" | "pickFolder">;
  openAiModels(): void;
  onSaved(config: AppConfig): void;
  close(): void;
}

/**
 * The heading carries only its key in `data-text`; no text is set here.
 */
const section = (heading: MessageKey, ...rows: Node[]) =>
  element("section", {}, element("h3", { "data-text": heading }), ...rows);
const row = (...children: Node[]) => element("div", { class: "sheet-row" }, ...children);

/** Nothing is saved before OK, and then everything together. */
export function settingsSheet(
  config: AppConfig,
  { api, openAiModels, onSaved, close }: SettingsHost,
): SheetContent {
  const language = createLanguagePicker(config.language, { columns: 3 });
  const startup = createSwitch("settings.run_at_startup");
  const network = createChoice<ShareMode>([
    ["lan", "settings.share_mode_lan"],
    ["cloud", "settings.share_mode_internet"],
  ]);
  const models = textButton("meeting.settings.custom_model", openAiModels);
  // The field gets the picker function and calls for a folder itself; the sheet only shows the
  // configured one and reads `chosen()` on saving.
  const folder = createFolderField(api.pickFolder);
  startup.input.checked = config.runAtStartup;
  network.value = config.shareMode;
  folder.show(config.shareFolder);

  async function save(): Promise<void> {
    // The folder's part is spread last, so its keys would win over equal ones above.
    const patch = {
      language: language.value,
      runAtStartup: startup.input.checked,
      shareMode: network.value,
      ...folder.chosen(),
    };
    // A rejected save counts like an empty answer: the sheet stays open and `onSaved` is not
    // called.
    const saved = await api.saveConfig(patch).catch(() => undefined);
    // The sheet stays with what was entered.
    if (!saved) return;
    // The sheet may have gone while the save was running. Then `close` is skipped, as it could hit
    // another sheet, but the saved config is still handed on.
    if (folder.input.isConnected) close();
    onSaved(saved);
  }

  return {
    title: "meeting.edge.settings",
    kind: "settings",
    body: [
      section(
        "settings.language_section",
        row(element("span", { "data-text": "settings.language" }), language.root),
      ),
      section("settings.run_at_startup_section", startup.root),
      section("meeting.settings.share_mode_section", network.root),
      section("meeting.settings.ai_section", models),
      section(
        "settings.storage_path_section",
        element("label", { for: folder.input.id, "data-text": "settings.share_folder_path" }),
        row(folder.input, folder.browse),
      ),
    ],
    actions: [textButton("dialog.cancel", close), textButton("dialog.ok", save, "primary")],
  };
}
