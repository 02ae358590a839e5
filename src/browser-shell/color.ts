import type { Protocol } from "./protocol.ts";

/** Window colours as Electron reads them: #RRGGBB, or #AARRGGBB with the opacity first; both also with one digit. */
export function parseColor(color: string): Protocol.DOM.RGBA {
  const digits = color.slice(1);
  const pairs = (digits.length < 6 ? digits.replace(/./g, "$&$&") : digits).match(/../g) ?? [];
  const values = pairs.map((pair) => Number.parseInt(pair, 16));
  const [a = 0, r = 0, g = 0, b = 0] = values.length === 4 ? values : [255, ...values];
  return { r, g, b, a: a / 255 };
}
