import type { BoardDocument, Point } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { currentPage } from "../../document/pages.ts";
import type { CarriedInk } from "./selectionCarry.ts";
import type { Frame } from "./selectionFrame.ts";
import type { Gesture, Outcome } from "./selectionGestures.ts";
import { replaceItems, type Selected, stillOn } from "./selectionItems.ts";

interface DragHost {
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember" | "forget">;
  paint(): void;
}

/** Carries a gesture out on the page, as one undo step or none. */
export interface Drag {
  /** Answers the frame around the selection with the pointer at this point. */
  to(point: Point): Frame | undefined;
  /** Keeps what the gesture has made of the selection, and answers it. */
  end(): Selected;
  /** Strokes that were not put down yet are back in their place. */
  cancel(): void;
  /** Everything is. */
  takeBack(): void;
}

/**
 * Texts and pictures change on the page while the hand moves, so that they keep their place among the ink. Strokes
 * are carried above it and change when the hand lets go.
 */
export function startDrag(
  { doc, history, paint }: DragHost,
  carried: CarriedInk,
  selected: Selected,
  frame: Frame,
  gesture: Gesture,
): Drag {
  const page = currentPage(doc);
  const start: Outcome = { frame, selected: () => selected };
  let now = start;
  /** The records that lie on the page. */
  let placed = selected;

  function put(next: Selected): void {
    // Others may have taken all of it off the page.
    if (stillOn(page, placed).items.length === 0) return;
    history.remember(doc, gesture);
    replaceItems(page, placed, next);
    placed = next;
    paint();
  }

  function carry({ frame: around, selected: changed }: Outcome): void {
    if (selected.kind !== "strokes" || !around) return;
    if (carried.strokes().size === 0) {
      carried.lift(selected.items, frame.box);
      paint();
    }
    carried.fit(around.box, () => {
      const { kind, items } = changed();
      return kind === "strokes" ? items : [];
    });
  }

  function cancel(): void {
    if (carried.strokes().size === 0) return;
    carried.drop();
    paint();
  }

  return {
    to(point) {
      const next = gesture(point) ?? start;
      if (next === now) return now.frame;
      now = next;
      if (selected.kind === "strokes") carry(next);
      else put(next.selected());
      return next.frame;
    },
    end() {
      const lifted = carried.strokes().size > 0;
      carried.drop();
      if (now === start) {
        if (lifted) paint();
      } else if (selected.kind === "strokes") {
        put(now.selected());
      } else if (now.settled) {
        put(now.settled());
      }
      return placed;
    },
    cancel,
    takeBack() {
      if (selected.kind === "strokes") {
        cancel();
      } else if (now !== start) {
        put(selected);
        history.forget(doc);
      }
    },
  };
}
