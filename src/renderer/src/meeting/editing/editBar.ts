/*
 * Builds the editing toolbar with its eraser size popover and appends it to the body, both hidden.
 * It keeps no editing state: presses go to the caller's handlers, and the caller hands the
 * resulting tool, colour and undo state back through paint. The slider is the sole holder of the
 * eraser's radius, which is read from it on demand.
 */
import { text } from "../../language.ts";
import { createSlider } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { toolButton } from "../chrome/tool.ts";
import "./editing.css";

export type EditTool = "pen" | "eraser";

interface EditBarState {
  tool: EditTool;
  color: string;
  canUndo: boolean;
  canRedo: boolean;
}

/** The tools of editing at the foot of the window. */
interface EditBar {
  root: HTMLElement;
  /** The popover with the eraser's size. */
  sizes: HTMLElement;
  /** At layout scale 1, in dip. */
  radius(): number;
  paint(state: EditBarState): void;
}

const radii = { min: 10, max: 60, step: 1 };
const firstRadius = 52;

const looks = [
  ["pen", "pen", "meeting.chrome.pen"],
  ["eraser", "eraser", "meeting.post_edit.eraser"],
  ["undo", "undo", "meeting.post_edit.undo"],
  ["redo", "redo", "meeting.post_edit.redo"],
  ["done", "check", "meeting.post_edit.done"],
] as const;

export function createEditBar(press: Record<(typeof looks)[number][0], () => void>): EditBar {
  const buttons = looks.map(([name, icon, label]) => {
    const button = toolButton(icon, label, press[name]);
    button.dataset.tool = name;
    return { name, label, button };
  });
  const dot = element("i", { id: "eraser-preview" });
  const slider = createSlider(radii, paintPreview);
  const sizes = element("div", { id: "eraser-size", hidden: true }, element("span", {}, dot), slider);
  const root = element(
    "div",
    { id: "post-edit", hidden: true },
    ...buttons.map(({ button }) => button),
    sizes,
  );

  // Maps the radius onto a share from 0 to 1. A radius of 35 gives 0.5, thus a fill of 50% and a
  // dot of 14 + 14 = 28 px.
  function paintPreview(radius: number): void {
    const share = (radius - radii.min) / (radii.max - radii.min);
    slider.style.setProperty("--fill", `${share * 100}%`);
    dot.style.width = dot.style.height = `${14 + 28 * share}px`;
  }

  slider.valueAsNumber = firstRadius;
  // Setting the value from script fires no input event, so the first preview is painted by hand.
  paintPreview(firstRadius);
  document.body.append(root);

  return {
    root,
    sizes,
    radius: () => slider.valueAsNumber,
    paint({ tool, color, canUndo, canRedo }) {
      root.style.setProperty("--pen", color);
      for (const { name, label, button } of buttons) {
        button.classList.toggle("on", name === tool);
        button.disabled = (name === "undo" && !canUndo) || (name === "redo" && !canRedo);
        // Looked up on each paint, so that the titles follow a change of language.
        if (name !== "pen" && name !== "eraser") button.title = text(label);
      }
    },
  };
}
