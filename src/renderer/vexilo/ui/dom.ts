import { clamp } from "../../../shared/clamp.ts";
// Here, where every control begins, so that the common styles come before those of a feature.
import "./theme.css";
import "./controls.css";
import "./layers.css";

export { drawing, element } from "../../src/ui/element.ts";

export const $ = <Found extends Element = HTMLElement>(selector: string, root: ParentNode = document) =>
  root.querySelector<Found>(selector);

export const $$ = <Found extends Element = HTMLElement>(selector: string, root: ParentNode = document) => [
  ...root.querySelectorAll<Found>(selector),
];

/** What follows the last slash of either kind. */
export const fileBase = (path?: string | null): string => path?.split(/[/\\]/).at(-1) ?? "";

/** The nearest whole number within the limits; `min` for what is no number. */
export function clampNum(value: unknown, min: number, max: number): number {
  const number = Math.round(Number(value));
  return Number.isNaN(number) ? min : clamp(number, min, max);
}

/** Design units, the name of a layout variable ("--hk-btn-x"), or any CSS length. */
export type Length = number | string;

function cssLength(length: Length, factor: "--sx" | "--sy"): string {
  if (typeof length === "number") return `round(${length}px * var(${factor}), 1px)`;
  return length.startsWith("--") ? `var(${length})` : length;
}

/**
 * Puts an element at its place in its positioned parent, for every size of the window. x runs from the right in Arabic,
 * unless the parent has `dir="ltr"`.
 *   place(button("vexilo.common.apply"), "--hk-btn-x", "--hk-apply-y")
 *   place(element("div", { class: "rule" }), 20, 140, 595)
 */
export function place<Placed extends HTMLElement>(
  placed: Placed,
  x: Length,
  y: Length,
  width?: Length,
  height?: Length,
): Placed {
  const { style } = placed;
  placed.classList.add("placed");
  style.position = "absolute";
  style.setProperty("--x", cssLength(x, "--sx"));
  style.top = cssLength(y, "--sy");
  if (width !== undefined) style.width = cssLength(width, "--sx");
  if (height !== undefined) style.height = cssLength(height, "--sy");
  return placed;
}
