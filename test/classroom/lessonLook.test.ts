/*
 * Takes a typed text and a chosen background through an exit and a restart. Within the first run
 * it also checks that Escape drops an edit and that Cancel restores the former background. Between
 * the runs the stored session is edited to turn the text, so the second run must find, open and
 * change a turned text.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { type Hands, type Place, useHands } from "../support/hands.ts";
import { startProgram } from "../support/program.ts";

const ground = ({ page }: Hands) =>
  page.locator("canvas#bg").evaluate((layer) => (layer as HTMLCanvasElement).toDataURL());

test("the chosen background and typed texts are there the next day", async () => {
  let program = await startProgram();
  let hands = await useHands(await program.board());
  const elsewhere: Place[] = [[200, 200]];

  await hands.press("more");
  await hands.press("text");
  const field = () => hands.page.locator("#page-text-edit");
  const words = "Plants turn light into sugar. ".repeat(6).trim();
  await hands.page.keyboard.type(words);
  const { height } = (await field().boundingBox())!;
  // The sentence is repeated six times so that it wraps; a single line would not reach this
  // height.
  expect(height).toBeGreaterThan(150);
  await hands.touch(elsewhere);
  const typed = await hands.picture();
  await hands.doubleTap([960, 540]);
  await field().waitFor();
  expect(await field().inputValue()).toBe(words);
  await hands.page.keyboard.type(" No");
  await hands.page.keyboard.press("Escape");
  await hands.touch(elsewhere);
  expect(await hands.picture()).toBe(typed);

  const green = await ground(hands);
  async function chooseDotsOnWhite(button: string): Promise<void> {
    await hands.press("menu");
    await hands.press("boardSettings");
    await hands.page.locator("#board-settings .menu-row").last().click();
    const cards = hands.page.locator(".background-card");
    await cards.nth(4).click();
    await cards.last().click();
    // The choice shows on the board before either button is pressed, so Cancel has something to
    // take back.
    expect(await ground(hands)).not.toBe(green);
    await hands.page.locator(`#bg-backdrop [data-text="${button}"]`).click();
  }
  await chooseDotsOnWhite("dialog.cancel");
  expect(await ground(hands)).toBe(green);
  await chooseDotsOnWhite("dialog.ok");
  const white = await ground(hands);
  await hands.exit();
  await program.exited;
  const session = join(program.folders.userData, "classroom-session.json");
  // The lesson sits in the session as JSON inside a JSON string, hence the escaped quotes. The
  // program must have exited first, or it could write over the change.
  writeFileSync(session, readFileSync(session, "utf8").replace('AngleDegrees\\":0', 'AngleDegrees\\":90'));
  program = await program.startAgain();
  hands = await useHands(await program.board());
  // The background is compared before the question about the lesson is answered, so it doesn't
  // depend on taking the lesson up.
  expect(await ground(hands)).toBe(white);
  const empty = await hands.picture();
  await hands.answer(0);
  await expect.poll(hands.picture).not.toBe(empty);
  await hands.press("select");
  // Only the turned text reaches up there.
  await hands.doubleTap([960, 340]);
  await field().waitFor();
  await hands.page.keyboard.type(" Yes");
  const turned = await hands.picture();
  await hands.touch(elsewhere);
  expect(await hands.picture()).not.toBe(turned);
  await hands.doubleTap([960, 340]);
  await field().waitFor();
  expect(await field().inputValue()).toBe(`${words} Yes`);
});
