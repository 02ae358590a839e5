import type { BoardCard, BoardPoint } from "../../../shared/boards.ts";
import { type BoardContacts, type ContactRole, createBoardContacts, type Touch } from "./contacts.ts";

/**
 * People lean the hand on the board, before the pen comes down or after it. A hand that rests does so in all its parts
 * until it has left the board. What waits may be a pen, and what is muted does nothing until it lifts.
 */
type SharedRole = "pen" | "eraser" | "resting" | "waiting" | "muted";

interface PensAndHands<Role extends string> extends BoardContacts<Role> {
  /**
   * What a contact does that lands now. Whatever is too large for a pen may be a hand; one that `lay` there before the
   * board could write doesn't begin to erase.
   */
  landing(deviceIndex: number, contact: { large: boolean; lay: boolean }): SharedRole;
}

/** A small contact that landed beside erasers. */
interface Wait {
  since: number;
  way: Touch[];
  /** Its larger side at most. */
  widthMm: number;
  /** Where the erasers were then, and how far one of them has been from there. */
  erasers: ReadonlyMap<string, BoardPoint>;
  wipedMm: number;
}

/** No finger is as fine as a pen. */
const penMm = 5;
/** While a pen comes down its hand goes at most so far in this time; one that wipes goes farther. */
const lean = { ms: 20, mm: 4 };
/** A hand that has gone so far wipes, and whatever landed beside it is its finger. */
const wipeMm = 30;
/** A finger that writes goes so many times its width while the hand stays: fingers turn with the hand that wipes. */
const fingerWidths = 1.5;
/** The fingers of a hand that wipes go farther than its palm, but never so many times as far. */
const fingersAhead = 2.5;
/** A contact that stays adds nothing to its way. */
const leastStepMm = 0.5;
/** Where a board doesn't tell its size. */
const usualMm = { width: 1600, height: 900 };

export const distanceMm = ({ widthMm, heightMm }: BoardCard, a: BoardPoint, b: BoardPoint) =>
  Math.hypot((a.x - b.x) * (widthMm || usualMm.width), (a.y - b.y) * (heightMm || usualMm.height));

const idle: ContactRole = { follow() {}, lift() {}, stop() {} };

/** What touches the boards, with one rule for all hands that lean beside their pens. */
export function createPensAndHands<Own extends string>(
  own: Record<"pen" | "eraser" | Own, ContactRole>,
): PensAndHands<SharedRole | Own> {
  const waits = new Map<string, Wait>();

  function write(way: readonly Touch[]) {
    for (const [index, touch] of way.entries()) own.pen.follow(touch, way[index - 1]?.point);
  }

  /** Answers whether there are still erasers beside the contact. */
  function watchErasers(wait: Wait, board: BoardCard): boolean {
    const erasers = contacts.having("eraser", board.deviceIndex);
    for (const [key, at] of erasers) {
      wait.wipedMm = Math.max(wait.wipedMm, distanceMm(board, wait.erasers.get(key) ?? at, at));
    }
    return erasers.size > 0;
  }

  /** What else lies on the board is the hand that holds the pen. */
  function restHands(board: BoardCard) {
    for (const role of ["eraser", "muted"] as const) {
      for (const key of contacts.having(role, board.deviceIndex).keys())
        contacts.give({ key, board }, "resting");
    }
  }

  const isPen = ({ since, widthMm, wipedMm }: Wait) =>
    widthMm <= penMm && wipedMm <= lean.mm && performance.now() - since >= lean.ms;

  /**
   * A small contact beside an eraser is a finger of the hand that wipes, or the pen of a hand that came down before it
   * and only leans there. It waits until that shows, and a pen then writes its whole way.
   */
  const waiting: ContactRole = {
    follow(touch) {
      const { key, board, point } = touch;
      const wait = waits.get(key) ?? {
        since: performance.now(),
        way: [touch],
        widthMm: 0,
        erasers: contacts.having("eraser", board.deviceIndex),
        wipedMm: 0,
      };
      waits.set(key, wait);
      const { way } = wait;
      if (distanceMm(board, way.at(-1)!.point, point) >= leastStepMm) way.push(touch);
      wait.widthMm = Math.max(wait.widthMm, point.width / 10, point.height / 10);
      if (!watchErasers(wait, board) || wait.wipedMm > wipeMm) return contacts.give(touch, "muted");
      const gone = distanceMm(board, way[0]!.point, point);
      const writes = gone >= Math.max(fingerWidths * wait.widthMm, fingersAhead * wait.wipedMm);
      if (!writes && !isPen(wait)) return;
      restHands(board);
      contacts.give(touch, "pen");
      write(way);
    },
    lift(touch) {
      const wait = waits.get(touch.key);
      waits.delete(touch.key);
      if (!wait || !watchErasers(wait, touch.board) || !isPen(wait)) return;
      restHands(touch.board);
      write(wait.way);
      own.pen.lift(touch);
    },
    stop: (key) => waits.delete(key),
  };

  const roles = { ...own, resting: idle, muted: idle, waiting } as Record<SharedRole | Own, ContactRole>;
  const contacts = createBoardContacts(roles);

  return {
    ...contacts,
    landing(board, { large, lay }) {
      if (!large) return contacts.any("eraser", board) ? "waiting" : "pen";
      return lay || contacts.any("pen", board) || contacts.any("resting", board) ? "resting" : "eraser";
    },
  };
}
