import { type BoardCard, type BoardPoint, contactKey } from "../../../../shared/boards.ts";
import type { BoardApi } from "../../../../shared/channels.ts";
import type { ContactSize } from "../../ink/pensAndHands.ts";
import { meetingPenWidth } from "../../ink/width.ts";
import { createBoardErasers } from "../../writingBoards/boardErasers.ts";
import {
  type ContactRole,
  createBoardContacts,
  type Touch,
  thicknessOf,
} from "../../writingBoards/contacts.ts";
import { createFreshBoards } from "../../writingBoards/freshBoards.ts";
import { mapInto } from "../../writingBoards/layout.ts";
import type { BoardRoster } from "../../writingBoards/roster.ts";
import type { FingerTaker } from "../feature.ts";
import { createGlassPens } from "../glass/glassPens.ts";
import { body } from "../glass/glassStroke.ts";
import type { MeetingLayout } from "../layout.ts";
import type { MeetingPages } from "../pages/pages.ts";
import { letterboxOf } from "../panes/glassPanes.ts";
import { isFrozen, isSignature } from "../paper.ts";
import { type MeetingSurface, noHistory } from "../surface.ts";
import { createSwipe } from "./swipe.ts";

interface MeetingInkHost {
  api: Pick<BoardApi, "onBoardsFrame" | "onBoardsHull">;
  surface: Pick<MeetingSurface, "doc" | "ink" | "view" | "size" | "stage">;
  roster: BoardRoster;
  layout: Pick<MeetingLayout, "find" | "rect" | "letterbox">;
  pages: Pick<MeetingPages, "showLive" | "noteInk" | "closeThumbs" | "refreshThumbs" | "turn">;
  color(): string;
  editing(): boolean;
  dialogOpen(): boolean;
  fingers(): FingerTaker | undefined;
  onEraseEnd(dirty: boolean): void;
}

/** Turns what touches the boards into ink, erasing and page turns. */
interface MeetingInk {
  /** Finishes what the boards write and erase, and keeps it. Hands that stay down go on with their next sample. */
  pause(): void;
}

/** The larger side of a contact, in mm. */
const finePenMm = 1;
/** A single report of a pen that has landed as one may be larger. */
const thickPenMm = 3;
const fingerMaxMm = 12;
/** A finger that presses harder on its way. */
const pressedMm = 24;

export function createMeetingInk(host: MeetingInkHost): MeetingInk {
  const { api, surface, layout, pages } = host;
  const { doc, view, size } = surface;
  const pens = createGlassPens(surface.ink);
  const swipe = createSwipe();
  const fresh = createFreshBoards();
  let erased = false;
  let rested = false;
  const erasers = createBoardErasers({
    doc,
    history: noHistory,
    view,
    boards: () => host.roster.current().boards.filter(({ ready }) => ready),
    place: layout,
    letterbox: layout.letterbox,
    writingPage: () => !isFrozen(doc),
    spares: isSignature,
    onCut() {
      erased = true;
      pages.refreshThumbs();
    },
  });

  function place(board: BoardCard, { x, y }: BoardPoint) {
    const rect = layout.rect(board);
    return rect && { ...mapInto(rect, x, y), pressure: body };
  }

  /** Swipes are measured on the whole canvas, also where signatures have shortened the panes. */
  function fingerAt({ board, point }: Touch, rect = letterboxOf(board, size())) {
    return rect && mapInto(rect, point.x, point.y);
  }

  function showLive(): void {
    pages.showLive();
    pages.noteInk();
  }

  const pen: ContactRole = {
    follow({ key, board, point }, before) {
      const at = place(board, point);
      if (!at) return;
      if (!pens.has(key)) {
        pages.closeThumbs();
        showLive();
        // One that was interrupted goes on without a gap.
        const from = (before && place(board, before)) ?? at;
        pens.down(key, from, point.pressure, host.color(), meetingPenWidth(size().width, size().height));
        if (!before) return;
      }
      pens.move(key, at, point.pressure);
    },
    lift: ({ key, board, point }) => pens.up(key, place(board, point), point.pressure),
    stop: pens.up,
  };

  const eraser: ContactRole = {
    follow({ key, board, point }) {
      const at = place(board, point);
      if (!at) return;
      if (!erasers.has(key)) showLive();
      erasers.follow(key, board, point, at);
    },
    lift: ({ key }) => eraser.stop(key),
    stop(key) {
      if (!erasers.has(key)) return;
      erasers.end(key);
      const dirty = erased;
      erased = false;
      host.onEraseEnd(dirty);
    },
  };

  /** Turns the page for all boards, unless it belongs to a hand. */
  const finger: ContactRole = {
    follow(touch) {
      const at = fingerAt(touch);
      if (at && contacts.loneFinger(touch.key)) swipe.follow(touch.key, at);
    },
    lift(touch) {
      erasers.end(touch.key);
      const at = fingerAt(touch);
      const turn = at && swipe.lift(touch.key, at);
      // Under a pen the page would turn back with its next sample.
      if (turn && contacts.loneFinger(touch.key) && !contacts.any("pen")) pages.turn(turn);
    },
    stop: swipe.forget,
  };

  function feedExplain(touch: Touch): void {
    // A circle has to meet the words that it goes round on the board, however short the panes are.
    const at = fingerAt(touch, layout.letterbox(touch.board));
    const { left, top } = surface.stage.getBoundingClientRect();
    if (at) host.fingers()?.feed(touch.key, left + at.x, top + at.y, touch.point.pressed);
    else explain.stop(touch.key);
  }

  const explain: ContactRole = {
    follow: feedExplain,
    lift: feedExplain,
    stop: (key) => host.fingers()?.drop(key),
    lasting: true,
  };

  function sizeOf(thickness: number, before?: ContactSize): ContactSize {
    if (thickness <= (before === "fine" ? thickPenMm : finePenMm)) return "fine";
    const finger = before === "finger" || before === "small";
    if (thickness > (finger ? pressedMm : fingerMaxMm)) return "large";
    const taker = host.fingers();
    return taker?.snipping() || taker?.explaining() ? "small" : "finger";
  }

  /** Whatever else writes is a finger that has been asked for. */
  const isPen = (size: ContactSize) => size === "fine";

  const contacts = createBoardContacts({
    roles: { pen, eraser, explain, undecided: finger },
    sizeOf,
    takeBack: pens.drop,
    diverted: () => isFrozen(doc),
    drafts: isPen,
    begin(kind, _, size) {
      if (kind === "eraser") showLive();
      return kind === "pen" && !isPen(size) ? "explain" : kind;
    },
  });

  function receive(touch: Touch, resting: boolean): void {
    if (!touch.point.pressed) {
      contacts.lift(touch);
      return;
    }
    const size = sizeOf(thicknessOf(touch.point));
    const paused = resting && size !== "small";
    // A pen that comes while the boards rest writes as soon as it may.
    const lay = size !== "fine" && (paused || fresh.has(touch.board.deviceIndex));
    contacts.follow(touch, paused, lay);
  }

  const resting = () => !!host.fingers()?.snipping() || host.editing() || host.dialogOpen();

  api.onBoardsFrame((frame) => {
    const board = layout.find(frame.deviceIndex);
    if (!board) return;
    const rests = resting();
    if (rests && !rested) contacts.pause();
    rested = rests;
    for (const touch of contacts.touches(frame, board)) receive(touch, rests);
  });

  api.onBoardsHull((hull) => {
    const board = layout.find(hull.deviceIndex);
    if (!board || resting()) return;
    const key = contactKey(hull.deviceIndex, hull.contactId);
    const role = contacts.role(key);
    // The end of an outline is heard in any case, or it would give its shape to the next hand.
    if (!hull.pressed || (role !== "pen" && role !== "resting")) {
      erasers.outline(key, board, hull, role === "undecided");
    }
  });

  host.roster.subscribe(() => {
    contacts.keep((deviceIndex) => layout.find(deviceIndex) !== undefined);
    fresh.note(host.roster.current().boards.flatMap(({ ready, deviceIndex }) => (ready ? deviceIndex : [])));
  });

  return { pause: () => contacts.pause() };
}
