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

/** What is parsed fast, however much there is: blanks, and points as pads write them. */
const plain = /\{"x":[-+.\de]+,"y":[-+.\de]+\},?|\s+/gi;
/**
 * In characters. The rest may hold so many names, orders of names or levels that the pens would wait while it is parsed.
 * Signatures whose points are written in another way find room.
 */
const maxRest = 2 ** 15;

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

/** The same from a phone's own bytes. */
function readSubmission(bytes: Buffer): SignInk | null {
  try {
    const json = bytes.toString();
    return json.replace(plain, "").length > maxRest ? null : parseSubmission(JSON.parse(json));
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
