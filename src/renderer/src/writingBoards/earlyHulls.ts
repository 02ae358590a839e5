import type { EraserHull } from "../../../shared/boards.ts";

/** Keeps outlines that arrive before their contact erases, under the contact's number. */
interface EarlyHulls {
  /** Not for long, unless the contact is `down` already. */
  remember(hull: EraserHull, down: boolean): void;
  take(contactId: number): EraserHull | undefined;
}

const keptMs = 50;

export function createEarlyHulls(now = () => performance.now()): EarlyHulls {
  const hulls = new Map<number, { hull: EraserHull; since: number }>();

  function dropOld(): void {
    for (const [contactId, { since }] of hulls) if (now() - since > keptMs) hulls.delete(contactId);
  }

  return {
    remember(hull, down) {
      dropOld();
      if (hull.pressed) hulls.set(hull.contactId, { hull, since: down ? Number.POSITIVE_INFINITY : now() });
      else hulls.delete(hull.contactId);
    },
    take(contactId) {
      dropOld();
      const early = hulls.get(contactId);
      hulls.delete(contactId);
      return early?.hull;
    },
  };
}
