// The frame of the hotkey dialogs, whose parts stand where dialogLayouts.ts puts them.

import { onLanguageApplied, type TextKey } from "../core/texts.ts";
import { button } from "../ui/controls.ts";
import { $, place } from "../ui/dom.ts";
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
  onKeyDown?(event: KeyboardEvent): void;
  /** For the texts that name no key. */
  onLanguage?(): void;
  /** False keeps the dialog open. */
  onOk(): boolean | Promise<boolean>;
}

/** Gives its OK button. */
export function openPlacedDialog(dialog: PlacedDialog): HTMLButtonElement {
  const { dialogClass, title, layout, parts, onKeyDown, onLanguage, onOk } = dialog;
  async function confirm(): Promise<void> {
    if (await onOk()) layer.close();
  }
  const cancel = button("vexilo.dialog.cancel", () => layer.close());
  const ok = button("vexilo.dialog.ok", confirm, { class: "primary" });
  const layer = pushLayer({
    dialogClass: `dlg-hk ${dialogClass}`,
    content: dialogParts(title, [...parts, at(cancel, layout.cancel, layout), at(ok, layout.ok, layout)]),
    onClose: onLanguageApplied(() => onLanguage?.()),
  });
  Object.assign($(".dialog", layer.root)!.style, { width: `${layout.dlg.w}px`, height: `${layout.dlg.h}px` });
  if (onKeyDown) layer.root.addEventListener("keydown", onKeyDown);
  return ok;
}
