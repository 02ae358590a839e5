/*
 * Checks that a late answer from the frame doesn't overwrite what the user has entered in the
 * meantime. For each page one command is left unanswered, values are entered while the tool is
 * still trying, and then the frame answers again. One frame is used throughout, so its list of
 * commands grows over the whole test.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { dismiss } from "./notices.ts";
import { startTool } from "./tool.ts";

const checked = (page: Page, name: string) => page.locator(`[name=${name}]:checked`).getAttribute("value");

test("what is entered while the frame is being read stands", async () => {
  const { page, frames } = await startTool({ language: "en", frames: [{}] });
  const written = async (beginning: string) =>
    (await frames.commands(0)).filter((command) => command.startsWith(beginning)).length;
  /** The frame tells some of what it is asked only after all attempts. */
  async function showSlowly(tab: string, silent: string, enter: () => Promise<void>): Promise<void> {
    // Counted before the tab is clicked, because earlier commands with the same beginning are in
    // the list too.
    const before = await written(silent);
    await frames.behave(0, "silent", silent);
    await page.click(tab);
    // Only once the command has gone out is the reading under way. Entering earlier would miss the
    // very moment this is about.
    await expect.poll(() => written(silent)).toBeGreaterThan(before);
    await enter();
    await frames.behave(0, "answer");
    // Answered after the page's own question.
    await page.evaluate(() => window.vexilo!.setup.get());
  }

  await page.locator("#conn-dot.on").waitFor();
  await showSlowly("[data-tab=hotkey]", "fdab0b", async () => {
    await page.fill("#hk-up", "3");
    await page.check("[value=silk]");
  });
  expect([await page.inputValue("#hk-up"), await checked(page, "hk-mode")]).toEqual(["3", "silk"]);

  await page.click("[data-tab=advanced]");
  await showSlowly("[data-adv=calib]", "fda107", () => page.click("#cal-tab-9"));
  await expect.poll(() => page.evaluate(() => window.vexilo!.calib.get())).toMatchObject({ modeKey: "9" });
  expect(await page.textContent(".cal-tab.on")).toBe("9 Point");

  await page.click("[data-adv=setup]");
  await expect.poll(() => page.inputValue("#uart-width")).toBe("6.0");
  await showSlowly("[data-adv=setup]", "fda8", async () => {
    await page.fill("#pid", "0102");
    await page.check("[name=internet][value=right]");
    await page.selectOption("#uart-width", "8.0");
    await page.check("[name=rotation][value='1']");
  });
  // The width reaches the frame as soon as it is chosen. The PID waits for its button, so it
  // stands just in the form until then.
  await expect.poll(() => page.evaluate(() => window.vexilo!.setup.get())).toMatchObject({ uartWidth: 8 });
  // The VID wasn't touched and must still be filled from the frame, between two fields that keep
  // what was entered.
  expect(await Promise.all(["#vid", "#pid", "#uart-width"].map((field) => page.inputValue(field)))).toEqual([
    "1101",
    "0102",
    "8.0",
  ]);
  expect([await checked(page, "internet"), await checked(page, "rotation")]).toEqual(["right", "1"]);
  await page.click("#vid-ok");
  await dismiss(page, "Successfully saved to device");
  // Counted since the start of the test: the entries alone sent nothing of this kind, and the
  // button sent it once.
  expect(await written("fda305")).toBe(1);
});
