import { setImmediate as nextTurn } from "node:timers/promises";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { isRecord } from "../../shared/json.ts";
import { isSignId, type SignInk, type SignPoint } from "../../shared/phone.ts";
import { field, listField, textField } from "./looseFields.ts";

const maxStrokes = 80;
const maxPointsPerStroke = 4000;
const maxTotalPoints = 20_000;
/** No pad is as large, and the board's page could not compute with what lies far beyond. */
const maxCoordinate = 1e6;

/** A few levels and words are in use. Thousands take so long to parse that the pens would wait. */
const maxDepth = 32;
const maxWords = 32;

const isCoordinate = (value: unknown): value is number =>
  typeof value === "number" && Math.abs(value) <= maxCoordinate;

function pointsOf(stroke: unknown): SignPoint[] {
  const points = listField(stroke, "points");
  if (points.length > maxPointsPerStroke) return [];
  return points.flatMap((point) => {
    const [x, y] = [field(point, "x"), field(point, "y")];
    return isCoordinate(x) && isCoordinate(y) ? [{ x, y }] : [];
  });
}

/** What a pad has sent, without the points and strokes that are none; null when it is refused. */
export function parseSubmission(body: unknown): SignInk | null {
  const clientId = textField(body, "clientId");
  if (!isRecord(body) || !isSignId(clientId)) return null;
  if (body.revoke === true || body.Revoke === true) return { clientId, revoke: true, strokes: [] };

  const sent = listField(body, "strokes");
  if (sent.length > maxStrokes) return null;
  const strokes = sent.map(pointsOf).filter((points) => points.length >= 2);
  const total = strokes.reduce((sum, points) => sum + points.length, 0);
  return total > 0 && total <= maxTotalPoints ? { clientId, revoke: false, strokes } : null;
}

function isDeep(json: Buffer): boolean {
  let depth = 0;
  for (const byte of json) {
    if (byte === 0x5b || byte === 0x7b) depth++;
    else if (byte === 0x5d || byte === 0x7d) depth--;
    if (depth > maxDepth) return true;
  }
  return false;
}

/** Counts the names and values between quotes; with an escaped quote they can't be told apart, and no pad sends one. */
function isWordy(json: string): boolean {
  const words = new Set<string>();
  for (let start = json.indexOf('"'); start >= 0 && words.size <= maxWords; ) {
    const end = json.indexOf('"', start + 1);
    if (end < 0) break;
    words.add(json.slice(start + 1, end));
    start = json.indexOf('"', end + 1);
  }
  return words.size > maxWords || json.includes("\\");
}

/** The same from a phone's own bytes. */
function readSubmission(bytes: Buffer): SignInk | null {
  try {
    const json = bytes.toString();
    return isDeep(bytes) || isWordy(json) ? null : parseSubmission(JSON.parse(json));
  } catch {
    return null;
  }
}

/** Reads what phones send, one in each turn of the host, so that pens come in between. */
export function createSubmissionReader(): (bytes: Buffer) => Promise<SignInk | null> {
  const inTurn = createJobQueue();
  return (bytes) =>
    inTurn(async () => {
      await nextTurn();
      return readSubmission(bytes);
    });
}
