import {
  type BoardCard,
  type BoardFrame,
  type BoardPoint,
  contactKey,
  noContact,
} from "../../../shared/boards.ts";

/** A contact as its board reports it. The key tells it from those of all boards. */
export interface Touch {
  key: string;
  board: BoardCard;
  point: BoardPoint;
}

const sizeOf = ({ point: { width, height } }: Touch) => Math.max(width, height);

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

/**
 * What touches the boards. A contact has its role from the moment it lands until it lifts or its board is gone,
 * whatever happens in between, and its role hears of every kind of end.
 */
export interface BoardContacts<Role extends string> {
  /**
   * What a board reports: what was down already, then what lifts and leaves the board to what lands with the same
   * report. The finest lands first: of a pen and a hand, the pen writes and the hand rests. It moves last, when its hand
   * has told where it is.
   */
  touches(frame: BoardFrame, board: BoardCard): Touch[];
  role(key: string): Role | undefined;
  /** Whether some contact has the role, on one board or on any. One that its board keeps silent about is gone. */
  any(role: Role, deviceIndex?: number): boolean;
  /** Where those on the board are that have the role, by their keys. */
  having(role: Role, deviceIndex: number): ReadonlyMap<string, BoardPoint>;
  /** For a contact that has landed, or that somebody takes over. */
  give(touch: Pick<Touch, "key" | "board">, role: Role): void;
  /** One more sample of a contact that is down, or its first. While the boards rest only lasting roles hear of it. */
  follow(touch: Touch, resting?: boolean): void;
  lift(touch: Touch): void;
  /** Stops what the contacts do, on one board or on all. They stay down. */
  pause(deviceIndex?: number): void;
  /** Ends those that aren't there any more, although nobody has heard of a lift. */
  keep(present: (deviceIndex: number, key: string) => boolean): void;
}

interface Contact<Role> {
  role: Role;
  deviceIndex: number;
  last?: BoardPoint;
  heard: number;
}

/** Boards report what touches them again and again; what they don't mention for so long has lifted. */
const silentMs = 1000;

export function createBoardContacts<Role extends string>(
  roles: Record<Role, ContactRole>,
): BoardContacts<Role> {
  const contacts = new Map<string, Contact<Role>>();

  function turn({ key, point }: Touch): number {
    if (!point.pressed) return 1;
    return contacts.has(key) ? 0 : 2;
  }

  function inTurn(a: Touch, b: Touch): number {
    const larger = sizeOf(a) - sizeOf(b);
    return turn(a) - turn(b) || (turn(a) === 0 ? -larger : larger);
  }

  return {
    touches: ({ deviceIndex, points }, board) =>
      points
        .filter(({ contactId }) => contactId !== noContact)
        .map((point) => ({ key: contactKey(deviceIndex, point.contactId), board, point }))
        .sort(inTurn),
    role: (key) => contacts.get(key)?.role,
    any: (role, board) =>
      [...contacts.values()].some(
        (contact) =>
          contact.role === role &&
          (board === undefined || board === contact.deviceIndex) &&
          performance.now() - contact.heard < silentMs,
      ),
    having: (role, board) =>
      new Map(
        [...contacts].flatMap(([key, { role: its, deviceIndex, last }]) =>
          its === role && deviceIndex === board && last ? [[key, last]] : [],
        ),
      ),
    give({ key, board: { deviceIndex } }, role) {
      const before = contacts.get(key);
      if (before?.role === role) return;
      if (before) roles[before.role].stop(key);
      contacts.set(key, { ...before, role, deviceIndex, heard: performance.now() });
    },
    follow(touch, resting = false) {
      const contact = contacts.get(touch.key);
      if (!contact) return;
      const before = contact.last;
      contact.last = touch.point;
      contact.heard = performance.now();
      const role = roles[contact.role];
      if (!resting || role.lasting) role.follow(touch, before);
    },
    lift(touch) {
      const contact = contacts.get(touch.key);
      contacts.delete(touch.key);
      if (contact) roles[contact.role].lift(touch);
    },
    pause(board) {
      for (const [key, { role, deviceIndex }] of [...contacts])
        if ((board === undefined || board === deviceIndex) && !roles[role].lasting) roles[role].stop(key);
    },
    keep(present) {
      for (const [key, { role, deviceIndex }] of [...contacts]) {
        if (present(deviceIndex, key)) continue;
        contacts.delete(key);
        roles[role].stop(key);
      }
    },
  };
}
