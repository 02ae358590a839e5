import type { KeySlot } from "../../../shared/vexilo/hotkeys.ts";
import { label } from "../ui/controls.ts";
import { element } from "../ui/dom.ts";
import { createPickList } from "../ui/pickList.ts";
import { windowScale } from "../ui/scale.ts";
import { layoutActionPickDlg, layoutKeyCodeDlg } from "./dialogLayouts.ts";
import { actionLabel, actionRow } from "./keyMaps.ts";
import { at, openPlacedDialog } from "./placedDialog.ts";
import { ACTIONS, KEY_TABLE } from "./tables.ts";

const hex = (code: number) => `0x${code.toString(16).toUpperCase().padStart(2, "0")}`;

/** A row of the list goes into the box that had the focus last. */
export function openKeyPicker(given: KeySlot[], onPicked: (combo: KeySlot[]) => void): void {
  const layout = layoutKeyCodeDlg(windowScale());
  const combo = [...given];
  let focused = 0;

  const rows = KEY_TABLE.map(({ index, code, name }) => [String(index), hex(code), name]);
  const list = createPickList(["NO.", "Code", "Key"], rows, (row) => {
    const { index, code } = KEY_TABLE[row]!;
    combo[focused] = { index, code };
    refresh();
  });

  const boxes = layout.edits.map(({ edit }, slot) => {
    const box = element("input", { class: "field key-box", readonly: true, "aria-label": slot + 1 });
    box.addEventListener("focus", () => {
      focused = slot;
      refresh();
    });
    return at(box, edit, layout);
  });

  function refresh(): void {
    for (const [slot, box] of boxes.entries()) {
      box.value = KEY_TABLE[combo[slot]!.index]?.name ?? "";
      box.classList.toggle("on", slot === focused);
    }
    // An empty slot leaves the list where it is, near the key picked before.
    list.mark(combo[focused]!.index || -1);
  }

  const numbers = layout.edits.map(({ number }, slot) =>
    at(label({ fixed: String(slot + 1) }, { class: "centred" }), number, layout),
  );
  const signs = layout.edits
    .slice(0, -1)
    .map(({ plus }) => at(element("span", { class: "label centred" }, "+"), plus, layout));

  openPlacedDialog({
    dialogClass: "dlg-hkcode",
    title: "vexilo.hk.select_key",
    layout,
    parts: [...numbers, ...boxes, ...signs, at(list.root, layout.list, layout)],
    onKeyDown: list.onKeyDown,
    onOk() {
      onPicked(combo);
      return true;
    },
  });
  refresh();
}

export function openActionPicker(given: number, onPicked: (id: number) => void): void {
  const layout = layoutActionPickDlg(windowScale());
  let selected = ACTIONS.indexOf(actionRow(given));

  const rows = () => ACTIONS.map(({ id }) => [String(id), actionLabel(id)]);
  const list = createPickList(["ID", "功能"], rows(), (row) => {
    selected = row;
    list.mark(row);
  });

  const ok = openPlacedDialog({
    dialogClass: "dlg-hkact",
    title: "vexilo.hk.select_action",
    layout,
    parts: [at(list.root, layout.list, layout)],
    onKeyDown: list.onKeyDown,
    onLanguage: () => list.translate(rows()),
    onOk() {
      onPicked(ACTIONS[selected]!.id);
      return true;
    },
  });
  for (const line of list.lines) line.addEventListener("dblclick", () => ok.click());
  list.mark(selected);
}
