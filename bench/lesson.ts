/*
 * Measures how long single frames hold up the screen while a full lesson is stored, saved, paged
 * through, written on, erased and undone in the running program. The lesson lies in the documents
 * folder as a file before the program starts, and opening it stays outside the measured times. The
 * steps go on from the page, tool and preview that the steps before them left, so their order is
 * part of the bench. The results gather in one list of figures, each with its limit in ms.
 */
import { existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { createPage, maxPages } from "../src/renderer/src/document/pages.ts";
import { writeQuillet } from "../src/renderer/src/storage/boardFile/index.ts";
import type { Place } from "../test/support/hands.ts";
import { startProgram } from "../test/support/program.ts";
import type { Figure } from "./document.ts";
import { drag, watchFrames } from "./frames.ts";
import { strokes } from "./strokes.ts";

const crowded = 3000;

/** Every page has 300 strokes but for the second one, which is crowded. */
function fullLesson(): string {
  const pages = Array.from({ length: maxPages }, (_, index) => ({
    ...createPage(),
    strokes: strokes(index === 1 ? crowded : 300, 16),
  }));
  return writeQuillet({ pageIndex: 0, pages }, 1920, 1080);
}

/** Loops like those of handwriting. */
const writing = (x: number, y: number): Place[] =>
  Array.from({ length: 90 }, (_, index) => [
    x + 3 * index + 30 * Math.sin(index / 3),
    y + 40 * Math.cos(index / 3),
  ]);

/** In a full document, what a teacher does all the time never holds up the screen. */
export async function lessonFigures(): Promise<Figure[]> {
  const program = await startProgram({
    prepare: ({ documents }) => writeFileSync(join(documents, "full.quillet"), fullLesson()),
  });
  try {
    const page = await program.board();
    const press = (command: string) => page.locator(`[data-command=${command}]:visible`).click();
    async function useFile(command: "open" | "save", ...answers: string[]): Promise<void> {
      program.choose(join(program.folders.documents, "full.quillet"));
      await press("menu");
      await press(command);
      for (const answer of answers) await page.locator(`[data-choice=${answer}]`).click({ timeout: 120_000 });
    }
    const opened = () =>
      page.locator("#page-label").getByText(`1 / ${maxPages}`).waitFor({ timeout: 120_000 });
    await useFile("open");
    await opened();
    const framesDuring = await watchFrames(page);

    const figures: Figure[] = [];
    const add = (name: string, value: number, atMost = 50) =>
      figures.push({ name, value, unit: "ms", atMost });
    /** Of some rounds the best one: what else the machine does only ever adds. */
    async function measure(name: string, work: (round: number) => Promise<unknown>): Promise<void> {
      const longest: number[] = [];
      // The frame times come longest first, so index 0 is the worst frame of the round.
      for (let round = 0; round < 7; round++) longest.push((await framesDuring(() => work(round)))[0]!);
      add(`${name}, the longest frame`, Math.min(...longest));
    }
    async function run(...commands: string[]): Promise<void> {
      for (const command of commands) {
        await press(command);
        // This pause lies inside the measured time, so frames that come after the click still
        // count.
        await page.waitForTimeout(250);
      }
    }
    const turnPages = () => run("nextPage", "prevPage");
    // Each round writes 250 further right: round 6 starts at 1600 and ends before 1900, inside a
    // lesson 1920 wide.
    const write = (round: number) => drag(page, writing(100 + 250 * round, 300));

    const session = join(program.folders.userData, "classroom-session.json");
    const frames = await framesDuring(async () => {
      for (let second = 0; second < 90 && !existsSync(session); second++) await page.waitForTimeout(1000);
    });
    // Of 600 frames this takes index 6, the seventh longest. With fewer than 100 it is the longest
    // itself.
    add("99 frames of 100 while the lesson is stored", frames[Math.floor(frames.length / 100)]!);

    const saves: number[] = [];
    for (let round = 0; round < 3; round++) {
      // What is read anew goes to the host anew.
      await press("nextPage");
      // The label must have left page 1 by now, or opened() would be satisfied by the old
      // document.
      await useFile("open", "discard");
      await opened();
      saves.push((await framesDuring(() => useFile("save", "ok")))[0]!);
    }
    add("saving the lesson, the longest frame", Math.min(...saves), 100);

    await measure("turning pages", turnPages);
    await press("pagePreview");
    await measure("turning pages beside their preview", turnPages);
    // turnPages ends on the page where it began, here the first, so this step lands on the crowded
    // one.
    await press("nextPage");
    await measure("writing over 3,000 strokes", write);
    await press("eraser");
    // The path is the same as in the writing before, so the eraser also meets the lines just
    // written.
    await measure("erasing on 3,000 strokes", write);
    await measure("undoing and redoing that", () => run("undo", "redo"));
    return figures;
  } finally {
    await program.stop();
  }
}
