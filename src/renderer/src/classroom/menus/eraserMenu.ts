import { element } from "../../ui/element.ts";
import { createFlyout } from "../../ui/flyout.ts";
import { fluentIcon } from "../../ui/icons.ts";
import { pointerDrag } from "../../ui/pointerDrag.ts";
import type { Panel } from "../panels.ts";
import "./eraserMenu.css";

/** The part of the track after which lifting the hand clears the page. */
const enough = 0.82;
/** Room in px around the thumb inside its track. */
const edge = 2;

interface EraserMenu extends Panel {
  toggle(anchor: Element): void;
}

/** Clears the page by a slide, which no stray touch does by accident. */
export function createEraserMenu(onClear: () => void): EraserMenu {
  const thumb = element("div", { class: "slide-thumb" }, fluentIcon("eraser"));
  const track = element("div", { class: "slide-track" }, ">>>", thumb);
  const panel = element("div", { id: "eraser-menu" }, track);
  /** How far the thumb stands from its rest, and where it stood at the press. */
  let slide = 0;
  let pressedAt = 0;

  const toTheLeft = () => track.matches(":dir(rtl)");
  const travel = () => track.clientWidth - thumb.offsetWidth - 2 * edge;
  const isComplete = () => slide >= travel() * enough;

  function moveTo(next: number): void {
    slide = Math.max(0, Math.min(next, travel()));
    thumb.style.insetInlineStart = `${edge + slide}px`;
    track.classList.toggle("complete", isComplete());
  }

  const drag = pointerDrag(track, {
    start({ clientX }) {
      const { left, right } = track.getBoundingClientRect();
      pressedAt = (toTheLeft() ? right - clientX : clientX - left) - thumb.offsetWidth / 2;
      moveTo(pressedAt);
      pressedAt = slide;
      return true;
    },
    move: ({ dx }) => moveTo(pressedAt + (toTheLeft() ? -dx : dx)),
    end() {
      const cleared = isComplete();
      flyout.close();
      if (cleared) onClear();
    },
    cancel: () => moveTo(0),
  });
  const flyout = createFlyout({
    panel,
    opener: "[data-command='eraser']",
    isBusy: drag.isActive,
    onChange() {
      drag.stop();
      moveTo(0);
    },
  });

  return { toggle: flyout.toggle, close: flyout.close, isOpen: flyout.isOpen };
}
