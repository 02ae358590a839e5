/*
 * Makes the number fields for the four sides and the radio buttons for the layout mode, and moves
 * values between them and the shared hotkey state. Typing only notifies the caller; `take` copies
 * the fields into the state, and `fill` goes the other way but passes over whatever the user has
 * entered.
 */
import { HOT_KEY_NO } from "../../../shared/vexilo/hotkeys.ts";
import { state } from "../core/state.ts";
import type { IsEntered } from "../device/reading.ts";
import { label, option } from "../ui/controls.ts";
import { clampNum, element, place } from "../ui/dom.ts";
import { bySide } from "./keyOrder.ts";

/**
 * The first of each pair is the value stored in the state, the second its caption. Their order
 * gives the rows on the page.
 */
const modeCaptions = [
  ["equal-space", "vexilo.hk.mode_equal_space"],
  ["equal-size", "vexilo.hk.mode_equal_size"],
  ["silk", "vexilo.hk.mode_silk"],
] as const;

/** How many keys each side has, and how they are laid out. What is entered counts only once it is taken. */
export function createCountFields(onEdited: () => void) {
  const sides = ["left", "right", "up", "down"] as const;
  const fields = new Map(
    sides.map((side) => {
      const field = element("input", {
        id: `hk-${side}`,
        class: "field",
        type: "number",
        min: 0,
        max: HOT_KEY_NO,
        value: 0,
        "aria-labelledby": `hk-${side}-label`,
      });
      field.addEventListener("input", onEdited);
      return [side, place(field, `--hk-e-${side}-x`, `--hk-e-${side}-y`, "--hk-edit-w", "--hk-edit-h")];
    }),
  );
  const labels = sides.map((side) =>
    place(
      label(`vexilo.hk.side_${side}`, { id: `hk-${side}-label` }),
      `--hk-l-${side}-x`,
      `--hk-e-${side}-y`,
      "--hk-lab-w",
      "--hk-edit-h",
    ),
  );
  const modes = modeCaptions.map(([mode, caption], row) => {
    const { root, input } = option("radio", caption, {
      name: "hk-mode",
      value: mode,
      checked: mode === state.hk.mode,
    });
    // The row number counts steps down from the first radio button, so row 2 stands two steps
    // below it.
    const y = `calc(var(--hk-radio-y0) + ${row} * var(--hk-radio-step))`;
    return { mode, input, root: place(root, "--hk-radio-x", y, "--hk-radio-w", "--hk-radio-h") };
  });

  return {
    controls: [...fields.values(), ...labels, ...modes.map(({ root }) => root)],

    take(): void {
      // Each side is limited by itself to between 0 and HOT_KEY_NO, whatever was typed; the
      // field's own min and max don't stop typed numbers.
      const counts = bySide((side) => clampNum(fields.get(side)!.value, 0, HOT_KEY_NO));
      Object.assign(state.hk, counts, {
        mode: modes.find(({ input }) => input.checked)?.mode ?? "equal-space",
      });
    },

    /** Leaves alone what was entered, and says whether that were counts. */
    fill(isEntered: IsEntered): boolean {
      for (const [side, field] of fields) if (!isEntered(field)) field.value = String(state.hk[side]);
      // The radio buttons are asked about as one group, because checking one unchecks the others.
      if (!isEntered(...modes.map(({ input }) => input))) {
        for (const { mode, input } of modes) input.checked = mode === state.hk.mode;
      }
      // Speaks only of the number fields; an entered mode doesn't make this true.
      return isEntered(...fields.values());
    },

    offerModes(offered: boolean): void {
      // Hiding doesn't uncheck anything, so `take` still reads the mode that was checked before.
      for (const { root } of modes) root.hidden = !offered;
    },
  };
}
