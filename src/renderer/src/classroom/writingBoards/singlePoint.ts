/*
 * Reduces the contacts of each board to a single id. Every call of keep compares the pressed
 * contacts with those of the call before; a new press takes over, otherwise the earlier choice
 * goes on while it is still listed.
 */
import type { BoardPoint } from "../../../../shared/boards.ts";

/** Leaves each board one contact: the newest. */
interface SinglePoint {
  /** The contact to go on with; none when it has left the board. */
  keep(deviceIndex: number, contacts: readonly BoardPoint[]): number | undefined;
  forget(deviceIndex: number): void;
}

export function createSinglePoint(): SinglePoint {
  const kept = new Map<number, number>();
  const touching = new Map<number, ReadonlySet<number>>();

  return {
    keep(deviceIndex, contacts) {
      const before = touching.get(deviceIndex);
      const pressed = contacts.filter((contact) => contact.pressed).map((contact) => contact.contactId);
      touching.set(deviceIndex, new Set(pressed));
      const last = kept.get(deviceIndex);
      // Looks through all contacts, not just the pressed ones, so the kept contact is still
      // answered in the report where it lifts.
      const stays = contacts.some((contact) => contact.contactId === last) ? last : undefined;
      // With 1 down, a report of 1 and 2 gives 2. Once 2 is gone the answer is undefined, as 1 is
      // no new press.
      const next = pressed.findLast((contactId) => !before?.has(contactId)) ?? stays;
      if (next === undefined) kept.delete(deviceIndex);
      else kept.set(deviceIndex, next);
      return next;
    },
    forget(deviceIndex) {
      kept.delete(deviceIndex);
      touching.delete(deviceIndex);
    },
  };
}
