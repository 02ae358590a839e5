/*
 * Shows the boards that the roster knows as cards, below a status line. The state lives in the
 * closure: scan and follow change it, and paint draws the page from it anew, so nothing can be
 * kept in the cards themselves. A scan runs when the page is shown, when the refresh button is
 * pressed and after a board was taken out of the layout. The boards it finds arrive through the
 * roster subscription, as follow is what replaces the list.
 */
import type { BoardCard } from "../../../../shared/boards.ts";
import { applyTexts, type MessageKey, text } from "../../language.ts";
import { textButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { setIcon } from "../../ui/icons.ts";
import type { BoardRoster } from "../../writingBoards/roster.ts";
import "./devicesPage.css";
import type { SettingsPage } from "./settingsPage.ts";

/** What each position is called, by its number. */
const positionKeys: readonly (MessageKey | "")[] = [
  "",
  "settings.layout2_left",
  "settings.layout2_right",
  "settings.layout3_top",
  "settings.layout3_bottom",
  "settings.layout1_label",
  "settings.layout4_tl",
  "settings.layout4_tr",
  "settings.layout4_bl",
  "settings.layout4_br",
  "settings.layout5_top",
  "settings.layout5_middle",
  "settings.layout5_bottom",
  "settings.layout6_tl",
  "settings.layout6_tc",
  "settings.layout6_tr",
  "settings.layout6_bl",
  "settings.layout6_bc",
  "settings.layout6_br",
];

/** The device test is for technicians: so many clicks in a row on empty parts of the page show its button. */
const revealClicks = 7;
/**
 * A click inside one of these does not count as blank; closest also finds them as ancestors, so
 * the text on a card is covered too.
 */
const notBlank = "button, .board-card, a, input, label, select, textarea, [role='button']";

/** The connected boards. It looks for them anew whenever it shows. */
export function createDevicesPage(roster: BoardRoster): SettingsPage {
  let shown = roster.current();
  // A count and not a flag, because scans can overlap: showing the page during a running scan
  // starts a second, and the page stays busy until both are done.
  let scans = 0;
  let failed = false;
  // A roster that was filled before this page existed counts as scanned, with the page's creation
  // as its time.
  let scannedAt = shown.seq > 0 ? new Date() : undefined;
  /** Paths of boards that are being taken out of the layout. */
  const closing = new Set<string>();
  let blankClicks = 0;

  const mark = element("span", { class: "device-mark" });
  const status = element("span", { class: "device-status" });
  const refresh = textButton("settings.refresh_devices", scan);
  const deviceTest = textButton("settings.device_test", openTest);
  deviceTest.hidden = true;
  const list = element("div", { class: "board-list" });
  const note = element("p", { class: "settings-hint" });
  const root = element(
    "div",
    { class: "devices-page" },
    element("div", { class: "device-head" }, mark, status, refresh, deviceTest),
    list,
    note,
  );

  // The order decides: a running scan hides an earlier failure, and a failure hides the count,
  // which may be out of date.
  function look(): { tone: Tone; label: string } {
    const { boards, found } = shown;
    if (scans > 0) return { tone: "busy", label: text("settings.scanning_devices") };
    if (failed) return { tone: "bad", label: text("settings.scan_error", text("message.open_fail")) };
    if (found === 0) return { tone: "bad", label: text("settings.no_devices_found") };
    const connected = boards.filter((board) => board.connected).length;
    return { tone: "good", label: text("settings.connected_count", connected, found) };
  }

  // The cards and the refresh button's key must be in place before applyTexts, which puts the
  // words to the data-text keys. The note has no key and is written directly.
  function paint(): void {
    const { tone, label } = look();
    setMark(mark, tone);
    status.textContent = label;
    refresh.disabled = scans > 0;
    refresh.dataset.text = scans > 0 ? "settings.refreshing_devices" : "settings.refresh_devices";
    list.replaceChildren(...shown.boards.map(createCard));
    applyTexts(root);
    // The first eight characters of the time string are the local time, such as 14:05:09; the time
    // zone after them is cut off.
    note.textContent = scannedAt
      ? text("settings.scan_complete", scannedAt.toTimeString().slice(0, 8))
      : text("settings.device_scan_hint");
  }

  async function scan(): Promise<void> {
    scans++;
    paint();
    try {
      await roster.refresh();
      failed = false;
      scannedAt = new Date();
    } catch {
      failed = true;
    }
    scans--;
    paint();
  }

  // Runs on news from the roster. A new list that no scan of this page asked for also counts as a
  // fresh result: it clears the failure and moves the time. During a scan that is left to scan
  // itself.
  function follow(): void {
    const isNew = shown !== roster.current();
    shown = roster.current();
    if (isNew && scans === 0 && shown.seq > 0) {
      failed = false;
      scannedAt = new Date();
    }
    paint();
  }

  // The path is kept in closing because paint replaces the button, and its disabled state would go
  // with it. A refused request ends in a scan as well, so the card shows what the roster then
  // holds.
  async function leaveLayout(path: string): Promise<void> {
    closing.add(path);
    paint();
    await window.api?.clearBoardPosition(path).catch(() => false);
    closing.delete(path);
    await scan();
  }

  async function openTest(): Promise<void> {
    deviceTest.disabled = true;
    await window.api?.openDeviceTest().catch(() => {});
    deviceTest.disabled = false;
  }

  // The number is the place in the roster's list counted from 1, the same that the layout page
  // puts before the names in its lists.
  function createCard(board: BoardCard, index: number): HTMLElement {
    const { connected, ready, interactive, openFailed, idLine, position, path } = board;
    const name = board.name || text("settings.unknown_device");
    const card = element(
      "article",
      { class: "board-card" },
      setMark(element("span", { class: "device-mark" }), connected ? "good" : "bad"),
      element("h3", {}, `#${index + 1}  ${name}`),
    );
    if (openFailed) card.append(element("p", { "data-text": "message.open_fail" }));
    else if (idLine) {
      // The bdi element keeps the line's own writing direction from mixing with that of the text
      // around it.
      const line = element("p", {}, element("bdi", {}, idLine));
      if (ready) line.append(element("span", { class: "ready-badge", "data-text": "settings.verified" }));
      card.append(line);
    }
    if (ready) card.append(interconnection(board));
    // Position 0 means no place in a layout, so there would be nothing to leave.
    if (ready && connected && interactive && position > 0) {
      const leave = textButton("settings.close_collab_mode", () => void leaveLayout(path));
      leave.disabled = closing.has(path);
      if (leave.disabled) leave.dataset.text = "settings.closing";
      card.append(leave);
    }
    return card;
  }

  // Any click elsewhere, outside the page too, starts the count again. The seventh blank one shows
  // the button, and as the listener then goes, the button stays for the life of the page.
  function countBlankClicks({ target }: MouseEvent): void {
    const blank = target instanceof Element && root.contains(target) && !target.closest(notBlank);
    blankClicks = blank ? blankClicks + 1 : 0;
    if (blankClicks < revealClicks) return;
    deviceTest.hidden = false;
    window.removeEventListener("click", countBlankClicks, true);
  }

  roster.subscribe(follow);
  // Listening in the capture phase sees the click before the handlers below the window can stop it
  // or replace the clicked element.
  window.addEventListener("click", countBlankClicks, true);

  return { root, apply: paint, show: () => void scan() };
}

type Tone = "good" | "bad" | "busy";

const icons = { good: "check", bad: "dismiss", busy: "sync" } as const;

/**
 * Returns the mark so that a new one can be set and put into a card in one expression.
 */
function setMark(mark: HTMLElement, tone: Tone): HTMLElement {
  setIcon(mark, icons[tone]);
  mark.dataset.tone = tone;
  return mark;
}

/** Whether the board can share the screen with others, and where it does. */
function interconnection({ interactive, position }: BoardCard): HTMLElement {
  // Position 0 gives the empty key and a number past the table gives undefined; both read as not
  // configured. Position 3 gives settings.layout3_top.
  const place = positionKeys[position];
  const value = !interactive
    ? text("settings.not_supported")
    : place
      ? text("settings.supported_configured", text(place))
      : text("settings.supported_unconfigured");
  return element(
    "div",
    { class: "board-sharing" },
    element("span", { "data-text": "settings.collab_feature" }),
    element("span", { class: interactive ? "yes" : "no" }, value),
  );
}
