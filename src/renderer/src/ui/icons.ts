import { drawing } from "./element.ts";
import { glyphs } from "./glyphs.ts";

/** Names a glyph, mostly by the command it stands for. */
export type IconKey = keyof typeof glyphs;

/** Glyphs that point in the reading direction; ui/theme.css turns them round on right-to-left pages. */
const directed: readonly IconKey[] = ["prevPage", "nextPage", "undo", "redo"];

/** For keys that come out of the page's markup. */
export function isIconKey(key: string | undefined): key is IconKey {
  return key !== undefined && Object.hasOwn(glyphs, key);
}

/** Path data in a box of 20 by 20, for glyphs painted on a canvas. */
export function iconPath(key: IconKey): string {
  return glyphs[key];
}

/** A new glyph in the colour of the text around it. */
export function fluentIcon(key: IconKey): SVGSVGElement {
  return drawing(
    "svg",
    {
      viewBox: "0 0 20 20",
      width: 20,
      height: 20,
      fill: "currentColor",
      "aria-hidden": "true",
      "data-directed": directed.includes(key),
    },
    drawing("path", { d: glyphs[key] }),
  );
}

/** Makes the glyph the element's only content; a repaint with the same key leaves it untouched. */
export function setIcon(element: HTMLElement, key: IconKey): void {
  if (element.dataset.icon === key && element.firstChild) return;
  element.dataset.icon = key;
  element.replaceChildren(fluentIcon(key));
}

/** Fills the glyph slot of every toolbar button with the glyph of its command. */
export function mountToolbarIcons(toolbar: ParentNode): void {
  for (const button of toolbar.querySelectorAll<HTMLElement>("[data-command]")) {
    const slot = button.querySelector(".glyph");
    const command = button.dataset.command;
    if (slot && isIconKey(command)) slot.replaceChildren(fluentIcon(command));
  }
}
