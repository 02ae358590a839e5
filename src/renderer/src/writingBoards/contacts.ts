import {
  type BoardCard,
  type BoardFrame,
  type BoardPoint,
  contactKey,
  noContact,
} from "../../../shared/boards.ts";
import { type ContactKind, type ContactSize, createPensAndHands } from "../ink/pensAndHands.ts";

/** A contact as its board reports it. The key tells it from those of all boards. */
export interface Touch {
  key: string;
  board: BoardCard;
  point: BoardPoint;
}

/** What the contacts of one role do. */
export interface ContactRole {
  /** The contact is down here, and was at `before` when its board reported it last. */
  follow(touch: Touch, before: BoardPoint | undefined): void;
  lift(touch: Touch): void;
  /**
   * It ends otherwise than by lifting: its board is gone, or a page key, a dialog or a new layout came in between.
   * If it is still down it may go on afterwards. Also called when it does nothing.
   */
  stop(key: string): void;
  /** Goes on whatever comes in between. */
  lasting?: true;
}

interface BoardContactsHost<Own extends string> {
  /** Those that are undecided may also do something meanwhile. */
  roles: Record<"pen" | "eraser" | "undecided" | Own, ContactRole>;
  /** What was written as a pen turns out to be a finger's: it leaves no trace. */
  takeBack(key: string): void;
  /** By the larger side, in mm, and by what it was `before`. */
  sizeOf(thickness: number, before: ContactSize): ContactSize;
  /**
   * Whether the board shows another page than it writes on, or is asked for a box. What lay there before has nothing to
   * do with that.
   */
  diverted(deviceIndex: number): boolean;
  /**
   * Whether the ink of a contact is to be seen before it is sure that it is a pen. On a `diverted` board it would turn the
   * page or draw a box with that.
   */
  drafts(size: ContactSize, diverted: boolean): boolean;
  /** What a contact does that has shown to write or to wipe. */
  begin(kind: "pen" | "eraser", touch: Touch, size: ContactSize): "pen" | "eraser" | "resting" | Own;
}

/** What touches the boards. Its role hears of every kind of end. */
export interface BoardContacts<Role> {
  /**
   * What a board reports: what lifts and leaves the board to what lands, and then what was down already. A pen that lands
   * is judged by what the hands did before it came.
   */
  touches(frame: BoardFrame, board: BoardCard): Touch[];
  role(key: string): Role | undefined;
  /** Whether some contact on the board, or on any, has the role. One that its board keeps silent about is gone. */
  any(role: Role, deviceIndex?: number): boolean;
  /** Those on the contact's board that landed before it and have the role, and whether that was sure before this report. */
  earlier(role: Role, key: string): { key: string; sure: boolean }[];
  /** Whether something that landed there after it surely has the role. */
  overtaken(role: Role, key: string): boolean;
  /** Whether it is a finger, and no hand and no pen has been beside it since it landed. */
  loneFinger(key: string): boolean;
  /** Somebody takes over a contact, or puts it to rest until it lifts. */
  give(touch: Pick<Touch, "key">, role: Role): void;
  /**
   * One more sample of a contact that is down, or its first. While the boards are `paused` only lasting roles hear of it.
   * One that `rests` as it lands does nothing until it lifts.
   */
  follow(touch: Touch, paused: boolean, rests: boolean): void;
  lift(touch: Touch): void;
  /** Stops what the contacts do, on one board or on all. They stay down. */
  pause(deviceIndex?: number): void;
  /** Ends those that aren't there any more, although nobody has heard of a lift. */
  keep(present: (deviceIndex: number, key: string) => boolean): void;
}

interface Contact<Role> {
  role: Role;
  /** When it showed what it is. Until then a pen is a draft. */
  sure: number;
  deviceIndex: number;
  /** Whether the board was when the contact landed. */
  diverted: boolean;
  last?: BoardPoint;
  heard: number;
}

/** Boards report what touches them again and again; what they don't mention for so long has lifted. */
const silentMs = 1000;
/** Where a board doesn't tell its size. */
const usualMm = { width: 1600, height: 900 };

const idle: ContactRole = { follow() {}, lift() {}, stop() {} };

/** The larger side in mm. */
export const thicknessOf = ({ width, height }: BoardPoint) => Math.max(width, height) / 10;

/** A size of 0 is the last one known. */
function sized(point: BoardPoint, { width, height }: BoardPoint = point): BoardPoint {
  return point.width > 0 && point.height > 0 ? point : { ...point, width, height };
}

export function createBoardContacts<Own extends string = never>(
  host: BoardContactsHost<Own>,
): BoardContacts<"pen" | "eraser" | "undecided" | "resting" | Own> {
  type Role = "pen" | "eraser" | "undecided" | "resting" | Own;
  const roles = { ...host.roles, resting: idle } as Record<Role, ContactRole>;
  const contacts = new Map<string, Contact<Role>>();

  const hands = createPensAndHands<Touch>({
    sizeOf: (thickness, _, before) => host.sizeOf(thickness, before),
    print: ({ board: { widthMm, heightMm }, point: { x, y, width, height } }) => ({
      x: x * (widthMm || usualMm.width),
      y: y * (heightMm || usualMm.height),
      width: width / 10,
      height: height / 10,
    }),
    become(key, kind, way, size) {
      const touch = way.at(-1)!;
      const contact = contacts.get(key)!;
      const before = contact.role;
      give(touch, roleOf(contact, kind, touch, size));
      if (kind !== "draft" && kind !== "undecided") contact.sure = performance.now();
      // What a draft has written stays.
      if (contact.role === before) return;
      const role = roles[contact.role];
      for (const [index, each] of way.entries()) role.follow(each, way[index - 1]?.point);
    },
  });

  function roleOf(
    { deviceIndex, diverted, role }: Contact<Role>,
    kind: ContactKind,
    touch: Touch,
    size: ContactSize,
  ): Role {
    if (kind === "undecided" || kind === "resting") return kind;
    const elsewhere = host.diverted(deviceIndex);
    if (kind === "draft") return host.drafts(size, elsewhere) ? "pen" : "undecided";
    if (diverted || !elsewhere) {
      const begun = host.begin(kind, touch, size);
      // Nobody wipes what he didn't see. It isn't put to rest, or the fingertips that it takes along would write.
      return diverted && begun === "eraser" ? "undecided" : begun;
    }
    // A draft writes on when its page is back.
    return role === "pen" && kind === "pen" ? "pen" : "resting";
  }

  function give({ key }: Pick<Touch, "key">, role: Role) {
    const contact = contacts.get(key)!;
    if (role === "resting") hands.rest(key);
    if (contact.role === role) return;
    if (isDraft(contact)) host.takeBack(key);
    else roles[contact.role].stop(key);
    contact.role = role;
  }

  function end(key: string, { role }: Contact<Role>) {
    contacts.delete(key);
    hands.forget(key);
    roles[role].stop(key);
  }

  const isDraft = ({ role, sure }: Contact<Role>) => role === "pen" && sure === Number.POSITIVE_INFINITY;

  /** Whether a contact has the role on the board of another one. */
  function does(role: Role, key: string, there: string): boolean {
    const contact = contacts.get(key)!;
    return contact.role === role && contact.deviceIndex === contacts.get(there)!.deviceIndex;
  }

  const silent = ({ heard }: Contact<Role>) => performance.now() - heard >= silentMs;

  function turn({ key, point }: Touch): number {
    if (!point.pressed) return 0;
    return contacts.has(key) ? 2 : 1;
  }

  return {
    touches({ deviceIndex, points }, board) {
      const touches = points
        .filter(({ contactId }) => contactId !== noContact)
        .map((point) => {
          const key = contactKey(deviceIndex, point.contactId);
          return { key, board, point: sized(point, contacts.get(key)?.last) };
        });
      for (const [key, contact] of [...contacts]) {
        const mentioned = touches.some((touch) => touch.key === key);
        if (contact.deviceIndex === deviceIndex && silent(contact) && !mentioned) end(key, contact);
      }
      // Of several that land together the finest has the last word.
      return touches.sort((a, b) => turn(a) - turn(b) || thicknessOf(b.point) - thicknessOf(a.point));
    },
    role: (key) => contacts.get(key)?.role,
    any: (role, board) =>
      [...contacts.values()].some(
        (contact) =>
          contact.role === role && (board ?? contact.deviceIndex) === contact.deviceIndex && !silent(contact),
      ),
    earlier(role, key) {
      const keys = [...contacts.keys()];
      return keys
        .slice(0, keys.indexOf(key))
        .filter((other) => does(role, other, key))
        .map((other) => {
          const { sure, heard } = contacts.get(other)!;
          return { key: other, sure: sure < heard };
        });
    },
    overtaken(role, key) {
      const keys = [...contacts.keys()];
      const later = keys.slice(keys.indexOf(key) + 1);
      return later.some((other) => does(role, other, key) && !isDraft(contacts.get(other)!));
    },
    loneFinger: hands.loneFinger,
    give,
    follow(touch, paused, rests) {
      const { key, board, point } = touch;
      const { deviceIndex } = board;
      const lands = !contacts.has(key);
      // A pen that comes while the boards are paused writes as soon as it may.
      if (lands && paused && !rests) return;
      const contact = contacts.get(key) ?? {
        role: rests ? "resting" : "undecided",
        sure: Number.POSITIVE_INFINITY,
        deviceIndex,
        diverted: host.diverted(deviceIndex),
        heard: 0,
      };
      contacts.set(key, contact);
      const { role, last } = contact;
      contact.last = point;
      contact.heard = performance.now();
      hands.follow(key, deviceIndex, touch, rests);
      if (paused) hands.restart(key);
      // What has just begun has gone its whole way.
      if (contact.role === role && (!paused || roles[role].lasting)) roles[role].follow(touch, last);
    },
    lift(touch) {
      const contact = contacts.get(touch.key);
      if (!contact) return;
      hands.lift(touch.key);
      roles[contact.role].lift(touch);
      contacts.delete(touch.key);
      hands.forget(touch.key);
    },
    pause(board) {
      for (const [key, contact] of [...contacts]) {
        const { deviceIndex } = contact;
        if ((board !== undefined && board !== deviceIndex) || roles[contact.role].lasting) continue;
        if (silent(contact)) end(key, contact);
        else {
          hands.restart(key);
          roles[contact.role].stop(key);
        }
      }
    },
    keep(present) {
      for (const [key, contact] of [...contacts]) if (!present(contact.deviceIndex, key)) end(key, contact);
    },
  };
}
