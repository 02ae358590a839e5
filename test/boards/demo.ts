import { mkdirSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import { app } from "electron";
import { draw, type Point, pause } from "./hand.ts";
import { SimulatedBoard } from "./simulatedBoard.ts";
import { SimulatedHid } from "./simulatedHid.ts";

// Starts the host with two boards side by side on which somebody writes, wipes and writes again.
// In a meeting they wipe a little, collect the page, swipe to the new one and take another colour.

// Nobody's lesson is written on, and no file lies among theirs.
const ownData = join(app.getPath("appData"), `${app.getName()} demo`);
mkdirSync(ownData, { recursive: true });
for (const name of ["userData", "desktop"]) app.setPath(name, ownData);

const aspect = 16 / 9;
const meeting = process.env.SIMULATED_EDITION === "meeting";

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
/** A regular figure; with many corners a circle. */
const figure = (radius: number, corners: number) =>
  curve(corners, (share) => ({
    x: 0.5 + radius * Math.sin(share * 2 * Math.PI),
    y: 0.5 - radius * aspect * Math.cos(share * 2 * Math.PI),
  }));
const wiping = curve(400, (share) => ({
  x: 0.5 + 0.4 * Math.cos(share * 23 * Math.PI),
  y: 0.1 + share * 0.8,
}));

const lessons = [
  [...axes, wave(0.28, 1), wave(0.14, 2)],
  [figure(0.2, 90), figure(0.2, 3), figure(0.1, 90)],
];

async function write(board: SimulatedBoard, lesson: Point[][]) {
  for (const line of lesson) {
    await draw(board, { line, size: meeting ? 8 : 30 });
    await pause(250);
  }
}

const boards = lessons.map(
  (_, index) => new SimulatedBoard({ path: `/dev/hidraw${index + 1}`, position: index + 1 }),
);
const { devicesAsync, HIDAsync } = new SimulatedHid(...boards);
// The host loads the library as always and finds these functions in it.
const require = createRequire(import.meta.url);
Object.assign(require("node-hid"), { devicesAsync, HIDAsync });
process.env.HID_LISTING = "library";

async function goOn(board: SimulatedBoard) {
  const [newPage, color] = [3, 4];
  await draw(board, { line: wiping.slice(0, 140), speed: 1.8, felt: true });
  board.press(newPage);
  await pause(3000);
  await draw(board, { line: axes[1]!, size: 50 });
  board.press(color);
}

async function teach() {
  for (;;) {
    await pause(1000);
    if (boards.some((board) => board.handles.size === 0)) continue;
    await Promise.all(boards.map((board, index) => write(board, lessons[index]!)));
    await pause(4000);
    if (meeting) {
      await goOn(boards[0]!);
      continue;
    }
    // In turn, since boards ignore what lands while one of them is wiped.
    for (const board of boards) await draw(board, { line: wiping, speed: 1.8, felt: true });
  }
}
void teach();
// From where the demo is built to.
require("../../main/index.js");
