/*
 * Drives the hotkey tab of the test window, once with the tool's simulator and once with a frame
 * below the link. What is entered in the page is then checked where it ends up: in the page again,
 * in the exported file, in the commands that reached the frame, or in the texts the guide paints.
 * Each test is one long run whose later steps build on what earlier ones left, such as the file
 * that is exported, imported and then spoilt.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { dismiss } from "./notices.ts";
import { startTool } from "./tool.ts";

declare global {
  /** What was written on a canvas since it was last painted anew, but for the keys' numbers. */
  var guideTexts: string[];
}

const retry = "Device connection error, please try again.";
const slot = (page: Page, index: number) => page.locator(`.hk-slot[data-index="${index}"]`);
const caps = (page: Page) => page.locator(".keycap").count();
const tips = (page: Page) => page.evaluate(() => guideTexts);
/** The buttons rest until the last one's work is answered; who asks after it is answered after it. */
const answered = (page: Page) => page.evaluate(() => window.vexilo!.hotkey.get());

/**
 * Runs inside the page through evaluate, so it can use nothing from this module's scope. The
 * latest save empties the list and each text filled after it is added, so a test can compare a
 * whole painting with one expected tip. It has to run before the guide paints what a test wants to
 * see.
 */
function watchGuide(): void {
  const surface = CanvasRenderingContext2D.prototype;
  const { save, fillText } = surface;
  globalThis.guideTexts = [];
  surface.save = function () {
    globalThis.guideTexts = [];
    save.call(this);
  };
  surface.fillText = function (text, ...place) {
    if (!/^\d+$/.test(text)) guideTexts.push(text);
    fillText.call(this, text, ...place);
  };
}

/**
 * Fills the boxes in the order of the names and confirms the dialog of one slot; the configuration
 * dialog stays open for confirmConfig. Without the exact match "C" would also find "Ctrl".
 */
async function setCombo(page: Page, index: number, ...names: string[]): Promise<void> {
  await slot(page, index).click();
  for (const [box, name] of names.entries()) {
    await page.locator(".key-box").nth(box).click();
    await page.locator(".pick-list").getByText(name, { exact: true }).click();
  }
  await page.click(".dlg-hkcode .primary");
}

const keyNames = (page: Page) =>
  page.locator(".key-box").evaluateAll((boxes) => boxes.map((box) => (box as HTMLInputElement).value));

async function confirmConfig(page: Page): Promise<void> {
  await page.click(".dlg-hkcfg .primary");
  await page.locator(".dlg-hkcfg").waitFor({ state: "detached" });
}

test("keys are set, kept, exported and imported, and the guide leads through them", async () => {
  const { page, program, setLanguage } = await startTool({ language: "en" });
  const file = join(program.folders.home, "keys.ini");
  await page.click("[data-tab=hotkey]");
  await expect.poll(() => caps(page)).toBe(12);

  await page.fill("#hk-left", "2");
  await page.fill("#hk-up", "1");
  await page.fill("#hk-right", "-3");
  await page.dblclick("#hk-combo");
  await setCombo(page, 0, "Ctrl", "C");
  await confirmConfig(page);
  await page.click("#hk-func");
  await slot(page, 2).click();
  await page.getByText("Red Pen").dblclick();
  // Opened again, the list has to mark the function picked before, and both open layers have to
  // follow the language. Slot 2 reads 01 because numbers start anew on each side: two keys on the
  // left, then the first one above.
  await slot(page, 2).click();
  await setLanguage("de");
  await expect.poll(() => page.textContent(".pick-list [aria-selected=true]")).toBe("5Roter Stift");
  expect(await slot(page, 2).textContent()).toBe("01   Roter Stift");
  await setLanguage("en");
  await page.keyboard.press("Escape");
  await confirmConfig(page);

  // By keyboard alone the first empty box begins at the top of the list, and the next one near the key picked before.
  await page.click("#hk-combo");
  await slot(page, 1).press("Enter");
  // Two steps down from the empty top give Shift. The second box starts near it, so one step down
  // gives Alt, and three steps up lead back past Shift and Ctrl to no key.
  for (const key of ["ArrowDown", "ArrowDown", "Tab", "Tab", "ArrowDown"]) await page.keyboard.press(key);
  expect(await keyNames(page)).toEqual(["Shift", "Alt", "", ""]);
  for (const key of ["ArrowUp", "ArrowUp", "ArrowUp"]) await page.keyboard.press(key);
  expect(await keyNames(page)).toEqual(["Shift", "", "", ""]);
  // Both layers are left without confirming, so Shift must not turn up in slot 1 below.
  for (const key of ["Escape", "Escape"]) await page.keyboard.press(key);
  await page.click("[data-tab=home]");
  await page.click("[data-tab=hotkey]");
  await page.click("#hk-combo");
  await expect
    .poll(() => page.locator(".hk-slot").allTextContents())
    .toEqual(["01   Ctrl + C", "02   ", "01   "]);
  await page.keyboard.press("Escape");

  program.choose(file);
  await page.click("#hk-export");
  await dismiss(page, "Exporting . . .");
  await answered(page);
  const exported = readFileSync(file, "utf8");
  // The -3 typed for the right side counts as 0, which leaves 2 + 1 = 3 keys.
  expect(exported).toContain("LeftNo=2\nRightNo=0\nUpNo=1\n");
  // The part [^[]* can't pass the bracket that opens the next section, so each value is looked for
  // under its own slot.
  expect(exported).toMatch(/\[NO\.00\][^[]*Key1_index=1\nKey1_code=1\nKey2_index=17\nKey2_code=6\n/);
  expect(exported).toMatch(/\[NO\.02\][^[]*ActionId=5\n/);
  expect(program.questions.at(-1)).toMatchObject({ defaultPath: "HotKey_SimTouch-HID.ini" });

  await page.evaluate(watchGuide);
  await page.check("[value=equal-size]");
  await page.click("#hk-cal");
  await expect.poll(() => program.state(page)).toBe("fullscreen");
  const first = "Left 1 hotkey upper-right corner";
  const rest = [
    "Left 1 hotkey center",
    "Left 2 hotkey center",
    "Top 1 hotkey lower-left corner",
    "Top 1 hotkey center",
  ];
  // The doubled last tip shows that one more press at the end changes nothing.
  for (const tip of [first, ...rest, "CAL FINISH", "CAL FINISH"]) {
    await expect.poll(() => tips(page)).toEqual([tip]);
    await page.mouse.click(400, 400);
  }
  await page.locator("#hk-guide").getByText("Reset").click();
  expect(await tips(page)).toEqual([first]);
  await page.locator("#hk-guide").getByText("Exit").click();
  await expect.poll(() => program.state(page)).not.toBe("fullscreen");

  // A frame has no room for more than fifty.
  await page.fill("#hk-down", "60");
  await page.click("#hk-func");
  // Index 49 is the last of fifty, though 2 + 1 + 60 = 63 keys are asked for.
  await slot(page, 49).click();
  expect(await page.locator(".hk-slot").count()).toBe(50);
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");

  program.choose(file);
  await page.click("#hk-import");
  await dismiss(page, "Importing . . .\nkeys.ini");
  await expect.poll(() => caps(page)).toBe(3);
  expect(await page.inputValue("#hk-down")).toBe("0");

  const failures = [
    ["#hk-import", file, "Failed to read configuration"],
    ["#hk-export", join(file, "below-a-file.ini"), "Failed to create file!"],
  ] as const;
  // Has to come after the good import, as it spoils the same file. The export fails because its
  // path treats that file as a folder.
  writeFileSync(file, "a letter");
  for (const [button, path, notice] of failures) {
    program.choose(path);
    await page.click(button);
    await dismiss(page, notice);
  }
});

test("with a frame: keys light up, a guess is not written, and failures show", async () => {
  const { page, frames } = await startTool({ language: "en", frames: [{}] });
  // Returns what the pattern's one group caught, and drops commands that don't match. Two guesses
  // of six, once applied, give "06060000", a byte for each count.
  const sent = async (pattern: RegExp) =>
    (await frames.commands(0)).flatMap((hex) => pattern.exec(hex)?.[1] ?? []);
  const countsWritten = () => sent(/^..ab0b....01(.{8})/);
  const calSwitches = () => sent(/^..ab04....(..)/);
  const lit = () => page.locator(".keycap.on").allTextContents();

  // The frame has twelve keys on the left but doesn't tell, so six on either side are guessed.
  await page.locator("#conn-dot.on").waitFor();
  await frames.behave(0, "silent", "fdab0b");
  await page.click("[data-tab=hotkey]");
  await expect.poll(() => page.inputValue("#hk-right")).toBe("6");
  await frames.behave(0, "silent", "fdab03");
  // Indexes run from 0 across the sides: six keys on the left take 0 to 5, so 7 is the second on
  // the right.
  await frames.touchKey(0, 7, 1);
  await expect.poll(() => page.locator("#keys-right .on").allTextContents()).toEqual(["2"]);
  await frames.touchKey(0, 7, 3);
  await expect.poll(lit).toEqual([]);

  await page.click("#hk-combo");
  await setCombo(page, 0, "Alt");
  // Picking a key must not send the guessed counts; they go out once, with Apply further down.
  expect(await countsWritten()).toEqual([]);
  await page.click(".dlg-hkcfg .primary");
  await dismiss(page, retry);
  // A failed save leaves the dialog open with its entry, so the same choice can be confirmed once
  // the frame answers.
  expect(await slot(page, 0).textContent()).toBe("01   Alt");
  await frames.behave(0, "answer");
  await confirmConfig(page);
  await page.click("#hk-apply");
  await answered(page);
  expect(await countsWritten()).toEqual(["06060000"]);

  await page.evaluate(watchGuide);
  await page.dblclick('.keycap[data-index="7"]');
  await expect.poll(() => tips(page)).toEqual(["Right 2 hotkey upper-left corner"]);
  await page.keyboard.press("Escape");
  await expect.poll(calSwitches).toEqual(["01", "00"]);

  await page.click("#hk-cal");
  await page.locator("#hk-guide").waitFor();
  await frames.unplug(0);
  await expect.poll(() => tips(page)).toContain("No Device Connected");
  await page.keyboard.press("Escape");
  expect(await page.isDisabled("#hk-apply")).toBe(true);

  // What was typed without a frame gives way to what the next one has.
  await page.fill("#hk-left", "1");
  await frames.plug(0);
  await page.evaluate(() => window.vexilo!.device.redetect());
  await expect.poll(() => page.inputValue("#hk-left")).toBe("6");
});
