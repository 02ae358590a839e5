import type { CDPSession, JSHandle, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { Tool } from "../../src/renderer/src/classroom/commands.ts";
import type { BoardSettings } from "../../src/renderer/src/classroom/settings.ts";
import type { Stroke } from "../../src/renderer/src/document/document.ts";
import { type Hands, useHands } from "../support/hands.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";
import { inkAt, type ShownSurface, showSurface, undoAll } from "../support/surface.ts";

let source: SourcePage;
let page: Page;
let touch: CDPSession;
let hands: Hands;
let board: JSHandle<ShownSurface>;

beforeAll(async () => {
  source = await openSourcePage({
    width: 800,
    height: 500,
    hasTouch: true,
    userAgent: "Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 Chrome/140.0.0.0 Safari/537.36",
  });
  page = source.page;
  touch = await page.context().newCDPSession(page);
  hands = await useHands(page);
});
afterAll(() => source.close());

beforeEach(async () => {
  board = await showSurface(page);
});

const strokes = () => board.evaluate(({ doc }) => doc.pages[0]!.strokes);
const set = (changes: Partial<BoardSettings>) =>
  board.evaluate(({ settings }, next) => Object.assign(settings, next), changes);
const use = (tool: Tool) => board.evaluate(({ use }, next) => use(next), tool);

/** Reports all fingers that are on the glass; each has its number and, if it matters, its size. */
function fingers(
  type: "Start" | "Move" | "End" | "Cancel",
  ...down: [id: number, x: number, y: number, size?: number][]
) {
  return touch.send("Input.dispatchTouchEvent", {
    type: `touch${type}`,
    touchPoints: down.map(([id, x, y, size = 4]) => ({ id, x, y, radiusX: size / 2, radiusY: size / 2 })),
  });
}

const ends = ({ points }: Stroke) =>
  [points[0]!, points.at(-1)!].map(({ x, y }) => [Math.round(x), Math.round(y)]);

describe("writing", () => {
  it("shows ink up to the pointer at once and keeps it as one undo step", async () => {
    await set({ penSize: 6 });
    await page.mouse.move(100, 100);
    await page.mouse.down();
    await page.mouse.move(200, 100, { steps: 5 });
    expect(await inkAt(page, 194, 100)).toBe(true);
    await page.mouse.up();
    expect(await inkAt(page, 194, 100)).toBe(true);
    expect((await strokes()).map(ends)).toEqual([
      [
        [100, 100],
        [expect.closeTo(200, -1), 100],
      ],
    ]);
    expect(await undoAll(board)).toBe(1);
  });

  it("lets two fingers write at once", async () => {
    await fingers("Start", [1, 100, 100]);
    await fingers("Start", [1, 100, 100], [2, 100, 300]);
    for (let x = 110; x <= 200; x += 10) await fingers("Move", [1, x, 100], [2, x, 300]);
    expect([await inkAt(page, 150, 100), await inkAt(page, 150, 300)]).toEqual([true, true]);
    await fingers("End", [2, 200, 300]);
    await fingers("End");
    const written = await strokes();
    expect(written).toHaveLength(2);
    for (const stroke of written) {
      expect(new Set(stroke.points.map(({ y }) => Math.round(y))).size).toBe(1);
      expect(stroke.pointer).toBe("touch");
    }
  });

  it.each(["cancelled", "lost"])("keeps the stroke of a %s pointer as far as it went", async (way) => {
    await fingers("Start", [1, 100, 100]);
    for (let x = 110; x <= 200; x += 10) await fingers("Move", [1, x, 100]);
    if (way === "cancelled") {
      await fingers("Cancel");
    } else {
      await page.evaluate(() => {
        const wet = document.querySelector("#wet")!;
        for (let id = 0; id < 100; id++) if (wet.hasPointerCapture(id)) wet.releasePointerCapture(id);
      });
      await fingers("Move", [1, 210, 100]);
      await fingers("End");
    }
    const [stroke, ...more] = await strokes();
    expect(more).toEqual([]);
    expect(stroke!.points.every(({ x, y }) => x > 99 && Math.round(y) === 100)).toBe(true);
  });

  it("writes on after two changes of the view under a hand that rests meanwhile", async () => {
    await page.mouse.move(100, 100);
    await page.mouse.down();
    for (const _ of [1, 2]) await board.evaluate(({ letGo }) => letGo());
    await page.mouse.move(200, 100, { steps: 5 });
    await page.mouse.up();
    expect((await strokes()).map(ends).at(-1)).toEqual([
      [expect.closeTo(120, -1), 100],
      [expect.closeTo(200, -1), 100],
    ]);
  });

  it("takes back the ink of a fingertip that landed as finely as a pen beside a palm", async () => {
    await use("pen");
    const before = await strokes();
    const palm: [number, number, number, number] = [1, 400, 300, 60];
    await fingers("Start", palm);
    await fingers("Start", palm, [2, 250, 250]);
    expect(await inkAt(page, 250, 250)).toBe(true);
    await fingers("Move", palm, [2, 251, 250, 12]);
    expect(await inkAt(page, 250, 250)).toBe(false);
    await fingers("End");
    expect(await strokes()).toEqual(before);
  });

  it("ignores the right button", async () => {
    await page.mouse.move(100, 100);
    await page.mouse.down({ button: "right" });
    await page.mouse.move(200, 100, { steps: 5 });
    await page.mouse.up({ button: "right" });
    expect(await strokes()).toEqual([]);
  });

  it("points with the laser, which fades and leaves nothing on the page", async () => {
    await set({ inkTool: "laser" });
    await page.mouse.move(100, 100);
    await page.mouse.down();
    await page.mouse.move(200, 100, { steps: 5 });
    expect([await inkAt(page, 150, 100), await inkAt(page, 200, 100)]).toEqual([true, true]);
    await page.mouse.up();
    const fades = await page.evaluate(() =>
      document.getAnimations().map(({ effect }) => Number(effect!.getComputedTiming().endTime)),
    );
    expect(Math.max(...fades)).toBeLessThan(900);
    await expect.poll(() => inkAt(page, 150, 100)).toBe(false);
    expect(await strokes()).toEqual([]);
    expect(await undoAll(board)).toBe(0);
  });

  it("writes with the thick pen where a touch is broad enough", async () => {
    await set({ thickPenThreshold: 10, largePenColor: "#e53935", largePenWidth: 6 });
    for (const radius of [4, 6]) await hands.touch([[100, 100]], radius);
    expect((await strokes()).map(({ color, size }) => [color, size])).toEqual([
      ["#ffffff", 2],
      ["#e53935", 6],
    ]);
  });
});

describe("erasing", () => {
  beforeEach(async () => {
    await hands.mouse([100, 100], [700, 100]);
    await use("eraser");
  });

  it("takes one undo step for a whole gesture, and none when it touches nothing", async () => {
    await hands.mouse([100, 400], [700, 400]);
    await hands.mouse([300, 50], [300, 150], [500, 150], [500, 50]);
    expect(await strokes()).toHaveLength(3);
    expect(await undoAll(board)).toBe(2);
  });

  it("wipes with the whole hand, also beside its fingertips", async () => {
    const hand = (x: number): Parameters<typeof fingers>[1][] => [
      [1, x, 100, 70],
      [2, x - 20, 10, 14],
    ];
    await fingers("Start", hand(300)[0]!);
    await fingers("Start", ...hand(300));
    for (let x = 310; x <= 500; x += 10) await fingers("Move", ...hand(x));
    await fingers("End");
    const [before, after] = (await strokes()).map(ends);
    expect(after![0]![0]! - before![1]![0]!).toBeGreaterThan(200);
  });

  it("gives back what a leaning hand has wiped when the system takes it away, as it does beside a screen pen", async () => {
    const left = [];
    for (const way of [20, 100]) {
      const hand = (x: number): Parameters<typeof fingers>[1][] => [
        [1, x, 100, 60],
        [2, x + 90, 100, 14],
      ];
      await fingers("Start", hand(300)[0]!);
      await fingers("Start", ...hand(300));
      for (let x = 300; x <= 300 + way; x += 10) await fingers("Move", ...hand(x));
      await fingers("Cancel");
      await page.evaluate(() => new Promise(requestAnimationFrame));
      left.push((await strokes()).length);
    }
    expect(left[0]).toBe(1);
    expect(left[1]).toBeGreaterThan(1);
    expect(await undoAll(board)).toBe(2);
  });

  it("keeps wiped what a hand has wiped that stays there while the other one takes the pen", async () => {
    const hand = (x: number): Parameters<typeof fingers>[1] => [1, x, 100, 60];
    await fingers("Start", hand(300));
    for (const x of [350, 400, 350, 300]) await fingers("Move", hand(x));
    await use("pen");
    await fingers("Move", hand(301));
    await fingers("Start", hand(301), [2, 250, 200]);
    await fingers("End", [2, 250, 200]);
    await fingers("End");
    expect((await strokes()).filter(({ points }) => points[0]!.y < 150)).toHaveLength(2);
  });

  it("leaves alone what others write behind it", async () => {
    await page.mouse.move(300, 100);
    await page.mouse.down();
    await page.mouse.move(300, 300, { steps: 5 });
    await board.evaluate(({ doc }) => {
      const written = doc.pages[0]!.strokes;
      const behind = { ...written[0]!, points: [280, 300, 320].map((x) => ({ x, y: 100, pressure: 0.5 })) };
      written.push(behind);
    });
    await page.mouse.move(300, 301);
    await page.mouse.up();
    expect((await strokes()).at(-1)!.points).toHaveLength(3);
  });

  it("begins where a palm has landed once that wipes, and not with one that leans", async () => {
    await use("pen");
    await fingers("Start", [1, 200, 100, 60]);
    for (let x = 200; x <= 212; x += 2) await fingers("Move", [1, x, 100, 60]);
    expect(await strokes()).toHaveLength(1);
    for (let x = 220; x <= 400; x += 20) await fingers("Move", [1, x, 100, 60]);
    await fingers("End");
    const written = (await strokes()).map(ends);
    expect(written).toHaveLength(2);
    expect(written[0]![1]![0]).toBeLessThan(200);
  });

  it("leaves alone what stands beside a hand that wipes", async () => {
    await use("pen");
    const left = [];
    for (const y of [130, 110]) {
      await fingers("Start", [1, 200, y, 40]);
      for (let x = 220; x <= 400; x += 20) await fingers("Move", [1, x, y, 40]);
      await fingers("End");
      left.push((await strokes()).length);
    }
    expect(left).toEqual([1, 2]);
  });

  it("wipes as broadly after a change of the view, though the hand's size is no longer reported", async () => {
    await use("pen");
    await fingers("Start", [1, 200, 250, 60]);
    for (let x = 210; x <= 300; x += 10) await fingers("Move", [1, x, 250, 60]);
    // The last move comes with the next frame.
    await page.evaluate(() => new Promise(requestAnimationFrame));
    await board.evaluate(({ letGo }) => letGo());
    for (let y = 240; y >= 60; y -= 20) await fingers("Move", [1, 300, y, 1]);
    await fingers("End");
    const [before, after] = (await strokes()).map(ends);
    expect(after![0]![0]! - before![1]![0]!).toBeGreaterThan(40);
  });

  it("neither wipes with a palm beside a pen nor silences the pen when the view changes under both", async () => {
    const before = await strokes();
    await use("pen");
    await fingers("Start", [1, 200, 300]);
    await fingers("Move", [1, 250, 300]);
    await fingers("Start", [1, 250, 300], [2, 400, 100, 60]);
    await board.evaluate(({ letGo }) => letGo());
    await fingers("Move", [1, 250, 300], [2, 401, 100, 60]);
    for (let x = 260; x <= 300; x += 10) await fingers("Move", [1, x, 300], [2, 401, 100, 60]);
    await fingers("End", [2, 401, 100, 60]);
    await fingers("End");
    const written = await strokes();
    expect(written).toEqual(expect.arrayContaining(before));
    expect(written.map(ends)).toContainEqual([
      [260, 300],
      [expect.closeTo(300, -1), 300],
    ]);
  });
});

/** Puts a text on the page, with its centre at (400, 250). */
const addText = () =>
  board.evaluate(({ doc }) => {
    const place = {
      centerX: 400,
      centerY: 250,
      width: 300,
      height: 60,
      angleDegrees: 0,
      zIndex: 1,
      aboveInk: true,
    };
    const look = { fontFamily: "sans-serif", fontSize: 40, fontBold: false, color: "#ffffff" };
    doc.pages[0]!.texts.push({ id: "greeting", text: "Good morning everybody", ...place, ...look });
  });

describe("what every finger does", () => {
  it.each([12, 36, 60])("wipes where it lands and drags things, %i px wide", async (size) => {
    await hands.mouse([300, 100], [500, 100]);
    await use("eraser");
    await fingers("Start", [1, 400, 100, size]);
    expect(await strokes()).toHaveLength(2);
    await fingers("End");
    await addText();
    await use("select");
    await fingers("Start", [1, 400, 250, size]);
    for (let x = 410; x <= 500; x += 10) await fingers("Move", [1, x, 250, size]);
    await fingers("End");
    expect(await board.evaluate(({ doc }) => doc.pages[0]!.texts[0]!.centerX)).toBeCloseTo(500);
  });

  it("is not done by the hand beside a pen, which gets back what was selected", async () => {
    await hands.mouse([100, 100], [300, 100]);
    await addText();
    await use("select");
    await board.evaluate(({ doc, selection }) => selection.selectStrokes(doc.pages[0]!.strokes));
    // The hand lands on the text, and slides into its place.
    await fingers("Start", [1, 330, 250, 60]);
    for (const x of [340, 350, 360]) await fingers("Move", [1, x, 250, 60]);
    await fingers("Start", [1, 360, 250, 60], [2, 200, 100]);
    for (let y = 110; y <= 150; y += 10) await fingers("Move", [1, 361, 250, 60], [2, 200, y]);
    await fingers("End", [1, 361, 250, 60]);
    await fingers("End");
    const [text] = await board.evaluate(({ doc }) => doc.pages[0]!.texts);
    expect([text!.centerX, text!.centerY]).toEqual([400, 250]);
    expect((await strokes()).map(ends)).toEqual([
      [
        [100, 150],
        [expect.closeTo(300, -1), 150],
      ],
    ]);
  });
});

it("drops what a finger drags when the system takes it away, as it does with the hand of a screen pen", async () => {
  await addText();
  await use("select");
  await fingers("Start", [1, 400, 250, 60]);
  for (let x = 410; x <= 500; x += 10) await fingers("Move", [1, x, 250, 60]);
  await fingers("Cancel");
  await expect.poll(() => board.evaluate(({ doc }) => doc.pages[0]!.texts[0]!.centerX)).toBe(400);
});

it("leaves the selection to whoever comes after a hand that leans far away", async () => {
  await addText();
  await use("select");
  const hand: [number, number, number, number] = [1, 750, 480, 60];
  await fingers("Start", hand);
  await hands.pen([400, 250], [500, 250]);
  await fingers("End");
  await fingers("Start", hand);
  await fingers("Start", hand, [2, 500, 250, 20]);
  for (let y = 260; y <= 350; y += 10) await fingers("Move", hand, [2, 500, y, 20]);
  await fingers("End");
  const [text] = await board.evaluate(({ doc }) => doc.pages[0]!.texts);
  expect([text!.centerX, text!.centerY].map(Math.round)).toEqual([500, 350]);
});

it("knows that the button is up again after a double click that has opened a text", async () => {
  await addText();
  await use("select");
  await page.mouse.dblclick(400, 250);
  await page.locator("#page-text-edit").waitFor();
  expect(await board.evaluate(({ drawing }) => drawing())).toBe(false);
});

it("opens a text for two taps of a finger, with no word of it selected", async () => {
  await use("select");
  await addText();
  const selected = page.evaluate(async () => {
    await new Promise((done) => window.addEventListener("dblclick", done));
    const field = document.activeElement as HTMLTextAreaElement;
    return [field.id, field.selectionEnd - field.selectionStart];
  });
  for (const _ of [1, 2]) {
    await fingers("Start", [1, 400, 250, 14]);
    await fingers("End");
  }
  expect(await selected).toEqual(["page-text-edit", 0]);
});
