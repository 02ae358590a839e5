import { readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { PDFDocument } from "pdf-lib";
import { expect, onTestFinished, test } from "vitest";
import { chatOptions } from "../ai/aiProgram.ts";
import { startChatSites } from "../ai/chatSites.ts";
import { startWithBoards } from "../boards/program.ts";
import { useHands } from "../support/hands.ts";
import { slideDeck } from "../support/slides.ts";

const [shareKey, recordKey] = [10, 11];
const slowly = { timeout: 60_000 };

test("the system ends the program in the middle of its long jobs, and the work comes back", async () => {
  const sites = await startChatSites();
  onTestFinished(sites.close);
  const started = await startWithBoards(
    [{}],
    chatOptions(sites, {
      online: false,
      display: { width: 1280, height: 720 },
      args: ["--use-fake-device-for-media-stream"],
    }),
  );
  let { program } = started;
  let hands = await useHands(await program.board());
  const { documents, desktop } = program.folders;

  async function menu(command: string, file?: string) {
    if (file) program.choose(join(documents, file));
    await hands.press("menu");
    await hands.press(command);
  }
  async function comeBack() {
    expect(await program.exited).toBe(0);
    expect(program.output()).not.toMatch(/error/i);
    program = await program.startAgain();
    hands = await useHands(await program.board());
    await hands.answer(0);
    await expect
      .poll(async () => (await hands.counter()) !== "1 / 1" || (await hands.inked())[0])
      .toBeTruthy();
  }

  // A recording, a question to the AI, slides that are to replace the lesson, and a share.
  await hands.pen([200, 200], [500, 200]);
  await hands.page.locator("#hid-chrome").waitFor();
  await started.boards.press(0, recordKey);
  await program.page(/^data:text\/html;charset/);
  sites.doubao.reply({ text: "Thinking", held: true });
  await hands.press("ai");
  await hands.page.locator("#ai-snip").waitFor();
  await hands.mouse([100, 100], [140, 130]);
  await hands.page.getByRole("button", { name: "Solve" }).click();
  writeFileSync(join(documents, "slides.pdf"), await slideDeck(99));
  await menu("open", "slides.pdf");
  await hands.page.locator("[data-choice=replace]").click();
  await hands.page.locator("[data-choice=discard]").click();
  await expect.poll(hands.counter, slowly).not.toBe("1 / 1");
  await started.boards.press(0, shareKey);
  void program.quit();
  await hands.page.locator("[data-choice=ok]").waitFor(slowly);
  await hands.answer(0);
  await comeBack();
  const recordings = join(desktop, "UserFile");
  expect(readdirSync(recordings).map((name) => statSync(join(recordings, name)).size > 0)).toEqual([true]);

  // A dialog for a file that nobody answers.
  await hands.pen([200, 400], [500, 400]);
  const pages = await hands.counter();
  await menu("save");
  await expect.poll(() => program.questions.length).toBe(1);
  await program.quit();
  await comeBack();
  expect([await hands.counter(), await hands.ink(350, 400)]).toEqual([pages, "#ffffff"]);

  // A PDF that is being made.
  await menu("save", "lesson.pdf");
  await expect.poll(() => hands.page.workers().length, { interval: 5 }).toBeGreaterThan(0);
  await program.quit();
  const pdf = await PDFDocument.load(readFileSync(join(documents, "lesson.pdf")));
  expect(pages).toContain(`/ ${pdf.getPageCount()}`);
});
