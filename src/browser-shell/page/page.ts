import { createCrossing } from "./crossing.ts";
import { askBeforeCapture } from "./displayCapture.ts";
import { refuseCalls } from "./refusals.ts";

function freeze(value: unknown): void {
  if (typeof value !== "object" || value === null || ArrayBuffer.isView(value)) return;
  Object.freeze(value);
  for (const item of Object.values(value)) freeze(item);
}

/** Runs in the page's own world before its scripts: what the preload script exposes becomes a global there. */
export function startPage(crossing: string, refused: string[]): void {
  askBeforeCapture();
  refuseCalls(refused);
  createCrossing(`${crossing}-page`, `${crossing}-preload`, (name, value) => {
    freeze(value);
    Object.defineProperty(window, name, { value, enumerable: true });
  });
}
