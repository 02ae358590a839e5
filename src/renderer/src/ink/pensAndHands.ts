/**
 * At its landing nobody can tell a pen from a finger of the hand that leans or wipes beside it. What a contact is shows
 * by how it moves against the hands there, and until then it does nothing but remember its way. In the
 * first moment all that writes is a draft: its ink goes again if it turns out to be a finger of such a hand.
 */
export type ContactKind = "undecided" | "draft" | "pen" | "eraser" | "resting";

/**
 * A "pen" writes as it lands, however thick, unless it belongs to the hand that holds a finer one. A "fine" tip does where no
 * hand wipes. What is "small" may write, a "finger" does not, and what is "large" may wipe.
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
  /** By the most that it measured, and by what it was `before`. */
  sizeOf(thickness: number, report: Report, before: ContactSize): ContactSize;
  /**
   * It is something else from now on. What writes or wipes does so from the first report; a draft that becomes a pen just
   * writes on.
   */
  become(key: string, kind: ContactKind, way: readonly Report[], size: ContactSize): void;
}

/** What touches some surfaces: the writing boards, or the screen. */
export interface PensAndHands<Report> {
  /** One more report of a contact, or its first. One that `rests` as it lands does nothing until it lifts. */
  follow(key: string, surface: number, report: Report, rests?: boolean): void;
  /** It lifts, and is to be forgotten. Only now a dot shows to be one, and a dab. */
  lift(key: string): void;
  /** Whether it is a finger, and no hand and no pen has been beside it since it landed. */
  loneFinger(key: string): boolean;
  /** Does nothing any more until it lifts. */
  rest(key: string): void;
  /** What it has done so far counts for nothing. A draft stays, as a pen's. */
  restart(key: string): void;
  forget(key: string): void;
}

interface Step<Report> extends Print {
  at: number;
  report: Report;
}

interface Contact<Report> {
  key: string;
  surface: number;
  kind: ContactKind;
  /** The largest that it was: a hand that lifts becomes no pen. */
  size: ContactSize;
  thickness: number;
  landed: number;
  /** When it may write at the earliest; 0 unless a hand has just wiped there. */
  after: number;
  /** Whether no hand wiped beside it as it landed. */
  clear: boolean;
  /** What landed together with it. */
  company: Contact<Report>[];
  alone: boolean;
  way: Step<Report>[];
}

/** Where something wrote or wiped last. */
interface Trace extends Print {
  surface: number;
  at: number;
  thickness: number;
}

/** From the tip of a pen to the hand that holds it, at most. What is farther away is somebody else. */
const reachMm = 300;
/** Whatever is so many times as thick as a tip that is half as near belongs to the hand that holds it. */
const fingerToTip = 3;
/** The same where every finger may write, at any distance from the tip that a hand has. */
const handToPen = 2;
/** Whoever writes or wipes shows it within this time. */
const memoryMs = 2000;
/** A dot or a dab takes less. */
const tapMs = 500;
/** By then a fingertip that landed as finely as a pen is thicker, and the hand that it belongs to has landed too. */
const sureMs = 40;
/** Who has gone so far writes. */
const writeMm = 4;
/** What a hand does below that is no move: boards tell its place only roughly. */
const strideMm = 7;
/** Who has moved within this time is on his way. */
const stirMs = 100;
/** A hand that slides to where it leans goes less far, and so does a dot. */
const wipeMm = 20;
/** Nor does a sleeve or a belly wipe that only sways, by less than this share of its breadth. */
const swayShare = 1 / 4;
/** A hand comes and leaves part by part, within this time. */
const partsMs = 150;
/** Something that lies there for hours remembers no more reports than these. */
const longestWay = 1000;

const still: Print = { x: 0, y: 0, width: 0, height: 0 };

const apart = (one: Print, other: Print) => Math.hypot(one.x - other.x, one.y - other.y);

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
  let lifted: Trace[] = [];
  /** The pens that wrote last at each place, the newest first. */
  let written: Trace[] = [];

  const place = ({ way }: Its) => way.at(-1)!;

  /** How far a contact is from where it landed; from where it was lately, if it is a hand. */
  const own = (contact: Its) => distance(contact.way[0]!, place(contact));

  /** How far a contact has gone lately, to and fro, seen from its surface or from a hand since that landed there. */
  function gone(contact: Its, ms = memoryMs, seenFrom?: Its): number {
    const since = Math.max(performance.now() - ms, seenFrom?.way[0]?.at ?? 0);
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
  const writes = (contact: Its) =>
    (contact.kind === "pen" || contact.kind === "draft") && performance.now() - place(contact).at < memoryMs;

  const beside = (contact: Its): Its[] =>
    [...contacts.values()].filter(
      (other) =>
        other !== contact &&
        other.surface === contact.surface &&
        other.way.length > 0 &&
        apart(place(contact), place(other)) <= reachMm,
    );

  /** Whether the contact can be a part of the hand that holds the pen beside it. */
  function holds(contact: Its, pen: Its): boolean {
    if (isHand(contact) || pen.thickness <= 0) return isHand(contact);
    const times = contact.thickness / pen.thickness;
    if (contact.size === "pen") return times >= handToPen;
    return times >= fingerToTip && apart(place(contact), place(pen)) <= reachMm / 2;
  }

  const traceOf = (contact: Its): Trace => {
    const { surface, thickness } = contact;
    return { ...place(contact), surface, thickness, at: performance.now() };
  };

  function noteWritten(pen: Its) {
    const trace = traceOf(pen);
    // What tells no size is taken to be as thick as the last tip.
    trace.thickness ||= written.find(({ surface }) => surface === trace.surface)?.thickness ?? 0;
    const elsewhere = written.filter(
      (other) => other.surface !== trace.surface || apart(other, trace) > reachMm,
    );
    written = [trace, ...elsewhere];
  }

  /** Until when parts of a hand that has wiped at that very place may still be there. */
  function leftUntil(surface: number, { x, y }: Print): number {
    const now = performance.now();
    lifted = lifted.filter(({ at }) => now < at + partsMs);
    const there = lifted.filter(
      (hand) =>
        hand.surface === surface && Math.abs(hand.x - x) <= hand.width && Math.abs(hand.y - y) <= hand.height,
    );
    return Math.max(0, ...there.map(({ at }) => at + partsMs));
  }

  function become(contact: Its, kind: ContactKind) {
    contact.kind = kind;
    // First, as it may take over what its hand has begun.
    if (kind === "pen") restHandOf(contact);
    const way = contact.way.map(({ report }) => report);
    host.become(contact.key, kind, way, contact.size);
    // The host may have put it to rest instead.
    if (contact.kind === "pen") noteWritten(contact);
  }

  function restHandOf(pen: Its) {
    for (const other of beside(pen)) {
      // Who wipes or drags something goes on, where a hand would only slide into its place.
      const rests = other.size === "pen" ? own(other) < 2 * wipeMm : other.kind !== "eraser" || !stirs(other);
      if (other.kind !== "resting" && holds(other, pen) && rests) become(other, "resting");
    }
  }

  function land(contact: Its) {
    const others = beside(contact);
    contact.clear = !contact.after && !others.some(wipes);
    const together = others.filter(
      (other) =>
        contact.landed - other.landed < partsMs && apart(place(contact), place(other)) <= reachMm / 2,
    );
    for (const one of together) one.company.push(contact);
    contact.company = together;
  }

  function kindOf(contact: Its): ContactKind {
    const { size, clear, landed, after } = contact;
    const now = performance.now();
    const others = beside(contact);
    contact.alone &&= !others.some((other) => writes(other) || isHand(other));
    const held = others.filter((other) => writes(other) && holds(contact, other));
    if (size === "pen") return held.length > 0 ? "resting" : "pen";
    if (size === "finger") return "undecided";
    const pen = now - landed < sureMs ? "draft" : "pen";
    if (size === "fine" && clear) return pen;
    if (held.length > 0) return held.some(({ kind }) => kind === "pen") ? "resting" : "undecided";
    const leaves = (limit: number) => (hand: Its) => gone(contact, memoryMs, hand) >= limit;
    if (size === "large") {
      const { width, height } = place(contact);
      const leaning = others.filter(({ kind }) => kind === "resting");
      const least = Math.max(wipeMm, swayShare * Math.min(width, height));
      const far = own(contact) >= least || gone(contact) >= least;
      return far && leaning.every(leaves(wipeMm)) ? "eraser" : "undecided";
    }
    const goesItsWay =
      own(contact) >= writeMm &&
      others
        .filter(isHand)
        // What a wiping hand holds turns with it.
        .every((hand) => leaves(Math.max(strideMm, hand.kind === "eraser" ? gone(hand) / 4 : 0))(hand));
    if (goesItsWay && (own(contact) >= wipeMm || now >= after)) return pen;
    // The ink of a thick pen that landed lightly stays where there is no hand that it could be a finger of.
    return contact.kind === "draft" && others.length === 0 ? "draft" : "undecided";
  }

  /** What it was that has lifted before it showed. */
  function brief(contact: Its): ContactKind {
    const { kind, size, thickness, landed, after, alone, company } = contact;
    const others = beside(contact);
    const short = performance.now() - landed < tapMs;
    const there = written.filter(({ surface }) => surface === contact.surface);
    const near = there.find((trace) => apart(trace, place(contact)) <= reachMm);
    if (size === "finger") return "undecided";
    if (size === "large") {
      // Who has just written there touches the board with the hand or a sleeve.
      const wrote = near && landed - near.at < tapMs;
      return short && !wrote && !others.some(isHand) ? "eraser" : "resting";
    }
    // A part of a hand that has wiped there leaves soon, or hasn't moved.
    const left = after && (performance.now() < after || own(contact) < writeMm);
    // Three fingertips at once pat the board.
    if (left || company.filter((other) => other.size !== "large").length >= 2) return "resting";
    const tip = near ?? there[0];
    const asFine = tip && thickness < fingerToTip * tip.thickness;
    const dot = short && asFine && own(contact) < wipeMm && !others.some(wipes);
    return kind === "draft" || alone || dot ? "pen" : "resting";
  }

  const open = ({ kind }: Its) => kind === "undecided" || kind === "draft";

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
    const size = host.sizeOf(contact.thickness, report, contact.size);
    if (sizes.indexOf(size) > sizes.indexOf(contact.size)) contact.size = size;
    const since = performance.now() - memoryMs;
    const keepsAll = open(contact) && contact.size !== "large";
    while (
      contact.way.length > longestWay ||
      (!keepsAll && contact.way.length > 1 && contact.way[1]!.at <= since)
    ) {
      contact.way.shift();
    }
  }

  return {
    follow(key, surface, report, rests = false) {
      const known = contacts.get(key);
      const contact: Its = known ?? {
        ...{ key, surface, kind: rests ? "resting" : "undecided", size: "pen", thickness: 0 },
        ...{ landed: performance.now(), after: leftUntil(surface, host.print(report)) },
        ...{ clear: true, company: [], alone: true, way: [] },
      };
      contacts.set(key, contact);
      step(contact, report);
      if (!known) land(contact);
      if (!open(contact)) return;
      const kind = kindOf(contact);
      if (kind !== contact.kind) become(contact, kind);
    },
    lift(key) {
      const contact = contacts.get(key);
      if (!contact || contact.way.length === 0) return;
      if (open(contact)) {
        const kind = brief(contact);
        if (kind !== "undecided") become(contact, kind);
      }
      if (contact.kind === "pen") noteWritten(contact);
      if (contact.kind !== "eraser") return;
      lifted.push(traceOf(contact));
      // The fingertips that it took along may lift later.
      for (const other of beside(contact)) {
        const went = other.kind === "undecided" && other.size !== "large" && gone(other) >= wipeMm;
        if (went) become(other, "resting");
      }
    },
    loneFinger(key) {
      const contact = contacts.get(key);
      return contact !== undefined && contact.size === "finger" && contact.alone;
    },
    rest(key) {
      const contact = contacts.get(key);
      if (contact) contact.kind = "resting";
    },
    restart(key) {
      const contact = contacts.get(key);
      if (contact?.kind === "draft") become(contact, "pen");
      if (contact?.kind === "undecided") contact.way = [];
    },
    forget: (key) => contacts.delete(key),
  };
}
