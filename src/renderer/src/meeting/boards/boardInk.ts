import {
  type BoardCard,
  type BoardFrame,
  type BoardPoint,
  contactKey,
  type EraserHull,
  noContact,
} from "../../../../shared/boards.ts";
import type { BoardApi } from "../../../../shared/channels.ts";
import type { Point } from "../../document/document.ts";
import { meetingPenWidth } from "../../ink/width.ts";
import { createBoardErasers } from "../../writingBoards/boardErasers.ts";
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
  onEraseStart(): void;
  onEraseEnd(dirty: boolean): void;
}

/** Turns what touches the boards into ink, erasing and page turns. Contacts that stay down begin anew once ended. */
interface MeetingInk {
  /** Ends every contact and keeps what it has written. */
  lift(): void;
  /** Finishes what is being written or erased, and goes on from the next sample; a resting palm stays muted. */
  liftPens(): void;
  /** Ends every contact and throws away what it was writing. */
  abort(): void;
}

/** Decided when a contact lands and kept until it lifts. Pens and erasers exclude each other: the later one is muted. */
type Role = "pen" | "finger" | "eraser" | "muted";

/** The largest side of a contact, in 0.1 mm. */
const finePenRaw = 10;
const fingerMaxRaw = 120;

function roleOf({ width, height }: BoardPoint): Role {
  const side = Math.max(width, height);
  if (side <= finePenRaw) return "pen";
  return side <= fingerMaxRaw ? "finger" : "eraser";
}

export function createMeetingInk(host: MeetingInkHost): MeetingInk {
  const { api, surface, layout, pages } = host;
  const { doc, view, size } = surface;
  const contacts = new Map<string, { role: Role; deviceIndex: number }>();
  /** The fingers that circle a region. */
  const circling = new Set<string>();
  const pens = createGlassPens(surface.ink);
  const swipe = createSwipe();
  let erased = false;
  const erasers = createBoardErasers({
    doc,
    history: noHistory,
    view,
    place: layout,
    letterbox: layout.letterbox,
    writingPage: () => !isFrozen(doc),
    spares: isSignature,
    onCut() {
      erased = true;
      pages.refreshThumbs();
    },
  });

  const penDown = () => [...contacts.values()].some(({ role }) => role === "pen");

  function place(board: BoardCard, { x, y }: BoardPoint) {
    const rect = layout.rect(board);
    return rect && { ...mapInto(rect, x, y), pressure: body };
  }

  /** Swipes are measured on the whole canvas, also where signatures have shortened the panes. */
  function fingerAt(board: BoardCard, { x, y }: BoardPoint, rect = letterboxOf(board, size())) {
    return rect && mapInto(rect, x, y);
  }

  function feed(taker: FingerTaker, key: string, { x, y }: Point, pressed: boolean): void {
    const { left, top } = surface.stage.getBoundingClientRect();
    taker.feed(key, left + x, top + y, pressed);
  }

  function eraseEnded(): void {
    const dirty = erased;
    erased = false;
    host.onEraseEnd(dirty);
  }

  function begin(key: string, role: Role, board: BoardCard, contact: BoardPoint): void {
    const { deviceIndex } = board;
    const muted = role === "pen" ? erasers.running() : role === "eraser" && penDown();
    if (muted || role !== "eraser") erasers.forget(key);
    if (muted || role === "finger") {
      contacts.set(key, { role: muted ? "muted" : role, deviceIndex });
      return;
    }
    if (role === "pen") pages.closeThumbs();
    pages.showLive();
    pages.noteInk();
    const sample = place(board, contact);
    if (!sample) return;
    contacts.set(key, { role, deviceIndex });
    if (role === "pen") {
      pens.down(key, sample, contact.pressure, host.color(), meetingPenWidth(size().width, size().height));
    } else {
      if (!erasers.running()) host.onEraseStart();
      erasers.begin(key, board, contact, sample);
    }
  }

  function end(key: string, at?: Point, pressure?: number): void {
    const role = contacts.get(key)?.role;
    contacts.delete(key);
    erasers.forget(key);
    if (role === "pen") pens.up(key, at, pressure);
    if (role !== "eraser") return;
    erasers.end(key);
    if (!erasers.running()) eraseEnded();
  }

  function follow(key: string, board: BoardCard, contact: BoardPoint) {
    const role = contacts.get(key)?.role;
    const sample = place(board, contact);
    if (!contact.pressed) return end(key, sample, contact.pressure);
    if (!sample || role === "finger" || role === "muted") return;
    if (!role) return begin(key, roleOf(contact), board, contact);
    if (isFrozen(doc) || (role === "pen" && !pens.has(key))) {
      // The page was turned, emptied or laid out anew under it.
      pens.drop(key);
      end(key);
      begin(key, role, board, contact);
    } else if (role === "pen") pens.move(key, sample, contact.pressure);
    else erasers.move(key, board, contact, sample);
  }

  function followFinger(key: string, board: BoardCard, contact: BoardPoint, taker: FingerTaker | undefined) {
    const at = fingerAt(board, contact);
    if (!at) return;
    if (taker) return feed(taker, key, at, contact.pressed);
    const turn = swipe.note(key, at, contact.pressed);
    if (turn && !penDown()) pages.turn(turn);
  }

  function circle(key: string, board: BoardCard, contact: BoardPoint, taker: FingerTaker): void {
    // On the live page a circle has to meet the words that it goes round on the board, however short the panes are.
    const at = fingerAt(board, contact, isFrozen(doc) ? undefined : layout.letterbox(board));
    const lifts = !contact.pressed && circling.delete(key);
    if (!at || !(lifts || roleOf(contact) === "finger")) return;
    if (contact.pressed) circling.add(key);
    feed(taker, key, at, contact.pressed);
  }

  function releaseDevice(deviceIndex: number): void {
    swipe.forget(`${deviceIndex}:`);
    for (const [key, contact] of [...contacts]) if (contact.deviceIndex === deviceIndex) end(key);
    erasers.forgetBoard(deviceIndex);
  }

  function lift(): void {
    swipe.forget();
    for (const key of [...contacts.keys()]) end(key);
    erasers.drop();
  }

  function liftPens(): void {
    for (const [key, { role }] of [...contacts]) {
      if (role === "pen") pens.up(key);
      else if (role === "eraser") end(key);
    }
  }

  function abort(): void {
    const erasing = erasers.running();
    swipe.forget();
    for (const key of contacts.keys()) pens.drop(key);
    contacts.clear();
    erasers.drop();
    if (erasing) eraseEnded();
  }

  function receiveFrame({ deviceIndex, points }: BoardFrame) {
    const board = layout.find(deviceIndex);
    const touches = points.filter(({ contactId }) => contactId !== noContact);
    const taker = host.fingers();
    if (taker?.snipping()) {
      abort();
      if (board)
        for (const touch of touches) circle(contactKey(deviceIndex, touch.contactId), board, touch, taker);
      return;
    }
    circling.clear();
    const card = taker?.explaining() ? taker : undefined;
    const editing = host.editing();
    if (editing) abort();
    if (editing && !card) return;
    if (host.dialogOpen()) return lift();
    if (!board) return releaseDevice(deviceIndex);
    for (const touch of touches) {
      const key = contactKey(deviceIndex, touch.contactId);
      if ((contacts.get(key)?.role ?? roleOf(touch)) === "finger") followFinger(key, board, touch, card);
      if (!editing) follow(key, board, touch);
    }
  }

  function receiveHull(hull: EraserHull): void {
    const board = layout.find(hull.deviceIndex);
    if (!board || host.editing() || host.fingers()?.snipping() || host.dialogOpen()) return;
    const key = contactKey(hull.deviceIndex, hull.contactId);
    const role = contacts.get(key)?.role;
    if (role === "eraser") erasers.shape(key, board, hull);
    else if (!role) erasers.expect(key, hull);
  }

  host.roster.subscribe(() => {
    for (const { deviceIndex } of [...contacts.values()])
      if (!layout.find(deviceIndex)) releaseDevice(deviceIndex);
  });
  api.onBoardsFrame(receiveFrame);
  api.onBoardsHull(receiveHull);

  return { lift, liftPens, abort };
}
