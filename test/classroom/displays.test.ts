/*
 * Checks that a lesson keeps its shape when the display changes size. The first test drives the
 * bare board surface and halves or doubles it in the middle of gestures, so expected coordinates
 * are old ones times or divided by two. The second lets a writing board draw while the emulated
 * window changes. The third takes one lesson through several displays, a killed process and
 * restarts, and compares exact pictures and saved JSON with those taken at the start; `program`
 * and `hands` are replaced at each restart, and the helpers read the current ones.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { Tool } from "../../src/renderer/src/classroom/commands.ts";
import { uploadCopy } from "../../src/renderer/src/phones/pageCopies.ts";
import { bridgeOf } from "../ai/aiProgram.ts";
import { startWithBoards } from "../boards/program.ts";
import { blackPng, statusOf } from "../phones/wire.ts";
import { type Hands, type Place, useHands } from "../support/hands.ts";
import { openSourcePage } from "../support/page.ts";
import { startProgram } from "../support/program.ts";
import { slideDeck } from "../support/slides.ts";
import { showSurface } from "../support/surface.ts";

const wall = { width: 1920, height: 1080 };
const laptop = { width: 1366, height: 768 };
const projector = { width: 1280, height: 1024 };

const slowly = { timeout: 60_000 };

/** The display changes while the program runs. */
async function changeDisplay({ page }: Hands, size: typeof wall): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setDeviceMetricsOverride", { ...size, deviceScaleFactor: 1, mobile: false });
  await expect.poll(() => page.evaluate(() => [innerWidth, innerHeight])).toEqual(Object.values(size));
}

test("whoever writes, erases, drags or types while the display changes goes on there", async () => {
  const source = await openSourcePage({ width: 800, height: 500 });
  onTestFinished(source.close);
  const { page } = source;
  const hands = await useHands(page);
  const board = await showSurface(page);
  const use = (tool: Tool) => board.evaluate(({ use }, next) => use(next), tool);
  const lines = () =>
    board.evaluate(({ doc }) => doc.pages[0]!.strokes.map(({ points }) => points.map(({ x, y }) => [x, y])));
  /** To half the size or back. */
  async function resize(width: number, height: number) {
    await page.setViewportSize({ width, height });
    await board.evaluate(({ resize }) => resize());
  }
  const smaller = () => resize(400, 250);
  const larger = () => resize(800, 500);
  /** The mouse stays on the same spot of the board. */
  async function during(from: Place, on: Place, change: () => Promise<void>, then: Place, to: Place) {
    // `from` and `on` are pixels of the old size, `then` and `to` pixels of the new one. The
    // button stays down across the change, so all of it is one gesture.
    await page.mouse.move(...from);
    await page.mouse.down();
    await page.mouse.move(...on, { steps: 20 });
    await change();
    await page.mouse.move(...then);
    await page.mouse.move(...to, { steps: 20 });
    await page.mouse.up();
  }

  await during([100, 100], [400, 100], smaller, [200, 50], [300, 50]);
  const [first = []] = await lines();
  // The line drawn at y 100 is halved to y 50, and x must grow from point to point. A point left
  // in old coordinates, such as (400, 100), would break both conditions.
  expect(first.every(([x = 0, y], index) => y === 50 && x > (first[index - 1]?.[0] ?? 0))).toBe(true);
  expect([first[0]?.[0], first.at(-1)?.[0]]).toEqual([expect.closeTo(50), expect.closeTo(300, -1)]);
  expect(await lines()).toHaveLength(1);

  // Between the eraser's place on the small board and the same one on the large board lies ink.
  await use("eraser");
  // The ink now runs at y 100 of the large board, from x 100 to about 600. An eraser that still
  // counted from its old place (250, 100) would start right on the line and cut it.
  await during([250, 120], [250, 100], larger, [500, 200], [500, 220]);
  expect(await lines()).toHaveLength(1);

  await use("select");
  await hands.mouse([80, 80], [640, 80], [640, 120], [80, 120], [80, 80]);
  await during([300, 100], [300, 300], smaller, [150, 150], [150, 200]);
  // The 200 pixels dragged on the large board count as 100 on the small one: 50 + 100 = 150. The
  // 50 moved after the change add nothing, or y would be 200 here.
  expect((await lines())[0]![0]).toEqual([expect.closeTo(50), expect.closeTo(150)]);
  // It is still selected.
  await hands.mouse([150, 150], [150, 100]);
  expect((await lines())[0]![0]).toEqual([expect.closeTo(50), expect.closeTo(100)]);

  await board.evaluate(({ texts }) => texts.begin(texts.create()!));
  await page.keyboard.type("leaves");
  await larger();
  await page.keyboard.type(" and light");
  await smaller();
  const written = await board.evaluate(({ texts, doc }) => {
    texts.commit();
    return doc.pages[0]!.texts;
  });
  expect(written).toMatchObject([{ text: "leaves and light", fontSize: 28 }]);

  // The browser tells of the new size only with the next frame, and somebody lifts the pen before that.
  await larger();
  await use("pen");
  await page.mouse.move(100, 400);
  await page.mouse.down();
  await page.mouse.move(400, 400, { steps: 20 });
  const lifted = await board.evaluate(({ canvas, doc, resize }) => {
    // All of this runs in one task, so the browser gets no frame in which to report the size. The
    // listener passes on a resize event raised on the window during the lift, and `once` removes
    // it after the first.
    window.addEventListener("resize", resize, { once: true });
    Object.assign(canvas.style, { width: "400px", height: "250px" });
    // Chromium gives the mouse pointer id 1, so this made-up lift ends the stroke that the real
    // mouse began.
    const mouse = { pointerId: 1, pointerType: "mouse", clientX: 200, clientY: 200 };
    canvas.dispatchEvent(new PointerEvent("pointerup", mouse));
    canvas.removeAttribute("style");
    return doc.pages[0]!.strokes.at(-1)!.points.map(({ y }) => y);
  });
  await page.mouse.up();
  // Both extremes at 200 mean that the points were halved exactly once: one left unscaled would
  // read 400, one scaled twice 100.
  expect([Math.min(...lifted), Math.max(...lifted)]).toEqual([expect.closeTo(200), expect.closeTo(200)]);

  // Who only looks at a text on the smaller display leaves it as it was.
  await larger();
  const size = () => board.evaluate(({ doc }) => doc.pages[0]!.texts[0]!.fontSize);
  await board.evaluate(({ doc, paint }) => {
    const { fit: _, ...page } = doc.pages[0]!;
    doc.pages = [{ ...page, texts: page.texts.map((text) => ({ ...text, fontSize: 28 })) }];
    paint();
  });
  await smaller();
  await board.evaluate(({ doc, texts }) => {
    texts.begin(doc.pages[0]!.texts[0]!);
    texts.commit();
  });
  await larger();
  expect(await size()).toBeCloseTo(28);
});

test("a line on a writing board stays straight while the display changes", async () => {
  const { program, boards } = await startWithBoards([{ position: 1 }], { display: wall });
  const hands = await useHands(await program.board());
  const y = 0.3;
  // Not awaited yet, so that the board goes on drawing during the changes. The tip must be visible
  // before the first of them, or the line might not have begun.
  const written = boards.draw(0, {
    line: [
      { x: 0.1, y },
      { x: 0.9, y },
    ],
    speed: 0.1,
  });
  await expect.poll(() => hands.page.locator(".tip-float:not(.asleep)").count()).toBe(1);
  for (const size of [laptop, projector, wall, projector]) await changeDisplay(hands, size);
  await written;
  // The tip is painted with the next frame, and its stroke joins the others at the lift.
  await expect.poll(async () => (await hands.inked()).length).toBeGreaterThan(500);
  const rows = (await hands.inked()).map(([, row]) => row);
  // Both ends share one y, so a part placed by another display's scale would leave ink in rows
  // further apart than the line is wide.
  expect(Math.max(...rows) - Math.min(...rows)).toBeLessThan(8);
});

test("a lesson goes through displays of three sizes, a kill, Save, Open and Exit, and stands there as it was written", {
  timeout: 400_000,
}, async () => {
  let program = await startProgram({ display: wall });
  let hands = await useHands(await program.board());
  const { documents } = program.folders;
  const menu = async (command: "save" | "open", name: string) => {
    program.choose(join(documents, name));
    await hands.press("menu");
    await hands.press(command);
  };
  async function save(name: string) {
    await menu("save", name);
    await hands.answer(0);
    return JSON.parse(readFileSync(join(documents, name), "utf8"));
  }
  async function startAgain(display: typeof wall) {
    // Both variables change together, as the old `hands` belongs to a page that has ended. Answer
    // 0 takes up the stored lesson, and waiting for the backdrop to go keeps it from covering the
    // next button.
    program = await program.startAgain({ display });
    hands = await useHands(await program.board());
    await hands.answer(0);
    await hands.page.locator("#prompt-backdrop").waitFor({ state: "detached" });
  }
  /** Shows what stands on every page, from the first on. */
  async function leaf(look: (index: number) => Promise<unknown>) {
    // Going back to page 1 first makes the index right from any starting page. The page count is
    // fixed at 4, so this works only once the slides are in the lesson.
    while (!(await hands.counter()).startsWith("1 ")) await hands.press("prevPage");
    for (let page = 1; page <= 4; page++) {
      await expect.poll(hands.counter).toBe(`${page} / 4`);
      await look(page - 1);
      if (page < 4) await hands.press("nextPage");
    }
  }
  const written: string[] = [];
  /** A slide comes with its small copy first. */
  const asWritten = () =>
    leaf(async (index) => {
      // The comparison is exact, so it holds only on the wall display, where `written` was filled.
      const same = async () => (await hands.picture()) === written[index];
      await expect.poll(same, { ...slowly, message: `page ${index + 1}` }).toBe(true);
    });
  const use = async (command: string) => {
    await hands.press("more");
    await hands.press(command);
  };

  // Ink to the very edge, a text, a phone's picture, slides, and the second board.
  await hands.pen([1500, 300], [1900, 300]);
  await use("text");
  await hands.page.keyboard.type("Homework: page 17, and all that the board shows about leaves and light.");
  await hands.press("pen");
  const withText = await hands.picture();
  const api = bridgeOf(hands.page);
  const link = await api.uploadStart(uploadCopy());
  if (!link.ok) throw new Error("no link");
  await statusOf(link.url, {
    method: "POST",
    headers: { "Content-Type": "image/png" },
    body: new Blob([Buffer.from(blackPng(400, 300))]),
  });
  await expect.poll(hands.picture, slowly).not.toBe(withText);
  await use("subBoard");
  await hands.pen([700, 400], [1000, 400]);
  await hands.page.locator("#sub-board [data-action=close]").click();
  writeFileSync(join(documents, "slides.pdf"), await slideDeck(3));
  await menu("open", "slides.pdf");
  await hands.answer(0);
  await expect.poll(hands.counter, slowly).toBe("2 / 4");
  await hands.press("pen");
  await hands.pen([1700, 900], [1900, 1000]);
  await leaf(async () => written.push(await hands.picture()));
  // `leaf` ends on page 4, so this save and the one compared with it at the end are both made with
  // that page showing.
  const file = await save("wall.quillet");

  // On the laptop alone all of it is in reach, and ink from there stays where it was put among the rest.
  await changeDisplay(hands, laptop);
  await hands.press("prevPage");
  await hands.press("prevPage");
  // Two steps back from page 4 is page 2, the first slide. The middle of its stroke, (1800, 950)
  // on the wall, times 768 / 1080 is about (1280, 675).
  expect(await hands.ink(1280, 675)).toBe("#ffffff");
  await hands.pen([100, 100], [400, 100]);
  await changeDisplay(hands, projector);
  await changeDisplay(hands, wall);
  // The same scale backwards: the middle of the laptop's line, (250, 100), divided by 0.711 is
  // about (352, 141).
  expect(await hands.ink(352, 141)).toBe("#ffffff");
  await hands.press("undo");
  await asWritten();
  await changeDisplay(hands, laptop);
  // There is no Exit here, so the next start can offer only what was stored while the program ran.
  await program.kill();

  await startAgain(projector);
  await save("projector.quillet");
  await menu("open", "projector.quillet");
  await hands.answer(1);
  await expect.poll(hands.counter).toBe("1 / 4");
  await hands.exit();
  await program.exited;

  await startAgain(wall);
  await asWritten();
  expect(await save("again.quillet")).toEqual(file);
});
