// The frame and the list of the hotkey dialogs, whose parts stand where dialogLayouts.ts puts them.

import type { TextKey } from "../core/texts.ts";
import { button } from "../ui/controls.ts";
import { $, element, place } from "../ui/dom.ts";
import { dialogParts, pushLayer } from "../ui/layers.ts";
import type { Box, DialogLayout } from "./dialogLayouts.ts";
import "./dialogs.css";

/** In the dialog's body, below its title bar. */
export const at = <Part extends HTMLElement>(
  part: Part,
  { x, y, w, h }: Box,
  { titleH }: DialogLayout,
): Part => place(part, `${x}px`, `${Math.max(0, y - titleH)}px`, `${w}px`, `${h}px`);

interface PlacedDialog {
  dialogClass: string;
  title: TextKey;
  layout: DialogLayout;
  parts: HTMLElement[];
  /** False keeps the dialog open. */
  onOk(): boolean | Promise<boolean>;
}

/** Gives what its OK button does. */
export function openPlacedDialog({
  dialogClass,
  title,
  layout,
  parts,
  onOk,
}: PlacedDialog): () => Promise<void> {
  let confirming = false;
  async function confirm(): Promise<void> {
    if (confirming) return;
    confirming = true;
    if (await onOk()) layer.close();
    confirming = false;
  }
  const cancel = button("vexilo.dialog.cancel", () => layer.close());
  const ok = button("vexilo.dialog.ok", confirm, { class: "primary" });
  const layer = pushLayer({
    dialogClass: `dlg-hk ${dialogClass}`,
    content: dialogParts(title, [...parts, at(cancel, layout.cancel, layout), at(ok, layout.ok, layout)]),
  });
  Object.assign($(".dialog", layer.root)!.style, { width: `${layout.dlg.w}px`, height: `${layout.dlg.h}px` });
  return confirm;
}

/** A scrolling table of which one row can be marked; the arrow keys move the mark. */
export function createPickList(heads: string[], rows: string[][], onPick: (row: number) => void) {
  const cells = (tag: "th" | "td", texts: string[]) =>
    element("tr", {}, ...texts.map((text) => element(tag, {}, element("bdi", {}, text))));
  const lines = rows.map((texts) => cells("td", texts));
  const table = element(
    "table",
    {},
    element("thead", {}, cells("th", heads)),
    element("tbody", {}, ...lines),
  );
  const root = element("div", { class: "pick-list", tabindex: 0 }, table);
  let marked = -1;

  for (const [row, line] of lines.entries()) line.addEventListener("click", () => onPick(row));
  root.addEventListener("keydown", (event) => {
    if (event.key !== "ArrowDown" && event.key !== "ArrowUp") return;
    event.preventDefault();
    const row = marked + (event.key === "ArrowDown" ? 1 : -1);
    if (lines[row]) onPick(row);
  });

  return {
    root,
    lines,
    mark(row: number): void {
      marked = row;
      for (const [index, line] of lines.entries()) line.ariaSelected = String(index === row);
      lines[row]?.scrollIntoView({ block: "nearest" });
    },
  };
}
