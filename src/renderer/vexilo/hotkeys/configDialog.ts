// The dialogs that give each key its combination or its action. Nothing reaches the frame before OK.

import { twoDigits } from "../../../shared/twoDigits.ts";
import { state } from "../core/state.ts";
import type { TextKey } from "../core/texts.ts";
import { button, label } from "../ui/controls.ts";
import { element } from "../ui/dom.ts";
import { windowScale } from "../ui/scale.ts";
import { layoutHotkeyConfig } from "./dialogLayouts.ts";
import { actionLabel, comboLabel, ensureKeyMaps } from "./keyMaps.ts";
import { withinFrame } from "./keyOrder.ts";
import { openActionPicker, openKeyPicker } from "./pickers.ts";
import { at, openPlacedDialog } from "./placedDialog.ts";
import { write } from "./request.ts";

/**
 * What differs between the combination dialog and the action dialog. Slots, draft and redrawing
 * are shared by openConfigDialog.
 */
interface ConfigKind<Value> {
  title: TextKey;
  /** One for each key, in the frame's order. */
  values: readonly Value[];
  describe(value: Value): string;
  /**
   * Must hand over a new value rather than alter the one it was given, since the draft is only a
   * shallow copy and shares its values with the state.
   */
  pick(value: Value, onPicked: (value: Value) => void): void;
  /** False when the frame didn't take them. */
  store(values: Value[]): Promise<boolean>;
}

function openConfigDialog<Value>({ title, values, describe, pick, store }: ConfigKind<Value>): void {
  // Picks go into this copy, so closing the dialog without OK leaves the state's list as it was.
  const draft = [...values];
  const layout = layoutHotkeyConfig(withinFrame(state.hk), windowScale());

  const slots = layout.slots.map((box) => {
    // The key's place in the frame's order, which finds its value in the draft. The number shown
    // is displayNo, which starts at 1 again on each side, so the two must not be mixed up.
    const key = box.deviceIndex;
    const root = button({ fixed: "" }, edit, { class: "hk-slot", "data-index": key });
    function refresh(): void {
      root.textContent = `${twoDigits(box.displayNo)}   ${describe(draft[key]!)}`;
    }
    function edit(): void {
      pick(draft[key]!, (value) => {
        draft[key] = value;
        refresh();
      });
    }
    refresh();
    return { root: at(root, box, layout), refresh };
  });
  const labels = layout.labels.map((box) => at(label(`vexilo.hk.label_${box.side}`), box, layout));

  openPlacedDialog({
    dialogClass: "dlg-hkcfg",
    title,
    layout,
    parts: [element("div", { class: "hk-slots" }, ...labels, ...slots.map(({ root }) => root))],
    onLanguage() {
      for (const { refresh } of slots) refresh();
    },
    // Hands over a copy, because `store` puts the very array it receives into the state, where a
    // later pick must not reach it.
    onOk: () => store([...draft]),
  });
}

export function openCombo(): void {
  // Has to come before the dialog opens, since every slot is described while it is being built.
  ensureKeyMaps();
  openConfigDialog({
    title: "vexilo.hk.combo_title",
    values: state.hk.combos,
    describe: comboLabel,
    pick: openKeyPicker,
    async store(combos) {
      const stored = await write("setCodes", { combos });
      // The state follows only after a successful write, so a refused one leaves the old
      // combinations in place.
      if (stored) state.hk.combos = combos;
      return stored;
    },
  });
}

export function openFunc(): void {
  ensureKeyMaps();
  openConfigDialog({
    title: "vexilo.hk.func_title",
    values: state.hk.actionIds,
    describe: actionLabel,
    pick: openActionPicker,
    async store(actionIds) {
      const stored = await write("setActions", { actionIds });
      if (stored) state.hk.actionIds = actionIds;
      return stored;
    },
  });
}
