/*
 * Drives the classroom tools in a window of 1366 by 768 and checks them by their boxes, by single
 * canvas pixels and by the tones they start. One test takes the curtain, the magnifier and the
 * timer in turn, where a line drawn under the curtain later serves as the magnifier's target. The
 * other follows the second board through undo, saving, opening and a restart in the middle of a
 * stroke. Coordinates build on earlier moves, so changing one gesture shifts the numbers after it.
 */
import { join } from "node:path";
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { stopClock } from "../support/clock.ts";
import { along, type Hands, type Place, useHands } from "../support/hands.ts";
import { startProgram } from "../support/program.ts";

const display = { width: 1366, height: 768 };

async function use(hands: Hands, tool: string): Promise<void> {
  await hands.press("more");
  await hands.press(tool);
}

async function boxOf(part: Locator): Promise<number[]> {
  // There is no box for a part that isn't visible, so destructuring throws instead of yielding
  // numbers that could be compared.
  const { x, y, width, height } = (await part.boundingBox())!;
  return [x, y, width, height];
}

async function middleOf(part: Locator): Promise<Place> {
  const [x, y, width, height] = await boxOf(part);
  return [x! + width! / 2, y! + height! / 2];
}

/**
 * The place counts in the canvas's own pixels from its top left corner, not in window coordinates.
 * Only red and alpha are checked, which is enough to tell white ink from an empty spot.
 */
const isInked = (canvas: Locator, place: Place) =>
  canvas.evaluate((layer: HTMLCanvasElement, [x, y]) => {
    const [red, , , alpha] = layer.getContext("2d")!.getImageData(x, y, 1, 1).data;
    return red! > 200 && alpha! > 200;
  }, place);

test("the curtain hides, the magnifier enlarges and the timer counts down aloud", async () => {
  const program = await startProgram({ display });
  const hands = await useHands(await program.board());
  const { page } = hands;

  await use(hands, "curtain");
  const sheet = page.locator(".curtain-sheet");
  // The sheet follows the finger by 400 px and keeps its full height, so its lower part hangs out
  // of the window.
  await hands.touch(
    along([
      [600, 100],
      [600, 500],
    ]),
  );
  expect(await boxOf(sheet)).toEqual([0, 400, 1366, 768]);
  // This line runs 36 px above the sheet's edge, where the board must still take ink. It also
  // passes x 683, the middle of the window, where the lens will stand.
  await hands.pen([600, 364], [760, 364]);
  expect(await hands.ink(683, 364)).toBe("#ffffff");
  await sheet.locator("[data-icon=fullscreen]").click();
  // The button has put the sheet back to the top, so 200 px upward end at -200 and not at 200.
  await hands.touch(
    along([
      [600, 700],
      [600, 500],
    ]),
  );
  await hands.press("more");
  // Escape has to close just the open menu and leave the curtain where it is.
  await page.keyboard.press("Escape");
  expect(await boxOf(sheet)).toEqual([0, -200, 1366, 768]);
  await hands.press("pagePreview");
  const card = await middleOf(page.locator(".page-card"));
  // The topmost element over the preview card's middle is the sheet, so the curtain also hides
  // thumbnails of the pages.
  expect(await page.evaluate((place) => document.elementFromPoint(...place)?.className, card)).toBe(
    "curtain-sheet",
  );
  await hands.press("pagePreview");

  await use(hands, "magnifier");
  expect(await sheet.isVisible()).toBe(false);
  const lens = page.locator(".magnifier-lens");
  // The lens starts centred: (1366 - 192) / 2 = 587 and (768 - 192) / 2 = 288.
  expect(await boxOf(lens)).toEqual([587, 288, 192, 192]);
  // The line lies 20 dip above the lens's middle, and shows 40 above it.
  const inLens = (y: number) => isInked(lens.locator("canvas"), [96, y]);
  // Row 56 is 96 - 40, the enlarged distance. Row 76 is 96 - 20, where the line would be without
  // enlargement.
  expect([await inLens(56), await inLens(76)]).toEqual([true, false]);
  // The finger is far from the lens, which still moves by the same 20 px and brings the line to
  // its middle, row 96.
  await hands.touch(
    along(
      [
        [100, 100],
        [100, 80],
      ],
      5,
    ),
  );
  expect(await inLens(96)).toBe(true);
  // The drag starts at the lower right corner, (587 + 192, 268 + 192), and adds 121 to the width
  // and 100 to the height.
  await hands.touch(
    along([
      [779, 460],
      [900, 560],
    ]),
  );
  expect(await boxOf(lens)).toEqual([587, 268, 313, 292]);
  await page.keyboard.press("Escape");
  expect(await lens.isVisible()).toBe(false);

  // Notes the frequency of each tone that starts in a running audio context, then starts it as
  // usual. The handle refers to the live array, so each jsonValue call reads what has been heard
  // up to then. This must be in place before the timer makes a sound.
  const tones = await page.evaluateHandle(() => {
    const heard: number[] = [];
    const { start } = OscillatorNode.prototype;
    OscillatorNode.prototype.start = function (when) {
      if (this.context.state === "running") heard.push(this.frequency.value);
      start.call(this, when);
    };
    return heard;
  });
  await use(hands, "timer");
  const timer = page.locator("#timer-flyout");
  const step = (place: string, sign: string) => timer.locator(`[data-place=${place}]`).getByText(sign);
  const shown = async () => (await timer.locator(".timer-digit").allTextContents()).join("");
  const digit = timer.locator(".timer-digit").first();
  const digitAt = await boxOf(digit);
  await timer.locator("[data-action=start]").click();
  await expect.poll(() => timer.getAttribute("class")).toContain("compact");
  // The first digit must not jump when the panel shrinks around it.
  expect([await boxOf(digit), (await boxOf(timer))[3]]).toEqual([digitAt, 126]);
  const [x, y] = await middleOf(timer);
  await hands.touch(
    along([
      [x, y],
      [x, y - 380],
    ]),
  );
  expect((await boxOf(timer)).slice(1)).toEqual([0, 580, 126]);
  // The panel opens out downward, and a mode's tab comes to lie under the finger.
  await hands.touch([[x + 80, 85]]);
  await timer.locator("[data-action=fullscreen]").click();
  expect(await page.locator(".timer-large").innerText()).toMatch(/^00:04:\d\d$/);
  // The first Escape leaves the large view only, and the next one closes the panel.
  await page.keyboard.press("Escape");
  expect([await page.locator("#timer-full").isVisible(), await timer.isVisible()]).toEqual([false, true]);
  await page.keyboard.press("Escape");

  await use(hands, "timer");
  // Opened anew, the timer is back at five minutes and doesn't go on with the countdown from
  // before.
  expect(await shown()).toBe("000500");
  // One step down here takes the five minutes to zero and not below, so seven single seconds make
  // 000007.
  await step("minute10", "-").click();
  await step("second1", "+").click({ clickCount: 7 });
  expect(await shown()).toBe("000007");
  // A second that the page sleeps through has no beep.
  const clock = await stopClock(page);
  await timer.locator("[data-action=start]").click();
  await hands.press("desktop");
  await expect.poll(() => program.state(page)).toBe("minimized");
  // Each entry is what one second adds. The first leaves six seconds and adds 40, the next five
  // add 880 each for 5 down to 1, and zero adds two tones. The loop waits for them before it moves
  // the clock on, with the window minimized throughout.
  for (const second of [[40], [880], [880], [880], [880], [880], [523, 784]]) {
    const before = await tones.jsonValue();
    await clock.pass(1000);
    await expect.poll(() => tones.jsonValue()).toEqual([...before, ...second]);
  }
  // One more second after zero must add no tone.
  await clock.pass(1000);
  await expect.poll(() => timer.getAttribute("class")).toContain("finished");
  expect(await tones.jsonValue()).toEqual([40, 880, 880, 880, 880, 880, 523, 784]);
}, 150_000);

test("the second board keeps its pages through undo, a file and a restart", async () => {
  let program = await startProgram({ display });
  let hands = await useHands(await program.board());
  // These helpers read the variable hands at each call, because the restart below replaces it.
  const panel = () => hands.page.locator("#sub-board");
  const act = (action: string) => panel().locator(`[data-action=${action}]`).click();
  const inked = (...place: Place) => isInked(panel().locator("canvas.dry"), place);
  async function expectBothPages(): Promise<void> {
    // The document comes a while after the answer, and closes the second board.
    await expect.poll(hands.counter).toBe("1 / 2");
    await use(hands, "subBoard");
    expect(await panel().locator(".sub-board-counter").innerText()).toBe("2 / 2");
    expect([await inked(100, 100), await inked(100, 200)]).toEqual([false, true]);
    // The first page has its line with the erased gap at 200, the second has only the line at
    // height 200. Going forward again leaves the second page in view, on which the callers' later
    // checks depend.
    await act("prevPage");
    expect([await inked(100, 100), await inked(200, 100), await inked(100, 200)]).toEqual([
      true,
      false,
      false,
    ]);
    await act("nextPage");
  }

  await hands.pen([100, 60], [300, 60]);
  await use(hands, "subBoard");
  const [x, y] = await middleOf(panel().locator("[data-grip=move]"));
  const [left, top] = await boxOf(panel());
  // The grip is dragged by the distance that brings the panel's corner to (500, 100), whatever its
  // first place was. Window point (700, 200) is then (200, 100) in the panel.
  await hands.touch(
    along([
      [x, y],
      [x + 500 - left!, y + 100 - top!],
    ]),
  );
  expect(await boxOf(panel())).toEqual([500, 100, 615, 360]);
  await hands.pen([550, 200], [900, 200]);
  await act("eraser");
  // This pass meets no ink. The touch after it rubs out the line from 200 to 280 in the panel, and
  // a single undo has to bring that whole stretch back.
  await hands.mouse([1000, 300], [1050, 300]);
  await hands.touch(
    along([
      [700, 200],
      [780, 200],
    ]),
  );
  await act("undo");
  expect([await inked(200, 100), await inked(280, 100)]).toEqual([true, true]);
  await act("redo");
  await act("pen");
  await act("newPage");
  await act("frame");
  // The panel began at x 500 before, so this stroke from 50 to 400 reaches it only because the
  // frame action has enlarged it.
  await hands.touch(
    along([
      [50, 200],
      [400, 200],
    ]),
  );
  await act("close");
  // With the panel closed, undo belongs to the first board again and removes its own stroke, not
  // the last one of the second board.
  await hands.press("undo");
  expect(await hands.ink(200, 60)).toBeUndefined();

  const file = join(program.folders.documents, "lesson.quillet");
  async function withFile(command: string, answer: number): Promise<void> {
    program.choose(file);
    await hands.press("menu");
    await hands.press(command);
    await hands.answer(answer);
  }
  // The first board stays empty; its counter tells when the stored document shows.
  await hands.press("newPage");
  await withFile("save", 0);
  // The counter now stands at three pages, so 1 / 2 can't be mistaken for the state before the
  // file was opened.
  await hands.press("newPage");
  await withFile("open", 1);
  await expectBothPages();
  expect(await panel().locator("[data-action=undo]").isDisabled()).toBe(true);

  // A pen writes on beside a palm, and is still down when the program ends.
  const { mouse } = hands.page;
  await mouse.move(50, 300);
  await mouse.down();
  await mouse.move(200, 300);
  await hands.touch([[600, 300]], 20);
  await mouse.move(400, 300);
  // The mouse button is never released, so the stroke has to be stored unfinished.
  await program.quit();
  program = await program.startAgain();
  hands = await useHands(await program.board());
  await hands.answer(0);
  await expectBothPages();
  // 290 lies beyond 200, where the palm came down, so the part written afterwards was kept too.
  // The palm itself left nothing at 600.
  expect([await inked(100, 300), await inked(290, 300), await inked(600, 300)]).toEqual([true, true, false]);
}, 150_000);
