/*
 * Turns raw HID reports into typed results, one result for each report pushed. A report is first
 * brought to a 64-byte form with its id in front, then tried as a key press, an outline part, a
 * reply and finally touch data. Touch frames and outlines can span several reports, so the parser
 * holds a partial frame and one partial outline per contact between calls. Those parts have to
 * arrive in order, and reset clears both.
 */
import { type BoardPoint, type EraserHull, noContact } from "../../shared/boards.ts";

export const reportLength = 64;
const reportId = 0xfd;

/**
 * Six records of ten bytes fill bytes 1 to 60, which is why the count sits at 61.
 */
const maxPoints = 6;
const pointLength = 10;
const countOffset = 61;
const pressureOffset = 62;

const hullSegment = 0x17;
const hullEnded = 0x10;
/**
 * Fourteen vertices of four bytes from offset 8 end exactly at byte 64, so a permitted count never
 * reads past the report.
 */
const maxVertices = 14;
const vertexOffset = 8;

const coordMax = 32767;

export type Outline = Omit<EraserHull, "deviceIndex">;

export type ParsedReport =
  | { kind: "drop" }
  | { kind: "pending" }
  /** None for a released key and for a key without a usable number. */
  | { kind: "shortcut"; action: number | null }
  | { kind: "hull"; outline: Outline }
  | { kind: "ack"; report: Uint8Array }
  | { kind: "frame"; points: BoardPoint[] };

interface OutlineAssembly {
  total: number;
  vertices: Outline["vertices"];
}

const drop: ParsedReport = { kind: "drop" };
const pending: ParsedReport = { kind: "pending" };

/**
 * The low byte comes first: 0x34 followed by 0x12 gives 0x1234.
 */
export const u16 = (report: Uint8Array, at: number) => report[at]! | (report[at + 1]! << 8);

/**
 * Touch groups 0x07 and 0x00 and key group 0xab are not in here, so such reports are recognised
 * only with their id.
 */
const groupsWithoutId = new Set([0xa9, 0xa8, 0xa5, 0xa3, 0xfe]);

/** The 64-byte report with its id in front, which some systems cut off; none for anything else. */
function normalize(raw: Uint8Array): Uint8Array | null {
  // A 64-byte input is returned as it is and a longer one as a view of it, so the result shares
  // memory with the caller's bytes.
  if (raw.length >= reportLength && raw[0] === reportId) {
    return raw.length === reportLength ? raw : raw.subarray(0, reportLength);
  }
  const first = raw[0] ?? 0;
  const outline = raw.length === reportLength - 1 && (first === hullSegment || first === hullEnded);
  const reply = raw.length >= reportLength - 1 && groupsWithoutId.has(first);
  if (!outline && !reply) return null;
  const report = new Uint8Array(reportLength);
  report[0] = reportId;
  report.set(raw.subarray(0, reportLength - 1), 1);
  return report;
}

const isShortcut = (report: Uint8Array) => report[1] === 0xab && report[2] === 0x02 && report[3] === 0x0a;

function shortcutAction(report: Uint8Array): number | null {
  if (report[5] !== 1) return null;
  // The function number in byte 29 wins when byte 28 marks it as present and it is not 255;
  // otherwise the key number in byte 6 counts if it is below 50.
  if (report[28] === 1 && report[29] !== 255) return report[29]!;
  return report[6]! < 50 ? report[6]! : null;
}

/** Joins the parts of one contact's outline; a gap or a bad vertex drops it until it starts anew. */
function tryParseEraserHull(
  report: Uint8Array,
  assemblies: Map<number, OutlineAssembly>,
): Outline | "incomplete" | null {
  const kind = report[1];
  if (kind !== hullSegment && kind !== hullEnded) return null;
  const contactId = report[2]!;
  if (contactId === noContact) return "incomplete";
  const total = report[3]!;
  if (kind === hullEnded || total === 0) {
    assemblies.delete(contactId);
    return { contactId, pressed: false, vertices: [] };
  }
  const first = report[4]!;
  const count = report[5]!;
  // A part that starts at vertex 0 begins a new outline, whatever was joined before for this
  // contact.
  const assembly = first === 0 ? { total, vertices: [] } : assemblies.get(contactId);
  // Removed before the checks, so each early return below leaves nothing half-joined behind. Only
  // a valid part that does not finish the outline is stored again.
  assemblies.delete(contactId);
  // The part must start where the last one ended: with 14 vertices joined, only a part whose first
  // is 14 fits.
  if (!assembly || assembly.total !== total || assembly.vertices.length !== first) return "incomplete";
  if (count < 1 || count > maxVertices || first + count > total) return "incomplete";
  for (let at = vertexOffset; at < vertexOffset + count * 4; at += 4) {
    const x = u16(report, at);
    const y = u16(report, at + 2);
    // Unlike contacts, vertices are not moved to the edge; one value above 32767 discards the
    // whole outline.
    if (x > coordMax || y > coordMax) return "incomplete";
    assembly.vertices.push({ x: x / coordMax, y: y / coordMax });
  }
  if (assembly.vertices.length === total) return { contactId, pressed: true, vertices: assembly.vertices };
  assemblies.set(contactId, assembly);
  return "incomplete";
}

/** A coordinate beyond the board's edge counts as the edge, so that a lift there is not lost. */
const boardCoordinate = (raw: number) => (raw < coordMax ? raw / coordMax : 1);

function readPoint(report: Uint8Array, record: number, pressure: number): BoardPoint {
  // Record 0 starts at byte 1 and record 5 at byte 51, after the report id.
  const at = 1 + record * pointLength;
  return {
    contactId: report[at + 1]!,
    pressed: (report[at]! & 1) === 1,
    x: boardCoordinate(u16(report, at + 2)),
    y: boardCoordinate(u16(report, at + 4)),
    width: u16(report, at + 6),
    height: u16(report, at + 8),
    pressure,
  };
}

interface ReportParser {
  push(raw: Uint8Array): ParsedReport;
  /** Forgets a frame and outlines of which only the first reports came. */
  reset(): void;
}

/** Turns one board's raw reports into whole frames, outlines, key presses and replies. */
export function createParser(): ReportParser {
  const assemblies = new Map<number, OutlineAssembly>();
  // The contact count announced by the first report of a frame; the frame is complete when
  // collected reaches it.
  let expected = 0;
  let collected: BoardPoint[] = [];

  function touch(report: Uint8Array): ParsedReport {
    // Only the first report of a frame carries the count. Zero marks a continuation, which is
    // dropped when no frame is under way.
    const count = report[countOffset]!;
    if (count > 0) {
      expected = count;
      collected = [];
    } else if (collected.length === 0) {
      return drop;
    }
    // The pressure bytes are read only for a frame of one contact; with more, each point gets 0.
    const pressure = expected === 1 ? u16(report, pressureOffset) : 0;
    // For 14 contacts this gives 6, 6 and 2, so unused records in the last report are not read as
    // contacts.
    const records = Math.min(maxPoints, expected - collected.length);
    for (let record = 0; record < records; record++) collected.push(readPoint(report, record, pressure));
    if (collected.length < expected) return pending;
    const points = collected;
    // A fresh array leaves the returned points to the caller and makes a further continuation a
    // drop.
    collected = [];
    return { kind: "frame", points };
  }

  return {
    push(raw) {
      const report = normalize(raw);
      if (!report) return drop;
      if (isShortcut(report)) return { kind: "shortcut", action: shortcutAction(report) };
      const outline = tryParseEraserHull(report, assemblies);
      // Null means the report is no outline and goes on to the checks below; "incomplete" means it
      // was one and ends here.
      if (outline) return outline === "incomplete" ? pending : { kind: "hull", outline };
      // Replies have the high bit set in byte 2, in line with repliesTo, which expects the
      // command's byte plus 0x80.
      if (report[1] !== 0x07 && report[1] !== 0x00)
        return report[2]! >= 0x80 ? { kind: "ack", report } : drop;
      return touch(report);
    },
    reset() {
      assemblies.clear();
      expected = 0;
      collected = [];
    },
  };
}
