import { afterAll, beforeAll, expect, test } from "vitest";
import { type Hands, type Place, useHands } from "../support/hands.ts";
import { type Program, startProgram } from "../support/program.ts";

let program: Program;
let hands: Hands;

beforeAll(async () => {
  // Only there the page is told how large a touch is.
  program = await startProgram({ userAgent: "Windows NT 10.0" });
  hands = await useHands(await program.board());
});
afterAll(() => program.stop());

const picker = () => hands.page.locator("#shape-picker");
const preview = () => hands.page.locator("#shape-preview");
const inUse = () => hands.page.locator("#toolbar .selected").getAttribute("data-command");

async function choose(kind?: string): Promise<void> {
  await hands.press("more");
  await hands.press("shapes");
  if (kind) await picker().locator(`[data-kind=${kind}]`).click();
}

/** Left, top, right and bottom of all ink, to the nearest ten. */
async function inkBox(): Promise<number[]> {
  const places = await hands.inked();
  const [xs, ys] = [places.map(([x]) => x), places.map(([, y]) => y)];
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)].map(
    (edge) => 10 * Math.round(edge / 10),
  );
}

test("a drag draws the chosen shape once; it is selected as a whole and one step to undo", async () => {
  await choose("sun");
  expect(await inUse()).toBe("more");
  await hands.mouse([300, 300], [303, 303]);
  expect(await picker().isVisible()).toBe(false);
  expect(await hands.inked()).toEqual([]);

  await hands.pen([500, 400], [300, 200]);
  expect(await inkBox()).toEqual([300, 200, 500, 400]);
  expect([await inUse(), await preview().isVisible()]).toEqual(["select", false]);
  await hands.mouse([400, 300], [500, 300]);
  expect(await inkBox()).toEqual([400, 200, 600, 400]);

  // A ring around one ray takes all nine strokes.
  await hands.mouse([900, 700]);
  await hands.mouse([480, 190], [520, 190], [520, 240], [480, 240], [480, 190]);
  await hands.mouse([500, 300], [500, 400]);
  expect(await inkBox()).toEqual([400, 300, 600, 500]);

  for (const _ of ["second move", "first move", "shape"]) await hands.press("undo");
  expect(await hands.inked()).toEqual([]);
});

test("the press that only closes the picker writes nothing, and a tool takes the place of a chosen shape", async () => {
  const way: Place[] = [
    [300, 300],
    [400, 400],
  ];
  await hands.press("pen");
  await choose();
  await hands.mouse(...way);
  expect([await picker().isVisible(), await hands.inked()]).toEqual([false, []]);

  await choose("rectangle");
  await hands.press("more");
  expect(await hands.page.locator(".flyout:visible").count()).toBe(0);
  await hands.press("pen");
  await hands.mouse(...way);
  expect([await hands.ink(350, 350), await hands.ink(350, 300)]).toEqual(["#ffffff", undefined]);
  await hands.press("undo");
});

test("beside a shape under way a second hand writes, and a menu that it opens drops the shape", async () => {
  const { page } = hands;
  await choose("ellipse");
  await page.mouse.move(300, 300);
  await page.mouse.down();
  await page.mouse.move(500, 400);
  expect(await preview().locator("path").boundingBox()).toMatchObject({ x: expect.closeTo(300, -1.1) });
  await hands.touch([
    [700, 300],
    [750, 300],
    [800, 300],
    [800, 300],
  ]);
  // The fingertips of one that leans don't.
  const devices = await page.context().newCDPSession(page);
  const leaning = [
    { id: 1, x: 600, y: 650, radiusX: 30, radiusY: 30 },
    { id: 2, x: 580, y: 560, radiusX: 7, radiusY: 7 },
  ];
  await devices.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: leaning });
  await devices.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  const menu = (await page.locator("#toolbar [data-command=menu]").boundingBox())!;
  await hands.touch([[menu.x + 20, menu.y + 20]]);
  await preview().waitFor({ state: "hidden" });
  await page.mouse.up();
  expect((await inkBox())[0]).toBe(700);
  expect(await inUse()).toBe("more");
});
