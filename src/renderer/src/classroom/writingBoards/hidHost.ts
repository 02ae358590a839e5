import {
  type BoardCard,
  type BoardFrame,
  type BoardPoint,
  contactKey,
  type EraserHull,
  noContact,
} from "../../../../shared/boards.ts";
import type { BoardDocument, Stroke, StrokePoint } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { boardToScreen, laidOutRect } from "../../document/zoom.ts";
import type { LiveInk } from "../../ink/liveInk.ts";
import type { BoardView } from "../../ink/view.ts";
import { createBoardErasers } from "../../writingBoards/boardErasers.ts";
import { hidEraserContactId } from "../../writingBoards/fittedSession.ts";
import { mapInto, type SlotRect } from "../../writingBoards/layout.ts";
import { autoErase } from "../contactSize.ts";
import type { BoardSnip } from "../feature.ts";
import type { BoardSettings } from "../settings.ts";
import { type BoardPlaceHost, createBoardPlace } from "./boardPlace.ts";
import { createIdentify } from "./identify.ts";
import { createSinglePoint } from "./singlePoint.ts";

interface HidHostOptions extends BoardPlaceHost {
  ink: LiveInk;
  settings: Pick<BoardSettings, "eraserThreshold" | "subBoardSinglePoint" | "layout2CrossProject">;
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember">;
  view: Pick<BoardView, "paintDry" | "clearInk" | "showHidEraser">;
  penColor(): string;
  penSize(): number;
  writingPage(): boolean;
  showWritingPage(): void;
  zoomedBoard(): number | undefined;
  followZoom(deviceIndex: number): void;
  /** Strokes that no eraser cuts. */
  spares?(stroke: Stroke): boolean;
  aiSnip: BoardSnip;
}

/** Turns what happens on the writing boards into ink and erasing on the first page. */
export interface HidHost {
  /** Answers the board that is touched next; meanwhile the boards write nothing. */
  armDetect(done: (deviceIndex: number) => void): void;
  disarmDetect(): void;
  setLocked(on: boolean): void;
}

/** Decided when a contact lands and kept until it lifts. */
type Role = "pen" | "eraser" | "muted";

export function createHidHost(options: HidHostOptions): HidHost {
  const { roster, ink, canvas, settings, penColor, penSize, writingPage, aiSnip } = options;
  const place = createBoardPlace(options);
  const erasers = createBoardErasers({ ...options, place });
  const identify = createIdentify();
  const singlePoint = createSinglePoint();
  const held = new Map<string, Role>();
  /** Touches that only named their board; they write nothing until they lift. */
  const spent = new Set<string>();
  /** The position that each board writes in; 0 for one that reports nothing. */
  let known = new Map<number, number>();
  let locked = false;

  const sampleIn = (rect: SlotRect, { x, y }: BoardPoint): StrokePoint => ({
    ...mapInto(rect, x, y),
    pressure: 0.5,
  });

  /** The zoom stays with a board that is being written on, or it would jump to and fro between two people. */
  function followZoom(deviceIndex: number) {
    const zoomed = options.zoomedBoard();
    if (zoomed === undefined) return;
    const inUse = [...held].some(([key, role]) => role !== "muted" && key.startsWith(`${zoomed}:`));
    options.followZoom(inUse ? zoomed : deviceIndex);
  }

  function startPen(key: string, sample: StrokePoint) {
    ink.down(key, [sample], penColor(), penSize(), "pen");
  }

  /** Finishes what the board's contacts do; those still down begin anew with their next frame. */
  function releaseDevice(deviceIndex: number) {
    ink.endIndex(deviceIndex);
    for (const key of [...held.keys()]) {
      if (!key.startsWith(`${deviceIndex}:`)) continue;
      held.delete(key);
      erasers.end(key);
    }
    singlePoint.forget(deviceIndex);
    erasers.forgetBoard(deviceIndex);
  }

  function releaseAll() {
    for (const deviceIndex of known.keys()) releaseDevice(deviceIndex);
  }

  /** A stroke ends where its board was; it never runs on into another slot. */
  function syncRoster() {
    const { boards } = roster.current();
    const present = new Map(
      boards.map((board) => [board.deviceIndex, board.ready ? place.shownPosition(board) : 0]),
    );
    for (const [deviceIndex, position] of known) {
      if (position !== 0 && present.get(deviceIndex) !== position) releaseDevice(deviceIndex);
    }
    known = present;
  }

  function lift(key: string, sample: StrokePoint) {
    const role = held.get(key);
    held.delete(key);
    erasers.forget(key);
    if (role === "eraser") erasers.end(key);
    else if (role === "pen") ink.up(key, [sample]);
  }

  function land(key: string, board: BoardCard, contact: BoardPoint, sample: StrokePoint) {
    if (erasers.running()) {
      held.set(key, "muted");
      return;
    }
    const otherPen = [...held.values()].includes("pen");
    if (!writingPage()) options.showWritingPage();
    followZoom(board.deviceIndex);
    const size = Math.max(contact.width, contact.height);
    if (!otherPen && autoErase(size, settings.eraserThreshold, erasers.justLifted())) {
      held.set(key, "eraser");
      erasers.begin(key, board, contact, sample);
    } else {
      held.set(key, "pen");
      erasers.forget(key);
      startPen(key, sample);
    }
  }

  function follow(key: string, board: BoardCard, contact: BoardPoint, sample: StrokePoint) {
    const role = held.get(key);
    if (role === undefined) return land(key, board, contact, sample);
    if (role === "muted" || !writingPage()) return;
    followZoom(board.deviceIndex);
    if (role === "eraser") erasers.move(key, board, contact, sample);
    else if (ink.has(key)) ink.move(key, [sample]);
    // Turning the page cleared the stroke under the pen.
    else startPen(key, sample);
  }

  /** Ends all of a board's contacts but the newest, and gives back that one. */
  function onlyNewest(deviceIndex: number, contacts: BoardPoint[], rect: SlotRect): BoardPoint[] {
    if (!settings.subBoardSinglePoint) {
      singlePoint.forget(deviceIndex);
      return contacts;
    }
    const kept = singlePoint.keep(deviceIndex, contacts);
    for (const [key, role] of [...held]) {
      if (!key.startsWith(`${deviceIndex}:`) || (kept !== undefined && key === contactKey(deviceIndex, kept)))
        continue;
      held.delete(key);
      if (role === "eraser") erasers.end(key);
      if (role !== "pen") continue;
      // A finger that only came first leaves no dot behind.
      if (ink.speck(key)) {
        ink.drop(key);
        continue;
      }
      const last = contacts.find((contact) => contactKey(deviceIndex, contact.contactId) === key);
      ink.up(key, last ? [sampleIn(rect, last)] : []);
    }
    return contacts.filter((contact) => contact.contactId === kept);
  }

  function feedSnip(deviceIndex: number, contacts: BoardPoint[], rect: SlotRect) {
    const { left, top } = laidOutRect(canvas);
    for (const contact of contacts) {
      const point = mapInto(rect, contact.x, contact.y);
      const { x, y } = boardToScreen(point.x, point.y);
      const contactId = hidEraserContactId(contactKey(deviceIndex, contact.contactId));
      aiSnip.feed(contactId, left + x, top + y, contact.pressed);
    }
  }

  function withoutSpent(deviceIndex: number, contacts: BoardPoint[]): BoardPoint[] {
    if (spent.size === 0) return contacts;
    return contacts.filter((contact) => {
      const key = contactKey(deviceIndex, contact.contactId);
      if (!spent.has(key)) return true;
      if (!contact.pressed) spent.delete(key);
      return false;
    });
  }

  function receiveFrame({ deviceIndex, points }: BoardFrame) {
    const touches = points.filter((point) => point.contactId !== noContact);
    if (identify.armed()) {
      for (const { contactId, pressed } of touches) {
        if (pressed) spent.add(contactKey(deviceIndex, contactId));
        else spent.delete(contactKey(deviceIndex, contactId));
      }
      identify.frame({ deviceIndex, points: touches });
      return;
    }
    const contacts = withoutSpent(deviceIndex, touches);
    if (locked) return releaseDevice(deviceIndex);
    const board = place.find(deviceIndex);
    if (!board) return;
    const rect = place.rect(board);
    if (!rect) return releaseDevice(deviceIndex);
    if (aiSnip.active()) {
      releaseDevice(deviceIndex);
      return feedSnip(deviceIndex, contacts, rect);
    }
    for (const contact of onlyNewest(deviceIndex, contacts, rect)) {
      const sample = sampleIn(rect, contact);
      const key = contactKey(deviceIndex, contact.contactId);
      if (contact.pressed) follow(key, board, contact, sample);
      else lift(key, sample);
    }
  }

  function receiveHull(hull: EraserHull) {
    if (locked || identify.armed() || aiSnip.active()) return;
    const board = place.find(hull.deviceIndex);
    if (!board) return;
    const key = contactKey(hull.deviceIndex, hull.contactId);
    if (held.get(key) === "eraser") erasers.shape(key, board, hull);
    else if (!held.has(key)) erasers.expect(key, hull);
  }

  roster.subscribe(syncRoster);
  syncRoster();
  window.api?.onBoardsFrame(receiveFrame);
  window.api?.onBoardsHull(receiveHull);

  return {
    armDetect(done) {
      releaseAll();
      identify.arm(done);
    },
    disarmDetect: identify.disarm,
    setLocked(on) {
      locked = on;
      if (on) releaseAll();
    },
  };
}
