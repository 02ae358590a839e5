import type { Page } from "playwright-core";
import { createParser } from "../src/main/hid/parser.ts";
import { startWithBoards } from "../test/boards/program.ts";
import { outlineReports, touchReports } from "../test/boards/reports.ts";
import type { Figure } from "./document.ts";

/** Reports of a busy board: six contacts moving, and now and then the outline of an eraser. */
function busyBoard(): Buffer[] {
  const reports: Buffer[] = [];
  for (let frame = 0; frame < 1000; frame++) {
    const contacts = Array.from({ length: 6 }, (_, id) => ({ id, x: frame / 1000, y: id / 6, width: 40 }));
    reports.push(...touchReports(contacts));
    if (frame % 4 === 0) reports.push(...outlineReports(0, contacts));
  }
  return reports;
}

function microsecondsPerReport(): number {
  const reports = busyBoard();
  const parser = createParser();
  const run = (rounds: number) => {
    const start = performance.now();
    for (let round = 0; round < rounds; round++) for (const report of reports) parser.push(report);
    return ((performance.now() - start) * 1000) / (rounds * reports.length);
  };
  run(100);
  return run(1000);
}

interface Seen {
  frames: number;
  /** Frames that did not follow on the one before them. */
  gaps: number;
  animationFrames: number;
  /** Animation frames that showed nothing of what had arrived before them. */
  late: number;
}

declare global {
  interface Window {
    seen: Seen;
  }
}

/** Counts in the page what arrives from the boards and whether the next animation frame paints it. */
export const watchInput = (page: Page) =>
  page.evaluate(() => {
    const seen = { frames: 0, gaps: 0, animationFrames: 0, late: 0 };
    window.seen = seen;
    const last = new Map<number, number>();
    let arrived = false;
    /** All callbacks of one animation frame get the same time. */
    let paintedAt = 0;
    window.api?.onBoardsFrame(({ deviceIndex, points }) => {
      const number = points[0]?.height ?? 0;
      const before = last.get(deviceIndex);
      if (before !== undefined && number !== (before % 100) + 1) seen.gaps++;
      last.set(deviceIndex, number);
      seen.frames++;
      arrived = true;
    });
    const nextFrame = window.requestAnimationFrame.bind(window);
    window.requestAnimationFrame = (paint) =>
      nextFrame((time) => {
        paintedAt = time;
        paint(time);
      });
    let due = 0;
    nextFrame(function count(time) {
      if (due !== 0 && paintedAt !== due) seen.late++;
      due = arrived ? time : 0;
      arrived = false;
      seen.animationFrames++;
      nextFrame(count);
    });
  });

/** Four boards with six writing hands each, from their raw reports to the page. */
async function roadFigures(): Promise<Figure[]> {
  const { program, boards } = await startWithBoards(
    [6, 8, 7, 9].map((position) => ({ path: `/dev/hidraw${position}`, position })),
  );
  try {
    const page = await program.board();
    await page.locator("#hid-chrome").waitFor();
    await watchInput(page);
    const devtools = await page.context().newCDPSession(page);
    await devtools.send("Performance.enable");
    async function sofar() {
      const { metrics } = await devtools.send("Performance.getMetrics");
      const script = metrics.find(({ name }) => name === "ScriptDuration")?.value ?? 0;
      return { script: script * 1000, ...(await page.evaluate(() => window.seen)) };
    }

    const seconds = 8;
    const rushing = boards.rush(seconds);
    const works: number[] = [];
    // What happens only once, such as compiling, is not counted.
    await page.waitForTimeout(2000);
    let before = await sofar();
    while (before.frames < seconds * 700) {
      await page.waitForTimeout(100);
      const now = await sofar();
      const shown = now.animationFrames - before.animationFrames;
      if (shown > 0) works.push((now.script - before.script) / shown);
      before = now;
    }
    await rushing;
    await page.waitForTimeout(500);
    const { frames, gaps, late } = await sofar();
    return [
      {
        name: "four boards, six hands each: frames lost",
        value: seconds * 800 - frames,
        unit: "",
        atMost: 0,
      },
      { name: "frames out of order", value: gaps, unit: "", atMost: 0 },
      { name: "animation frames without the newest ink", value: late, unit: "", atMost: 0 },
      {
        name: "the page's work for an animation frame in the median",
        value: works.sort((a, b) => a - b)[works.length >> 1] ?? 0,
        unit: "ms",
        atMost: 8,
      },
    ];
  } finally {
    await program.stop();
  }
}

export async function boardFigures(): Promise<Figure[]> {
  return [
    { name: "reading a report of a board", value: microsecondsPerReport(), unit: "µs", atMost: 2 },
    ...(await roadFigures()),
  ];
}
