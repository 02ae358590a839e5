/*
 * Saves a lesson as a lesson file and as a PDF, then opens files over unsaved changes with each
 * possible answer. Picture and page counter show which lesson is on the board after every step,
 * including after a dismissed file dialog and a failed opening.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { PDFDocument } from "pdf-lib";
import { expect, test } from "vitest";
import { text } from "../../src/renderer/src/language.ts";
import { useHands } from "../support/hands.ts";
import { startProgram } from "../support/program.ts";

test("a lesson is saved, and none is lost over another file", async () => {
  const program = await startProgram();
  const hands = await useHands(await program.board());
  const file = (name: string) => join(program.folders.documents, name);
  const menu = async (command: string, ...chosen: string[]) => {
    // The choice is laid ready before the command that asks for it; calling `choose` with no file
    // stands for a dismissed dialog.
    program.choose(...chosen);
    await hands.press("menu");
    await hands.press(command);
  };
  const [save, discard, cancel] = [0, 1, 2];

  await hands.pen([300, 300], [700, 300]);
  const lesson = await hands.picture();
  await menu("save", file("lesson"));
  await hands.answer(0);
  expect(existsSync(file("lesson.quillet"))).toBe(true);

  await hands.press("newPage");
  await hands.press("newPage");
  await hands.mouse([300, 500], [500, 400], [700, 500]);
  const changed = await hands.picture();
  await menu("save", file("lesson.pdf"));
  await hands.answer(0);
  const pdf = await PDFDocument.load(readFileSync(file("lesson.pdf")));
  expect(`3 / ${pdf.getPageCount()}`).toBe(await hands.counter());

  await menu("open", file("lesson.quillet"));
  await hands.answer(cancel);
  expect(await hands.picture()).toBe(changed);
  await menu("open", file("lesson.quillet"));
  program.choose();
  await hands.answer(save);
  // Two saves, two openings and the save dialog just dismissed make five. Waiting for the fifth
  // keeps the checks below from passing before that dialog was even asked for.
  await expect.poll(() => program.questions.length).toBe(5);
  await hands.hostAnswered();
  expect(await hands.picture()).toBe(changed);
  expect(await hands.counter()).toBe("3 / 3");

  await menu("open", file("lesson.quillet"));
  program.choose(file("changed.quillet"));
  await hands.answer(save);
  await expect.poll(hands.counter).toBe("1 / 1");
  expect(await hands.picture()).toBe(lesson);
  await menu("open", file("changed.quillet"));
  await hands.answer(discard);
  await expect.poll(hands.counter).toBe("1 / 3");
  await hands.press("nextPage");
  await hands.press("nextPage");
  expect(await hands.picture()).toBe(changed);

  // A file that is read, but fails at its first painting.
  await menu("open", file("lesson.quillet"));
  await hands.page.locator("[data-choice=discard]").waitFor();
  await hands.page.evaluate(() => {
    const surface = document.querySelector<HTMLCanvasElement>("canvas#dry")!.getContext("2d")!;
    // An own property hides the `fill` of the prototype. It deletes itself at the first call, so
    // exactly one painting fails and the old lesson can be painted again.
    surface.fill = () => {
      Reflect.deleteProperty(surface, "fill");
      throw new Error("no painting");
    };
  });
  await hands.answer(discard);
  await hands.page.locator("#prompt-backdrop h2", { hasText: text("message.open_fail") }).waitFor();
  await hands.answer(0);
  expect([await hands.counter(), await hands.picture()]).toEqual(["3 / 3", changed]);
});
