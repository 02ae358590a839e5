import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createPensAndHands, type Print } from "./pensAndHands.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

type Key = [at: number, x: number, y: number];

/** Something that goes straight from place to place, in ms and mm, and then lifts. */
interface Contact {
  /** Across, in mm; the first and the last, if it grows or shrinks, by default until it lifts. */
  size: number | [number, number];
  growsMs?: number;
  way: [Key, ...Key[]];
}

const reportMs = 10;

function printOf({ size, growsMs = Number.POSITIVE_INFINITY, way }: Contact, at: number): Print {
  const next = Math.max(1, way.findIndex((key) => key[0] >= at) % way.length);
  const [from, to] = [way[next - 1]!, way[next] ?? way[next - 1]!];
  const share = to[0] > from[0] ? (at - from[0]) / (to[0] - from[0]) : 0;
  const [first, last] = [size].flat() as [number, number?];
  const ms = Math.min(growsMs, way.at(-1)![0] - way[0][0]);
  const side = first + ((last ?? first) - first) * Math.min(1, (at - way[0][0]) / ms);
  const x = from[1] + (to[1] - from[1]) * share;
  return { x, y: from[2] + (to[2] - from[2]) * share, width: side, height: side };
}

/** What each contact did, and from where on its way; "at once" if nobody had to wait for it. */
function play(contacts: Record<string, Contact>): Record<string, string> {
  const did: Record<string, string> = {};
  let now = 0;
  const hands = createPensAndHands<Print & { at: number }>({
    print: (report) => ({ ...report }),
    sizeOf: (thickness) => (thickness >= 20 ? "large" : thickness <= 6 ? "fine" : "small"),
    become(key, kind, way) {
      const from = way.length > 1 ? `from ${way[0]!.at}` : "at once";
      if (kind === "pen" && did[key]?.startsWith("draft")) did[key] = did[key].replace("draft", "pen");
      else did[key] = kind === "resting" || kind === "undecided" ? kind : `${kind} ${from}`;
    },
  });
  const down = new Set<string>();
  for (; now < 2500; now += reportMs) {
    for (const [key, contact] of Object.entries(contacts)) {
      const pressed = contact.way[0][0] <= now && now <= contact.way.at(-1)![0];
      if (pressed) {
        down.add(key);
        hands.follow(key, 0, { ...printOf(contact, now), at: now });
      } else if (down.delete(key)) {
        hands.lift(key);
        hands.forget(key);
      }
    }
    vi.advanceTimersByTime(reportMs);
  }
  return did;
}

const still = (size: number, from: number, to: number, x: number, y = 100): Contact => ({
  size,
  way: [
    [from, x, y],
    [to, x, y],
  ],
});
const line = (size: number, from: number, to: number, x: number, toX: number, y = 100): Contact => ({
  size,
  way: [
    [from, x, y],
    [to, toX, y],
  ],
});
/** To and fro, 60 mm each way. */
const wiping = (size: number, x: number, y = 100): Contact => ({
  size,
  way: [0, 1, 2, 3, 4].map((turn): Key => [turn * 200, x + (turn % 2) * 60, y]) as Contact["way"],
});

test.each<[string, Record<string, Contact>, Record<string, string>]>([
  [
    "a pen writes as it lands, and the hand that leans beside it rests until it lifts",
    {
      hand: {
        size: 40,
        way: [
          [0, 0, 0],
          [500, 0, 0],
          [600, 0, 0],
          [1000, 300, 0],
        ],
      },
      pen: line(3, 200, 500, 50, 90),
    },
    { hand: "resting", pen: "pen at once" },
  ],
  [
    "a hand that comes after the pen rests",
    { pen: line(3, 0, 500, 50, 90), hand: line(40, 100, 600, 80, 200, 160) },
    { pen: "pen at once", hand: "resting" },
  ],
  [
    "the pen in a wiping hand writes nothing, and the hand wipes on",
    { palm: wiping(60, 100), pen: { ...wiping(3, 180), way: wiping(3, 180).way.slice(1) as Contact["way"] } },
    { palm: "eraser from 0", pen: "resting" },
  ],
  [
    "a pen that goes its own way beside a wiping hand writes from where it landed",
    {
      palm: wiping(60, 100),
      pen: {
        size: 3,
        way: [
          [400, 300, 100],
          [800, 300, 250],
        ],
      },
    },
    { palm: "eraser from 0", pen: "pen from 400" },
  ],
  [
    "who wipes half a metre away is somebody else",
    { palm: wiping(60, 100), pen: line(3, 400, 600, 700, 710) },
    { palm: "eraser from 0", pen: "pen at once" },
  ],
  [
    "a hand that slides into its place and leans there wipes nothing, however it grows",
    {
      hand: {
        size: [20, 90],
        way: [
          [0, 0, 0],
          [200, 15, 0],
          [1500, 25, 0],
        ],
      },
    },
    { hand: "resting" },
  ],
  [
    "two parts of a felt wipe",
    { one: wiping(40, 100), other: wiping(40, 100, 160) },
    { one: "eraser from 0", other: "eraser from 0" },
  ],
  [
    "a hand that touches the board for a moment has dabbed",
    { hand: still(40, 0, 300, 0) },
    { hand: "eraser from 0" },
  ],
  ["one that stays longer has leaned", { hand: still(40, 0, 700, 0) }, { hand: "resting" }],
  [
    "so has one beside another",
    { hand: still(40, 0, 1500, 0), other: still(40, 200, 400, 90) },
    { hand: "resting", other: "resting" },
  ],
  [
    "a finger writes beside the hand that leans, and a knuckle goes with the hand",
    {
      arm: line(60, 0, 1000, 0, 30, 300),
      knuckle: line(9, 50, 1000, 0, 30, 240),
      finger: line(10, 200, 500, 0, 50),
    },
    { arm: "resting", knuckle: "resting", finger: "pen from 200" },
  ],
  ["a finger that taps leaves a dot", { finger: still(10, 0, 100, 0) }, { finger: "pen from 0" }],
  [
    "the last fingers of a hand that wiped leave nothing",
    { palm: wiping(60, 100), finger: line(3, 820, 880, 110, 120), thumb: still(12, 860, 900, 90) },
    { palm: "eraser from 0", finger: "resting", thumb: "resting" },
  ],
  [
    "what is three times as thick as the pen beside it belongs to its hand",
    { pen: line(3, 0, 900, 0, 200), knuckle: line(12, 100, 900, 0, 100, 150) },
    { pen: "pen at once", knuckle: "resting" },
  ],
  ["who wipes with care wipes too", { felt: line(50, 0, 2000, 0, 22) }, { felt: "eraser from 0" }],
  ["a belly that sways wipes nothing", { belly: line(200, 0, 1000, 0, 40) }, { belly: "resting" }],
  [
    "what lands as finely as a pen and turns out to be thicker writes on, however slowly",
    { pen: { ...line(0, 0, 500, 0, 10), size: [3, 10], growsMs: 30 } },
    { pen: "pen at once" },
  ],
  [
    "the fingertips of a flat hand write nothing, though they land finely and lift last",
    {
      finger: { ...line(0, 0, 540, 0, 200), size: [3, 12], growsMs: 50 },
      palm: { ...line(60, 20, 500, 0, 185, 180) },
    },
    { finger: "resting", palm: "eraser from 20" },
  ],
  [
    "dots and commas stay beside the hand that leans, though none is as thick as the last or that one told no size",
    {
      hand: still(50, 0, 2000, 0, 200),
      line: line(5, 100, 300, 0, 60),
      sizeless: still(0, 310, 380, 90),
      dot: still(7, 400, 450, 80),
      comma: line(8, 600, 700, 100, 103),
    },
    {
      ...{ hand: "resting", line: "pen at once", sizeless: "pen at once" },
      ...{ dot: "pen from 400", comma: "pen from 600" },
    },
  ],
  [
    "the hand or the sleeve of who has just written is no dab",
    { pen: line(0, 0, 200, 0, 50), sleeve: still(50, 300, 400, 20, 160) },
    { pen: "pen at once", sleeve: "resting" },
  ],
  [
    "who pats the board with three fingers makes no dots",
    { one: still(10, 0, 200, 0), two: still(7, 20, 200, 22), three: still(10, 40, 180, 44) },
    { one: "resting", two: "resting", three: "resting" },
  ],
  [
    "who draws with three fingers draws three lines",
    {
      one: line(10, 0, 500, 0, 100),
      two: line(10, 20, 500, 0, 100, 122),
      three: line(10, 40, 500, 0, 100, 144),
    },
    { one: "pen from 0", two: "pen from 20", three: "pen from 40" },
  ],
  [
    "somebody writes with the finger 20 cm beside a fine pen",
    { pen: line(3, 0, 900, 0, 100), finger: line(12, 100, 600, 200, 280) },
    { pen: "pen at once", finger: "pen from 100" },
  ],
  [
    "a quick stroke on the spot that was just wiped stays",
    { palm: wiping(60, 100), pen: line(3, 830, 920, 110, 150) },
    { palm: "eraser from 0", pen: "pen from 830" },
  ],
  [
    "so does a short one, though the hand comes to lean beside it",
    {
      before: line(3, 0, 300, 1000, 1060),
      palm: wiping(60, 100),
      pen: line(3, 850, 1000, 110, 118),
      hand: still(40, 870, 1400, 150, 160),
    },
    { before: "pen at once", palm: "eraser from 0", pen: "pen from 850", hand: "resting" },
  ],
  [
    "a thick pen writes though the forearm has gone most of the way with it",
    { arm: line(60, 0, 900, 0, 180, 260), pen: line(8, 300, 900, 60, 240) },
    { arm: "eraser from 0", pen: "pen from 300" },
  ],
])("%s", (_, contacts, did) => {
  expect(play(contacts)).toEqual(did);
});

test("a pen whose lift was never told silences the fingers around it for no more than a while", () => {
  const did: string[] = [];
  const hands = createPensAndHands<Print>({
    print: (report) => ({ ...report }),
    sizeOf: (thickness) => (thickness <= 5 ? "fine" : "small"),
    become: (key, kind) => did.push(`${key} ${kind}`),
  });
  hands.follow("pen", 0, { x: 0, y: 0, width: 3, height: 3 });
  vi.advanceTimersByTime(60_000);
  for (let x = 50; x < 100; x += 5) hands.follow("finger", 0, { x, y: 0, width: 12, height: 12 });
  expect(did).toEqual(["pen draft", "finger draft"]);
});
