import { type BoardCard, type BoardPoint, contactKey } from "../../../../shared/boards.ts";
import type { BoardApi } from "../../../../shared/channels.ts";
import { meetingPenWidth } from "../../ink/width.ts";
import { createBoardErasers } from "../../writingBoards/boardErasers.ts";
import type { ContactRole, Touch } from "../../writingBoards/contacts.ts";
import { createFreshBoards } from "../../writingBoards/freshBoards.ts";
import { mapInto } from "../../writingBoards/layout.ts";
import { createPensAndHands } from "../../writingBoards/pensAndHands.ts";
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

/** The largest side of a contact, in 0.1 mm. */
const finePenRaw = 10;
const fingerMaxRaw = 120;

function sizeOf({ width, height }: BoardPoint): "pen" | "finger" | "eraser" {
  const side = Math.max(width, height);
  if (side <= finePenRaw) return "pen";
  return side <= fingerMaxRaw ? "finger" : "eraser";
}

export function createMeetingInk(host: MeetingInkHost): MeetingInk {
  const { api, surface, layout, pages } = host;
  const { doc, view, size } = surface;
  const pens = createGlassPens(surface.ink);
  const swipe = createSwipe();
  const fresh = createFreshBoards();
  let erased = false;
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

  /** Turns the page for all boards, unless a pen was down on one of them meanwhile. */
  const finger: ContactRole = {
    follow(touch) {
      const at = fingerAt(touch);
      const { deviceIndex } = touch.board;
      if (contacts.any("pen")) contacts.give(touch, contacts.any("pen", deviceIndex) ? "resting" : "muted");
      else if (at) swipe.follow(touch.key, at);
    },
    lift(touch) {
      const at = fingerAt(touch);
      const turn = at && swipe.lift(touch.key, at);
      if (turn) pages.turn(turn);
    },
    stop: swipe.forget,
  };

  function feedExplain(touch: Touch): void {
    // On the live page a circle has to meet the words that it goes round on the board, however short the panes are.
    const at = fingerAt(touch, isFrozen(doc) ? undefined : layout.letterbox(touch.board));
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

  const contacts = createPensAndHands({ pen, finger, eraser, explain });

  /** A pen that comes while the boards rest writes as soon as it may. */
  function landing(touch: Touch, resting: boolean) {
    const {
      board: { deviceIndex },
      point,
    } = touch;
    const taker = host.fingers();
    const kind = sizeOf(point);
    if (kind === "finger" && (taker?.snipping() || taker?.explaining())) return "explain";
    const role = contacts.landing(touch, {
      large: kind !== "pen",
      lay: resting || fresh.has(deviceIndex),
    });
    return role === "eraser" ? kind : role;
  }

  function receive(touch: Touch, resting: boolean): void {
    const { key, point } = touch;
    if (!point.pressed) {
      contacts.lift(touch);
      return;
    }
    const role = contacts.role(key);
    if (!role || (role === "finger" && host.fingers()?.snipping())) {
      contacts.give(touch, landing(touch, resting));
    }
    contacts.follow(touch, resting);
  }

  const resting = () => !!host.fingers()?.snipping() || host.editing() || host.dialogOpen();

  api.onBoardsFrame((frame) => {
    const board = layout.find(frame.deviceIndex);
    if (!board) return;
    const rests = resting();
    if (rests) contacts.pause();
    for (const touch of contacts.touches(frame, board)) receive(touch, rests);
  });

  api.onBoardsHull((hull) => {
    const board = layout.find(hull.deviceIndex);
    if (!board || resting()) return;
    const key = contactKey(hull.deviceIndex, hull.contactId);
    const role = contacts.role(key);
    if (!role || role === "eraser") erasers.outline(key, board, hull);
  });

  host.roster.subscribe(() => {
    contacts.keep((deviceIndex) => layout.find(deviceIndex) !== undefined);
    fresh.note(host.roster.current().boards.flatMap(({ ready, deviceIndex }) => (ready ? deviceIndex : [])));
  });

  return { pause: () => contacts.pause() };
}
