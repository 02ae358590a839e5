import {
  type BoardCard,
  type BoardFrame,
  type BoardPoint,
  contactKey,
  type EraserHull,
  noContact,
} from "../../../../shared/boards.ts";
import type { BoardDocument, Point, Stroke, StrokePoint } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { boardToScreen, laidOutRect } from "../../document/zoom.ts";
import { createEraserGrace } from "../../ink/eraserGrace.ts";
import type { LiveInk } from "../../ink/liveInk.ts";
import type { BoardView } from "../../ink/view.ts";
import { createBoardErasers } from "../../writingBoards/boardErasers.ts";
import type { ContactRole, Touch } from "../../writingBoards/contacts.ts";
import { hidEraserContactId } from "../../writingBoards/fittedSession.ts";
import { createFreshBoards } from "../../writingBoards/freshBoards.ts";
import { betweenRects, mapInto } from "../../writingBoards/layout.ts";
import { createPensAndHands, distanceMm, isFine } from "../../writingBoards/pensAndHands.ts";
import type { BoardSnip } from "../feature.ts";
import type { BoardSettings } from "../settings.ts";
import { type BoardPlaceHost, createBoardPlace } from "./boardPlace.ts";
import { createIdentify } from "./identify.ts";

interface HidHostOptions extends BoardPlaceHost {
  ink: LiveInk;
  settings: Pick<BoardSettings, "eraserThreshold" | "subBoardSinglePoint" | "layout2CrossProject">;
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember">;
  view: Pick<BoardView, "paintDry" | "clearInk" | "showHidEraser">;
  penColor(): string;
  penSize(): number;
  /** Before the place of a contact on the canvas is asked for. */
  catchUp(): void;
  writingPage(): boolean;
  showWritingPage(): void;
  zoomedBoard(): number | undefined;
  followZoom(deviceIndex: number): void;
  /** Strokes that no eraser cuts. */
  spares?(stroke: Stroke): boolean;
  aiSnip: Omit<BoardSnip, "active">;
}

/** A hand that only leans slides at most so far while it lands and lifts. */
const leanMm = 15;

/** Turns what happens on the writing boards into ink and erasing on the first page. */
export interface HidHost {
  /** Answers the board that is touched next; meanwhile the boards write nothing. */
  armDetect(done: (deviceIndex: number) => void): void;
  disarmDetect(): void;
  setLocked(on: boolean): void;
  /** The canvas has another size, by these factors. Pens write on, wherever their boards lie on it now. */
  rescale(scale: Point): void;
}

export function createHidHost(options: HidHostOptions): HidHost {
  const { roster, ink, canvas, settings, penColor, penSize, writingPage, aiSnip } = options;
  const place = createBoardPlace(options);
  const erasers = createBoardErasers({ ...options, place, boards: () => roster.current().boards });
  const identify = createIdentify();
  const fresh = createFreshBoards();
  /** After a hand that only `leant` there, a pen may come at once. */
  const graces = new Map<number, { active(): boolean; leant: boolean }>();
  /** Where the erasers have landed that are still there: perhaps hands that lift to write. */
  const leaning = new Map<string, BoardPoint>();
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
    follow({ key, board, point }, before) {
      if (!before) leaning.set(key, point);
      else if (distanceMm(board, leaning.get(key) ?? point, point) > leanMm) leaning.delete(key);
      const [sample] = samplesAt(board, point);
      // What it passed over on another page is not erased on the way back.
      if (!sample || !writingPage()) return erasers.end(key);
      followZoom(board.deviceIndex);
      erasers.follow(key, board, point, sample);
    },
    lift({ key, board }) {
      erasers.end(key);
      // Whoever dabs again and again wipes.
      const leant = leaning.delete(key) && !graces.get(board.deviceIndex)?.active();
      const grace = createEraserGrace();
      grace.arm();
      graces.set(board.deviceIndex, { ...grace, leant });
    },
    stop: erasers.end,
  };

  /** What touches the board right after an eraser has lifted still erases, but doesn't prolong that time. */
  const lateEraser: ContactRole = { ...eraser, lift: ({ key }) => erasers.end(key) };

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

  const contacts = createPensAndHands({ pen, eraser, lateEraser, snip });

  /** A stroke ends where its board was; it never runs on into another slot. */
  function syncRoster() {
    const { boards } = roster.current();
    const present = new Map(
      boards.map((board) => [board.deviceIndex, board.ready ? place.shownPosition(board) : 0]),
    );
    for (const [deviceIndex, position] of known) {
      if (present.get(deviceIndex) !== position) contacts.pause(deviceIndex);
    }
    contacts.keep((deviceIndex) => !!present.get(deviceIndex));
    fresh.note([...present].flatMap(([deviceIndex, position]) => (position ? deviceIndex : [])));
    known = present;
  }

  const large = ({ point }: Touch) => Math.max(point.width, point.height) >= settings.eraserThreshold;

  function stillWiping({ board: { deviceIndex }, point }: Touch) {
    const grace = graces.get(deviceIndex);
    if (!grace?.active() || contacts.any("pen", deviceIndex)) return false;
    return !grace.leant || !isFine(point);
  }

  /** Each board goes by its own pens and erasers: somebody else may wipe the next one. */
  function landing(touch: Touch, lay: boolean) {
    const { deviceIndex } = touch.board;
    const role = contacts.landing(touch, {
      large: large(touch),
      lay: lay || fresh.has(deviceIndex),
    });
    if (role === "eraser" && contacts.any("eraser", deviceIndex)) return "muted";
    return role === "pen" && !lay && stillWiping(touch) ? "lateEraser" : role;
  }

  /** Leaves the board to a new pen. A finger that only came before it leaves no dot behind. */
  function muteOtherPens(board: BoardCard) {
    for (const key of contacts.having("pen", board.deviceIndex).keys()) {
      if (ink.speck(key)) ink.drop(key);
      contacts.give({ key, board }, "muted");
    }
  }

  function land(touch: Touch, resting: boolean) {
    // A pen that comes while the boards rest writes as soon as it may.
    if (resting && !large(touch)) return;
    const afterSnip = contacts.role(touch.key) === "snip";
    const role = landing(touch, resting || afterSnip);
    if (role === "pen" && settings.subBoardSinglePoint) {
      // Whoever was writing through the snip goes on.
      if (afterSnip && contacts.any("pen", touch.board.deviceIndex)) return contacts.give(touch, "muted");
      muteOtherPens(touch.board);
    }
    contacts.give(touch, role);
    if (role !== "muted" && role !== "resting" && !writingPage()) options.showWritingPage();
  }

  function press(touch: Touch, resting: boolean) {
    const role = contacts.role(touch.key);
    const snips = aiSnip.takes(touch.board.deviceIndex);
    // A snip takes only what lands after it has begun. Whoever writes meanwhile would end it by lifting the pen.
    if (!role && snips && !resting) contacts.give(touch, "snip");
    else if (!role || (role === "snip" && !snips)) land(touch, resting);
    contacts.follow(touch, resting);
  }

  function receiveFrame(frame: BoardFrame) {
    options.catchUp();
    const { deviceIndex } = frame;
    const asked = identify.armed();
    if (asked) {
      const points = frame.points.filter((point) => point.contactId !== noContact);
      identify.frame({ deviceIndex, points });
    }
    const board = place.find(deviceIndex);
    if (!board) return;
    const resting = asked || locked || !place.rect(board);
    if (resting) contacts.pause(deviceIndex);
    const touches = contacts.touches(frame, board);
    const landed = touches.filter(({ key, point }) => point.pressed && !contacts.role(key));
    for (const touch of touches) {
      // With one pen at a time, of several that land together the finest writes.
      const spare = settings.subBoardSinglePoint && touch !== landed[0] && !large(touch);
      if (!touch.point.pressed) contacts.lift(touch);
      // A touch that only names its board writes nothing until it lifts.
      else if (landed.includes(touch) && (asked || spare)) contacts.give(touch, "muted");
      else press(touch, resting);
    }
  }

  function receiveHull(hull: EraserHull) {
    if (locked || identify.armed()) return;
    options.catchUp();
    const board = place.find(hull.deviceIndex);
    if (!board) return;
    const key = contactKey(hull.deviceIndex, hull.contactId);
    const role = contacts.role(key);
    if (role ? role === "eraser" : !aiSnip.takes(hull.deviceIndex)) erasers.outline(key, board, hull);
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
    rescale(scale) {
      // They would wipe the way between their old and new places.
      erasers.endAll();
      for (const board of roster.current().boards) {
        const old = place.rect(board, { x: 1 / scale.x, y: 1 / scale.y });
        const next = place.rect(board);
        if (old && next) ink.carry(betweenRects(old, next), board.deviceIndex);
      }
    },
    setLocked(on) {
      locked = on;
      if (on) contacts.pause();
    },
  };
}
