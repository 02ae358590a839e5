/*
 * Measures a meeting in two parts: the lift of a pen in a bare source page, then page turns and
 * writing from two boards in a started program with fifty full pages. The first part hands its ink
 * to lifts() in bench/meetingPage.ts and sets the two times it gets back against each other. The
 * second keeps a strict order: restore the session, start the live view, wait for a snapshot,
 * write, read the counters, wait for the next snapshot, turn pages.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Stroke } from "../src/renderer/src/document/document.ts";
import { createPage } from "../src/renderer/src/document/pages.ts";
import { maxMeetingPages } from "../src/renderer/src/meeting/paper.ts";
import { writeQuillet } from "../src/renderer/src/storage/boardFile/index.ts";
import { keys, sizes, startMeeting } from "../test/meeting/meeting.ts";
import { startRelay } from "../test/phones/relay.ts";
import { openSourcePage } from "../test/support/page.ts";
import { until } from "../test/support/shell.ts";
import { watchInput } from "./boards.ts";
import type { Figure } from "./document.ts";
import { watchFrames } from "./frames.ts";
import { strokes } from "./strokes.ts";

const glassStrokes = (count: number): Stroke[] =>
  strokes(count).map((stroke) => ({ ...stroke, color: "#000000", size: 3, baseWidth: 3, glass: true }));

async function liftFigures(): Promise<Figure[]> {
  const { page, close } = await openSourcePage({ width: 1920, height: 1034 });
  try {
    // The module is loaded inside the page by its path on disk. The ink crosses over as a JSON
    // string, and its 2,999 strokes make the pen's own the 3,000th.
    const { empty, full } = await page.evaluate(
      async ([path, ink]) => (await load<typeof import("./meetingPage.ts")>(path)).lifts(JSON.parse(ink)),
      [`/@fs${import.meta.dirname}/meetingPage.ts`, JSON.stringify(glassStrokes(2999))] as const,
    );
    return [
      { name: "a pen's lift with its refit, 500 samples", value: empty, unit: "ms", atMost: 8 },
      {
        name: "that of the 3,000th stroke, by that of the first",
        value: full / empty,
        unit: "",
        atMost: 1.2,
      },
    ];
  } finally {
    await close();
  }
}

/** Fifty pages of 300 strokes, two boards, and the live view running. */
async function fullMeetingFigures(): Promise<Figure[]> {
  const pages = Array.from({ length: maxMeetingPages }, () => ({
    ...createPage(),
    strokes: glassStrokes(300),
  }));
  const json = writeQuillet({ pageIndex: 0, pages }, 1920, 1034);
  // The relay comes first because the program's config, written before the program starts, needs
  // its address.
  const relay = await startRelay();
  const { program, page, boards } = await startMeeting([{ position: 1 }, { position: 2 }], {
    prepare({ userData }) {
      writeFileSync(join(userData, "meeting-session.json"), JSON.stringify({ currentIndex: 0, json }));
      writeFileSync(
        join(userData, "config.json"),
        JSON.stringify({ ShareMode: "cloud", CloudShareBaseUrl: relay.url }),
      );
    },
  });
  try {
    await page.click("[data-choice=yes]", { timeout: 120_000 });
    await page.getByText(`[1/${maxMeetingPages}]`).waitFor();
    await page.click("[data-action=live]");
    await page.click("#live-close");
    const { packets } = [...relay.sessions.values()][0]!;
    // The check is repeated until it gives a value, so index 0 waits for the first packet with
    // "snapEnd" and index 1 for the second.
    const snapshot = (index: number) =>
      until("a snapshot", () => packets.filter((packet) => packet.includes("snapEnd"))[index]);
    // Without this wait, work on the first snapshot could be counted as work for the pens.
    await snapshot(0);
    const line = Array.from({ length: 1200 }, (_, index) => ({
      x: 0.1 + index / 1500 + 0.03 * Math.cos(index / 8),
      y: 0.5 + 0.1 * Math.sin(index / 8),
    }));
    const devtools = await page.context().newCDPSession(page);
    // The thread's own time, to which a busy machine adds little.
    await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
    await watchInput(page);
    await Promise.all([0, 1].map((board) => boards.draw(board, { line, size: sizes.pen, speed: 2 })));
    const { metrics } = await devtools.send("Performance.getMetrics");
    // TaskDuration is in seconds. Below, the time is shared out over the frames and multiplied by
    // 400 / 60, about 6.67 frames in a sixtieth of a second: 0.9 ms for a frame gives 6 ms, and
    // the limit of 8 ms allows 1.2.
    const workMs = 1000 * metrics.find(({ name }) => name === "TaskDuration")!.value;
    // Before anything else asks for animation frames.
    const { late, frames } = await page.evaluate(() => window.seen);
    // The pens brought the live page into view, which went out while they wrote.
    await snapshot(1);
    const framesDuring = await watchFrames(page);

    const longest: number[] = [];
    for (let round = 0; round < 7; round++) {
      const [frame] = await framesDuring(async () => {
        // The pauses belong to the measured round, so what a key sets off in the 600 ms after it
        // counts as well.
        for (let turn = 0; turn < 2; turn++) {
          await boards.press(0, keys.prev);
          await page.waitForTimeout(600);
        }
      });
      longest.push(frame!);
    }

    return [
      // Of some rounds the best one: what else the machine does only ever adds.
      {
        name: "turning 50 full pages, the longest frame",
        value: Math.min(...longest),
        unit: "ms",
        atMost: 50,
      },
      { name: "two boards write: animation frames without the newest ink", value: late, unit: "", atMost: 0 },
      {
        name: "the page's work for a sixtieth of a second of that",
        value: (workMs / frames) * (400 / 60),
        unit: "ms",
        atMost: 8,
      },
    ];
  } finally {
    // The program is set up to use the relay, so it ends first.
    await program.stop();
    await relay.close();
  }
}

export async function meetingFigures(): Promise<Figure[]> {
  // The parts run one after the other, so neither takes time from the other's measurements.
  return [...(await liftFigures()), ...(await fullMeetingFigures())];
}
