/*
 * Builds the top toolbar and the menu behind its "more" button, puts both at the start of the body
 * and returns handles to change them. Buttons from the one table of icons and labels are
 * registered by action name, which is how setOn finds them later. A press closes the menu and then
 * runs the host's action, except for "more", which toggles the menu. Opening takes hold of Escape
 * and measures the menu to place it; every way of closing goes through closeMore.
 */
import { type MessageKey, writingDirection } from "../../language.ts";
import { element } from "../../ui/element.ts";
import { holdEscape } from "../../ui/escape.ts";
import type { IconKey } from "../../ui/icons.ts";
import { onPressOutside } from "../../ui/pressOutside.ts";
import "./chrome.css";
import { keepWithin } from "../../ui/place.ts";
import { toolButton } from "./tool.ts";

const looks = {
  thumbs: ["windowMultiple", "meeting.page.preview"],
  desktop: ["desktop", "meeting.chrome.desktop"],
  edit: ["pen", "meeting.edge.post_edit"],
  save: ["save", "meeting.chrome.save_file"],
  share: ["share", "meeting.chrome.share"],
  live: ["tabletLaptop", "meeting.edge.live_view"],
  more: ["more", "toolbar.more"],
  clear: ["trash", "meeting.chrome.clear"],
  "new-page": ["pagePreview", "meeting.chrome.new_page"],
  color: ["colorDot", "meeting.chrome.color"],
  exit: ["dismiss", "meeting.edge.exit"],
  sign: ["signature", "meeting.edge.sign"],
  transcript: ["text", "meeting.edge.transcript"],
  device: ["boardSettings", "meeting.edge.device_config"],
  settings: ["softwareSettings", "meeting.edge.settings"],
  about: ["info", "meeting.edge.about"],
} as const satisfies Record<string, readonly [IconKey, MessageKey]>;

type ChromeAction = keyof typeof looks;

interface ChromeHost {
  /**
   * "more" is left out because its press is handled here by toggleMore.
   */
  actions: Record<Exclude<ChromeAction, "more">, () => void>;
  /** Between the two clusters of buttons. */
  status: HTMLElement[];
  /** The menu opens beside this while it shows. */
  thumbs: HTMLElement;
}

/** The toolbar across the top of the window, with its menu. */
interface MeetingChrome {
  root: HTMLElement;
  showColor(color: string): void;
  setOn(action: string, on: boolean): void;
  closeMore(): void;
}

/** In px: from what the menu opens at, and from the window's sides. */
const menuGap = 4;
const menuMargin = 8;

export function createChrome({ actions, status, thumbs }: ChromeHost): MeetingChrome {
  const buttons = new Map<string, HTMLButtonElement>();
  // Starts as a no-op because closeMore calls it on presses of other buttons too, even before the
  // menu was ever opened.
  let releaseEscape = () => {};

  function button(action: ChromeAction): HTMLButtonElement {
    const [icon, label] = looks[action];
    const run = action === "more" ? toggleMore : actions[action];
    const made = toolButton(icon, label, () => {
      // Skipped for "more": closing first would make toggleMore find the menu hidden and open it
      // again.
      if (action !== "more") closeMore();
      run();
    });
    made.id = `${action}-button`;
    made.dataset.action = action;
    buttons.set(action, made);
    return made;
  }

  const cluster = (...names: ChromeAction[]) => element("div", { class: "cluster" }, ...names.map(button));
  const root = element(
    "header",
    { id: "chrome" },
    cluster("thumbs", "desktop", "edit", "save", "share", "live", "more"),
    ...status,
    cluster("clear", "new-page", "color", "exit"),
  );
  const entries: ChromeAction[] = ["sign", "transcript", "device", "settings", "about"];
  const menu = element("nav", { id: "more", hidden: true }, ...entries.map(button));
  // The first cluster has already registered this button, so the lookup has to stay below the
  // building of root.
  const moreButton = buttons.get("more")!;

  function menuLeft(width: number): number {
    // Without thumbs the menu's right edge lines up with the button's: a right edge at 400 and a
    // width of 160 give a left of 240.
    if (thumbs.hidden) return moreButton.getBoundingClientRect().right - width;
    const { left, right } = thumbs.getBoundingClientRect();
    return writingDirection() === "rtl" ? left - menuGap - width : right + menuGap;
  }

  function toggleMore() {
    if (!menu.hidden) return closeMore();
    // Shown before it is measured, since a hidden element reports a width of 0.
    menu.hidden = false;
    moreButton.classList.add("on");
    releaseEscape = holdEscape("popup", closeMore);
    const width = menu.offsetWidth;
    menu.style.top = `${root.getBoundingClientRect().bottom + menuGap}px`;
    menu.style.left = `${keepWithin(menuLeft(width), width, innerWidth, menuMargin)}px`;
  }

  function closeMore(): void {
    releaseEscape();
    menu.hidden = true;
    moreButton.classList.remove("on");
  }

  // The button counts as inside along with the menu. Otherwise a press on it would close the menu
  // and the click that follows would reopen it.
  onPressOutside([menu, moreButton], "", closeMore, "first");
  document.body.prepend(root, menu);

  return {
    root,
    showColor: (color) => root.style.setProperty("--pen", color),
    // An action without a button is ignored.
    setOn: (action, on) => buttons.get(action)?.classList.toggle("on", on),
    closeMore,
  };
}
