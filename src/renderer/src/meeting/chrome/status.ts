/*
 * Builds the status display of icon, label and page button, and rewrites it from the current
 * state. The refresh takes nothing in and reads the document, the roster and the editing flag
 * anew. It is subscribed to the roster only, so whoever turns a page or switches editing has to
 * call it.
 */
import type { BoardDocument } from "../../document/document.ts";
import { text } from "../../language.ts";
import { element } from "../../ui/element.ts";
import { setIcon } from "../../ui/icons.ts";
import type { BoardRoster } from "../../writingBoards/roster.ts";
import { isFrozen } from "../paper.ts";

interface StatusHost {
  doc: BoardDocument;
  roster: BoardRoster;
  editing(): boolean;
  /** A press on the page number. */
  onPage(): void;
}

interface MeetingStatus {
  root: HTMLElement;
  refresh(): void;
}

export function createStatus({ doc, roster, editing, onPage }: StatusHost): MeetingStatus {
  const glyph = element("i");
  const label = element("span", { id: "status-label" });
  const page = element("button", { id: "status-page", type: "button", dir: "ltr" });

  function refresh(): void {
    // One board that meets all three conditions is enough.
    const recording = roster
      .current()
      .boards.some((board) => board.connected && board.ready && board.position !== 0);
    const place = text(isFrozen(doc) ? "meeting.pen.to_live" : "meeting.page.live");
    // The index counts from 0, so index 2 of 5 pages reads [3/5].
    page.textContent = `[${doc.pageIndex + 1}/${doc.pages.length}]`;
    setIcon(glyph, editing() || recording ? "pen" : "pagePreview");
    if (editing()) label.textContent = text("meeting.status.post_edit");
    else label.textContent = recording ? `${text("meeting.status.recording")} · ${place}` : place;
  }

  page.addEventListener("click", onPage);
  roster.subscribe(refresh);
  return { root: element("div", { id: "status" }, glyph, label, page), refresh };
}
