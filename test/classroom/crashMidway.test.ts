/*
 * Starts the whole program, and in each round writes a stroke, begins a long job, ends the program
 * during it and starts again to see that the ink returns. `program` and `hands` are replaced after
 * each restart, and the helpers read them when called, so they work on the current run. `rows`
 * grows over the rounds, so ink has to outlive the later ones too.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { PDFDocument } from "pdf-lib";
import { expect, test } from "vitest";
import { useHands } from "../support/hands.ts";
import { startProgram } from "../support/program.ts";
import { slideDeck } from "../support/slides.ts";

const slowly = { timeout: 60_000 };

test("the page crashes or the program is killed in the middle of a long job, and all ink from before comes back", {
  timeout: 400_000,
}, async () => {
  let program = await startProgram({ display: { width: 1280, height: 720 } });
  let hands = await useHands(await program.board());
  const { documents } = program.folders;
  const file = (name: string) => join(documents, name);
  writeFileSync(file("slides.pdf"), await slideDeck(60));
  // A valid PDF stands there from the beginning, so the check after every round can load it,
  // whether or not an export has replaced it.
  writeFileSync(file("lesson.pdf"), await slideDeck(1));

  async function menu(command: string, name: string) {
    program.choose(file(name));
    await hands.press("menu");
    await hands.press(command);
  }
  const pageCount = async () => Number((await hands.counter()).split("/")[1]);
  const compressing = () =>
    expect.poll(() => hands.page.workers().length, { ...slowly, interval: 5 }).toBeGreaterThan(0);

  async function importSlides() {
    const before = await pageCount();
    await menu("open", "slides.pdf");
    await hands.page.locator("[data-choice=replace]").click();
    await hands.page.locator("[data-choice=discard]").click();
    await expect.poll(pageCount, slowly).toBeGreaterThan(before);
  }
  const exportPdf = () => menu("save", "lesson.pdf").then(compressing);
  const share = () => hands.press("share").then(compressing);

  async function crash() {
    const session = await hands.page.context().newCDPSession(hands.page);
    // Not awaited, since a crashed page may never reply, and the wait for the event must already
    // be in place.
    session.send("Page.crash").catch(() => {});
    await hands.page.waitForEvent("crash");
    // Playwright gives a crashed page up for good.
    const expression = "document.querySelectorAll('#prompt-backdrop button').length";
    const choices = async () => (await session.send("Runtime.evaluate", { expression })).result.value;
    await expect.poll(choices, slowly).toBe(2);
    // Quits with the question still open, so it must be asked again at the next start.
    await program.quit();
    expect(await program.exited).toBe(0);
  }
  const kill = () => program.kill();

  /** A job waits only 5 s for the store before it, and a busy disk may take longer. */
  const waitLongerForStore = () =>
    hands.page.evaluate(() => {
      // The original is kept, or the replacement would call itself without end.
      const setTimer = setTimeout;
      Reflect.set(window, "setTimeout", (run: () => void, ms: number, ...args: []) =>
        setTimer(run, ms === 5000 ? 25_000 : ms, ...args),
      );
    });

  const rows: number[] = [];
  async function rowsInView() {
    const inked = await hands.inked();
    // A row counts when ink lies less than 3 px away; rows are 40 px apart (100, 140, 180), so
    // none passes for another.
    return rows.filter((row) => inked.some(([, y]) => Math.abs(y - row) < 3));
  }

  for (const [job, end] of [
    [importSlides, crash],
    [exportPdf, kill],
    [share, crash],
  ] as const) {
    rows.push(100 + 40 * rows.length);
    await hands.pen([200, rows.at(-1)!], [500, rows.at(-1)!]);
    await expect.poll(rowsInView).toEqual(rows);
    await waitLongerForStore();
    await job();
    await end();

    program = await program.startAgain();
    hands = await useHands(await program.board());
    await hands.answer(0);
    await expect.poll(rowsInView, { ...slowly, message: `${job.name}, ${end.name}` }).toEqual(rows);
    await PDFDocument.load(readFileSync(file("lesson.pdf")));
  }
});
