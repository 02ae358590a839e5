import type { Point } from "../../document/document.ts";
import { drawing, element } from "../../ui/element.ts";
import { type IconKey, setIcon } from "../../ui/icons.ts";
import { polyline } from "../../ui/pathData.ts";
import { type NumeralWidth, numeralSize, type Scale, type Tick } from "./scale.ts";

/* The elements that instruments are made of. They are drawn as vectors, which stay sharp at any angle and size. */

const numeralFont = `${numeralSize}px "Segoe UI", "Microsoft YaHei UI", sans-serif`;

export function handle(icon: IconKey | undefined, className: string): HTMLButtonElement {
  const button = element("button", { type: "button", tabindex: -1, class: `ruler-handle ${className}` });
  if (icon) setIcon(button, icon);
  return button;
}

/** Which point of the part comes to lie there is a matter of its styles. */
export function place(part: HTMLElement, { x, y }: Point): void {
  part.style.left = `${x}px`;
  part.style.top = `${y}px`;
}

export const label = (className: string): HTMLElement => element("span", { class: className });

export function setText(part: HTMLElement, text: string): void {
  if (part.textContent !== text) part.textContent = text;
}

export const outline = (className: string, d = ""): SVGPathElement =>
  drawing("path", { class: className, d });

/** A drawing in the instrument's own frame. */
export const sheet = (className: string, ...children: SVGElement[]): SVGSVGElement =>
  drawing("svg", { class: className, "aria-hidden": "true" }, ...children);

/** A scale is drawn anew only when the instrument's size changed. */
export function perSize(draw: (size: number) => void): (size: number) => void {
  let drawn: number | undefined;
  return (size) => {
    if (size !== drawn) draw(size);
    drawn = size;
  };
}

/** One path for each width. */
export function tickPaths(ticks: readonly Tick[], className = "ticks"): SVGElement[] {
  return [...new Set(ticks.map(({ width }) => width))].map((width) => {
    const lines = ticks.filter((tick) => tick.width === width).map(({ from, to }) => polyline([from, to]));
    return drawing("path", { class: className, "stroke-width": width, d: lines.join("") });
  });
}

export function drawScale({ ticks, numerals }: Scale): SVGElement {
  const texts = numerals.map(({ value, place: { x, y }, angle }) =>
    drawing("text", { transform: `translate(${x} ${y}) rotate(${angle})` }, String(value)),
  );
  return drawing("g", { style: `font: ${numeralFont}` }, ...tickPaths(ticks), ...texts);
}

let measurer: OffscreenCanvasRenderingContext2D | undefined;

export const numeralWidth: NumeralWidth = (value) => {
  measurer ??= Object.assign(new OffscreenCanvas(1, 1).getContext("2d")!, { font: numeralFont });
  return measurer.measureText(String(value)).width;
};
