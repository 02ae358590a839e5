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
import type { LiveInk } from "../../ink/liveInk.ts";
import type { BoardView } from "../../ink/view.ts";
import { createBoardErasers } from "../../writingBoards/boardErasers.ts";
import {
  type ContactRole,
  createBoardContacts,
  type Touch,
  thicknessOf,
} from "../../writingBoards/contacts.ts";
import { hidEraserContactId } from "../../writingBoards/fittedSession.ts";
import { createFreshBoards } from "../../writingBoards/freshBoards.ts";
import { betweenRects, mapInto } from "../../writingBoards/layout.ts";
import { fineTip } from "../contactSize.ts";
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
  /** Somebody writes or wipes on the board, or draws a box there. */
  followZoom(deviceIndex: number): void;
  /** Strokes that no eraser cuts. */
  spares?(stroke: Stroke): boolean;
  aiSnip: Omit<BoardSnip, "active">;
}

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
  /** The position that each board writes in; 0 for one that reports nothing. */
  let known = new Map<number, number>();
  let locked = false;

  function samplesAt(board: BoardCard, ...points: (BoardPoint | undefined)[]): StrokePoint[] {
    const rect = place.rect(board);
    return points.flatMap((point) =>
      rect && point ? { ...mapInto(rect, point.x, point.y), pressure: 0.5 } : [],
    );
  }

  const pen: ContactRole = {
    follow({ key, board, point }, before) {
      if (!writingPage()) return;
      options.followZoom(board.deviceIndex);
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
      options.followZoom(board.deviceIndex);
      erasers.follow(key, board, point, sample);
    },
    lift: ({ key }) => erasers.end(key),
    stop: erasers.end,
  };

  const undecided: ContactRole = { follow() {}, lift: ({ key }) => erasers.end(key), stop() {} };

  function feedSnip({ key, board, point }: Touch) {
    const [sample] = samplesAt(board, point);
    if (!sample) return snip.stop(key);
    options.followZoom(board.deviceIndex);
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

  function sizeOf(thickness: number) {
    if (thickness * 10 >= settings.eraserThreshold) return "large";
    return thickness <= fineTip ? "fine" : "small";
  }

  const contacts = createBoardContacts({
    roles: { pen, eraser, undecided, snip },
    takeBack: ink.drop,
    sizeOf,
    diverted: (deviceIndex) => !writingPage() || aiSnip.takes(deviceIndex),
    drafts: (_, diverted) => !diverted,
    begin(kind, touch) {
      // What would wipe draws no box, and leaves the board alone meanwhile.
      if (aiSnip.takes(touch.board.deviceIndex)) return kind === "pen" ? "snip" : "resting";
      if (kind === "pen" && settings.subBoardSinglePoint) {
        // The newest one writes, also where an earlier one needs longer to show that it is one.
        if (contacts.overtaken("pen", touch.key)) return "resting";
        restEarlierPens(touch);
      }
      if (!writingPage()) options.showWritingPage();
      return kind;
    },
  });

  /** Leaves the board to a new pen. A finger that only came before it leaves no dot behind. */
  function restEarlierPens(touch: Touch) {
    for (const { key, sure } of contacts.earlier("pen", touch.key)) {
      if (!sure || ink.speck(key)) ink.drop(key);
      contacts.give({ key }, "resting");
    }
  }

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

  /** Who draws a box when the snip is over writes on, unless somebody has the board's only pen. */
  function leaveSnip(touch: Touch) {
    const { deviceIndex } = touch.board;
    if (contacts.role(touch.key) !== "snip" || aiSnip.takes(deviceIndex)) return;
    const taken = settings.subBoardSinglePoint && contacts.any("pen", deviceIndex);
    contacts.give(touch, taken ? "resting" : "pen");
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
    for (const touch of contacts.touches(frame, board)) {
      if (!touch.point.pressed) {
        contacts.lift(touch);
        continue;
      }
      leaveSnip(touch);
      // A touch that only names its board writes nothing until it lifts, and a hand that lay there wipes nothing.
      const lay = (resting || fresh.has(deviceIndex)) && sizeOf(thicknessOf(touch.point)) === "large";
      contacts.follow(touch, resting, asked || lay);
    }
  }

  function receiveHull(hull: EraserHull) {
    if (locked || identify.armed()) return;
    options.catchUp();
    const board = place.find(hull.deviceIndex);
    if (!board) return;
    const key = contactKey(hull.deviceIndex, hull.contactId);
    const role = contacts.role(key);
    // The end of an outline is heard in any case, or it would give its shape to the next hand.
    if (!hull.pressed || (role !== "pen" && role !== "resting")) {
      erasers.outline(key, board, hull, role === "undecided");
    }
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
