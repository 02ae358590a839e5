/*
 * Builds a panel of page previews on the stage, with jump buttons, a page counter and a width that
 * can be dragged. Two states steer it: the root's hidden flag tells whether it is open, and pinned
 * whether it may leave by itself. The program calls reveal and later hideSoon, while a press or a
 * turn of the wheel in the panel pins it until it is closed. The counter and the buttons change
 * only in refresh, so that has to be called whenever the page or their number changes.
 */
import type { MessageKey } from "../../language.ts";
import { iconButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import type { IconKey } from "../../ui/icons.ts";
import type { MeetingSurface } from "../surface.ts";
import { createPanelWidth, type PanelWidthHost } from "./panelWidth.ts";
import { createThumbCards } from "./thumbCards.ts";
import "./thumbPanel.css";

interface ThumbPanelHost {
  api: PanelWidthHost["api"];
  surface: MeetingSurface;
  goTo(index: number): void;
  remove(index: number): void;
  onOpenChange(open: boolean): void;
}

/** The panel along the stage's edge. Opened or touched by the user it stays; shown by the program it leaves again. */
export interface ThumbPanel {
  root: HTMLElement;
  open(): void;
  close(): void;
  /** Shows it with the page in view, without making it stay. */
  reveal(): void;
  hideSoon(): void;
  /** Costs nothing while the panel is hidden. */
  refresh(): void;
  scrollCurrent(): void;
  picture(index: number): HTMLElement | undefined;
}

const thumbHideMs = 4000;

export function createThumbPanel({ api, surface, goTo, remove, onOpenChange }: ThumbPanelHost): ThumbPanel {
  const { doc, stage, size } = surface;
  const cards = createThumbCards({ doc, size, goTo, remove });
  let pinned = false;
  let hideTimer: ReturnType<typeof setTimeout> | undefined;

  // The target is worked out at the click, so it follows the current page although each button is
  // made only once.
  function step(jump: string, icon: IconKey, name: MessageKey, target: () => number) {
    const button = iconButton(icon, name, () => goTo(target()));
    button.dataset.jump = jump;
    button.firstElementChild?.setAttribute("data-directed", "");
    return button;
  }

  const first = step("first", "chevronDoubleLeft", "page.nth", () => 0);
  first.dataset.number = "1";
  const back = [first, step("prev", "prevPage", "toolbar.prev_page", () => doc.pageIndex - 1)];
  const on = [
    step("next", "nextPage", "toolbar.next_page", () => doc.pageIndex + 1),
    step("live", "chevronDoubleRight", "meeting.page.live", () => doc.pages.length - 1),
  ];
  const fraction = element("span", { id: "thumbs-fraction" });
  const closeButton = Object.assign(iconButton("dismiss", "dialog.close", close), { id: "thumbs-close" });
  const handle = element("div", { id: "thumbs-resize" });
  const root = element(
    "aside",
    { id: "thumbs", hidden: true },
    element("header", {}, element("h2", { "data-text": "meeting.page.preview" }), closeButton),
    element("nav", {}, ...back, fraction, ...on),
    cards.list,
    handle,
  );
  const width = createPanelWidth({ api, handle, canvasWidth: () => size().width, onChange: refresh });

  function refresh(): void {
    if (root.hidden) return;
    const dragging = width.dragging();
    root.classList.toggle("dragging", dragging);
    root.style.width = `${width.shown()}px`;
    cards.refresh(width.shown(), !dragging);
    // During a drag only the width and the cards follow; counter, buttons and scrolling wait for
    // the first refresh after it.
    if (dragging) return;
    fraction.textContent = `${doc.pageIndex + 1}/${doc.pages.length}`;
    // With a single page both pairs are disabled, as index 0 is then also the last. Otherwise
    // "prev" on the first page would ask for index -1.
    for (const button of back) button.disabled = doc.pageIndex === 0;
    for (const button of on) button.disabled = doc.pageIndex === doc.pages.length - 1;
    cards.scrollCurrent();
  }

  function reveal() {
    clearTimeout(hideTimer);
    if (!root.hidden) return cards.scrollCurrent();
    // Has to come before refresh, which does nothing while the root is hidden.
    root.hidden = false;
    onOpenChange(true);
    refresh();
  }

  function pin(): void {
    pinned = true;
    clearTimeout(hideTimer);
  }

  function close(): void {
    if (root.hidden) return;
    // Otherwise the next reveal would stay as if the user had opened it.
    pinned = false;
    clearTimeout(hideTimer);
    root.hidden = true;
    // The root is hidden by now, so a refresh that this may set off returns at once.
    width.endDrag();
    onOpenChange(false);
  }

  root.addEventListener("pointerdown", pin);
  root.addEventListener("wheel", pin, { passive: true });
  // The panel is a child of the stage, so presses in it arrive here too. The path is fixed at
  // dispatch and still names the root when a handler has meanwhile removed the pressed element.
  stage.addEventListener("pointerdown", (event) => {
    if (!event.composedPath().includes(root)) close();
  });
  stage.append(root);

  return {
    root,
    open() {
      pin();
      reveal();
    },
    close,
    reveal,
    // Each call starts the wait anew, and pinning or revealing the panel before it ends cancels
    // it.
    hideSoon() {
      clearTimeout(hideTimer);
      if (!pinned && !root.hidden) hideTimer = setTimeout(close, thumbHideMs);
    },
    refresh,
    scrollCurrent: cards.scrollCurrent,
    picture: cards.picture,
  };
}
