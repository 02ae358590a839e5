/*
 * Follows one lesson through three starts on the same user data: written and left by Exit, taken
 * up again with the same page and picture, then declined. Each start waits for the process before
 * it to end.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { useHands } from "../support/hands.ts";
import { startProgram } from "../support/program.ts";

test("the lesson is offered the next day, until somebody declines it", async () => {
  const first = await startProgram();
  const today = await useHands(await first.board());
  await today.pen([300, 300], [700, 300]);
  expect(await today.ink(500, 300)).toBe("#ffffff");
  await today.press("newPage");
  await today.mouse([300, 500], [500, 400], [700, 500]);
  const written = await today.picture();
  await today.exit();
  expect(await first.exited).toBe(0);

  const second = await first.startAgain();
  const tomorrow = await useHands(await second.board());
  await tomorrow.answer(0);
  await expect.poll(tomorrow.counter).toBe("2 / 2");
  expect(await tomorrow.picture()).toBe(written);
  await tomorrow.exit();
  await second.exited;

  const third = await second.startAgain();
  const later = await useHands(await third.board());
  // Answer 1 declines the lesson. The file is looked for only after this run has exited, so an
  // exit that stored the lesson again would show.
  await later.answer(1);
  await later.exit();
  await third.exited;
  // Without it the next start has nothing to ask about.
  expect(existsSync(join(third.folders.userData, "classroom-session.json"))).toBe(false);
});
