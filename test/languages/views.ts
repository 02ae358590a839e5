/*
 * Tables of views, each with the steps that lead there, the element to measure and the steps that
 * leave again, and the small builders they are made of. The tour takes the rows in the order they
 * are written and presses on the same page throughout. A row without closing steps therefore hands
 * its state to the next one, and moving or removing a row can break those after it. The last row
 * has to leave the page so that a language can be chosen and the table can start over.
 */
import type { Page } from "playwright-core";
import { primaryLanIpv4 } from "../../src/main/phones/lanAddress.ts";
import type { LanguageCode } from "../../src/shared/languages.ts";
import type { Place } from "../support/hands.ts";
import { escapeKey, type Step, type View } from "./tour.ts";

/**
 * Selectors go by attributes, never by the visible words, as those change with the language. The
 * name stands unquoted, so it must be a valid CSS identifier.
 */
const command = (name: string) => `[data-command=${name}]`;
const action = (name: string) => `[data-action=${name}]`;
/**
 * For views that a single Escape closes; those with another way out spell out their third part.
 */
const closing = (open: Step[], root: string): View => [open, root, [escapeKey]];
const inMenu = (name: string) => [command("menu"), command(name)];
const inMore = (name: string) => [command("more"), command(name)];
/**
 * Finds nothing unless the settings panel is already open.
 */
const settingsTab = (name: string) => `#settings-panel input[value=${name}]`;
/**
 * Serves both programs; their settings must be open before these steps.
 */
const pick = (language: LanguageCode) => [".lang-picker-trigger", `[data-code=${language}]`];

/**
 * Holds the button down from the first point through all others. It moves the real mouse of the
 * page, while the string steps of a tour only call click() on an element.
 */
const drag =
  (from: Place, ...way: Place[]) =>
  async ({ mouse }: Page) => {
    await mouse.move(...from);
    await mouse.down();
    for (const place of way) await mouse.move(...place);
    await mouse.up();
  };
/**
 * A function step gets no waiting from the tour, so the layer for the snip is awaited before the
 * mouse goes down.
 */
const dragBox = [(page: Page) => page.locator("#ai-snip").waitFor(), drag([300, 200], [600, 400])];
/**
 * Draws a short line and pulls a triangle around it. At the line's height, y = 300, the triangle
 * reaches from x = 332.5 to 507.5, so the line from 400 to 440 lies well inside. The pen must be
 * active at the start.
 */
const selectLine = [
  drag([400, 300], [440, 300]),
  command("select"),
  drag([420, 200], [560, 360], [280, 360], [420, 200]),
];

/** Fails when something else lies over it. */
const inReach = (selector: string) => (page: Page) => page.locator(selector).click({ trial: true });

/** Fails when one lies on a part of the other. */
export const apart = (one: string, other: string) => async (page: Page) => {
  // The box of an element that isn't visible is null, hence the wait before the assertion.
  const boxOf = async (selector: string) => {
    await page.locator(selector).waitFor();
    return (await page.locator(selector).boundingBox())!;
  };
  const [a, b] = [await boxOf(one), await boxOf(other)];
  // Strict comparisons let boxes touch: one that ends at x = 100 and one that starts there don't
  // meet.
  const meets = a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
  if (meets) throw new Error(`${one} and ${other} lie on each other`);
};

/** A computer without a network makes no links. */
const classroomCards: Record<string, View> = {
  "share card": [[command("share")], "#share-qr", ["#share-close"]],
  "upload card": [
    [command("upload")],
    "#upload-qr",
    // From the right, the menu opens where the cards stand.
    [command("menu"), inReach(command("softwareSettings")), escapeKey, "#upload-close"],
  ],
};

/**
 * Presses the general tab itself, so it doesn't matter which tab the panel opens on.
 */
export const chooseInClassroom = (language: LanguageCode): Step[] => [
  ...inMenu("softwareSettings"),
  settingsTab("general"),
  ...pick(language),
  "#settings-panel .primary",
];

/**
 * Several rows lean on their neighbours. The models are reached from the board menu left open
 * before them, the eraser goes back to the pen because the selection draws next, and the question
 * needs the page preview. From the general settings on, the panel stays open until "about" closes
 * it.
 */
export const classroomViews: Record<string, View> = {
  toolbar: [[], "body"],
  "board menu": [inMenu("boardSettings"), "#board-menu"],
  "models in the menu": closing([command("aiModel")], "#board-menu:has(#ai-picker .is-current)"),
  "eraser menu": [[command("eraser"), command("eraser")], "#eraser-menu", [command("pen")]],
  selection: [selectLine, "#selection-menu", ["[data-text='selection.menu.delete']", command("pen")]],
  ...(primaryLanIpv4() ? classroomCards : {}),
  "more menu": closing([command("more")], "#more-menu"),
  shapes: closing(inMore("shapes"), "#shape-picker"),
  instruments: closing(inMore("ruler"), "#ruler-picker"),
  magnifier: closing(inMore("magnifier"), "#magnifier"),
  timer: closing(inMore("timer"), "#timer-flyout"),
  "second board": [inMore("subBoard"), "#sub-board", [`#sub-board ${action("close")}`]],
  pages: [[command("newPage"), command("pagePreview")], "#page-preview"],
  question: [[".page-thumb + button"], "#prompt-backdrop", [escapeKey, escapeKey]],
  snip: closing([command("ai"), ...dragBox, ".ai-snip-menu [aria-expanded]"], ".ai-snip-menu"),
  background: closing([...inMenu("boardSettings"), "[data-text='menu.bg_color']"], "#bg-backdrop"),
  "touch threshold": closing(
    [...inMenu("boardSettings"), "[data-text='menu.dual_pen_threshold']"],
    "#touch-backdrop",
  ),
  "own models": closing(
    [...inMenu("aiModel"), "[data-text='menu.ai_custom']"],
    "#ai-models:has(.is-current)",
  ),
  "general settings": [
    [...inMenu("softwareSettings"), apart(".hid-badge", "#settings-panel")],
    "#settings-panel",
  ],
  languages: closing([".lang-picker-trigger"], ".lang-picker-flyout"),
  "layout settings": [[settingsTab("layout")], "#settings-panel"],
  devices: [[settingsTab("devices")], "#settings-panel"],
  about: closing([settingsTab("about")], "#settings-panel"),
};

/**
 * The meeting marks its buttons with data-action, where the classroom has data-command.
 */
const inMeetingMore = (name: string) => [action("more"), action(name)];

export const chooseInMeeting = (language: LanguageCode): Step[] => [
  ...inMeetingMore("settings"),
  ...pick(language),
  "#sheet .primary",
];

/**
 * Closing the live card leaves its badge for the next row, which then stops the broadcast. The
 * signature rule likewise needs the sign card before it, and the edit bar needs the line written
 * when the meeting starts. Settings stay open for the models, hence two Escapes there.
 */
export const meetingViews: Record<string, View> = {
  toolbar: [[], "#chrome"],
  "live card": [[action("live")], "#live-card", ["#live-close"]],
  "toolbar with the badge": [[], "#chrome:has(#live-badge:not([hidden]))", ["#live-badge", "#live-stop"]],
  "sign card": [
    [...inMeetingMore("sign"), action("thumbs"), apart("#sign-qr", "#thumbs"), "#thumbs-close"],
    "#sign-qr",
  ],
  "signature rule": [[], "#sign-rule", ["#sign-close"]],
  "more menu": closing([action("more")], "#more"),
  thumbnails: [[action("thumbs")], "#thumbs", ["#thumbs-close"]],
  "edit bar": [[action("edit")], "#post-edit", ["[data-tool=done]"]],
  devices: closing(inMeetingMore("device"), "#sheet"),
  about: closing(inMeetingMore("about"), "#sheet"),
  settings: [inMeetingMore("settings"), "#sheet"],
  models: [["[data-text='meeting.settings.custom_model']"], ".sheet:not(#sheet)", [escapeKey, escapeKey]],
};

/**
 * With no key given, the event carries an empty one, so only a handler that reads the code can
 * answer.
 */
const engineering = { code: "KeyE", ctrlKey: true, shiftKey: true };
const penTab = { code: "KeyP", altKey: true };
/**
 * Needs no closing steps, as the next view presses its own tab.
 */
const toolView = (...open: Step[]): View => [open, "body"];

/**
 * The firmware row opens the advanced tab for the rows up to the USB log, which press only what
 * lies inside it. The key combinations for engineers and pens are pressed again on leaving, to
 * undo the first press.
 */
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

/**
 * The sheet comes without steps, since the window already shows it. Escape may follow only while a
 * layer is open: the tests use the same key to close the window itself.
 */
export const drawViews: Record<string, View> = {
  sheet: toolView(),
  setup: closing([{ code: "KeyX" }], "#layers > *"),
};

/**
 * Has no closing steps, because an Escape would end the window before the next language.
 */
export const calibrationViews: Record<string, View> = { "four points": [[], ".stage[data-mode]"] };
