/*
 * Gathers the reading and writing of board files for the rest of the program, and tells whether a
 * document is worth saving.
 */
import type { BoardDocument, Stroke } from "../../document/document.ts";

export { createBoardReader, readQuillet } from "./readQuillet.ts";
export { type FilePart, fileParts, writeQuillet } from "./writeQuillet.ts";

const hasInk = (strokes: readonly Stroke[]) => strokes.some(({ points }) => points.length > 0);

/** Whether there is anything worth saving; an empty text box counts. */
export function documentHasContent({ pages, subBoard }: BoardDocument): boolean {
  // A missing sub-board counts as empty, as do strokes without points.
  return (
    pages.some(
      ({ backgroundImage, images, texts, strokes }) =>
        backgroundImage || images.length > 0 || texts.length > 0 || hasInk(strokes),
    ) ||
    (subBoard?.pages.some(hasInk) ?? false)
  );
}
