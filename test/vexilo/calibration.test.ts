/*
 * Runs the calibration windows from the page that opens them to the data they leave behind.
 * Helpers open a window, hold the mouse at its targets and close it, and each test then compares
 * the page's text with the frame's own state. The first test takes every kind of window to its end
 * on the simulator. The second makes a frame refuse commands or vanish, and checks that unsaved
 * points are never shown as saved and that each window can still be left. Points are written in
 * hex on a scale of 4096 across the display.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { Place } from "../support/hands.ts";
import { colorsAt, useFingers } from "./fingers.ts";
import { startTool, type Tool } from "./tool.ts";

const display = { width: 1920, height: 1080 };
/**
 * Hex pairs, clockwise from the upper left: 80 is 128 and F80 is 3968, so each point lies 128
 * inside a range of 4096.
 */
const defaults4 = "(80,80)(F80,80)(F80,F80)(80,F80)";

async function showCalibrationPage({ page }: Tool) {
  await page.locator("#conn-dot.on").waitFor();
  await page.click("[data-tab=advanced]");
  await page.click("[data-adv=calib]");
  // Gives back an unfinished expectation. The caller adds the matcher and has to await it, or
  // nothing is checked.
  return (id: string) => expect.poll(() => page.textContent(`#${id}`));
}

async function openScreen(tool: Tool, button: string): Promise<Page> {
  await tool.page.click(button);
  const screen = await tool.calibPage();
  // The places pressed later are pixels of the full display, so they'd miss their targets while
  // the window is still growing.
  await screen.waitForFunction((width) => innerWidth === width, display.width);
  await screen.locator(".stage[data-mode]").waitFor();
  return screen;
}

/** Holds the mouse at each place until its point is taken; the last one brings the question. */
async function holdAt(screen: Page, ...places: Place[]): Promise<void> {
  for (const [step, place] of places.entries()) {
    await screen.mouse.move(...place);
    await screen.mouse.down();
    // With two places the first waits for step 1. The last one has no further step, so there the
    // question's button ends the wait. The mouse is released only after that, because a point is
    // taken from a press that is held.
    await screen.locator(`[data-step="${step + 1}"], #cal-yes`).waitFor();
    await screen.mouse.up();
  }
}

/** The window may be gone before the press is confirmed. */
async function closeBy(screen: Page, press: () => Promise<void>): Promise<void> {
  await press().catch((error) => {
    // An error is swallowed only if the window really closed. A button that is missing from an
    // open window still fails the test.
    if (!screen.isClosed()) throw error;
  });
  await expect.poll(() => screen.isClosed()).toBe(true);
}
const closeWith = (screen: Page, button: string) => closeBy(screen, () => screen.click(button));

test("the point screens, pressure and area run to their ends", async () => {
  const tool = await startTool({ language: "en", display });
  const { page } = tool;
  const text = await showCalibrationPage(tool);
  await text("cal-dev").toBe("64-36");
  expect(await page.isVisible("#cal-win10")).toBe(false);
  expect(await page.isDisabled("#cal-pressure-export")).toBe(true);

  let screen = await openScreen(tool, "#cal-go");
  // Both places lie an eighth from the edges: 240 / 1920 and 135 / 1080 are 1/8, and 4096 / 8 =
  // 512 is the 200 below. The other corner gives 7/8, which is 3584 or E00.
  await holdAt(screen, [240, 135], [1680, 945]);
  await closeWith(screen, "#cal-yes");
  await text("cal-data").toBe("200-200-E00-E00");

  await page.click("#cal-tab-4");
  await text("cal-data").toBe(defaults4);
  // The first corner is pressed off its target on purpose. 120 / 1920 * 4096 = 256 is 100 in hex,
  // and 68 / 1080 * 4096 = 257.9 is cut to 257, which is 101. The second falls on F80,80 like the
  // default.
  const corners: Place[] = [
    [120, 68],
    [1860, 34],
    [1860, 1046],
    [60, 1046],
  ];
  // Asks for the points in use at this moment, which can differ from those last saved while a
  // window is open.
  const inForce = () => page.evaluate(() => window.vexilo?.calib.set("refreshData", { modeKey: "4" }));
  screen = await openScreen(tool, "#cal-go");
  // Who presses the second corner twice is led around once more.
  await holdAt(screen, corners[0]!, corners[1]!, corners[1]!);
  // The mouse still rests on the second corner, so this is the fourth press. It must lead back to
  // step 0 and not to the question; holdAt would wait for the wrong thing here.
  await screen.mouse.down();
  await screen.locator('[data-step="0"]').waitFor();
  await screen.mouse.up();
  expect(await inForce()).toMatchObject({ line1: defaults4 });
  await holdAt(screen, ...corners);
  await closeWith(screen, "#cal-yes");
  await text("cal-data").toMatch(/^\(100,101\)\(F80,80\)/);

  // Escape cancels the question, and Exit asks it again. Between them points are taken through the default data.
  screen = await openScreen(tool, "#cal-go");
  await holdAt(screen, ...corners);
  // While the question is open the new points are already in use, so they can be tried out. Escape
  // has to bring the default ones back before the next point is taken.
  expect(await inForce()).not.toMatchObject({ line1: defaults4 });
  await screen.keyboard.press("Escape");
  await screen.locator('[data-step="0"]').waitFor();
  expect(await inForce()).toMatchObject({ line1: defaults4 });
  await screen.click("#cal-exit");
  // No doesn't return to the points saved before this window was opened but leaves the default
  // ones.
  await closeWith(screen, "#cal-no");
  await text("cal-data").toBe(defaults4);

  await page.click("#cal-tab-9");
  await page.click("#cal-win10");
  screen = await openScreen(tool, "#cal-go");
  await expect.poll(() => colorsAt(screen, [320, 180])).toEqual(["240,64,30"]);
  await tool.setLanguage("zh");
  await expect.poll(() => screen.textContent(".cal-tip")).toMatch(/横屏/);
  // Eight places around the edge, then the centre. Only the second is off its target: 990 / 1920 *
  // 4096 = 2112 is the 840 in the result, where 960 would give 800. The sixths come out as 2AA and
  // D55.
  await holdAt(
    screen,
    [320, 180],
    [990, 180],
    [1600, 180],
    [1600, 540],
    [1600, 900],
    [960, 900],
    [320, 900],
    [320, 540],
    [960, 540],
  );
  await closeWith(screen, "#cal-yes");
  await text("cal-data2").toBe("(800,800)(2AA,800)(840,2AA)(D55,800)(800,D55)");

  screen = await openScreen(tool, "#cal-pressure");
  const fingers = await useFingers(screen);
  const squares = () => expect.poll(() => colorsAt(screen, [120, 120], [240, 120]));
  const [green, grey] = ["92,193,24", "185,189,191"];
  await fingers("touchStart", { 0: [140, 120] });
  // The finger ends near the first square, which must turn green while its neighbour stays grey.
  await fingers("touchMove", { 0: [122, 120] });
  await squares().toEqual([green, grey]);
  await fingers("touchEnd");
  await screen.click("#cal-restart");
  await squares().toEqual([grey, grey]);
  await closeWith(screen, "#cal-exit");

  await page.click("#cal-area");
  expect(await page.inputValue("#area-width")).toBe("1890");
  await page.fill("#area-width", "2000.5");
  // An emptied field counts as 0, and the fraction of the width is kept. The height and the other
  // shift aren't touched and keep their values.
  await page.fill("#area-shiftX", "");
  await page.click("#area-ok");
  await expect
    .poll(() => page.evaluate(() => window.vexilo?.calib.set("getArea")))
    .toEqual({ ok: true, width: 2000.5, height: 1062, shiftX: 0, shiftY: 20 });
});

test("what the frame doesn't store never looks stored, and a pulled frame leaves a way out", async () => {
  const tool = await startTool({ language: "en", display, frames: [{}] });
  const { page, frames } = tool;
  const text = await showCalibrationPage(tool);
  // The handle keeps the list alive in the page, so closings that happen later are still found
  // when it is read near the end.
  const saved = await page.evaluateHandle(() => {
    const flags: boolean[] = [];
    window.vexilo?.onCalibClosed((closed) => flags.push(closed.saved));
    return flags;
  });
  // The frame keeps quiet on commands with this beginning and answers the others, so just the
  // saving fails.
  const refuseSaving = () => frames.behave(0, "silent", "fda102");
  async function readFailure(screen: Page): Promise<void> {
    await screen.getByText("Device connection error").waitFor();
    await screen.keyboard.press("Escape");
    // Lets the frame answer again, so that the next attempt in the same window can succeed.
    await frames.behave(0, "answer");
  }

  let screen = await openScreen(tool, "#cal-go");
  const fingers = await useFingers(screen);
  // The position the frame reports is set apart from where the finger touches the page. The saved
  // data must come from the frame: 900,300 and later 400,700.
  await frames.touchRaw(0, { x: 900, y: 300 });
  await fingers("touchStart", { 0: [240, 135] });
  await screen.locator('[data-step="1"]').waitFor();
  // Long enough for a second point, which one press must not take.
  await screen.waitForTimeout(1200);
  await fingers("touchEnd");
  // The same target once more can't be the opposite corner.
  await fingers("touchStart", { 0: [240, 135] });
  await screen.locator('[data-step="0"]').waitFor();
  await fingers("touchEnd");
  await fingers("touchStart", { 0: [240, 135] });
  await screen.locator('[data-step="1"]').waitFor();
  await frames.touchRaw(0, { x: 400, y: 700 });
  // The first finger lies on the old target again while a second touches the opposite one, and
  // that must be enough for the point.
  await fingers("touchStart", { 0: [240, 135], 1: [1680, 945] });
  await screen.locator("#cal-yes").waitFor();
  await fingers("touchEnd");
  await refuseSaving();
  await screen.click("#cal-yes");
  await readFailure(screen);
  // The failed saving has kept the points. Exit asks once more, and Yes stores them ordered by
  // size: 400, 300, 900, 700 are 190, 12C, 384, 2BC.
  await screen.click("#cal-exit");
  await closeWith(screen, "#cal-yes");
  await text("cal-data").toBe("190-12C-384-2BC");

  await page.evaluate(() => window.vexilo?.setup.set("reverse", { reverse: true }));
  screen = await openScreen(tool, "#cal-tab-trim");
  const readout = () => expect.poll(() => screen.textContent("#trim-readout"));
  await readout().toBe("190-12C-384-2BC");
  // With reverse set, this button moves the third number, from 384 to 37F, which is 5 less. After
  // the step is set to 10, the last one goes from 2BC to 2B2.
  await screen.click("#trim-x1l");
  await screen.getByLabel("10").click();
  await screen.click("#trim-y2d");
  await readout().toBe("190-12C-37F-2B2");
  await refuseSaving();
  await screen.click("#trim-save");
  await readFailure(screen);
  await closeWith(screen, "#trim-save");
  await text("cal-data").toBe("190-12C-37F-2B2");
  expect(await page.getAttribute(".cal-tab.on", "id")).toBe("cal-tab-2");

  screen = await openScreen(tool, "#cal-go");
  await closeWith(screen, "#cal-exit");
  await text("cal-data").toBe("200-200-E00-E00");
  const commands = (await frames.commands(0)).map((command) => command.slice(0, 6));
  // What counts is that the last fda104 follows the last fda101. If it were never sent,
  // lastIndexOf would give -1 and the check would fail.
  expect(commands.lastIndexOf("fda104")).toBeGreaterThan(commands.lastIndexOf("fda101"));

  // No point is taken before the frame has its default ones: the first press only sends them again.
  await page.click("#cal-tab-4");
  await text("cal-data").toBe(defaults4);
  // From here the frame ignores the points it is sent, so the window fails right at its start.
  await frames.behave(0, "silent", "fda101");
  screen = await openScreen(tool, "#cal-go");
  await readFailure(screen);
  const sendings = async () => (await frames.commands(0)).filter((each) => each.startsWith("fda101")).length;
  const before = await sendings();
  await screen.mouse.move(300, 300);
  await screen.mouse.down();
  await expect.poll(sendings).toBe(before + 1);
  await screen.mouse.up();
  expect(await screen.getAttribute(".stage", "data-step")).toBe("0");
  await holdAt(screen, [300, 300], [1500, 300], [1500, 900], [300, 900]);
  // Closed from outside, the window leaves no points behind that nobody has saved.
  await tool.program.close(screen);
  await text("cal-data").toBe(defaults4);
  await expect.poll(async () => (await frames.look(0)).calibration.live.cal4[0]).toEqual({ x: 128, y: 128 });

  screen = await openScreen(tool, "#cal-go");
  await frames.unplug(0);
  await screen.getByText("Please connect the device").waitFor();
  // Escape may close the window before the key press is confirmed, which closeBy allows for.
  await closeBy(screen, () => screen.keyboard.press("Escape"));
  await text("cal-err").toBe("Please connect the device");
  expect(await page.isDisabled("#cal-go")).toBe(true);
  // One flag for each of the five windows closed so far: the two saved ones, the one left by Exit,
  // the one closed from outside and the one whose frame was pulled.
  expect(await saved.jsonValue()).toEqual([true, true, false, false, false]);

  // The page's button is disabled without a frame, so the window is opened through the bridge. It
  // must still offer a way out.
  await page.evaluate(() => window.vexilo?.openCalibOverlayWindow({ mode: "9" }));
  screen = await tool.calibPage();
  await screen.getByText("Please connect the device").waitFor();
  await closeWith(screen, "#cal-exit");
});
