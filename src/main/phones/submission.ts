import { isRecord } from "../../shared/json.ts";
import { isSignId, type SignInk, type SignPoint } from "../../shared/phone.ts";
import { field, listField, textField } from "./looseFields.ts";

const maxStrokes = 80;
const maxPointsPerStroke = 4000;
const maxTotalPoints = 20_000;
/** No pad is as large, and the board's page could not compute with what lies far beyond. */
const maxCoordinate = 1e6;

/** A few levels are in use. Thousands take so long to parse that the pens would wait. */
const maxDepth = 32;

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

/** The same from a phone's own bytes. */
export function readSubmission(json: Buffer): SignInk | null {
  try {
    return isDeep(json) ? null : parseSubmission(JSON.parse(json.toString()));
  } catch {
    return null;
  }
}
