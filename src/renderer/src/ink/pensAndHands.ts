/**
 * At its landing nobody can tell a pen from a finger of the hand that leans or wipes beside it. What a contact is shows
 * by how it moves against the hands there, and until then it does nothing but remember its way.
 */
export type ContactKind = "undecided" | "pen" | "eraser" | "resting";

/**
 * What is surely a "pen" always writes, a "fine" tip as it lands where no hand wipes. What is "small" may write, a "finger"
 * does not, and what is "large" may wipe.
 */
export type ContactSize = "pen" | "fine" | "small" | "finger" | "large";

/** Where something touches its surface, in mm. */
export interface Print {
  x: number;
  y: number;
  width: number;
  height: number;
}

interface PensAndHandsHost<Report> {
  print(report: Report): Print;
  sizeOf(thickness: number, report: Report): ContactSize;
  /** It is something else from now on. What writes or wipes does so from the first report. */
  become(key: string, kind: ContactKind, way: readonly Report[]): void;
}

/** What touches some surfaces: the writing boards, or the screen. */
export interface PensAndHands<Report> {
  /** One more report of a contact, or its first. One that `rests` as it lands does nothing until it lifts. */
  follow(key: string, surface: number, report: Report, rests?: boolean): void;
  /** It lifts, and is to be forgotten. Only now a dot shows to be one, and a dab. */
  lift(key: string): void;
  /** Whether no hand and no pen has been beside it since it landed. */
  alone(key: string): boolean;
  /** Does nothing any more until it lifts. */
  rest(key: string): void;
  /** What it has done so far counts for nothing. */
  restart(key: string): void;
  forget(key: string): void;
}

interface Step<Report> extends Print {
  at: number;
  report: Report;
}

interface Contact<Report> {
  surface: number;
  kind: ContactKind;
  /** The largest that it was: a hand that lifts becomes no pen. */
  size: ContactSize;
  thickness: number;
  landed: number;
  /** When it may write at the earliest; 0 unless a hand has just wiped there. */
  after: number;
  alone: boolean;
  way: Step<Report>[];
}

/** From the tip of a pen to the hand that holds it, at most. What is farther away is somebody else. */
const reachMm = 300;
/** Whatever is so many times as thick as a tip that is half as near belongs to the hand that holds it. */
const fingerToTip = 3;
/** Whoever writes or wipes shows it within this time. */
const memoryMs = 1000;
/** A dot or a dab takes less. */
const tapMs = 500;
/** Who has gone so far writes. */
const writeMm = 4;
/** What a hand does below that is no move: boards tell its place only roughly. */
const strideMm = 7;
/** Who has moved within this time is on his way. */
const stirMs = 100;
/** A hand that slides to where it leans goes less far. */
const wipeMm = 20;
/** A hand that has wiped leaves the board part by part. */
const leavingMs = 150;
/** Something that lies there for hours remembers no more reports than these. */
const longestWay = 1000;

const still: Print = { x: 0, y: 0, width: 0, height: 0 };

/** Between two places of a contact, less what growing and shrinking may have done, and what a hand beside it did. */
function distance(from: Print, to: Print, fromHand = still, toHand = still): number {
  const along = (axis: "x" | "y", side: "width" | "height") => {
    const doubt = Math.abs(to[side] - from[side]) + Math.abs(toHand[side] - fromHand[side]);
    return Math.max(0, Math.abs(to[axis] - from[axis] - toHand[axis] + fromHand[axis]) - doubt / 2);
  };
  return Math.hypot(along("x", "width"), along("y", "height"));
}

const sizes: readonly ContactSize[] = ["pen", "fine", "small", "finger", "large"];

export function createPensAndHands<Report>(host: PensAndHandsHost<Report>): PensAndHands<Report> {
  type Its = Contact<Report>;
  const contacts = new Map<string, Its>();
  /** Hands that have wiped. */
  let lifted: { surface: number; until: number; print: Print }[] = [];
  /** How thick the pen was that wrote last on each surface. */
  const tips = new Map<number, number>();

  const place = ({ way }: Its) => way.at(-1)!;

  /** How far a contact has gone lately, to and fro, seen from its surface or from another contact there. */
  function gone(contact: Its, ms = memoryMs, seenFrom?: Its): number {
    const since = performance.now() - ms;
    let [from, fromHand] = [place(contact), seenFrom && place(seenFrom)];
    let handIndex = seenFrom ? seenFrom.way.length - 1 : 0;
    let way = 0;
    for (let index = contact.way.length - 1; index >= 0; index--) {
      const to = contact.way[index]!;
      while (seenFrom && handIndex > 0 && seenFrom.way[handIndex]!.at > to.at) handIndex--;
      const toHand = seenFrom?.way[handIndex];
      const stride = distance(from, to, fromHand, toHand);
      if (stride > strideMm) {
        way += stride;
        [from, fromHand] = [to, toHand];
      }
      if (to.at <= since) break;
    }
    return way;
  }

  const isHand = ({ size, kind }: Its) => size === "large" || kind === "resting";
  const stirs = (contact: Its) => gone(contact, stirMs) > 0;
  const wipes = (contact: Its) => isHand(contact) && contact.kind !== "resting" && stirs(contact);
  /** Nobody may ever hear of a finger's lift at the screen. */
  const writes = (contact: Its) => contact.kind === "pen" && performance.now() - place(contact).at < memoryMs;

  const apart = (one: Its, other: Its) =>
    Math.hypot(place(one).x - place(other).x, place(one).y - place(other).y);

  const beside = (contact: Its): Its[] =>
    [...contacts.values()].filter(
      (other) =>
        other !== contact &&
        other.surface === contact.surface &&
        other.way.length > 0 &&
        apart(contact, other) <= reachMm,
    );

  /** Whether the contact can be a part of the hand that holds the pen beside it. */
  const holds = (contact: Its, pen: Its) =>
    isHand(contact) ||
    (contact.size !== "pen" &&
      pen.thickness > 0 &&
      contact.thickness >= fingerToTip * pen.thickness &&
      apart(contact, pen) <= reachMm / 2);

  /** Until when parts of a hand that has wiped at that very place may still be there. */
  function leftUntil(surface: number, { x, y }: Print): number {
    const now = performance.now();
    lifted = lifted.filter(({ until }) => now < until);
    const there = lifted.filter(
      (hand) =>
        hand.surface === surface &&
        Math.abs(hand.print.x - x) <= hand.print.width &&
        Math.abs(hand.print.y - y) <= hand.print.height,
    );
    return Math.max(0, ...there.map(({ until }) => until));
  }

  function become(key: string, contact: Its, kind: ContactKind) {
    contact.kind = kind;
    const way = contact.way.map(({ report }) => report);
    host.become(key, kind, way);
    // The host may have put it to rest instead.
    if (contact.kind !== "pen") return;
    tips.set(contact.surface, contact.thickness);
    const others = beside(contact);
    for (const [other, its] of contacts) {
      const rests = its.kind === "pen" || !stirs(its);
      if (others.includes(its) && its.kind !== "resting" && holds(its, contact) && rests) {
        become(other, its, "resting");
      }
    }
  }

  function kindOf(contact: Its, lands: boolean): ContactKind {
    const { size } = contact;
    const others = beside(contact);
    contact.alone &&= !others.some((other) => writes(other) || isHand(other));
    if (size === "pen") return "pen";
    if (size === "finger") return "undecided";
    if (size === "fine" && lands && !others.some(wipes) && !contact.after) return "pen";
    if (others.some((other) => writes(other) && holds(contact, other))) return "resting";
    const leaves = (limit: number) => (hand: Its) => gone(contact, memoryMs, hand) >= limit;
    if (size === "large") {
      const leaning = others.filter(({ kind }) => kind === "resting");
      return gone(contact) >= wipeMm && leaning.every(leaves(wipeMm)) ? "eraser" : "undecided";
    }
    const own = distance(contact.way[0]!, place(contact));
    const goesItsWay =
      own >= writeMm &&
      others
        .filter(isHand)
        // What a wiping hand holds turns with it.
        .every((hand) => leaves(Math.max(strideMm, hand.kind === "eraser" ? gone(hand) / 2 : 0))(hand));
    return goesItsWay && (own >= wipeMm || performance.now() >= contact.after) ? "pen" : "undecided";
  }

  /** What it was that has lifted before it showed. */
  function brief(contact: Its): ContactKind {
    const { size, thickness, landed, alone, surface } = contact;
    const others = beside(contact);
    const short = performance.now() - landed < tapMs;
    if (size === "finger") return "undecided";
    if (size === "large") return short && !others.some(isHand) ? "eraser" : "resting";
    const dot = alone || (short && thickness <= (tips.get(surface) ?? 0) && !others.some(wipes));
    return dot && !contact.after ? "pen" : "resting";
  }

  function step(contact: Its, report: Report) {
    const print = host.print(report);
    const before = contact.way.at(-1);
    // A size of 0 is the last one known.
    if (Math.max(print.width, print.height) <= 0 && before) {
      print.width = before.width;
      print.height = before.height;
    }
    contact.way.push({ ...print, at: performance.now(), report });
    contact.thickness = Math.max(contact.thickness, print.width, print.height);
    const size = host.sizeOf(contact.thickness, report);
    if (sizes.indexOf(size) > sizes.indexOf(contact.size)) contact.size = size;
    const since = performance.now() - memoryMs;
    const keepsAll = contact.kind === "undecided" && contact.size !== "large";
    while (
      contact.way.length > longestWay ||
      (!keepsAll && contact.way.length > 1 && contact.way[1]!.at <= since)
    ) {
      contact.way.shift();
    }
  }

  return {
    follow(key, surface, report, rests = false) {
      const lands = !contacts.has(key);
      const contact: Its = contacts.get(key) ?? {
        ...{ surface, kind: rests ? "resting" : "undecided", size: "pen", thickness: 0 },
        ...{ landed: performance.now(), after: leftUntil(surface, host.print(report)), alone: true, way: [] },
      };
      contacts.set(key, contact);
      step(contact, report);
      if (contact.kind !== "undecided") return;
      const kind = kindOf(contact, lands);
      if (kind !== "undecided") become(key, contact, kind);
    },
    lift(key) {
      const contact = contacts.get(key);
      if (!contact) return;
      if (contact.kind === "undecided" && contact.way.length > 0) {
        const kind = brief(contact);
        if (kind !== "undecided") become(key, contact, kind);
      }
      if (contact.kind === "eraser") {
        const until = performance.now() + leavingMs;
        lifted.push({ surface: contact.surface, until, print: place(contact) });
      }
    },
    alone: (key) => contacts.get(key)?.alone ?? false,
    rest(key) {
      const contact = contacts.get(key);
      if (contact) contact.kind = "resting";
    },
    restart(key) {
      const contact = contacts.get(key);
      if (contact?.kind === "undecided") contact.way = [];
    },
    forget: (key) => contacts.delete(key),
  };
}
