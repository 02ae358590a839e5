/*
 * Checks that presses made while earlier work is unfinished have no effect, for file dialogs, for
 * a write to the frame and for the calibration window. The work is held open on purpose: a file
 * dialog waits until the test chooses a file, and the calibration window until Escape. What counts
 * is the number of dialogs and commands, or the tabs that are still on.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { dismiss } from "./notices.ts";
import { startTool } from "./tool.ts";

test("a second press does nothing while the first one's work is under way", async () => {
  const { page, program, frames } = await startTool({ language: "en", frames: [{}] });
  const file = join(program.folders.home, "image.bin");
  writeFileSync(file, "");
  await page.locator("#conn-dot.on").waitFor();
  await page.click("[data-tab=advanced]");

  // The dialog is answered only after all three presses, so the later ones surely fall into the
  // time when it is open.
  await page.dblclick("#firm-browse");
  await page.keyboard.press("Alt+Z");
  program.choose(file);
  await expect.poll(() => page.getAttribute("#firm-name", "title")).toBe(file);
  expect(program.questions).toHaveLength(1);
  await page.click("[data-adv=analysis]");
  await page.click("#an-usb");
  await page.dblclick("#usb-open");
  program.choose(file);
  await page.getByText(`Open selected: ${file}`).waitFor();
  await page.keyboard.press("Escape");
  expect(program.questions).toHaveLength(2);

  await page.click("[data-adv=setup]");
  await expect.poll(() => page.inputValue("#vid")).toBe("1101");
  await page.fill("#pid", "0102");
  await page.dblclick("#vid-ok");
  await dismiss(page, "Successfully saved to device");
  const written = (await frames.commands(0)).filter((command) => command.startsWith("fda305"));
  expect(written).toHaveLength(1);
});

test("the test window takes no press from Calibrate on until the calibration window has closed", async () => {
  const tool = await startTool({ language: "en", frames: [{}] });
  const { page } = tool;
  await page.locator("#conn-dot.on").waitFor();
  await page.click("[data-tab=advanced]");
  await page.click("[data-adv=calib]");
  await expect.poll(() => page.textContent("#cal-dev")).toBe("64-36");
  // The places are measured beforehand because a click by selector would wait until the element
  // takes presses again. The bare mouse clicks land at once, 9 pixels inside each corner.
  const [button, tab] = await Promise.all(
    ["#cal-go", "#cal-tab-9"].map(async (selector) => (await page.locator(selector).boundingBox())!),
  );
  for (const { x, y } of [button!, tab!]) await page.mouse.click(x + 9, y + 9);
  await page.keyboard.press("Alt+Q");
  const screen = await tool.calibPage();
  await screen.locator("[data-mode='2']").waitFor();
  expect(await page.locator(".tab.on, .cal-tab.on").allTextContents()).toEqual(["Advanced", "2 Point"]);

  // The window may close before the key press is answered, which would reject; the poll below
  // decides whether it has closed.
  await screen.keyboard.press("Escape").catch(() => {});
  await expect.poll(() => screen.isClosed()).toBe(true);
  await page.click("#cal-tab-9");
  await expect.poll(() => page.locator(".cal-tab.on").allTextContents()).toEqual(["9 Point"]);
});
