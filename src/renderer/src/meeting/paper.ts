import type { BoardDocument, BoardPage, Stroke } from "../document/document.ts";

/** What meeting pages lie on wherever they are shown away from the board: thumbnails, PDF, phones. */
export const meetingPaper = "#d4e6e8";
export const maxMeetingPages = 50;

/** The last page, the only one that the boards write on. All before it are history pages. */
export const livePage = (doc: BoardDocument): BoardPage => doc.pages.at(-1)!;

export const isFrozen = (doc: BoardDocument): boolean => doc.pageIndex !== doc.pages.length - 1;

export const hasInk = (page: BoardPage): boolean => page.strokes.some(({ points }) => points.length > 0);

/** Erasers never cut a signature from a phone, and it does not move with the boards' ink. */
export const isSignature = (stroke: Stroke): boolean => !!stroke.signClientId;

/** A change of a page's strokes: it returns a new list, in which what it left alone are the same records. */
export type StrokesChange = (strokes: readonly Stroke[]) => Stroke[];
