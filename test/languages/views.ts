import type { Page } from "playwright-core";
import type { LanguageCode } from "../../src/shared/languages.ts";
import { escapeKey, type Step, type View } from "./tour.ts";

const command = (name: string) => `[data-command=${name}]`;
const action = (name: string) => `[data-action=${name}]`;
const closing = (open: Step[], root: string): View => [open, root, [escapeKey]];
const inMenu = (name: string) => [command("menu"), command(name)];
const inMore = (name: string) => [command("more"), command(name)];
const settingsTab = (name: string) => `#settings-panel input[value=${name}]`;
const pick = (language: LanguageCode) => [".lang-picker-trigger", `[data-code=${language}]`];

async function dragBox(page: Page): Promise<void> {
  await page.locator("#ai-snip").waitFor();
  await page.mouse.move(300, 200);
  await page.mouse.down();
  await page.mouse.move(600, 400);
  await page.mouse.up();
}

export const chooseInClassroom = (language: LanguageCode): Step[] => [
  ...inMenu("softwareSettings"),
  settingsTab("general"),
  ...pick(language),
  "#settings-panel .primary",
];

export const classroomViews: Record<string, View> = {
  toolbar: [[], "body"],
  "board menu": [inMenu("boardSettings"), "#board-menu"],
  "models in the menu": closing([command("aiModel")], "#board-menu:has(#ai-picker .is-current)"),
  "eraser menu": [[command("eraser"), command("eraser")], "#eraser-menu", [command("pen")]],
  "more menu": closing([command("more")], "#more-menu"),
  shapes: closing(inMore("shapes"), "#shape-picker"),
  instruments: closing(inMore("ruler"), "#ruler-picker"),
  magnifier: closing(inMore("magnifier"), "#magnifier"),
  timer: closing(inMore("timer"), "#timer-flyout"),
  "second board": [inMore("subBoard"), "#sub-board", [`#sub-board ${action("close")}`]],
  pages: [[command("newPage"), command("pagePreview")], "#page-preview"],
  question: [[".page-thumb + button"], "#prompt-backdrop", [escapeKey, escapeKey]],
  snip: closing([command("ai"), dragBox, ".ai-snip-menu [aria-expanded]"], ".ai-snip-menu"),
  background: closing([...inMenu("boardSettings"), "[data-text='menu.bg_color']"], "#bg-backdrop"),
  "touch threshold": closing(
    [...inMenu("boardSettings"), "[data-text='menu.dual_pen_threshold']"],
    "#touch-backdrop",
  ),
  "own models": closing([...inMenu("aiModel"), "[data-text='menu.ai_custom']"], "#ai-models"),
  "general settings": [inMenu("softwareSettings"), "#settings-panel"],
  languages: closing([".lang-picker-trigger"], ".lang-picker-flyout"),
  "layout settings": [[settingsTab("layout")], "#settings-panel"],
  devices: [[settingsTab("devices")], "#settings-panel"],
  about: closing([settingsTab("about")], "#settings-panel"),
};

const inMeetingMore = (name: string) => [action("more"), action(name)];

export const chooseInMeeting = (language: LanguageCode): Step[] => [
  ...inMeetingMore("settings"),
  ...pick(language),
  "#sheet .primary",
];

export const meetingViews: Record<string, View> = {
  toolbar: [[], "#chrome"],
  "live card": [[action("live")], "#live-card", ["#live-close"]],
  "toolbar with the badge": [[], "#chrome:has(#live-badge:not([hidden]))", ["#live-badge", "#live-stop"]],
  "more menu": closing([action("more")], "#more"),
  thumbnails: [[action("thumbs")], "#thumbs", ["#thumbs-close"]],
  "edit bar": [[action("edit")], "#post-edit", ["[data-tool=done]"]],
  devices: closing(inMeetingMore("device"), "#sheet"),
  about: closing(inMeetingMore("about"), "#sheet"),
  settings: [inMeetingMore("settings"), "#sheet"],
  models: [["[data-text='meeting.settings.custom_model']"], ".sheet:not(#sheet)", [escapeKey, escapeKey]],
};

const engineering = { code: "KeyE", ctrlKey: true, shiftKey: true };
const penTab = { code: "KeyP", altKey: true };
const toolView = (...open: Step[]): View => [open, "body"];

export const toolViews: Record<string, View> = {
  home: toolView("[data-tab=home]"),
  signals: toolView("[data-tab=column]"),
  "signals for engineers": [[engineering], "body", [engineering]],
  hotkeys: toolView("[data-tab=hotkey]"),
  "key combinations": closing(["[data-text='vexilo.hk.combo']"], "#layers > *"),
  "key actions": closing(["[data-text='vexilo.hk.func']"], "#layers > *"),
  firmware: toolView("[data-tab=advanced]", "[data-adv=firmware]"),
  calibration: toolView("[data-adv=calib]"),
  setup: toolView("[data-adv=setup]"),
  analysis: toolView("[data-adv=analysis]"),
  "USB log": closing(["#an-usb"], "#layers > *"),
  about: closing(["#btn-about"], "#layers > *"),
  pens: [[penTab, "[data-tab=pen]"], "body", [penTab]],
};
