import type { Stroke } from "../../document/document.ts";
import { sameValue } from "../../document/pages.ts";
import type { StrokesChange } from "../paper.ts";

type Strokes = readonly Stroke[];

/** The undo steps of editing one page: lists of its strokes, which share the records with it. */
interface EditSteps {
  /** A gesture begins on these strokes. */
  open(strokes: Strokes): void;
  /** It ends with these, and is a step if they differ. */
  close(strokes: Strokes): void;
  /** It is called off; answers what it began on. */
  abandon(): Stroke[] | undefined;
  remember(strokes: Strokes): void;
  can(way: "undo" | "redo"): boolean;
  /** Answers the strokes that take the place of those on the page now. */
  take(way: "undo" | "redo", now: Strokes): Stroke[] | undefined;
  /** All that the steps hold. */
  strokes(): Stroke[];
  /** What happens to the page from outside happens to its past too, so that Undo takes back only editing. */
  rewrite(change: StrokesChange): void;
  forget(): void;
}

export function createEditSteps(): EditSteps {
  let stacks: Record<"undo" | "redo", Stroke[][]> = { undo: [], redo: [] };
  let before: Stroke[] | undefined;

  function remember(strokes: Strokes): void {
    stacks.undo.push([...strokes]);
    stacks.redo = [];
  }

  function abandon(): Stroke[] | undefined {
    const began = before;
    before = undefined;
    return began;
  }

  return {
    open(strokes) {
      before ??= [...strokes];
    },
    close(strokes) {
      const began = abandon();
      if (began && !sameValue(began, strokes)) remember(began);
    },
    abandon,
    remember,
    can: (way) => stacks[way].length > 0,
    take(way, now) {
      const step = stacks[way].pop();
      if (step) stacks[way === "undo" ? "redo" : "undo"].push([...now]);
      return step;
    },
    strokes: () => [...new Set([before ?? [], ...stacks.undo, ...stacks.redo].flat())],
    rewrite(change) {
      before &&= change(before);
      stacks = {
        undo: stacks.undo.map((step) => change(step)),
        redo: stacks.redo.map((step) => change(step)),
      };
    },
    forget() {
      stacks = { undo: [], redo: [] };
    },
  };
}
