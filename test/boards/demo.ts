import { installSimulatedHid } from "./install.ts";
import type { Contact } from "./reports.ts";
import { SimulatedBoard } from "./simulatedBoard.ts";
import { SimulatedHid } from "./simulatedHid.ts";

// Loaded before the host: two boards side by side on which somebody writes, wipes and writes again.

interface Point {
  x: number;
  y: number;
}

const frameMs = 5;
/** In board widths a second. */
const writingSpeed = 0.45;
const aspect = 16 / 9;

const curve = (count: number, at: (share: number) => Point): Point[] =>
  Array.from({ length: count + 1 }, (_, index) => at(index / count));

const axes: Point[][] = [
  [
    { x: 0.12, y: 0.5 },
    { x: 0.88, y: 0.5 },
  ],
  [
    { x: 0.15, y: 0.15 },
    { x: 0.15, y: 0.85 },
  ],
];
const wave = (height: number, turns: number) =>
  curve(120, (share) => ({
    x: 0.15 + share * 0.7,
    y: 0.5 - height * Math.sin(share * turns * 2 * Math.PI),
  }));
const circle = (radius: number) =>
  curve(90, (share) => ({
    x: 0.5 + radius * Math.cos(share * 2 * Math.PI),
    y: 0.5 - radius * aspect * Math.sin(share * 2 * Math.PI),
  }));
const triangle = [0, 1, 2, 3].map((corner) => ({
  x: 0.5 + 0.2 * Math.sin((corner * 2 * Math.PI) / 3),
  y: 0.5 - 0.2 * aspect * Math.cos((corner * 2 * Math.PI) / 3),
}));

const lessons: Point[][][] = [
  [...axes, wave(0.28, 1), wave(0.14, 2)],
  [circle(0.2), triangle, circle(0.1)],
];
const wiping = curve(400, (share) => ({
  x: 0.5 + 0.4 * Math.cos(share * 15 * Math.PI),
  y: 0.1 + share * 0.8,
}));

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms).unref());

/** Where a hand is that follows the line at an even speed, frame by frame. */
function* follow(line: Point[], speed: number): Generator<Point> {
  const step = (speed * frameMs) / 1000;
  let [from] = line;
  if (!from) return;
  yield from;
  for (const to of line) {
    const length = Math.hypot(to.x - from.x, (to.y - from.y) / aspect);
    const steps = Math.ceil(length / step);
    for (let index = 1; index <= steps; index++) {
      yield { x: from.x + ((to.x - from.x) * index) / steps, y: from.y + ((to.y - from.y) * index) / steps };
    }
    from = to;
  }
}

async function move(board: SimulatedBoard, line: Point[], speed: number, size: number) {
  let contact: Contact = { id: 0, x: 0, y: 0, width: size };
  const start = performance.now();
  let frame = 0;
  for (const place of follow(line, speed)) {
    contact = { ...contact, ...place };
    board.touch([contact]);
    if (board.sendsOutlines && size > 200) board.outline(0, felt(place));
    frame += 1;
    const ahead = start + frame * frameMs - performance.now();
    if (ahead > 1) await wait(ahead);
  }
  board.touch([{ ...contact, pressed: false }]);
}

/** The outline of a felt eraser of 120 x 50 mm, held a little askew. */
const felt = ({ x, y }: Point): Point[] =>
  [
    [-0.03, -0.05],
    [0.042, -0.02],
    [0.03, 0.05],
    [-0.042, 0.02],
  ].map(([dx, dy]) => ({ x: Math.min(1, Math.max(0, x + dx!)), y: Math.min(1, Math.max(0, y + dy!)) }));

async function teach(board: SimulatedBoard, lesson: Point[][]) {
  for (;;) {
    await wait(1000);
    if (board.handles.size === 0) continue;
    for (const line of lesson) {
      await move(board, line, writingSpeed, 30);
      await wait(250);
    }
    await wait(4000);
    await move(board, wiping, 1.2, 800);
  }
}

const boards = lessons.map(
  (_, index) => new SimulatedBoard({ path: `/dev/hidraw${index + 1}`, position: index + 1 }),
);
installSimulatedHid(new SimulatedHid(...boards));
for (const [index, board] of boards.entries()) void teach(board, lessons[index]!);
