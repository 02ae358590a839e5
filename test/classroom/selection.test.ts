import type { CDPSession, JSHandle, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { BoardPage, Stroke } from "../../src/renderer/src/document/document.ts";
import { along, type Hands, type Place, useHands } from "../support/hands.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";
import { inkAt, type ShownSurface, showSurface, undoAll } from "../support/surface.ts";

let source: SourcePage;
let page: Page;
let devices: CDPSession;
let hands: Hands;
let board: JSHandle<ShownSurface>;

beforeAll(async () => {
  source = await openSourcePage({ width: 800, height: 500, hasTouch: true });
  page = source.page;
  devices = await page.context().newCDPSession(page);
  hands = await useHands(page);
});
afterAll(() => source.close());

/** A board with two strokes, a text and a picture. */
beforeEach(async () => {
  board = await showSurface(page);
  await board.evaluate(({ doc, use, paint }) => {
    use("select");
    const line = (y: number): Stroke => ({
      color: "#ffffff",
      size: 6,
      kind: "pen",
      pointer: "pen",
      points: [100, 150, 200].map((x) => ({ x, y, pressure: 1 })),
    });
    const box = { width: 120, height: 60, angleDegrees: 0, zIndex: 1, aboveInk: false };
    Object.assign(doc.pages[0]!, {
      strokes: [line(100), line(140)],
      texts: [
        {
          ...box,
          id: "text",
          text: "Hello",
          centerX: 400,
          centerY: 350,
          fontFamily: "",
          fontSize: 28,
          fontBold: false,
          color: "#ffffff",
        },
      ],
      images: [{ ...box, id: "image", pngBase64: "", centerX: 600, centerY: 200 }],
    } satisfies Partial<BoardPage>);
    paint();
  });
});

type Pointer = "mouse" | "finger";

const drag = (pointer: Pointer, ...way: Place[]) =>
  pointer === "mouse" ? hands.mouse(...way) : hands.touch(along(way));

/** A press that slides to the right and lifts; its moments, in seconds, hold however long the machine takes over it. */
async function slide(pointer: Pointer, [x, y]: Place, by: number, pressed: number, lifted: number) {
  const steps = [
    ["mousePressed", "touchStart", x, pressed],
    ["mouseMoved", "touchMove", x + by, lifted],
    ["mouseReleased", "touchEnd", x + by, lifted],
  ] as const;
  for (const [mouse, touch, x, timestamp] of steps) {
    if (pointer === "mouse") {
      await devices.send("Input.dispatchMouseEvent", { type: mouse, x, y, button: "left", timestamp });
    } else {
      const touchPoints = touch === "touchEnd" ? [] : [{ id: 1, x, y }];
      await devices.send("Input.dispatchTouchEvent", { type: touch, touchPoints, timestamp });
    }
  }
}

const aroundLower: Place[] = [
  [90, 125],
  [210, 125],
  [210, 155],
  [90, 155],
];

const menu = (name: string) => page.getByRole("button", { name, exact: true }).click();
const content = () => board.evaluate(({ doc }) => doc.pages[0]!);

describe.each(["mouse", "finger"] as const)("with the %s", (pointer) => {
  it("moves and resizes strokes caught by a slow lasso, one undo step each", async () => {
    await drag(pointer, ...along(aroundLower, 1.5));
    await drag(pointer, [150, 140], [250, 240]);
    const [upper, moved] = (await content()).strokes;
    expect(upper!.points[0]).toMatchObject({ x: 100, y: 100 });
    expect(moved!.points[0]!.x).toBeCloseTo(200, 0);
    expect(moved!.points[0]!.y).toBeCloseTo(240, 0);
    // The frame leaves room for half of the ink's width and 10 more.
    const corner = [300 + 17, 240 + 30] as const;
    await drag(pointer, corner, [corner[0] + 134, corner[1]]);
    const resized = (await content()).strokes[1]!.points;
    expect(resized[0]!.x).toBeCloseTo(200, 0);
    expect(resized[2]!.x).toBeCloseTo(400, 0);
    expect(await undoAll(board)).toBe(2);
  });

  it("turns a picture by its handle", async () => {
    await drag(pointer, [600, 200]);
    await drag(pointer, [600, 142], [658, 142], [658, 200]);
    expect((await content()).images[0]!.angleDegrees).toBeCloseTo(90, 0);
    expect(await undoAll(board)).toBe(1);
  });

  it("edits a text that is tapped twice, though the hand slips", async () => {
    const now = Date.now() / 1000;
    await slide(pointer, [400, 350], 8, now, now + 0.2);
    expect(await page.locator("#page-text-edit").isVisible()).toBe(false);
    expect((await content()).texts[0]!.centerX).toBe(400);
    await slide(pointer, [396, 354], 8, now + 0.5, now + 0.6);
    await page.keyboard.type(" class");
    await drag(pointer, [700, 450]);
    expect((await content()).texts[0]!.text).toBe("Hello class");
    expect(await undoAll(board)).toBe(1);
  });

  it("nudges a text by a few dip when it is held a moment longer", async () => {
    const now = Date.now() / 1000;
    await slide(pointer, [400, 350], 4, now, now + 0.3);
    expect((await content()).texts[0]!.centerX).toBe(404);
    expect(await undoAll(board)).toBe(1);
  });
});

describe("the menu", () => {
  beforeEach(() => hands.mouse(...aroundLower));

  it.each<[string, () => Promise<void>, (strokes: Stroke[]) => unknown, unknown]>([
    ["copies", () => menu("复制"), (strokes) => strokes.map(({ points }) => points[0]!.y), [100, 140, 160]],
    ["deletes", () => menu("删除"), (strokes) => strokes.map(({ points }) => points[0]!.y), [100]],
    [
      "colors",
      async () => {
        await menu("颜色");
        await menu("#e53935");
      },
      (strokes) => strokes.map(({ color }) => color),
      ["#ffffff", "#e53935"],
    ],
  ])("%s in one undo step", async (_name, run, look, expected) => {
    await run();
    expect(look((await content()).strokes)).toEqual(expected);
    expect(await undoAll(board)).toBe(1);
  });

  it("brings to the front, and does nothing where that is no change", async () => {
    await menu("置顶");
    expect(await undoAll(board)).toBe(0);
    await board.evaluate(({ doc, selection }) => selection.selectStrokes(doc.pages[0]!.strokes.slice(0, 1)));
    await menu("置顶");
    expect((await content()).strokes.map(({ points }) => points[0]!.y)).toEqual([140, 100]);
    expect(await undoAll(board)).toBe(1);
  });

  it("does not bring back what was erased meanwhile", async () => {
    await board.evaluate(({ doc }) => {
      doc.pages[0]!.strokes.pop();
    });
    await menu("复制");
    expect((await content()).strokes).toHaveLength(1);
    expect(await undoAll(board)).toBe(0);
    expect(await page.locator("#selection-menu").isVisible()).toBe(false);
  });
});

it("takes no undo step for strokes that were removed while they were in the hand", async () => {
  await hands.mouse(...aroundLower);
  await page.mouse.move(150, 140);
  await page.mouse.down();
  await page.mouse.move(250, 240, { steps: 5 });
  await board.evaluate(({ doc }) => {
    doc.pages[0]!.strokes = [];
  });
  await page.mouse.up();
  expect([(await content()).strokes, await undoAll(board)]).toEqual([[], 0]);
});

it("shows strokes in the hand once, and leaves them where they were when the page is taken away", async () => {
  await hands.mouse(...aroundLower);
  await page.mouse.move(150, 140);
  await page.mouse.down();
  await page.mouse.move(250, 240, { steps: 5 });
  expect([await inkAt(page, 230, 240), await inkAt(page, 130, 140)]).toEqual([true, false]);
  expect(await inkAt(page, 130, 100)).toBe(true);
  await board.evaluate(({ release }) => release());
  expect([await inkAt(page, 230, 240), await inkAt(page, 130, 140)]).toEqual([false, true]);
  await page.mouse.up();
  expect(await undoAll(board)).toBe(0);
});
