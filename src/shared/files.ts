/** The file that a save dialog granted for one write. */
export interface SaveTarget {
  path: string;
  format: "quillet" | "pdf";
}

export type OpenedFile =
  { path: string; kind: "board"; json: string } | { path: string; kind: "pdf"; data: Uint8Array };

/** A board page's work saved on exit. */
export interface SessionSnapshot {
  currentIndex: number;
  /** The board file's text. */
  json: string;
}
