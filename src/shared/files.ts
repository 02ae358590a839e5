/** The file that a save dialog granted for one write. */
export interface SaveTarget {
  path: string;
  format: "quillet" | "pdf";
}

/** A board's text is handed over in stretches. */
export type OpenedFile = { path: string; kind: "board" } | { path: string; kind: "pdf"; data: Uint8Array };

/** A part of a board's text. A later one with the same key replaces it. */
export type TextPart = readonly [key: string, text: string];

/** The next stretch of a file in UTF-8; an empty one at its end. */
export type NextStretch = () => Promise<Uint8Array>;
