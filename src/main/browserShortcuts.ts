import type { Input } from "electron";

type KeyPress = Pick<Input, "type" | "key" | "control" | "meta">;

const keys = new Set(["F5", "F11"]);
const keysWithControl = new Set(["r", "w", "+", "-", "=", "0"]);

/** Keys by which a page engine reloads, closes, zooms or resizes a page; on a board they would lose work. */
export const isBrowserShortcut = ({ type, key, control, meta }: KeyPress): boolean =>
  type === "keyDown" && (keys.has(key) || ((control || meta) && keysWithControl.has(key.toLowerCase())));
