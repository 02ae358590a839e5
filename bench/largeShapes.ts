/*
 * Looks for the longest task that a meeting's page runs while large shapes are written, erased and
 * undone. One program gets its shapes through simulated contacts on a board, and is measured step
 * by step, each step building on the ink left by the one before. A second starts from a saved
 * session with 30 large boxes on a bigger display. Each figure is the best of several rounds, and
 * every round works in another place or takes back another step.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { Stroke } from "../src/renderer/src/document/document.ts";
import { createPage } from "../src/renderer/src/document/pages.ts";
import { writeQuillet } from "../src/renderer/src/storage/boardFile/index.ts";
import { line, type Meeting, type Place, sizes, startMeeting } from "../test/meeting/meeting.ts";
import type { Figure } from "./document.ts";
import { watchTasks } from "./tasks.ts";

type Box = [left: number, top: number, width: number, height: number];

/**
 * Five places, the first repeated to close the outline. The unit is the caller's: [0.1, 0.15, 0.4,
 * 0.7] in shares goes to 0.5 across and 0.85 down, while the saved boxes are given in dip.
 */
const around = ([x, y, w, h]: Box): Place[] => [
  [x, y],
  [x + w, y],
  [x + w, y + h],
  [x, y + h],
  [x, y],
];

/** In shares of the board: a frame, a table of four rows and three columns, and four boxes. */
const drawing: Place[][] = [
  around([0.04, 0.06, 0.92, 0.88]),
  around([0.1, 0.15, 0.4, 0.7]),
  ...[0.325, 0.5, 0.675].map((y): Place[] => [
    [0.1, y],
    [0.5, y],
  ]),
  ...[0.233, 0.367].map((x): Place[] => [
    [x, 0.15],
    [x, 0.85],
  ]),
  ...[0.58, 0.78].flatMap((x) => [0.2, 0.55].map((y) => around([x, y, 0.14, 0.22]))),
];

/** Finished ink of the meeting pen, with a point every 2 dip as its refit leaves them. */
function glassStroke(places: readonly Place[], width: number): Stroke {
  // Because the first place is cut off, the same index in places is the start of each segment. A
  // segment gives its start but not its end, so corners are not doubled: a side of 1400 gives 700
  // points, the last of them 2 short of the corner. Two equal places in a row give none.
  const points = places.slice(1).flatMap(([x, y], index) => {
    const [fromX, fromY] = places[index]!;
    const steps = Math.ceil(Math.hypot(x - fromX, y - fromY) / 2);
    return Array.from({ length: steps }, (_, step) => ({
      x: fromX + ((x - fromX) * step) / steps,
      y: fromY + ((y - fromY) * step) / steps,
      pressure: 0.5,
    }));
  });
  return {
    color: "#000000",
    size: width,
    baseWidth: width,
    kind: "pen",
    pointer: "pen",
    glass: true,
    points,
  };
}

async function chooseEraser({ page }: Meeting): Promise<void> {
  await page.click("[data-tool=eraser]");
  // The first press only closes the sizes.
  await page.mouse.click(5, 500);
}

/**
 * Takes pixels of the page, unlike the contacts on the board, which are placed in shares.
 */
async function rub(page: Page, [first, ...way]: Place[]): Promise<void> {
  await page.mouse.move(...first!);
  await page.mouse.down();
  for (const place of way) await page.mouse.move(...place, { steps: 12 });
  await page.mouse.up();
}

/** Of some rounds the best: what else the machine does only ever adds. */
async function best(page: Page, rounds: number, work: (round: number) => Promise<unknown>): Promise<number> {
  // One watch serves all rounds, and each round is awaited before the next so that their tasks
  // stay apart.
  const longestDuring = await watchTasks(page);
  const longest: number[] = [];
  for (let round = 0; round < rounds; round++) longest.push(await longestDuring(() => work(round)));
  return Math.min(...longest);
}

async function drawingFigures(): Promise<Figure[]> {
  const meeting = await startMeeting([{ position: 5 }], { display: { width: 1920, height: 1080 } });
  const { page, boards } = meeting;
  const figures: Figure[] = [];
  // Callers must await it: the steps share one page, and undoing needs the erasing before it to be
  // over.
  const add = async (name: string, rounds: number, work: (round: number) => Promise<unknown>) =>
    figures.push({ name, value: await best(page, rounds, work), unit: "ms", atMost: 50 });
  // The condition runs in the page and cannot see this function's variables, so the wanted state
  // is passed along as an argument.
  const live = (there: boolean) =>
    page.waitForFunction(
      (there) => there === !!document.querySelector(".tip-float:not(.asleep), #wet:not([style*=opacity])"),
      there,
    );
  // Two draws make one stroke. The first keeps the contact down until live ink is seen, and the
  // second, at the last place alone, ends it. Waiting until the live ink is gone puts its change
  // into finished ink within the measured round.
  async function touch(size: number, ...places: Place[]): Promise<void> {
    await boards.draw(0, { line: line(...places), size, speed: 1, stays: true });
    await live(true);
    await boards.draw(0, { line: line(places.at(-1)!), size });
    await live(false);
  }
  const write = (...places: Place[]) => touch(sizes.pen, ...places);
  try {
    await add("writing a short line", 5, (round) =>
      write([0.1, 0.1 + 0.1 * round], [0.15, 0.1 + 0.1 * round]),
    );
    await add("writing a box of 20 x 25 %", 5, (round) =>
      write(...around([0.1 + 0.12 * round, 0.1, 0.2, 0.25])),
    );
    // Shifted by 0.08 each time, the fifth box runs from 0.42 to 0.87 across and still fits the
    // board.
    await add("writing a box of 45 x 43 %", 5, (round) =>
      write(...around([0.1 + 0.08 * round, 0.1, 0.45, 0.43])),
    );

    await meeting.press("clear");
    // A double tap clears nothing.
    await meeting.page.waitForTimeout(500);
    await meeting.press("clear");
    // Drawn outside the measurement, as the ground for the erasing that follows.
    for (const part of drawing) await write(...part);
    await meeting.press("edit");
    await chooseEraser(meeting);
    const ways: Place[][] = [
      [
        [300, 300],
        [1000, 700],
      ],
      [
        [500, 200],
        [700, 900],
      ],
      [
        [1200, 300],
        [1700, 800],
      ],
    ];
    // The number of rounds must not exceed the number of ways, or rub would get nothing to follow.
    await add("erasing with the mouse on a drawing", 3, (round) => rub(page, ways[round]!));
    // As many undos as there were rubs. The pause keeps the work that a click sets off within its
    // own round.
    await add("undoing that", 3, async () => {
      await page.click("[data-tool=undo]");
      await page.waitForTimeout(300);
    });
    await page.click("[data-tool=done]");
    await add("erasing with a felt on the drawing", 3, (round) =>
      touch(sizes.eraser, [0.2 + 0.2 * round, 0.1], [0.3 + 0.2 * round, 0.9]),
    );
    return figures;
  } finally {
    await meeting.program.stop();
  }
}

async function crowdedFigures(): Promise<Figure[]> {
  const [width, height] = [3840, 2160];
  // The boxes overlap heavily: the first spans 60 to 1460 across and the last begins at 1423, so a
  // single rub crosses many outlines.
  const strokes = Array.from({ length: 30 }, (_, index) =>
    glassStroke(around([60 + 47 * index, 60 + 23 * index, 1400 + 31 * index, 900 + 17 * index]), 6),
  );
  const json = writeQuillet({ pageIndex: 0, pages: [{ ...createPage(), strokes }] }, width, height - 46);
  const meeting = await startMeeting([{ position: 5 }], {
    display: { width, height },
    // The board file is a string inside the session's JSON, and so is encoded twice. It has to be
    // there before the meeting starts, which then offers the choice answered below.
    prepare: ({ userData }) =>
      writeFileSync(join(userData, "meeting-session.json"), JSON.stringify({ currentIndex: 0, json })),
  });
  const { page } = meeting;
  try {
    await page.click("[data-choice=yes]", { timeout: 120_000 });
    await meeting.press("edit");
    await chooseEraser(meeting);
    // Each round starts 400 further right, from 500 up to 1700, so it rubs where the earlier ones
    // have not been.
    const value = await best(page, 4, (round) =>
      rub(page, [
        [500 + 400 * round, 300],
        [700 + 400 * round, 1500],
      ]),
    );
    return [{ name: "erasing on 30 large boxes at 3840 x 2160", value, unit: "ms", atMost: 150 }];
  } finally {
    await meeting.program.stop();
  }
}

/** The longest task of a meeting's page around large shapes. */
export async function largeShapeFigures(): Promise<Figure[]> {
  // The second program starts only after the first has stopped, so neither slows the other.
  return [...(await drawingFigures()), ...(await crowdedFigures())];
}
