/*
 * Lets the user pick the ink tool, pen slot, width and colour. The settings object is the only
 * state: each choice writes to it, paint then derives the whole look of the menu from it, and
 * onChange tells the owner which kind of thing changed. Width and colour go to the fields that
 * inkFields names for the current ink, so every choice applies to the tool selected at that
 * moment. When the settings change elsewhere, sync must be called for the menu to follow.
 */
import type { InkTool } from "../../../../shared/config.ts";
import { boardTone, cssToArgb } from "../../document/color.ts";
import { drawing, element } from "../../ui/element.ts";
import { createFlyout } from "../../ui/flyout.ts";
import { fluentIcon } from "../../ui/icons.ts";
import { createPalette } from "../../ui/palette.ts";
import { contactSizeAvailable } from "../contactSize.ts";
import type { Panel } from "../panels.ts";
import { type BoardSettings, inkFields } from "../settings.ts";
import "./penMenu.css";

const inkTools = ["pen", "highlighter", "laser"] as const satisfies readonly InkTool[];

/** Three widths of ink in dip, and how thick their sample curves are drawn. */
const penWidths = { widths: [2, 4, 6], curves: [1.6, 2.6, 3.8] } as const;
/**
 * Width and curve belong together by index: the second button sets 16 and draws its sample at 4.2.
 */
const highlighterWidths = { widths: [12, 16, 20], curves: [2.8, 4.2, 5.6] } as const;

interface PenMenu extends Panel {
  toggle(anchor: Element): void;
  isPinned(): boolean;
  /** After the ink was changed elsewhere. */
  sync(): void;
}

/** Chooses the ink of the pen tool. Every choice is written into the settings at once and then reported. */
export function createPenMenu(
  settings: BoardSettings,
  onChange: (kind: "tool" | "size" | "color") => void,
): PenMenu {
  const tabs = inkTools.map((tool, index) =>
    button("pen-tab", index + 1, fluentIcon(tool), () => chooseTool(tool)),
  );
  const slots = ([0, 1] as const).map((slot) =>
    button("pen-slot", slot + 1, fluentIcon("pen"), () => chooseSlot(slot)),
  );
  const curves = penWidths.widths.map(() => sampleCurve());
  const widths = curves.map((curve, index) =>
    button("pen-width", index + 1, curve, () => chooseWidth(index)),
  );
  const palette = createPalette(chooseColor);
  const slotColumn = element("div", { class: "pen-slots" }, ...slots);
  const head = element("div", { class: "flyout-head" }, ...tabs);
  const panel = element(
    "div",
    { id: "pen-menu" },
    head,
    element(
      "div",
      { class: "pen-body" },
      slotColumn,
      element("div", { class: "pen-widths" }, ...widths),
      palette.root,
    ),
  );
  const flyout = createFlyout({
    panel,
    opener: "[data-command='pen']",
    pin: { head, name: "toolbar.pen", unpinned: "hides" },
    onChange: paint,
  });

  // The laser shares the pen's widths; only the highlighter has its own.
  const choices = () => (settings.inkTool === "highlighter" ? highlighterWidths : penWidths);

  function paint(): void {
    const { inkTool, dualPenEnabled, penSlot } = settings;
    const fields = inkFields(settings);
    const color = settings[fields.color];
    for (const [index, tab] of tabs.entries()) tab.classList.toggle("selected", inkTools[index] === inkTool);
    // The column hides only where contact sizes exist and the dual pen is off. Without contact
    // sizes it stays, with the single slot left after the removal below.
    slotColumn.hidden = !dualPenEnabled && contactSizeAvailable();
    slotColumn.classList.toggle("idle", inkTool !== "pen");
    for (const [slot, button] of slots.entries()) button.classList.toggle("selected", penSlot === slot);
    for (const [index, width] of widths.entries()) {
      // A stored size that is not among the three, such as 5 for the pen, leaves no width
      // selected.
      width.classList.toggle("selected", choices().widths[index] === settings[fields.size]);
      width.style.setProperty("--curve", String(choices().curves[index]));
    }
    panel.style.setProperty("--ink", color);
    panel.style.setProperty("--ground", settings.boardColor);
    panel.classList.toggle("on-light", boardTone(settings.boardColor).light);
    panel.classList.toggle("faint", areAlike(color, settings.boardColor));
    palette.show(color);
  }

  function chooseTool(tool: InkTool): void {
    if (tool === settings.inkTool) return;
    // Must run before inkTool is overwritten, as it keeps the tool to return to. Anything but the
    // highlighter counts as the pen.
    if (tool === "laser")
      settings.inkBeforeLaser = settings.inkTool === "highlighter" ? "highlighter" : "pen";
    settings.inkTool = tool;
    paint();
    onChange("tool");
  }

  function chooseSlot(slot: 0 | 1): void {
    if (!settings.dualPenEnabled) return;
    // A press on the selected slot still counts while another ink is active: it brings the pen
    // back.
    if (settings.penSlot === slot && settings.inkTool === "pen") return;
    settings.inkTool = "pen";
    settings.penSlot = slot;
    paint();
    // Reported as a tool change, since a slot press may also switch the ink to the pen.
    onChange("tool");
  }

  function chooseWidth(index: number): void {
    const width = choices().widths[index];
    if (width === undefined) return;
    // The field is looked up at the press, so a width chosen under the highlighter does not touch
    // the pen's.
    settings[inkFields(settings).size] = width;
    paint();
    onChange("size");
  }

  function chooseColor(color: string): void {
    settings[inkFields(settings).color] = color;
    paint();
    onChange("color");
  }

  // Without contact sizes no touch ever writes with the thick pen.
  if (!contactSizeAvailable()) slots[1]?.remove();
  paint();

  return {
    toggle: flyout.toggle,
    close: flyout.close,
    isOpen: flyout.isOpen,
    isPinned: flyout.isPinned,
    // The slot column may have come or gone in the repaint, which changes the panel's size.
    sync() {
      paint();
      flyout.place();
    },
  };
}

/** Whether ink of the one colour is hard to see on the other. */
function areAlike(one: string, other: string): boolean {
  // Shifts of 0, 8 and 16 pick blue, green and red out of the packed number; alpha is left out.
  const channel = (color: string, shift: number) => (cssToArgb(color) >> shift) & 0xff;
  // All three channels must be close. Black and #636363 differ by 99 in each and are alike; black
  // and #640000 differ by 100 in red and are not.
  return [0, 8, 16].every((shift) => Math.abs(channel(one, shift) - channel(other, shift)) < 100);
}

/**
 * Numbers count from 1, while the lists behind the buttons count from 0.
 */
function button(name: string, number: number, content: Element, press: () => void): HTMLButtonElement {
  const attributes = { class: name, "data-name": "toolbar.pen", "data-number": number } as const;
  const made = element("button", { type: "button", ...attributes }, content);
  made.addEventListener("click", press);
  return made;
}

/** The thin line around it shows ink in the board's own colour. */
function sampleCurve(): SVGSVGElement {
  // The same path is drawn twice. The edge comes first, as SVG paints later shapes on top.
  const wave = "M1 8C6 1 10 1 13 8C16 15 20 15 23 8";
  return drawing(
    "svg",
    { viewBox: "0 0 24 16", "aria-hidden": "true" },
    drawing("path", { d: wave, class: "curve-edge" }),
    drawing("path", { d: wave, class: "curve" }),
  );
}
