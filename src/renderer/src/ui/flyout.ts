/*
 * A panel that opens above the button that asked for it and closes on a press elsewhere.
 *   const flyout = createFlyout({ panel, opener: "[data-command='more']" });
 *   flyout.toggle(button);
 * With `pin` it can be kept open and dragged by its head.
 */
import type { MessageKey } from "../language.ts";
import { iconButton } from "./controls.ts";
import { holdEscape } from "./escape.ts";
import "./flyout.css";
import { clamp } from "../../../shared/clamp.ts";
import type { Size } from "../../../shared/size.ts";
import { keepWithin } from "./place.ts";
import { pointerDrag } from "./pointerDrag.ts";
import { onPressOutside } from "./pressOutside.ts";

export interface FlyoutOptions {
  /** Joins the page hidden; give it the class of its stacking level if that is not the menus'. */
  panel: HTMLElement;
  /** Selector of the buttons that toggle the flyout themselves: a press on them does not close it. */
  opener: string;
  /** Which edge lines up with the anchor's; its middle when not given. */
  align?(): Align;
  /** Distance from the anchor, and least distance from the window's sides, in px; 8 when not given. */
  gap?: number;
  margin?: number;
  pin?: {
    /** Gets the pin at its end. */
    head: HTMLElement;
    /** What the pin holds. */
    name: MessageKey;
    /** What taking the pin out does: the flyout hides, or it goes back above its anchor. */
    unpinned: "hides" | "returns";
  };
  /** True while a hand works in it: a press elsewhere, such as of the palm, does not close it then. */
  isBusy?(): boolean;
  /** Runs before the flyout is measured, and after it hid. */
  onChange?(open: boolean): void;
}

export interface Flyout {
  toggle(anchor: Element): void;
  /** Without an anchor it opens where it last stood. */
  open(anchor?: Element): void;
  /** Hides it, also when it is pinned; it then opens pinned again, at its own place. */
  close(): void;
  isOpen(): boolean;
  isPinned(): boolean;
  /** Puts it in its place again after its size changed. */
  place(): void;
}

export function createFlyout(options: FlyoutOptions): Flyout {
  const { panel, pin } = options;
  let anchor: Element | undefined;
  /** Where the user left the pinned panel; its presence is the pin. */
  let pinnedAt: Position | undefined;
  let releaseEscape = () => {};

  const size = () => ({ width: panel.offsetWidth, height: panel.offsetHeight });
  const isOpen = () => !panel.hidden;
  const isPinned = () => pinnedAt !== undefined;

  function moveTo({ left, top }: Position): void {
    panel.style.left = `${left}px`;
    panel.style.top = `${top}px`;
  }

  function place(): void {
    if (!isOpen()) return;
    if (pinnedAt) {
      pinnedAt = keepInside(pinnedAt, size(), windowSize());
      moveTo(pinnedAt);
    } else if (anchor) {
      const { gap = 8, margin = 8 } = options;
      const align = options.align?.() ?? "middle";
      moveTo(placeAbove(anchor.getBoundingClientRect(), size(), windowSize(), { align, gap, margin }));
    }
  }

  function open(next?: Element): void {
    anchor = next ?? anchor;
    if (!isOpen()) {
      panel.hidden = false;
      options.onChange?.(true);
      holdKey();
    }
    place();
  }

  /** A pinned panel is no longer in the way, so Escape passes it by. */
  function holdKey(): void {
    releaseEscape();
    releaseEscape = isPinned() || !isOpen() ? () => {} : holdEscape("panel", close);
  }

  function close(): void {
    drag?.stop();
    if (!isOpen()) return;
    panel.hidden = true;
    releaseEscape();
    options.onChange?.(false);
  }

  function setPin(next: Position | undefined): void {
    pinnedAt = next;
    panel.classList.toggle("pinned", isPinned());
    if (pinButton) pinButton.ariaPressed = String(isPinned());
    holdKey();
  }

  function togglePin(event: Event): void {
    event.stopPropagation();
    if (!isOpen()) return;
    if (!isPinned()) {
      const { left, top } = panel.getBoundingClientRect();
      setPin({ left, top });
      place();
      return;
    }
    drag?.stop();
    setPin(undefined);
    if (pin?.unpinned === "hides") close();
    else place();
  }

  let dragFrom: Position = { left: 0, top: 0 };
  const drag =
    pin &&
    pointerDrag(pin.head, {
      start(event) {
        if (!pinnedAt || (event.target instanceof Element && event.target.closest("button"))) return false;
        dragFrom = pinnedAt;
        return true;
      },
      move({ dx, dy }) {
        pinnedAt = { left: dragFrom.left + dx, top: dragFrom.top + dy };
        place();
      },
    });

  panel.classList.add("flyout");
  panel.hidden = true;
  document.body.append(panel);
  const pinButton = pin && iconButton("pin", pin.name, togglePin);
  pinButton?.classList.add("pin");
  if (pinButton) pin.head.append(pinButton);
  onPressOutside([panel], options.opener, () => {
    if (!isPinned() && !options.isBusy?.()) close();
  });
  window.addEventListener("resize", place);

  return {
    toggle(next) {
      if (!isOpen()) open(next);
      else if (!isPinned()) close();
    },
    open,
    close,
    isOpen,
    isPinned,
    place,
  };
}

type Align = "left" | "middle" | "right";

export interface Position {
  left: number;
  top: number;
}

const windowSize = (): Size => ({ width: window.innerWidth, height: window.innerHeight });

/** The place of a box of this size above the anchor, below it where there is no room above, and inside the window. */
function placeAbove(
  anchor: Pick<DOMRect, "left" | "right" | "top" | "bottom">,
  size: Size,
  room: Size,
  { align, gap, margin }: { align: Align; gap: number; margin: number },
): Position {
  const wished = {
    left: anchor.left,
    middle: (anchor.left + anchor.right - size.width) / 2,
    right: anchor.right - size.width,
  }[align];
  const left = clamp(wished, margin, room.width - size.width - margin);
  const above = anchor.top - gap - size.height;
  const below = anchor.bottom + gap;
  const top = above < 0 && below + size.height <= room.height ? below : above;
  return keepInside({ left, top }, size, room);
}

function keepInside({ left, top }: Position, size: Size, room: Size): Position {
  return {
    left: keepWithin(left, size.width, room.width),
    top: keepWithin(top, size.height, room.height),
  };
}
