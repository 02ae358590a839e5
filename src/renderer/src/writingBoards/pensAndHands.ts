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
  landing(touch: Touch, contact: { large: boolean; lay: boolean }): SharedRole;
}

/** A small contact that landed beside erasers. */
interface Wait {
  since: number;
  way: Touch[];
  /** Where the erasers were then. */
  erasers: ReadonlyMap<string, BoardPoint>;
}

/** No finger is as fine as a pen. */
const penMm = 5;
/** While a pen comes down its hand goes at most so far in this time; one that wipes goes farther. */
const lean = { ms: 20, mm: 4 };
/** From the tip of a pen to the hand that holds it, at most. What is farther away belongs to somebody else. */
const reachMm = 300;
/** Where a board doesn't tell its size. */
const usualMm = { width: 1600, height: 900 };

export const distanceMm = ({ widthMm, heightMm }: BoardCard, a: BoardPoint, b: BoardPoint) =>
  Math.hypot((a.x - b.x) * (widthMm || usualMm.width), (a.y - b.y) * (heightMm || usualMm.height));

export const isFine = ({ width, height }: BoardPoint) => Math.max(width, height) <= penMm * 10;

const idle: ContactRole = { follow() {}, lift() {}, stop() {} };

/** What touches the boards, with one rule for all hands that lean beside their pens. */
export function createPensAndHands<Own extends string>(
  own: Record<"pen" | "eraser" | Own, ContactRole>,
): PensAndHands<SharedRole | Own> {
  const waits = new Map<string, Wait>();

  function write(way: readonly Touch[]) {
    for (const [index, touch] of way.entries()) own.pen.follow(touch, way[index - 1]?.point);
  }

  /** What has the role and may belong to the same person. */
  const near = (role: "eraser" | "resting" | "muted", { board, point }: Touch) =>
    [...contacts.having(role, board.deviceIndex)].filter(([, at]) => distanceMm(board, point, at) <= reachMm);

  const isBeside = (role: "eraser" | "resting", touch: Touch) =>
    contacts.any(role, touch.board.deviceIndex) && near(role, touch).length > 0;

  /** Whether there are still erasers beside the contact, and all of them may be the hand that holds it. */
  function besideHand(wait: Wait, touch: Touch): boolean {
    const erasers = near("eraser", touch);
    const leans = ([key, at]: [string, BoardPoint]) =>
      distanceMm(touch.board, wait.erasers.get(key) ?? at, at) <= lean.mm;
    return erasers.length > 0 && erasers.every(leans);
  }

  /** What else lies there is the hand that holds the pen. */
  function restHand(touch: Touch) {
    for (const role of ["eraser", "muted"] as const) {
      for (const [key] of near(role, touch)) contacts.give({ key, board: touch.board }, "resting");
    }
  }

  const waited = ({ since }: Wait) => performance.now() - since >= lean.ms;

  /**
   * A small contact beside an eraser is a finger of the hand that wipes, or the pen of a hand that came down before it
   * and only leans there. It waits until that shows, and a pen then writes its whole way.
   */
  const waiting: ContactRole = {
    follow(touch) {
      const { key, board, point } = touch;
      const wait = waits.get(key) ?? {
        since: performance.now(),
        way: [],
        erasers: contacts.having("eraser", board.deviceIndex),
      };
      waits.set(key, wait);
      wait.way.push(touch);
      if (!isFine(point) || !besideHand(wait, touch)) return contacts.give(touch, "muted");
      if (!waited(wait)) return;
      restHand(touch);
      contacts.give(touch, "pen");
      write(wait.way);
    },
    lift(touch) {
      const wait = waits.get(touch.key);
      waits.delete(touch.key);
      if (!wait || !waited(wait) || !besideHand(wait, touch)) return;
      restHand(touch);
      write(wait.way);
      own.pen.lift(touch);
    },
    stop: (key) => waits.delete(key),
  };

  const roles = { ...own, resting: idle, muted: idle, waiting } as Record<SharedRole | Own, ContactRole>;
  const contacts = createBoardContacts(roles);

  return {
    ...contacts,
    landing(touch, { large, lay }) {
      const { board, point } = touch;
      // Somebody may write while another wipes elsewhere on the board. Whatever isn't fine may be his other hand.
      const mayWrite =
        !contacts.any("eraser", board.deviceIndex) || (isFine(point) && !isBeside("eraser", touch));
      if (!large) return mayWrite ? "pen" : "waiting";
      const rests = lay || contacts.any("pen", board.deviceIndex) || isBeside("resting", touch);
      return rests ? "resting" : "eraser";
    },
  };
}
