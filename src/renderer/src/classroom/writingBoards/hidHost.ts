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
import { createEraserGrace } from "../../ink/eraserGrace.ts";
import type { LiveInk } from "../../ink/liveInk.ts";
import type { BoardView } from "../../ink/view.ts";
import { createBoardErasers } from "../../writingBoards/boardErasers.ts";
import {
  type ContactRole,
  createBoardContacts,
  muted,
  type Touch,
  touchesOf,
} from "../../writingBoards/contacts.ts";
import { hidEraserContactId } from "../../writingBoards/fittedSession.ts";
import { createFreshBoards } from "../../writingBoards/freshBoards.ts";
import { mapInto } from "../../writingBoards/layout.ts";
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

type Role = "pen" | "eraser" | "snip" | "muted";

export function createHidHost(options: HidHostOptions): HidHost {
  const { roster, ink, canvas, settings, penColor, penSize, writingPage, aiSnip } = options;
  const place = createBoardPlace(options);
  const erasers = createBoardErasers({ ...options, place });
  const identify = createIdentify();
  const singlePoint = createSinglePoint();
  const fresh = createFreshBoards();
  const graces = new Map<number, ReturnType<typeof createEraserGrace>>();
  /** The position that each board writes in; 0 for one that reports nothing. */
  let known = new Map<number, number>();
  let locked = false;

  function samplesAt(board: BoardCard, ...points: (BoardPoint | undefined)[]): StrokePoint[] {
    const rect = place.rect(board);
    return points.flatMap((point) =>
      rect && point ? { ...mapInto(rect, point.x, point.y), pressure: 0.5 } : [],
    );
  }

  /** The zoom stays with a board that is being written on, or it would jump to and fro between two people. */
  function followZoom(deviceIndex: number) {
    const zoomed = options.zoomedBoard();
    if (zoomed === undefined) return;
    const inUse = contacts.any("pen", zoomed) || contacts.any("eraser", zoomed);
    options.followZoom(inUse ? zoomed : deviceIndex);
  }

  const pen: ContactRole = {
    follow({ key, board, point }, before) {
      if (!writingPage()) return;
      followZoom(board.deviceIndex);
      if (ink.has(key)) ink.move(key, samplesAt(board, point));
      // One that was interrupted goes on without a gap.
      else ink.down(key, samplesAt(board, before, point), penColor(), penSize(), "pen");
    },
    lift: ({ key, board, point }) => ink.up(key, samplesAt(board, point)),
    stop: (key) => ink.up(key, []),
  };

  const eraser: ContactRole = {
    follow({ key, board, point }) {
      const [sample] = samplesAt(board, point);
      // What it passed over on another page is not erased on the way back.
      if (!sample || !writingPage()) return erasers.end(key);
      followZoom(board.deviceIndex);
      erasers.follow(key, board, point, sample);
    },
    lift({ key, board }) {
      erasers.end(key);
      const grace = createEraserGrace();
      grace.arm();
      graces.set(board.deviceIndex, grace);
    },
    stop: erasers.end,
  };

  function feedSnip({ key, board, point }: Touch) {
    const [sample] = samplesAt(board, point);
    if (!sample) return snip.stop(key);
    const { left, top } = laidOutRect(canvas);
    const { x, y } = boardToScreen(sample.x, sample.y);
    aiSnip.feed(hidEraserContactId(key), left + x, top + y, point.pressed);
  }

  const snip: ContactRole = {
    follow: feedSnip,
    lift: feedSnip,
    stop: (key) => aiSnip.drop(hidEraserContactId(key)),
    lasting: true,
  };

  const contacts = createBoardContacts<Role>({ pen, eraser, snip, muted });

  /** A stroke ends where its board was; it never runs on into another slot. */
  function syncRoster() {
    const { boards } = roster.current();
    const present = new Map(
      boards.map((board) => [board.deviceIndex, board.ready ? place.shownPosition(board) : 0]),
    );
    for (const [deviceIndex, position] of known) {
      if (present.get(deviceIndex) === position) continue;
      contacts.pause(deviceIndex);
      singlePoint.forget(deviceIndex);
    }
    contacts.keep((deviceIndex) => !!present.get(deviceIndex));
    fresh.note([...present].flatMap(([deviceIndex, position]) => (position ? deviceIndex : [])));
    known = present;
  }

  /**
   * Each board goes by its own pens and erasers: somebody else may wipe the next one.
   * None yet for a pen that comes while the boards rest: it writes as soon as it may.
   */
  function landing({ board: { deviceIndex }, point }: Touch, resting: boolean): Role | undefined {
    const size = Math.max(point.width, point.height);
    const erases = autoErase(size, settings.eraserThreshold, graces.get(deviceIndex)?.active() ?? false);
    if (resting) return erases ? "muted" : undefined;
    if (contacts.any("eraser", deviceIndex) || (erases && fresh.has(deviceIndex))) return "muted";
    return erases && !contacts.any("pen", deviceIndex) ? "eraser" : "pen";
  }

  function press(touch: Touch, resting: boolean) {
    const role = contacts.role(touch.key);
    // A snip takes only what lands after it has begun. Whoever writes meanwhile would end it by lifting the pen.
    const next = role ?? (aiSnip.active() && !resting ? "snip" : landing(touch, resting));
    if (next) contacts.give(touch, next);
    if (!role && (next === "pen" || next === "eraser") && !writingPage()) options.showWritingPage();
    contacts.follow(touch, resting);
  }

  /** A finger that only came before the newest leaves no dot behind. */
  function mute(touch: Touch, resting: boolean) {
    if (ink.speck(touch.key)) ink.drop(touch.key);
    else contacts.follow(touch, resting);
    contacts.give(touch, "muted");
  }

  function receiveFrame(frame: BoardFrame) {
    const { deviceIndex } = frame;
    const reported = frame.points.filter((point) => point.contactId !== noContact);
    const asked = identify.armed();
    if (asked) identify.frame({ deviceIndex, points: reported });
    const board = place.find(deviceIndex);
    if (!board) return;
    const resting = asked || locked || !place.rect(board);
    if (resting) contacts.pause(deviceIndex);
    const snips = aiSnip.active();
    const single = settings.subBoardSinglePoint && !snips;
    // What lands during a snip doesn't count, so that whoever was writing still has the newest pen after it.
    const wasThere = ({ contactId }: BoardPoint) =>
      (contacts.role(contactKey(deviceIndex, contactId)) ?? "snip") !== "snip";
    const newest = singlePoint.keep(deviceIndex, snips ? reported.filter(wasThere) : reported);
    const touches = touchesOf(frame, board);
    if (single)
      contacts.keep((index, key) => index !== deviceIndex || touches.some((touch) => touch.key === key));
    for (const touch of touches) {
      if (!touch.point.pressed) contacts.lift(touch);
      // A touch that only names its board, or one beside the newest, writes nothing until it lifts.
      else if (asked) contacts.give(touch, "muted");
      else if (single && touch.point.contactId !== newest) mute(touch, resting);
      else press(touch, resting);
    }
  }

  function receiveHull(hull: EraserHull) {
    if (locked || identify.armed()) return;
    const board = place.find(hull.deviceIndex);
    if (!board) return;
    const key = contactKey(hull.deviceIndex, hull.contactId);
    const role = contacts.role(key);
    if (role ? role === "eraser" : !aiSnip.active()) erasers.outline(key, board, hull);
  }

  roster.subscribe(syncRoster);
  syncRoster();
  window.api?.onBoardsFrame(receiveFrame);
  window.api?.onBoardsHull(receiveHull);

  return {
    armDetect(done) {
      contacts.pause();
      identify.arm(done);
    },
    disarmDetect: identify.disarm,
    setLocked(on) {
      locked = on;
      if (on) contacts.pause();
    },
  };
}
