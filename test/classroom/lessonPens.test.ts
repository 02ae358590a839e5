/*
 * Writes and erases with pen and touches of different sizes beside the program's menus, and reads
 * single pixels to see what happened. The tests share one program and build on each other: the
 * first sets the red and blue pens, and the later ones expect red ink from them.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { along, type Hands, useHands } from "../support/hands.ts";
import { type Program, startProgram } from "../support/program.ts";

const userAgent =
  "Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0.0.0 Safari/537.36";
const red = "#e53935";
const blue = "#1e88e5";
let program: Program;
let hands: Hands;

beforeAll(async () => {
  program = await startProgram({ userAgent });
  hands = await useHands(await program.board());
});
afterAll(() => program.stop());

test("a fine pen, a thick pen and a palm write and erase beside the pinned pen menu", async () => {
  const menu = hands.page.locator("#pen-menu");
  await hands.press("pen");
  await menu.locator(".pin").click();
  // The first slot gets the second swatch, then the second slot the seventh and a greater width,
  // which makes the red and blue checked below.
  await menu.locator(".swatch").nth(1).click();
  await menu.locator(".pen-slot").nth(1).click();
  await menu.locator(".swatch").nth(6).click();
  await menu.locator(".pen-width").nth(2).click();

  await hands.pen([300, 300], [700, 300]);
  await hands.touch(
    along([
      [300, 400],
      [700, 400],
    ]),
    4,
  );
  // Two pixels below its middle the red line has already ended, while the blue one still shows
  // there, so colour and width both tell the pens apart.
  expect([await hands.ink(500, 300), await hands.ink(500, 302)]).toEqual([red, undefined]);
  expect([await hands.ink(500, 400), await hands.ink(500, 402)]).toEqual([blue, blue]);
  // The same kind of touch with size 30 instead of 4 counts as a palm and wipes the blue line.
  await hands.touch(
    along([
      [500, 350],
      [500, 400],
    ]),
    30,
  );
  expect(await hands.ink(500, 400)).toBeUndefined();
  expect(await menu.isVisible()).toBe(true);
  await menu.locator(".pin").click();
});

test("the floating tool menu does the toolbar's work in every corner, and goes back", async () => {
  const toggle = hands.page.locator("#bloom-left");
  const core = hands.page.locator("#bloom .core");
  await toggle.click();
  for (const [x, y] of [
    [5, 5],
    [1915, 5],
    [5, 1075],
    [1915, 1075],
  ] as const) {
    // The menu has moved since the last round, so its place is read anew before it is dragged
    // through the middle to the next corner.
    const box = (await core.boundingBox())!;
    await hands.touch([
      [box.x + 28, box.y + 28],
      [960, 540],
      [x, y],
    ]);
    // A press waits until its button stands still, and fails where the button is covered or outside the window.
    await hands.press("eraser");
    await hands.press("pen");
  }
  await hands.pen([300, 600], [700, 600]);
  expect(await hands.ink(500, 600)).toBe(red);
  await toggle.click();
  await hands.page.locator("#toolbar [data-command=undo]").click();
  await expect.poll(() => hands.ink(500, 600)).toBeUndefined();
});

test("a hand that comes down right beside the toolbar is on the board and presses nothing", async () => {
  const box = (await hands.page.locator("#toolbar [data-command=more]").boundingBox())!;
  // Twelve pixels above the button's upper edge, close enough for a wide touch to reach over it.
  const [x, y] = [Math.round(box.x), Math.round(box.y) - 12];
  const beside = along([
    [x, y],
    [x + 400, y],
  ]);
  await hands.pen(...beside);
  expect(await hands.ink(x + 200, y)).toBe(red);
  await hands.touch(beside, 30);
  expect(await hands.ink(x + 200, y)).toBeUndefined();
  // A palm set down on one spot without moving is the likeliest to pass for a press, so the menu
  // must stay shut after it.
  await hands.touch(beside.slice(0, 1), 30);
  expect(await hands.page.locator("#more-menu").isVisible()).toBe(false);
});
