/*
 * The one order in which Escape closes things: the key closes a single one of what shows when it arrives.
 *   const release = holdEscape("dialog", dismiss);   // when it shows
 *   release();                                       // when it hides
 */

/** Asked in this order; of two in one layer the later one goes first. A text being edited comes right after the snip. */
const layers = [
  "prompt",
  "snip",
  "notice",
  "popup",
  "magnifier",
  "dialog",
  "panel",
  "explanation",
  "curtain",
] as const;

type EscapeLayer = (typeof layers)[number];

interface Hold {
  layer: EscapeLayer;
  close(): void;
}

const holds: Hold[] = [];

export function holdEscape(layer: EscapeLayer, close: () => void): () => void {
  if (holds.length === 0) window.addEventListener("keydown", onKey, true);
  const hold: Hold = { layer, close };
  holds.push(hold);
  return () => {
    const index = holds.indexOf(hold);
    if (index < 0) return;
    holds.splice(index, 1);
    if (holds.length === 0) window.removeEventListener("keydown", onKey, true);
  };
}

function onKey(event: KeyboardEvent): void {
  // While an input method composes or a field's list is open, Escape belongs to that.
  if (event.key !== "Escape" || event.isComposing || document.querySelector("select:open")) return;
  const top = topmost();
  if (!top || (top.layer !== "prompt" && top.layer !== "snip" && textIsEdited())) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  // A key held down would close one thing after another.
  if (!event.repeat) top.close();
}

function topmost(): Hold | undefined {
  for (const layer of layers) {
    const hold = holds.findLast((one) => one.layer === layer);
    // A notice may have been there for long: what was opened since goes first.
    if (hold && (layer !== "notice" || hold === holds.at(-1))) return hold;
  }
  return undefined;
}

/** The text editor of the board takes its own Escape. */
function textIsEdited(): boolean {
  return document.getElementById("page-text-edit")?.checkVisibility() ?? false;
}
