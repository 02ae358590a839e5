/*
 * Edits a part of the settings in a form whose controls hold the values until commit. The way is a
 * round trip: apply fills the controls from the shared settings record, the user changes them, and
 * commit writes them back and returns the same values as a patch for saving. Until commit runs,
 * the rest of the page knows nothing of the edits. Titles and hints carry message keys, which
 * apply turns into words.
 */
import type { AppConfig, ShareMode } from "../../../../shared/config.ts";
import { applyTexts, type MessageKey } from "../../language.ts";
import { createChoice, createSlider, createSwitch } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { createFolderField } from "../../ui/folderField.ts";
import { createLanguagePicker } from "../../ui/languagePicker.ts";
import type { BoardSettings } from "../settings.ts";
import "./generalPage.css";
import type { SettingsPage } from "./settingsPage.ts";

interface GeneralPage extends SettingsPage {
  /** Writes the form into the settings and tells what to save. */
  commit(): Partial<AppConfig>;
}

/** A form over the settings, filled whenever it shows. */
export function createGeneralPage(settings: BoardSettings): GeneralPage {
  const radius = createMeasure("settings.eraser_radius", { min: 10, max: 120, step: 2 }, " px");
  const threshold = createMeasure("settings.eraser_threshold", { min: 100, max: 1000, step: 1 });
  const singlePoint = createSwitch("settings.sub_board_single_point");
  const shareMode = createChoice<ShareMode>([
    ["cloud", "settings.share_mode_internet"],
    ["lan", "settings.share_mode_lan"],
  ]);
  const runAtStartup = createSwitch("settings.run_at_startup");
  const language = createLanguagePicker(settings.language);
  // Without the host's api there is no folder to pick, and the answer is null.
  const folder = createFolderField(async (current) => (await window.api?.pickFolder(current)) ?? null);

  const root = element(
    "div",
    { class: "general-page" },
    element(
      "div",
      {},
      section("settings.eraser_section", radius.root, threshold.root),
      section(
        "settings.sub_board_points_section",
        singlePoint.root,
        hint("settings.sub_board_single_point_hint"),
      ),
    ),
    element(
      "div",
      {},
      section("settings.share_mode_section", shareMode.root),
      section("settings.run_at_startup_section", runAtStartup.root),
      section(
        "settings.language_section",
        element(
          "div",
          { class: "language-row" },
          element("span", { "data-text": "settings.language" }),
          language.root,
        ),
      ),
    ),
    section(
      "settings.storage_path_section",
      element(
        "div",
        { class: "folder-row" },
        element(
          "label",
          { for: folder.input.id },
          element("span", { "data-text": "settings.share_folder_path" }),
          hint("settings.share_folder_hint"),
        ),
        folder.input,
        folder.browse,
      ),
    ),
  );

  return {
    root,
    // Refills every control, so edits that were not committed are lost when this runs.
    apply() {
      applyTexts(root);
      radius.set(settings.eraserRadius);
      threshold.set(settings.eraserThreshold);
      singlePoint.input.checked = settings.subBoardSinglePoint;
      shareMode.value = settings.shareMode;
      runAtStartup.input.checked = settings.runAtStartup;
      language.value = settings.language;
      folder.show(settings.shareFolder);
    },
    // The sliders are read as numbers, already held to their range and step. Nothing is sent from
    // here; the caller has to save what is returned.
    commit() {
      const form = {
        eraserRadius: radius.slider.valueAsNumber,
        eraserThreshold: threshold.slider.valueAsNumber,
        language: language.value,
        shareMode: shareMode.value,
        runAtStartup: runAtStartup.input.checked,
        subBoardSinglePoint: singlePoint.input.checked,
      };
      // The shared record is changed in place because other panels hold the same object. The
      // folder is not part of the form: it goes into the returned patch alone.
      Object.assign(settings, form);
      // Whether it can be used shows when it is saved.
      return { ...form, ...folder.chosen() };
    },
  };
}

function section(title: MessageKey, ...content: Element[]): HTMLElement {
  return element("section", {}, element("h3", { "data-text": title }), ...content);
}

const hint = (key: MessageKey) => element("small", { class: "settings-hint", "data-text": key });

/** A slider below its name and number. */
function createMeasure(key: MessageKey, range: { min: number; max: number; step: number }, unit = "") {
  // Keeps the number before its unit, as in 36 px, when the page runs from right to left.
  const number = element("output", { dir: "ltr" });
  const show = (value: number) => {
    number.textContent = `${value}${unit}`;
  };
  const slider = createSlider(range, show);
  // The label around both belongs to the number, which comes first.
  slider.dataset.name = key;
  return {
    slider,
    root: element("label", { class: "measure" }, element("span", { "data-text": key }), number, slider),
    // Setting a slider from code fires no input event, so the number is written here. It is read
    // back from the slider, which corrects what does not fit: with a maximum of 120, a stored 130
    // shows as 120.
    set(value: number) {
      slider.valueAsNumber = value;
      show(slider.valueAsNumber);
    },
  };
}
