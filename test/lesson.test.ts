import { existsSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { useHands } from "./support/hands.ts";
import { startProgram } from "./support/program.ts";

test("the lesson is offered the next day, until somebody declines it", async () => {
  let program = await startProgram();
  let hands = await useHands(await program.board());
  await hands.pen([300, 300], [700, 300]);
  expect(await hands.ink(500, 300)).toBe("#ffffff");
  await hands.press("newPage");
  await hands.mouse([300, 500], [500, 400], [700, 500]);
  const written = await hands.picture();
  const exit = async () => {
    await hands.press("menu");
    await hands.press("exit");
    expect(await program.exited).toBe(0);
    program = await program.startAgain();
    hands = await useHands(await program.board());
  };

  await exit();
  await hands.answer(0);
  await expect.poll(hands.counter).toBe("2 / 2");
  expect(await hands.picture()).toBe(written);

  await exit();
  await hands.answer(1);
  const session = join(program.folders.userData, "classroom-session.json");
  await expect.poll(() => existsSync(session)).toBe(false);
  await exit();
  await hands.pen([300, 300], [700, 300]);
  expect(await hands.ink(500, 300)).toBe("#ffffff");
  expect(await hands.page.locator("#prompt-backdrop").count()).toBe(0);
});
