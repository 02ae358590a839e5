/*
 * Builds elements with their attributes and children; true sets an attribute without a value, false leaves it out.
 *   element("p", { class: "hint", "data-text": "settings.share_folder_hint" })
 *   element("div", { id: "pen-menu", hidden: true }, head, body)
 *   drawing("svg", { viewBox: "0 0 24 16" }, drawing("path", { d }))
 */
import type { MessageKey } from "../language.ts";

interface Attributes {
  readonly "data-text"?: MessageKey;
  readonly "data-name"?: MessageKey;
  readonly [name: string]: string | number | boolean;
}

type Child = Node | string;

export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attributes: Attributes = {},
  ...children: Child[]
): HTMLElementTagNameMap[Tag] {
  return fill(document.createElement(tag), attributes, children);
}

export function drawing<Tag extends keyof SVGElementTagNameMap>(
  tag: Tag,
  attributes: Attributes = {},
  ...children: Child[]
): SVGElementTagNameMap[Tag] {
  return fill(document.createElementNS("http://www.w3.org/2000/svg", tag), attributes, children);
}

function fill<Made extends Element>(made: Made, attributes: Attributes, children: Child[]): Made {
  for (const [name, value] of Object.entries(attributes)) {
    if (value !== false) made.setAttribute(name, value === true ? "" : String(value));
  }
  made.append(...children);
  return made;
}
