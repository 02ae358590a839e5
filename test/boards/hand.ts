import { readFileSync } from "node:fs";
import type { Contact } from "./reports.ts";
import type { SimulatedBoard } from "./simulatedBoard.ts";

export interface Point {
  x: number;
  y: number;
}

export interface Movement {
  /** The way on the board, 0 to 1. */
  line: Point[];
  /** Board widths in a second. */
  speed?: number;
  /** With a felt eraser of 120 x 50 mm instead of a pen. */
  felt?: boolean;
  /** The side of the contact in 0.1 mm: in a meeting a pen is at most 10, a finger at most 120. */
  size?: number;
  contactId?: number;
  /** The contact is still down at the end. */
  stays?: boolean;
  /** Ms from one report to the next. */
  pace?: number;
}

const frameMs = 5;
const aspect = 16 / 9;

/** Keeps no program from ending. */
export const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms).unref());

/** Where the hand is, frame by frame, at an even speed. */
function* follow(line: Point[], speed: number, pace: number): Generator<Point> {
  const step = (speed * pace) / 1000;
  let from = line[0]!;
  yield from;
  for (const to of line) {
    const steps = Math.ceil(Math.hypot(to.x - from.x, (to.y - from.y) / aspect) / step);
    for (let index = 1; index <= steps; index++) {
      const share = index / steps;
      yield { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
    }
    from = to;
  }
}

/** What the board sees of a felt held askew; it never sees it twice the same. */
function feltOutline({ x, y }: Point, frame: number): Point[] {
  const corners = [
    [-0.03, -0.05],
    [0.042, -0.02],
    [0.03, 0.05],
    [-0.042, 0.02],
  ] as const;
  const jitter = (corner: number) => 0.002 * Math.sin(frame * 12.9 + corner * 4.1);
  const onBoard = (value: number) => Math.min(1, Math.max(0, value));
  return corners.map(([dx, dy], corner) => ({
    x: onBoard(x + dx + jitter(corner)),
    y: onBoard(y + dy + jitter(corner + 4)),
  }));
}

/** Moves a hand over the board, which usually reports it 200 times a second. */
export async function draw(board: SimulatedBoard, movement: Movement): Promise<void> {
  const { line, speed = 0.45, felt = false, size: side = 30, contactId = 0, pace = frameMs } = movement;
  const size = felt ? { width: 800, height: 700 } : { width: side, height: side };
  const contact = (place: Point, pressed = true): Contact => ({ id: contactId, ...place, ...size, pressed });
  const start = performance.now();
  let frame = 0;
  for (const place of follow(line, speed, pace)) {
    board.touch([contact(place)]);
    if (felt && board.sendsOutlines) board.outline(contactId, feltOutline(place, frame));
    frame += 1;
    const ahead = start + frame * pace - performance.now();
    if (ahead > 1) await pause(ahead);
  }
  if (!movement.stays) board.touch([contact(line.at(-1)!, false)]);
}

const hands = 6;
/** A stroke of half a second and a moment in the air. */
const strokeFrames = 100;
const liftedFrames = 10;

/** Six hands write loops, each on a line of its own; this is one of them at one frame. */
function loops(id: number, frame: number): Contact {
  const turn = (frame + id * 17) % (strokeFrames + liftedFrames);
  const angle = turn / 8;
  const word = Math.floor((frame + id * 17) / (strokeFrames + liftedFrames)) % 9;
  return {
    id,
    x: 0.05 + word / 10 + (turn / strokeFrames) * 0.07 + 0.01 * Math.cos(angle),
    y: (id + 0.5) / hands + 0.03 * Math.sin(angle),
    pressed: turn < strokeFrames,
  };
}

/** For how many ms the process was kept from running by other programs; only Linux tells. */
function heldByOthers(): number {
  if (process.platform !== "linux") return 0;
  return Number(readFileSync("/proc/self/schedstat", "utf8").split(" ")[1]) / 1e6;
}

/**
 * The boards report six writing hands each, 200 times a second. The height of the first contact counts the frames,
 * from 1 to 100 and on from 1. Answers the longest time in ms that a frame had to wait for the process's own work.
 */
export async function rush(boards: readonly SimulatedBoard[], seconds: number): Promise<number> {
  const start = performance.now();
  let longestWait = 0;
  let heldBefore = heldByOthers();
  for (let frame = 0; frame < (seconds * 1000) / frameMs; frame++) {
    const late = performance.now() - start - frame * frameMs;
    longestWait = Math.max(longestWait, late - (heldByOthers() - heldBefore));
    const [first, ...others] = Array.from({ length: hands }, (_, id) => loops(id, frame));
    for (const board of boards) board.touch([{ ...first!, height: 1 + (frame % 100) }, ...others]);
    const ahead = start + (frame + 1) * frameMs - performance.now();
    if (ahead <= 1) continue;
    heldBefore = heldByOthers();
    await pause(ahead);
  }
  return longestWait;
}
