/*
 * Starts the program once with two boards and drives it with their pens and keys, with the mouse
 * and with toolbar commands, then judges the result by the pixels of the finished ink and by the
 * page label. The tests share that one program, so page count, chosen tool and zoom pass from one
 * test to the next. Before each test the page is wiped through the boards' own keys, but added
 * pages stay. The order therefore matters: page labels build on earlier tests, and the test that
 * quits the program has to come last.
 */
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { startWithBoards } from "../boards/program.ts";

let started: Awaited<ReturnType<typeof startWithBoards>>;
let boards: typeof started.boards;
let page: Page;

const keys = { zoom: 0, clearSlot: 1, saveSlot: 3, red: 5, prevPage: 7, lock: 14 };
/**
 * Indexes into the list handed to startWithBoards, so they must follow the order of the entries
 * there.
 */
const left = 0;
const right = 1;

beforeAll(async () => {
  started = await startWithBoards([
    { path: "/dev/hidraw1", position: 1 },
    { path: "/dev/hidraw2", position: 2 },
  ]);
  boards = started.boards;
  page = await started.program.board();
  // This element shows while boards are connected, so waiting for it keeps the first test from
  // drawing before the page knows them.
  await page.locator("#hid-chrome").waitFor();
});
afterAll(() => started.program.stop());
beforeEach(async () => {
  for (const board of [left, right]) await boards.press(board, keys.clearSlot);
  await expect.poll(inked).toBe(0);
  // For 200 ms after the page has heard of an eraser's lift, a pen erases too. The answer comes after the last report.
  await page.evaluate(() =>
    window.api?.loadConfig().then(() => new Promise((over) => setTimeout(over, 250))),
  );
});

/**
 * A point as fractions of a board's own area. At the start each board covers 960 by 540 dip, from
 * y 270 to 810, the right one beginning at x 960. So [0.6, 0.6] on the left board is x 576, y 270
 * + 324 = 594, and on the right board x 1536.
 */
type Place = [x: number, y: number];
const line = (...places: Place[]) => places.map(([x, y]) => ({ x, y }));

/** The finished ink between two x, in dip: the box around it and its pixels. */
const ink = (from = 0, to = 1920, top = 0, bottom = 1080) =>
  page.evaluate(
    ([from, to, top, bottom]) => {
      const surface = document.querySelector<HTMLCanvasElement>("canvas#dry")!.getContext("2d")!;
      const { data, width } = surface.getImageData(from, top, to - from, bottom - top);
      // The box starts inside out so that the first pixel found sets all four edges. Without ink,
      // left stays at to and right at from, with a count of 0, so check the count before trusting
      // an edge.
      const box = { left: to, right: from, top: bottom, bottom: top, count: 0 };
      // The data holds four bytes a pixel, and starting at 3 reads the alpha of each one, whatever
      // its colour.
      for (let at = 3; at < data.length; at += 4) {
        // Pixels less than half opaque are left out, so the soft rim of a stroke does not widen
        // the box.
        if (data[at]! < 128) continue;
        // Turns the byte offset back into a place on the page. With a width of 960, offset 3847 is
        // pixel 961, which lies one column and one row in from the corner of the region.
        const x = from + (((at - 3) / 4) % width);
        const y = top + Math.floor((at - 3) / 4 / width);
        box.left = Math.min(box.left, x);
        box.right = Math.max(box.right, x);
        box.top = Math.min(box.top, y);
        box.bottom = Math.max(box.bottom, y);
        box.count += 1;
      }
      return box;
    },
    [from, to, top, bottom] as const,
  );

/** The last frames of a stroke reach the page a little later than the board has sent them. */
const inked = async () => (await ink()).count;

/**
 * A command can have more than one button in the page, and a click needs exactly one match, so
 * hidden ones are filtered out.
 */
const press = (command: string) => page.locator(`[data-command=${command}]:visible`).click();

test("two boards write side by side, each from where its pen touches", async () => {
  await Promise.all(
    [left, right].map((board) => boards.draw(board, { line: line([0.5, 0.5], [0.6, 0.6], [0.6, 0.5]) })),
  );
  // The smaller of the two counts is polled, so the wait ends when both halves have ink.
  await expect
    .poll(async () => Math.min((await ink(0, 960)).count, (await ink(960)).count))
    .toBeGreaterThan(100);
  for (const [from, to] of [
    [480, 960],
    [1440, 1920],
  ] as const) {
    // The region begins 20 dip before the expected edge, so a stroke that starts too far left is
    // measured instead of cut off. These names hide the board indexes inside the loop.
    const { left, right, top, bottom } = await ink(from - 20, to);
    for (const [edge, expected] of [
      [left, from],
      [top, 540],
      [right, from + 96],
      [bottom, 594],
    ] as const) {
      expect(Math.abs(edge - expected)).toBeLessThanOrEqual(3);
    }
  }
  expect(await page.locator(".hid-lines line").count()).toBe(1);
});

test("a felt moved fast cuts what it passes without gaps, and one undo brings it back", async () => {
  // A zigzag of 15 points from x 0.2 to 0.76 between the heights 0.3 and 0.7, so the felt's path
  // at 0.5 crosses each of its 14 legs.
  const writing = Array.from({ length: 15 }, (_, index): Place => [0.2 + index / 25, index % 2 ? 0.3 : 0.7]);
  await boards.draw(left, { line: line(...writing), speed: 2 });
  await expect.poll(inked).toBeGreaterThan(1000);
  const before = await ink();
  await boards.draw(left, { line: line([0.05, 0.5], [0.95, 0.5]), speed: 3, felt: true });
  // The felt passes at y 540. A gap between two of its reports would leave ink in this band of 20
  // dip.
  await expect.poll(async () => (await ink(0, 960, 530, 550)).count).toBe(0);
  await press("undo");
  // The whole box is compared with its pixel count, so a stroke restored in part would fail even
  // if its edges were right.
  await expect.poll(ink).toEqual(before);
});

test("an undo takes back what is finished, and nothing of what others are writing", async () => {
  await boards.draw(right, { line: line([0.2, 0.5], [0.6, 0.5]) });
  await expect.poll(async () => (await ink(960)).count).toBeGreaterThan(100);
  // With stays the pen is not lifted, so the next draw on this board carries on the same stroke.
  // The undo in between can take back the right board's line, but not this one.
  await boards.draw(left, { line: line([0.2, 0.5], [0.5, 0.5]), stays: true });
  await press("undo");
  await boards.draw(left, { line: line([0.5, 0.5], [0.8, 0.5]) });
  // 0.8 on the left board is x 768 and 0.2 is x 192. Reaching both shows that the stroke kept its
  // beginning through the undo.
  await expect.poll(async () => (await ink(0, 960)).right).toBeGreaterThan(760);
  expect((await ink(0, 960)).left).toBeLessThan(196);
  expect((await ink(960)).count).toBe(0);
});

test("whoever draws while a lesson is saved, or nearly gives way to another one, draws on without a trace of it", async () => {
  const lesson = join(started.program.folders.documents, "lesson.quillet");
  // Sends the event without moving the mouse. A real click would drag the pointer to the button
  // and release it, ending the stroke that is still being drawn.
  const click = (target: string) => page.locator(target).first().dispatchEvent("click");
  // Keeps three strokes open at once, one by mouse and one on each board, runs the given work,
  // then finishes them. Each call thus leaves three steps to undo.
  async function draw(during?: () => Promise<unknown>) {
    await page.mouse.move(300, 800);
    await page.mouse.down();
    await page.mouse.move(600, 900, { steps: 20 });
    await boards.draw(left, { line: line([0.2, 0.3], [0.5, 0.3]), stays: true });
    await boards.draw(right, { line: line([0.5, 0.3]), stays: true });
    await during?.();
    await boards.draw(right, { line: line([0.5, 0.3]) });
    await boards.draw(left, { line: line([0.5, 0.3], [0.8, 0.3]) });
    await page.mouse.move(900, 800, { steps: 20 });
    await page.mouse.up();
    // Rows below 700 are left out because the mouse draws there as far as x 900, which would
    // satisfy the wait before the left pen has arrived at 768.
    await expect.poll(async () => (await ink(0, 960, 0, 700)).right).toBeGreaterThan(760);
    return ink();
  }
  const fileWork = (command: string, answer: string) => async () => {
    // The file has to be chosen first, since the command asks for it as soon as it runs.
    started.program.choose(lesson);
    await click(`[data-command=${command}]`);
    await click(`[data-choice=${answer}]`);
    await page.locator("#prompt-backdrop").waitFor({ state: "detached" });
  };

  for (const shape of [false, true]) {
    const begin = async () => {
      if (!shape) return;
      await click("[data-command=shapes]");
      await click("[data-kind=rectangle]");
    };
    await begin();
    // The undisturbed drawing is the measure: the same strokes with file work in the middle must
    // give the same box and pixel count.
    const expected = await draw();
    for (const work of [fileWork("save", "ok"), fileWork("open", "cancel")]) {
      for (let strokes = 3; strokes > 0; strokes--) await press("undo");
      expect(await inked()).toBe(0);
      await begin();
      expect(await draw(work)).toEqual(expected);
    }
    for (let strokes = 3; strokes > 0; strokes--) await press("undo");
    // Puts the pen back for the tests that follow, as the second round has used the rectangle.
    await press("pen");
  }
});

test("touching a board brings the first page back", async () => {
  await press("newPage");
  await press("newPage");
  // Counts on the tests before having left a single page. The three pages made here are needed by
  // the next test too.
  await expect.poll(() => page.locator("#page-label").textContent()).toBe("3 / 3");
  await boards.draw(right, { line: line([0.3, 0.5], [0.6, 0.5]) });
  await expect.poll(() => page.locator("#page-label").textContent()).toBe("1 / 3");
  await expect.poll(inked).toBeGreaterThan(100);
});

test("an undo that leads to another page keeps what somebody is writing on a board", async () => {
  const label = () => page.locator("#page-label").textContent();
  await press("nextPage");
  await page.mouse.move(300, 300);
  await page.mouse.down();
  await page.mouse.move(600, 300, { steps: 10 });
  await page.mouse.up();
  // Touching the board goes back to page 1, so this stroke is open there while the mouse stroke,
  // the last finished one, lies on page 2.
  await boards.draw(left, { line: line([0.2, 0.5], [0.5, 0.5]), stays: true });
  // The answer comes after the pen's reports, so the page has dealt with the touch when the label
  // is read.
  await page.evaluate(() => window.api?.loadConfig());
  expect(await label()).toBe("1 / 3");
  await press("undo");
  // The undo follows the mouse stroke to page 2 and removes it. No ink may be left, so the open
  // board stroke must not come along.
  expect([await label(), await inked()]).toEqual(["2 / 3", 0]);
  await boards.draw(left, { line: line([0.5, 0.5]) });
  await press("prevPage");
  // The stroke ends at 0.5, which is x 480, so it has survived on page 1 while another page was
  // shown.
  expect((await ink()).right).toBeGreaterThan(470);
});

test("a board pulled in the middle of a stroke leaves a whole stroke, and writes on there when it is back", async () => {
  const pages = await page.locator("#page-label").textContent();
  await boards.draw(left, { line: line([0.2, 0.5], [0.8, 0.5]), stays: true });
  await boards.unplug(left);
  await boards.unplug(right);
  await page.locator("#hid-chrome").waitFor({ state: "hidden" });
  // No pen lift was sent, so these edges show that the part drawn before the unplugging was
  // finished and kept, from x 192 to 768.
  const stroke = await ink(0, 960);
  expect(stroke.left).toBeLessThan(196);
  expect(stroke.right).toBeGreaterThan(760);
  await boards.plug(left);
  await boards.plug(right);
  await page.locator("#hid-chrome").waitFor();
  await boards.draw(left, { line: line([0.2, 0.3], [0.8, 0.3]) });
  await expect.poll(async () => (await ink(0, 960)).top).toBeLessThan(435);
  // The new line lies at y 432, above the old one at 540. An unchanged bottom edge shows that the
  // old stroke is still there.
  expect((await ink(0, 960)).bottom).toBe(stroke.bottom);
  expect(await page.locator("#page-label").textContent()).toBe(pages);
});

test("the keys on a board act on the page", async () => {
  const badge = page.locator(".hid-badge");
  await boards.press(left, keys.lock);
  await expect.poll(() => badge.getAttribute("class")).toContain("locked");
  await boards.draw(left, { line: line([0.2, 0.5], [0.4, 0.5]) });
  await boards.press(left, keys.lock);
  await expect.poll(() => badge.getAttribute("class")).not.toContain("locked");
  await boards.press(right, keys.zoom);
  await boards.draw(right, { line: line([0.4, 0.5], [0.6, 0.5]) });
  await expect.poll(inked).toBeGreaterThan(100);
  const { left: start, right: end } = await ink();
  // Zoomed, the right board spans the full 1920 dip: 0.4 gives 768 and 0.6 gives 1152. Ink from
  // the locked left board would have moved the left edge, so this also proves that the lock held.
  expect(Math.abs(start - 768)).toBeLessThanOrEqual(4);
  expect(Math.abs(end - 1152)).toBeLessThanOrEqual(12);
  await boards.press(right, keys.zoom);
  // Back in the full view the same stroke lies in the right half, from 960 + 0.4 × 960 = 1344.
  await expect.poll(async () => (await ink()).left).toBeGreaterThan(1300);
});

test("whoever writes at the screen keeps the view from moving on, and draws no line across it when a key does", async () => {
  // The clip path is empty in the full view and set while zoomed to one board, so it tells when a
  // zoom key has taken effect.
  const view = () => page.locator("canvas#dry").evaluate((layer) => layer.style.clipPath);
  await boards.press(left, keys.zoom);
  await expect.poll(view).not.toBe("");
  await page.mouse.move(400, 540);
  await page.mouse.down();
  await page.mouse.move(600, 540, { steps: 10 });
  // Writing on the other board would move the view there, were the mouse not down at the screen.
  await boards.draw(right, { line: line([0.4, 0.5], [0.6, 0.5]) });
  await page.mouse.move(800, 540, { steps: 10 });
  // The key ends the zoom in the middle of the mouse stroke, so the same pointer place now means
  // another place on the page.
  await boards.press(left, keys.zoom);
  await expect.poll(view).toBe("");
  await page.mouse.move(900, 540, { steps: 10 });
  await page.mouse.up();
  await expect.poll(async () => (await ink(960)).count).toBeGreaterThan(100);
  // Zoomed, the mouse went from 400 to 800, which is 200 to 400 on the page; after the key it drew
  // from 800 to 900. A line joining the two would push the first right edge to 459, far beyond the
  // tolerance of 16.
  for (const [from, to] of [
    [200, 400],
    [800, 900],
  ] as const) {
    const { left: start, right: end } = await ink(from - 100, to + 60);
    expect(Math.abs(start - from)).toBeLessThanOrEqual(16);
    expect(Math.abs(end - to)).toBeLessThanOrEqual(16);
  }
});

test("the view goes on to whoever writes, though a text was left open at the screen and a finger's lift was never told", async () => {
  await boards.press(left, keys.zoom);
  await expect.poll(() => page.locator("canvas#dry").evaluate((layer) => layer.style.clipPath)).not.toBe("");
  await page.mouse.move(400, 540);
  await page.mouse.down();
  await page.locator("[data-command=text]").first().dispatchEvent("click");
  await page.keyboard.type("Mitosis");
  // If the view has moved to the right board, this stroke shows from 768 to 1152, inside the
  // measured 700 to 1220. In the full view it would begin at 1344.
  const write = () => boards.draw(right, { line: line([0.4, 0.5], [0.6, 0.5]) });
  await write();
  // Gives the page a frame to paint, so that the count of 0 below is not read too early.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect((await ink(700, 1220)).count).toBe(0);
  // Each try writes again, because the view does not follow the first stroke but a later one.
  await expect.poll(() => write().then(async () => (await ink(700, 1220)).count)).toBeGreaterThan(100);
  await page.mouse.up();
  await press("undo");
  await press("undo");
  await press("pen");
  // The key toggles, so this leaves the full view that the next tests measure in.
  await boards.press(left, keys.zoom);
});

test("a colour key gives the pen, and ends nothing that somebody at the screen drags or types meanwhile", async () => {
  const begin = async (y: number) => {
    await page.mouse.move(400, y);
    await page.mouse.down();
    await page.mouse.move(500, y + 20, { steps: 10 });
  };
  const end = async (y: number) => {
    await page.mouse.move(600, y + 40, { steps: 10 });
    await page.mouse.up();
  };
  // Looks at the middle of the mouse's slanted line, which runs from (400, y) to (600, y + 40),
  // clear of the board ink near x 800.
  const drawn = async (y: number) => (await ink(410, 590, y - 5, y + 45)).count;
  /** What is written on the board after the key has reached the page after it. */
  async function pressRed(y: number): Promise<void> {
    await boards.press(left, keys.red);
    await boards.draw(left, { line: line([0.8, y], [0.9, y]) });
    await expect
      .poll(async () => (await ink(740, 900, 260 + y * 540, 280 + y * 540)).count)
      .toBeGreaterThan(50);
  }
  await begin(300);
  await end(300);
  await press("eraser");
  // The key replaces the eraser with the pen. Without that, the next drag would leave no ink at
  // 400 and could rub some out.
  await pressRed(0.1);
  await begin(400);
  await end(400);
  expect(Math.min(await drawn(300), await drawn(400))).toBeGreaterThan(100);

  await press("more");
  await press("shapes");
  await page.locator("[data-kind=rectangle]").first().click();
  await begin(500);
  // Pressed with the rectangle half dragged; the shape must still be finished when the mouse is
  // released.
  await pressRed(0.2);
  await end(500);
  expect(await drawn(500)).toBeGreaterThan(100);

  await press("more");
  await press("text");
  // However long he thinks what to write.
  await page.evaluate(() => {
    // The clock is bound because it cannot be called apart from its object, and kept so that the
    // replacement does not call itself. The page lives on, so later tests run with the shifted
    // clock too.
    const now = performance.now.bind(performance);
    performance.now = () => now() + 60_000;
  });
  // There is no page before the first one.
  await boards.press(left, keys.prevPage);
  await pressRed(0.3);
  await page.keyboard.type("Look here");
  // The typed words reach the field only if neither key has closed it or taken its focus.
  expect(await page.locator("#page-text-edit").inputValue()).toBe("Look here");
  await press("undo");
  await press("undo");
  await press("pen");
});

test("a region boxed on one board waits for its question while people write on the other, also under its menu", async () => {
  const snip = page.locator("#ai-snip");
  const cancel = snip.locator(".ai-snip-actions button").last();
  await press("ai");
  await snip.waitFor();
  await boards.draw(left, { line: line([0.8, 0.3], [0.95, 0.5]) });
  const { y, height } = (await cancel.boundingBox())!;
  const middle = y + height / 2;
  // Turns the button's height on the page into a fraction of the right board, so the line starts
  // beneath the menu. It runs from x 979 to 1344, which the two checks below confirm at both ends.
  await boards.draw(right, { line: line([0.02, (middle - 270) / 540], [0.4, 0.9]) });
  await expect.poll(async () => (await ink(960)).right).toBeGreaterThan(1330);
  expect((await ink(960)).left).toBeLessThan(1000);
  expect(await cancel.isVisible()).toBe(true);
  // It lies beyond the left board.
  await cancel.click();
  await snip.waitFor({ state: "hidden" });
  // The box drawn on the left board marked a region, so it must not have left ink.
  expect(await ink(0, 960)).toMatchObject({ count: 0 });
});

test("what a key puts aside flies into the list of pages", async () => {
  await boards.draw(left, { line: line([0.2, 0.5], [0.8, 0.5]) });
  const pages = await page.locator("#page-label").innerText();
  await boards.press(left, keys.saveSlot);
  const flight = page.locator("#board-collect canvas");
  // The canvas has to be seen before its vanishing counts, as waiting for hidden alone would pass
  // before the flight begins.
  await flight.waitFor();
  await flight.waitFor({ state: "hidden" });
  expect(await page.locator("#page-label").innerText()).not.toBe(pages);
  expect(await page.locator(".page-card canvas").nth(1).isVisible()).toBe(true);
});

test("the page keys rest while the board is on the desktop", async () => {
  const label = page.locator("#page-label");
  await press("newPage");
  const last = await label.textContent();
  await press("desktop");
  await expect.poll(() => started.program.state(page)).toBe("minimized");
  await boards.press(left, keys.prevPage);
  // Comes after the other key, and brings the board back.
  await boards.press(left, keys.lock);
  await started.program.board();
  // Both keys have been handled by now, so an unchanged label means that the page key was ignored.
  expect(await label.textContent()).toBe(last);
  // Takes back the lock set by the key that woke the board, then shows that the same page key
  // works again.
  await boards.press(left, keys.lock);
  await boards.press(left, keys.prevPage);
  await expect.poll(() => label.textContent()).not.toBe(last);
});

test("boards get their places by being touched, while another board answers nothing", async () => {
  await boards.silence(left);
  await press("menu");
  await press("softwareSettings");
  await page.locator("#settings-panel .choice label").nth(1).click();
  await page.locator(".layout-card").nth(3).click();
  await page.locator(".layout-slot button").nth(1).click();
  await page.locator("#prompt-backdrop").waitFor();
  // For 250 ms a touch still belongs to what was done before the question.
  await page.waitForTimeout(300);
  await boards.draw(right, { line: line([0.5, 0.5], [0.51, 0.5]) });
  // The touched board takes the new place, while the silent one keeps position 1.
  await expect.poll(() => boards.positions()).toEqual([1, 8]);
  await boards.draw(right, { line: line([0.2, 0.5], [0.8, 0.5]) });
  // The line now shows from x 192 to 768 at y 810, so the right board writes in the lower left
  // quarter of the page.
  await expect.poll(async () => (await ink(180, 780, 800, 820)).count).toBeGreaterThan(1000);
});

test("no board is open when the program ends", async () => {
  // Ends the program that the tests above share, so nothing that needs it can follow.
  await started.program.quit();
  expect(await started.program.exited).toBe(0);
});
