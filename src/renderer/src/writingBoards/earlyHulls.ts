import type { EraserHull } from "../../../shared/boards.ts";

/** Keeps outlines that arrive before their contact's first frame, under the contact's number. */
interface EarlyHulls {
  remember(hull: EraserHull): void;
  take(contactId: number): EraserHull | undefined;
}

const keptMs = 50;

export function createEarlyHulls(now = () => performance.now()): EarlyHulls {
  const hulls = new Map<number, { hull: EraserHull; since: number }>();

  function dropOld(): void {
    for (const [contactId, { since }] of hulls) if (now() - since > keptMs) hulls.delete(contactId);
  }

  return {
    remember(hull) {
      dropOld();
      if (hull.pressed) hulls.set(hull.contactId, { hull, since: now() });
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
