/*
 * Builds the floating menu for a selection and a separate color panel, appends both to the
 * document's body and reports presses through the given actions. What was last shown is kept, so
 * that the panels can be placed again when the colors open or the texts are applied. Placement
 * measures the panels, which is why they are made visible before it runs. The menu goes beside the
 * selection, and the colors go beside the menu, centered on the same anchor.
 */
import { sameColor } from "../../document/color.ts";
import { applyTexts, type MessageKey } from "../../language.ts";
import { element } from "../../ui/element.ts";
import "../../ui/flyout.css";
import type { Size } from "../../../../shared/size.ts";
import type { Position } from "../../ui/flyout.ts";
import { fluentIcon, type IconKey } from "../../ui/icons.ts";
import { createPalette, palette } from "../../ui/palette.ts";
import { keepWithin } from "../../ui/place.ts";
import "../tool.css";
import "./selectionMenu.css";

/** Distances in px of the window. */
const gap = 8;
const colorsGap = 4;
const windowMargin = 4;
const toolbarMargin = 12;
/** A press that arrives twice must not close the colors that it opened. */
const colorsSettleMs = 400;

interface SelectionActions {
  bringToFront(): void;
  toggleColors(): void;
  copy(): void;
  remove(): void;
  recolor(color: string): void;
}

/** What the menu belongs to, in px of the window. */
interface MenuAnchor {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** Where a panel lies if there is room. */
type Side = "above" | "below";

interface SelectionMenu {
  /** Shows the menu beside the selection; without a color there is nothing to recolor. */
  show(anchor: MenuAnchor, side: Side, color: string | undefined): void;
  hide(): void;
  toggleColors(): void;
  hideColors(): void;
  apply(): void;
}

export function createSelectionMenu(actions: SelectionActions): SelectionMenu {
  const button = (icon: IconKey, key: MessageKey, press: () => void) => {
    const made = element(
      "button",
      { type: "button", class: "tool" },
      element("span", { class: "glyph" }, fluentIcon(icon)),
      element("span", { class: "label", "data-text": key }),
    );
    made.addEventListener("click", press);
    return made;
  };
  // The press goes out to the caller's action, not straight to the `toggleColors` returned below.
  const colorButton = button("color", "selection.menu.color", actions.toggleColors);
  const menu = element(
    "div",
    { id: "selection-menu", class: "flyout", hidden: true },
    button("bringToFront", "selection.menu.bring_to_front", actions.bringToFront),
    colorButton,
    button("copy", "selection.menu.copy", actions.copy),
    button("delete", "selection.menu.delete", actions.remove),
  );
  const swatches = createPalette(actions.recolor);
  const colors = element("div", { id: "selection-colors", class: "flyout", hidden: true }, swatches.root);
  let colorsOpenedAt = 0;
  let shown: { anchor: MenuAnchor; side: Side; color: string | undefined } | undefined;
  document.body.append(menu, colors);

  function place(): void {
    if (!shown) return;
    const { anchor, side, color } = shown;
    // An inert toolbar takes no room away; the panels may then reach down to the window's margin.
    const toolbar = document.querySelector("#toolbar:not([inert])");
    const bottom = toolbar
      ? toolbar.getBoundingClientRect().top - toolbarMargin
      : window.innerHeight - windowMargin;
    // The height already has its bottom margin taken off, while the width is the full window and
    // gets its margin in `placeBeside`.
    const room = { width: window.innerWidth, height: bottom };
    const at = placeBeside(anchor, side, sizeOf(menu), room, gap);
    moveTo(menu, at);
    if (colors.hidden || color === undefined) return;
    // Passes on the palette's own spelling of the color where there is a match, so that a
    // differently written one still finds its swatch.
    swatches.show(palette.find((swatch) => sameColor(swatch.color, color))?.color ?? color);
    // They go on in the direction in which the menu lies.
    const menuSpan = { ...anchor, top: at.top, bottom: at.top + menu.offsetHeight };
    // Goes by where the menu ended up, not by the wished side: if it had to flip below the
    // selection, the colors open below it too, instead of over the selection.
    const onward = at.top >= anchor.bottom ? "below" : "above";
    moveTo(colors, placeBeside(menuSpan, onward, sizeOf(colors), room, colorsGap));
  }

  function hideColors(): void {
    colors.hidden = true;
  }

  return {
    show(anchor, side, color) {
      shown = { anchor, side, color };
      menu.hidden = false;
      colorButton.hidden = color === undefined;
      // The colors may still be open from an earlier selection that had a color.
      if (color === undefined) hideColors();
      place();
    },
    hide() {
      shown = undefined;
      menu.hidden = true;
      hideColors();
    },
    toggleColors() {
      if (!colors.hidden) {
        // An early second press falls through to the return: it neither closes the colors nor
        // restarts the time.
        if (performance.now() - colorsOpenedAt >= colorsSettleMs) hideColors();
        return;
      }
      // Covers both a hidden menu and a selection without a color.
      if (shown?.color === undefined) return;
      colorsOpenedAt = performance.now();
      colors.hidden = false;
      place();
    },
    hideColors,
    apply() {
      // Comes before placing, since other labels can change the menu's width and with it the
      // centered position.
      applyTexts(menu);
      place();
    },
  };
}

function sizeOf({ offsetWidth, offsetHeight }: HTMLElement): Size {
  return { width: offsetWidth, height: offsetHeight };
}

function moveTo({ style }: HTMLElement, { left, top }: Position): void {
  style.left = `${left}px`;
  style.top = `${top}px`;
}

/** The place of a panel above or below its anchor, on the other side where there is no room, and inside the window. */
function placeBeside(
  anchor: MenuAnchor,
  side: Side,
  { width, height }: Size,
  room: Size,
  distance: number,
): Position {
  // An anchor from 100 to 300 and a panel 120 wide give 140, which leaves 40 on either side.
  const centered = (anchor.left + anchor.right - width) / 2;
  const left = keepWithin(centered, width, room.width, windowMargin);
  const above = anchor.top - distance - height;
  const below = anchor.bottom + distance;
  const lowest = room.height - height;
  // The wished side is tried first. With an anchor from 30 to 90, a distance of 8 and a height of
  // 40, above would be -18, so the panel goes below, at 98, if that isn't past `lowest`.
  const top = (side === "above" ? [above, below] : [below, above]).find(
    (wished) => wished >= windowMargin && wished <= lowest,
  );
  // Neither side fits, so the panel lies as low as the room allows, over the anchor if need be; in
  // a very low room the top margin wins.
  return { left, top: top ?? Math.max(windowMargin, lowest) };
}
