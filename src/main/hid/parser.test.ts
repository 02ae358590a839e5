/*
 * Feeds built reports into the parser and checks the kind and content of each result. Most tests
 * go through a helper that sends a sequence to one parser, because frames and outlines depend on
 * what came before them. Tests that need a reset, or state kept over many rounds, create their own
 * parser. The last test sends pseudo-random bytes and checks that places stay within 0 to 1.
 */
import { describe, expect, test } from "vitest";
import { keyReport, outlineEnd, outlineReports, touchReports } from "../../../test/boards/reports.ts";
import { createParser, type ParsedReport } from "./parser.ts";

const contacts = (count: number) =>
  Array.from({ length: count }, (_, id) => ({ id, x: id / 20, y: 0.5, width: 40, height: 60 }));
const ring = (count: number) => Array.from({ length: count }, (_, index) => ({ x: index / count, y: 0.25 }));
const kinds = (results: ParsedReport[]) => results.map((result) => result.kind);

/** The outcome of each report by a parser of its own. */
function push(...reports: Uint8Array[]): ParsedReport[] {
  // One parser serves all reports of a single call, so their order matters; separate calls share
  // nothing.
  const parser = createParser();
  return reports.map((report) => parser.push(report));
}

describe("touch frames", () => {
  test("a single contact keeps its place, size and pressure", () => {
    const [frame] = push(...touchReports([{ id: 3, x: 1, y: 0, width: 40, height: 60 }], 700));
    const point = { contactId: 3, pressed: true, x: 1, y: 0, width: 40, height: 60, pressure: 700 };
    expect(frame).toEqual({ kind: "frame", points: [point] });
  });

  test("pressure belongs to single contacts only", () => {
    const [frame] = push(...touchReports(contacts(2), 700));
    expect(frame).toMatchObject({ kind: "frame", points: [{ pressure: 0 }, { pressure: 0 }] });
  });

  // A report holds six contacts, so 14 arrive as 6, 6 and 2. The key and the outline in between
  // leave the collected points alone.
  test("a frame of many contacts spans reports, with other reports in between", () => {
    const [first, second, third] = touchReports(contacts(14));
    const results = push(first!, keyReport(1), second!, ...outlineReports(2, ring(3)), third!);
    expect(kinds(results)).toEqual(["pending", "shortcut", "pending", "hull", "frame"]);
    expect(results[4]).toMatchObject({
      points: contacts(14).map(({ id }) => ({ contactId: id })),
    });
  });

  // Eight contacts need two reports. The three-contact frame discards the six already collected
  // and completes, so the late rest finds nothing to continue.
  test("a new frame replaces one that was never completed; its late rest is dropped", () => {
    const [begun, rest] = touchReports(contacts(8));
    const [whole] = touchReports(contacts(3));
    expect(kinds(push(begun!, whole!, rest!))).toEqual(["pending", "frame", "drop"]);
  });

  test("a reset forgets what only began", () => {
    const parser = createParser();
    const [begun, rest] = touchReports(contacts(8));
    const [outline, outlineRest] = outlineReports(1, ring(20));
    parser.push(begun!);
    parser.push(outline!);
    parser.reset();
    // The two leftovers differ: a touch continuation without a start is dropped, while an outline
    // part without a start still counts as pending.
    expect(kinds([parser.push(rest!), parser.push(outlineRest!)])).toEqual(["drop", "pending"]);
  });
});

describe("eraser outlines", () => {
  test("the parts of an outline are joined in order", () => {
    const [pending, hull] = push(...outlineReports(5, ring(20)));
    expect(pending!.kind).toBe("pending");
    // Coordinates travel as whole steps of 1/32767, so the values come back close to the originals
    // but not exact.
    const vertices = ring(20).map(({ x }) => ({ x: expect.closeTo(x, 4), y: expect.closeTo(0.25, 4) }));
    expect(hull).toEqual({ kind: "hull", outline: { contactId: 5, pressed: true, vertices } });
  });

  test("a gap or a vertex off the board drops the outline until it starts anew", () => {
    const [first, second, third] = outlineReports(5, ring(30));
    // Thirty vertices split into 14, 14 and 2. The third part starts at 28 while only 14 are
    // joined, which discards the outline, and the parts after it have nothing to extend.
    expect(kinds(push(first!, third!, second!, third!))).toEqual(Array(4).fill("pending"));
    const broken = Buffer.from(second!);
    // Vertices start at byte 8 and take four bytes each, so byte 12 is the x of the second vertex.
    // 32768 is one more than the largest valid coordinate.
    broken.writeUInt16LE(32768, 12);
    expect(kinds(push(first!, broken, third!, first!, second!, third!))).toEqual([
      ...Array(5).fill("pending"),
      "hull",
    ]);
  });

  test("an ended outline and one without vertices are releases; contact 255 is none", () => {
    const empty = outlineReports(5, ring(3))[0]!;
    // Byte 3 is the total number of vertices; zero there means a release even though the report is
    // not of the ended kind.
    empty[3] = 0;
    const released = { kind: "hull", outline: { contactId: 5, pressed: false, vertices: [] } };
    expect(push(outlineEnd(5), empty, outlineEnd(255))).toEqual([released, released, { kind: "pending" }]);
  });
});

test("a key gives its function number, else its key number; its release gives none", () => {
  // A function number of 255 counts as none, so the parser falls back to the key number in byte 6.
  // It takes 12 and refuses 60, as the number must be below 50.
  const plain = (key: number) => {
    const report = keyReport(255);
    report[6] = key;
    return report;
  };
  const actions = push(keyReport(7), keyReport(7, false), plain(12), plain(60));
  expect(actions).toEqual([7, null, 12, null].map((action) => ({ kind: "shortcut", action })));
});

test("reports are recognised with and without their id", () => {
  const bytes = (length: number, ...start: number[]) => {
    const raw = Buffer.alloc(length);
    raw.set(start);
    return raw;
  };
  const withoutId = outlineReports(1, ring(3))[0]!.subarray(1);
  const longer = Buffer.concat([touchReports(contacts(1))[0]!, Buffer.from([9])]);
  // In order: an outline lacking its id, a frame with one byte too many, and two replies, the
  // first lacking its id. The rest are dropped: touch data lacking its id, an unknown group whose
  // third byte is below 0x80, a report that is too short and an empty one.
  const results = push(
    withoutId,
    longer,
    bytes(63, 0xa9, 0x80),
    bytes(64, 0xfd, 0xfe, 0x81),
    touchReports(contacts(1))[0]!.subarray(1),
    bytes(64, 0xfd, 0x03, 0x01),
    bytes(20, 0xfd),
    bytes(0),
  );
  expect(kinds(results)).toEqual(["hull", "frame", "ack", "ack", "drop", "drop", "drop", "drop"]);
  expect(results[2]).toEqual({ kind: "ack", report: new Uint8Array(bytes(64, 0xfd, 0xa9, 0x80)) });
});

test("no bytes make the parser fail or give a place outside the board", () => {
  // The fixed seed makes each run produce the same bytes, so a failure can be repeated.
  let seed = 20260131;
  const random = (below: number) => {
    seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0;
    return Math.floor((seed / 2 ** 32) * below);
  };
  const states = [0x07, 0x00, 0x17, 0x10, 0xab, 0xa9, 0xfe];
  const parser = createParser();
  const seen = new Set<string>();
  for (let round = 0; round < 100_000; round++) {
    let raw = new Uint8Array(64).map(() => random(256));
    // Purely random bytes would rarely get past the first checks, so most rounds get a valid id
    // and a known second byte. Others get a small contact count, or the header of a complete
    // three-vertex outline. About one in eight is cut to 0 to 64 bytes.
    if (random(4)) raw[0] = 0xfd;
    if (random(4)) raw[1] = states[random(states.length)]!;
    if (random(2)) raw[61] = random(3);
    if (random(2)) raw.set([random(4), 3, 0, 3], 2);
    if (raw[1] === 0xab) raw.set([0x02, 0x0a], 2);
    if (!random(8)) raw = raw.subarray(0, random(65));
    const result = parser.push(raw);
    seen.add(result.kind);
    const places =
      result.kind === "frame" ? result.points : result.kind === "hull" ? result.outline.vertices : [];
    for (const { x, y } of places) {
      // The negated form also catches NaN, which fails every comparison.
      if (!(x >= 0 && x <= 1 && y >= 0 && y <= 1)) throw new Error(`${x}, ${y} from ${raw}`);
    }
  }
  // Seeing all six kinds proves that the rounds reached each branch. The frame afterwards shows
  // that leftover state does not block a new one.
  expect([...seen].sort()).toEqual(["ack", "drop", "frame", "hull", "pending", "shortcut"]);
  const [frame] = touchReports(contacts(1));
  expect(parser.push(frame!).kind).toBe("frame");
});
