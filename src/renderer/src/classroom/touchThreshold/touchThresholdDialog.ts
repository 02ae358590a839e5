/*
 * Measures how large a touch is and keeps two such sizes as settings. Each gate holds one of them
 * on its own slider, and a touch on the pad writes into whichever gate is selected. Opening fills
 * the gates from the settings; accepting writes them back and then calls `onCommit`. Until then
 * nothing outside the dialog changes.
 */
import { clamp } from "../../../../shared/clamp.ts";
import { applyTexts, type MessageKey, text } from "../../language.ts";
import { createSlider } from "../../ui/controls.ts";
import { createDialog } from "../../ui/dialog.ts";
import { element } from "../../ui/element.ts";
import { screenContactSize } from "../contactSize.ts";
import type { BoardSettings } from "../settings.ts";
import "./touchThresholdDialog.css";

/** Contact sizes in px. */
const least = 1;
const most = 200;

interface TouchThresholdDialog {
  open(): void;
  /** Hides it; the settings stay as they are. */
  dismiss(): void;
  isOpen(): boolean;
  apply(): void;
}

/** Measures from which contact size on a touch writes with the thick pen, and from which it erases. */
export function createTouchThresholdDialog(
  settings: BoardSettings,
  boardColor: () => string,
  onCommit: () => void,
): TouchThresholdDialog {
  const thickPen = createGate({
    hint: "dialog.dual_pen_threshold_hint",
    value: "dialog.dual_pen_thick_pen_threshold_fmt",
    empty: "dialog.dual_pen_thick_pen_threshold_empty",
  });
  const eraser = createGate({
    hint: "dialog.dual_pen_eraser_hint",
    value: "dialog.dual_pen_eraser_threshold_fmt",
    empty: "dialog.dual_pen_eraser_threshold_empty",
  });
  const gates = [thickPen, eraser];
  let selected = thickPen;

  const hint = element("p", { class: "touch-hint" });
  const pad = element("div", { class: "touch-pad" });
  const dialog = createDialog({
    id: "touch-backdrop",
    title: "dialog.dual_pen_threshold_title",
    width: 900,
    height: 624,
    accept() {
      // The two empty cases differ: an empty eraser gate is stored as 1, the smallest size, while
      // an empty thick pen gate is stored as null.
      settings.mainScreenEraserThreshold = eraser.size() ?? least;
      settings.thickPenThreshold = thickPen.size();
      onCommit();
    },
  });
  dialog.body.classList.add("touch-body");
  dialog.body.append(hint, pad, element("div", { class: "touch-gates" }, ...gates.map((gate) => gate.card)));

  function select(gate: Gate): void {
    selected = gate;
    hint.dataset.text = gate.hint;
    applyTexts(dialog.body);
    for (const one of gates) one.card.classList.toggle("selected", one === gate);
  }

  function measure(event: PointerEvent): void {
    // A mouse has no contact to measure, and a pen that merely hovers sends moves with no button
    // down.
    if (event.pointerType === "mouse" || event.buttons === 0) return;
    event.preventDefault();
    const size = screenContactSize(event);
    // A size of 0 means nothing was measured, so the gate keeps its last value.
    if (size > 0) selected.set(size);
  }

  for (const gate of gates) gate.card.addEventListener("click", () => select(gate));
  pad.addEventListener("pointerdown", measure);
  pad.addEventListener("pointermove", measure);

  return {
    open() {
      // A stored 0 counts as unset, like null, and shows the gate's empty text. Opening again
      // discards values that were never accepted.
      thickPen.set(settings.thickPenThreshold || null);
      eraser.set(settings.mainScreenEraserThreshold || null);
      pad.style.background = boardColor();
      select(thickPen);
      dialog.apply();
      dialog.open();
    },
    dismiss: dialog.dismiss,
    isOpen: dialog.isOpen,
    apply() {
      dialog.apply();
      for (const gate of gates) gate.relabel();
    },
  };
}

interface Gate {
  card: HTMLElement;
  hint: MessageKey;
  /** Null while there is nothing to show or store. */
  size(): number | null;
  set(size: number | null): void;
  relabel(): void;
}

/** A card with one of the two sizes on a slider, which the hand may move as well. */
function createGate(texts: { hint: MessageKey; value: MessageKey; empty: MessageKey }): Gate {
  // The slider always has some value, so this flag alone tells an empty gate from one that stands
  // at the minimum.
  let known = false;
  const label = element("span");
  const slider = createSlider({ min: least, max: most, step: 1 }, set);
  const card = element("label", { class: "touch-gate" }, label, slider);

  function set(size: number | null): void {
    known = size !== null;
    // Whole px within the slider's range: 250.4 becomes 200, 0.3 becomes 1, and null parks the
    // slider at 1.
    slider.valueAsNumber = clamp(Math.round(size ?? least), least, most);
    relabel();
  }

  function relabel(): void {
    label.textContent = known ? text(texts.value, slider.value) : text(texts.empty);
  }

  return { card, hint: texts.hint, size: () => (known ? slider.valueAsNumber : null), set, relabel };
}
