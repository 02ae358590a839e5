/*
 * Shows one labelled line in two ways: as an element that follows the band on the stage, and as
 * paint on a surface. Both take their place from the rule fields of the band and share the
 * constants for font, colours, thickness and gap, so a changed constant alters the two alike.
 */
import type { Surface } from "../../document/zoom.ts";
import { element } from "../../ui/element.ts";
import { ruleHeight, type SignBand } from "./band.ts";
import "./rule.css";

/** The line over the signatures with its label in the middle, on the stage and in the PDF. */

const labelFont = '600 20px "Segoe UI", "Microsoft YaHei", sans-serif';
const labelColor = "#1B3A57";
const lineColor = "rgba(27, 58, 87, 0.8)";
const lineWidth = 1.5;
const labelGap = 12;
const shortestLine = 8;

/** Returns how to show the rule of a band, or none. */
export function createSignRule(stage: HTMLElement): (band: SignBand | undefined) => void {
  const line = () => element("i", { style: `height: ${lineWidth}px; background: ${lineColor}` });
  const rule = element(
    "div",
    { id: "sign-rule", hidden: true },
    line(),
    element("span", { "data-text": "sign.band" }),
    line(),
  );
  Object.assign(rule.style, {
    height: `${ruleHeight}px`,
    gap: `${labelGap}px`,
    font: labelFont,
    color: labelColor,
  });
  stage.append(rule);
  return (band) => {
    rule.hidden = !band;
    if (!band) return;
    Object.assign(rule.style, {
      left: `${band.ruleLeft}px`,
      top: `${band.ruleTop}px`,
      width: `${band.ruleWidth}px`,
    });
  };
}

export function drawSignatureRule(
  surface: Surface,
  { ruleLeft, ruleTop, ruleWidth }: SignBand,
  label: string,
): void {
  const y = ruleTop + ruleHeight / 2;
  // Set before the measuring, since measureText uses the current font.
  surface.font = labelFont;
  surface.textAlign = "left";
  surface.textBaseline = "middle";
  surface.fillStyle = labelColor;
  const { width } = surface.measureText(label);
  const beside = Math.max(0, (ruleWidth - width) / 2);
  surface.fillText(label, ruleLeft + beside, y);
  const length = beside - labelGap;
  if (length <= shortestLine) return;
  surface.fillStyle = lineColor;
  for (const x of [ruleLeft, ruleLeft + ruleWidth - length])
    surface.fillRect(x, y - lineWidth / 2, length, lineWidth);
}
