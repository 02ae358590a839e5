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

/** The finest contacts come first: of a pen and a hand that land together, the pen writes and the hand rests. */
export const touchesOf = ({ deviceIndex, points }: BoardFrame, board: BoardCard): Touch[] =>
  points
    .filter(({ contactId }) => contactId !== noContact)
    .map((point) => ({ key: contactKey(deviceIndex, point.contactId), board, point }))
    .sort((a, b) => sizeOf(a) - sizeOf(b));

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

/** Does nothing until it lifts. */
export const muted: ContactRole = { follow() {}, lift() {}, stop() {} };

/**
 * What touches the boards. A contact has its role from the moment it lands until it lifts or its board is gone,
 * whatever happens in between, and its role hears of every kind of end.
 */
interface BoardContacts<Role extends string> {
  role(key: string): Role | undefined;
  /** Whether some contact has the role, on one board or on any. */
  any(role: Role, deviceIndex?: number): boolean;
  /** The keys of those on the board that have the role. */
  having(role: Role, deviceIndex: number): string[];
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
}

export function createBoardContacts<Role extends string>(
  roles: Record<Role, ContactRole>,
): BoardContacts<Role> {
  const contacts = new Map<string, Contact<Role>>();

  return {
    role: (key) => contacts.get(key)?.role,
    any: (role, board) =>
      [...contacts.values()].some(
        (contact) => contact.role === role && (board === undefined || board === contact.deviceIndex),
      ),
    having: (role, board) =>
      [...contacts].flatMap(([key, contact]) =>
        contact.role === role && contact.deviceIndex === board ? key : [],
      ),
    give({ key, board: { deviceIndex } }, role) {
      const before = contacts.get(key);
      if (before?.role === role) return;
      if (before) roles[before.role].stop(key);
      contacts.set(key, { ...before, role, deviceIndex });
    },
    follow(touch, resting = false) {
      const contact = contacts.get(touch.key);
      if (!contact) return;
      const before = contact.last;
      contact.last = touch.point;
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
