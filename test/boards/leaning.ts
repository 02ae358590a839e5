import type { BoardPoint } from "../../src/shared/boards.ts";
import { seededNumbers } from "../support/seeded.ts";
import type { Point } from "./hand.ts";

interface Contact {
  from: number;
  to: number;
  /** The larger side in 0.1 mm. */
  size: number;
  at(time: number): Point;
}

const reportMs = 5;
/** Of the board, as all places here. */
const columns = 4;
const rows = 4;

/** What the board reports, each time with all that touches it. */
function* reportsOf(contacts: readonly Contact[]): Generator<{ at: number; points: BoardPoint[] }> {
  const ids = new Map<Contact, number>();
  for (let at = 0; at <= Math.max(...contacts.map(({ to }) => to)) + reportMs; at += reportMs) {
    const points = contacts.flatMap((contact): BoardPoint[] => {
      const pressed = contact.from <= at && at < contact.to;
      if (pressed && !ids.has(contact)) {
        ids.set(contact, [0, 1, 2, 3].find((id) => ![...ids.values()].includes(id))!);
      }
      const contactId = ids.get(contact);
      if (contactId === undefined) return [];
      if (!pressed) ids.delete(contact);
      const [width, height] = [contact.size, contact.size];
      return [{ contactId, pressed, ...contact.at(Math.min(at, contact.to)), width, height, pressure: 0 }];
    });
    if (points.length > 0) yield { at, points };
  }
}

/**
 * Somebody who writes lines and dots and leans the hand below them, in one part or two. Each part comes down before
 * the pen or after it, also between two lines, and stays for some of them, at most to the end of the row.
 */
export function leaningWriter(seed: number, pen: number, hand: number) {
  const random = seededNumbers(seed);
  const parts: (Contact | undefined)[] = Array(1 + random.below(2)).fill(undefined);
  const contacts: Contact[] = [];
  const lines: [from: Point, to: Point][] = [];
  let now = 500;
  for (let count = 0; count < columns * rows; count++) {
    const from = { x: 0.1 + (count % columns) / 5, y: 0.1 + Math.floor(count / columns) / 5 };
    const dot = random.below(4) === 0;
    const to = dot ? from : { x: from.x + 0.01 + random.below(70) / 1000, y: from.y + 0.005 };
    const [start, ms] = [now, dot ? 40 + random.below(200) : 80 + random.below(300)];
    lines.push([from, to]);
    const along = (time: number) => Math.min(1, (time - start) / ms);
    const at = (time: number) => ({
      x: from.x + (to.x - from.x) * along(time),
      y: from.y + (to.y - from.y) * along(time),
    });
    contacts.push({ from: start, to: start + ms, size: pen, at });
    now += ms;
    parts.forEach((down, index) => {
      // It creeps along with the pen, and slides to the next line.
      const place = { x: from.x + 0.04 + 0.03 * index, y: from.y + 0.1 };
      const before = down?.at;
      const slides = start - 200;
      const at = (time: number) => {
        if (time < slides && before) return before(time);
        const tremor = Math.sin(time / 20 + index) / 2000;
        return { x: place.x + tremor + (time - start) / 60_000, y: place.y + tremor };
      };
      const part = down ?? {
        from: start - 300 + random.below(600),
        to: Number.POSITIVE_INFINITY,
        size: hand,
        at,
      };
      if (!down) contacts.push(part);
      part.at = at;
      const lifts = random.below(2) === 0 || count % columns === columns - 1;
      if (lifts) part.to = Math.max(part.from, now) + random.below(100);
      parts[index] = lifts ? undefined : part;
    });
    now += 500 + random.below(300);
  }
  return { lines, reports: reportsOf(contacts) };
}
