/*
 * Drives the tool's advanced tab through its real page and compares what the page shows with what
 * the page's bridge reports. The first test runs one long sequence on the simulator: setup, a
 * recording and its files, then an update. It builds up state as it goes, so its blocks can't be
 * reordered: the recording mine.dat, for example, later serves as the dropped file that is no
 * image. The second test works on one frame that starts in its bootloader, and changes that
 * frame's state step by step by pulling, plugging and updating it.
 */
import { statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { firmwareImage } from "../boards/firmware.ts";
import { dismiss } from "./notices.ts";
import { startTool } from "./tool.ts";

/**
 * Whole step texts are compared, so the blanks and dots count as much as the words.
 */
const completed = "Firmware update completed  . . .";
const reached = (page: Page) => page.locator(".step.go").allTextContents();
/**
 * The name goes into the selector without quotes, so it has to be a plain word. With nothing
 * checked the locator waits and times out instead of giving null.
 */
const chosen = (page: Page, name: string) => page.locator(`[name=${name}]:checked`).getAttribute("value");

test("with the simulator: setup is kept, data is read and saved, and an image runs to its end", async () => {
  const tool = await startTool({ language: "en" });
  const { page, program } = tool;
  const inHome = (name: string) => join(program.folders.home, name);
  // Asks through the page's bridge, so the expectations don't rest on what the form controls
  // happen to show.
  const setup = () => page.evaluate(() => window.vexilo!.setup.get());
  await page.locator("#conn-dot.on").waitFor();
  await page.click("[data-tab=advanced]");

  await page.click("[data-adv=setup]");
  await expect.poll(() => page.inputValue("#vid")).toBe("1101");
  await page.check("[name=rotation][value='1']");
  await page.check("[name=uart][value=native]");
  await page.check("#setup-mirror");
  await page.selectOption("#uart-width", "8.0");
  // The lock brings a question. Escape refuses it and must leave the box unchecked; the second
  // click goes through and ends in lockTouchMode 1.
  await page.click("#setup-lock");
  await page.keyboard.press("Escape");
  expect(await page.isChecked("#setup-lock")).toBe(false);
  await page.click("#setup-lock");
  await dismiss(page, "Multi-touch mode: cannot be used on XP and other single-touch systems!");
  // The form's strings arrive as numbers: "8.0" becomes 8 and rotation '1' becomes 1. No step
  // above sets usbWidth, so its 6 shows that choosing the one width leaves the other alone.
  await expect
    .poll(setup)
    .toMatchObject({ rotation: 1, reverse: true, uartMode: 4, uartWidth: 8, usbWidth: 6, lockTouchMode: 1 });
  // Choosing this touch mode also takes the lock back: lockTouchMode is expected to be 0 below
  // although nobody clicks the lock again.
  await page.check("[name=touch][value=s]");
  await page.check("#setup-rejection");
  await page.check("#black-touch");
  expect(await page.textContent("#black-touch-tip")).toBe("(Black Border OFF)");
  await expect
    .poll(setup)
    .toMatchObject({ touchMode: 2, lockTouchMode: 0, rejectionEn: true, inkEn: false, blackTouchEn: true });

  for (const [vid, pid, notice] of [
    ["12G4", "0100", "Invalid VID format. Enter 4 hex digits."],
    ["1101", "ffff", "Invalid PID format. Enter 4 hex digits."],
  ] as const) {
    // Each row has one bad value, which decides the notice. "12G4" fails by its G; "ffff" is four
    // hex digits and is refused all the same.
    await page.fill("#vid", vid);
    await page.fill("#pid", pid);
    await page.click("#vid-ok");
    await dismiss(page, notice);
  }
  // Leaving the setup and coming back reads it anew, so the refused "ffff" must give way to the
  // stored 0100, while the accepted rotation stays.
  await page.click("[data-adv=analysis]");
  await page.click("[data-adv=setup]");
  await expect.poll(() => page.inputValue("#pid")).toBe("0100");
  expect(await chosen(page, "rotation")).toBe("1");

  await page.click("[data-adv=analysis]");
  await page.click("#an-save");
  await dismiss(page, "Please read data first");
  await page.click("#an-read");
  const draw = await tool.drawPage();
  expect(await page.textContent("#an-file")).toMatch(/^\d{8}_\d{6}_C\.dat$/);
  // Closing the drawing window ends the recording. The poll after it waits for that, because the
  // file size is compared with the frame count below and the count must not grow any more.
  await program.close(draw);
  await expect
    .poll(() => page.evaluate(() => window.vexilo!.analysis.get("session")))
    .toMatchObject({ session: { active: false } });
  program.choose(inHome("mine.dat"));
  await page.click("#an-save");
  await expect.poll(() => page.textContent("#an-file")).toBe("mine.dat");
  // The file has 512 bytes and then 64 for each counted frame: 10 frames would make 512 + 640 =
  // 1152.
  expect(statSync(inHome("mine.dat")).size).toBe(512 + 64 * Number(await page.textContent("#an-frames")));
  // mine.dat is a file, so nothing can be created below it, and the failure takes the place of the
  // file name.
  program.choose(inHome("mine.dat/below.dat"));
  await page.click("#an-save");
  await expect.poll(() => page.textContent("#an-file")).toBe("Failed to create file!");

  // No image has been chosen yet, so the shortcut's update has to end in an error step.
  await page.keyboard.press("Alt+KeyX");
  await expect.poll(() => page.locator(".step.err:visible").textContent()).toMatch(/does not exist/);
  // The 150 characters of padding force the shown name to be cut at its front, and the capital
  // .BIN must count as an image too.
  const image = inHome(`${"long ".repeat(30)}image.BIN`);
  writeFileSync(image, firmwareImage().file);
  const protocol = await page.context().newCDPSession(page);
  // The recording is dropped after the image and must not replace it: the name shown below is
  // still that of the image.
  for (const file of [image, inHome("mine.dat")]) {
    for (const type of ["dragEnter", "dragOver", "drop"] as const) {
      const data = { items: [], files: [file], dragOperationsMask: 1 };
      await protocol.send("Input.dispatchDragEvent", { type, x: 900, y: 800, data });
    }
  }
  await expect.poll(() => page.textContent("#firm-name")).toMatch(/….* long image\.BIN$/);
  // The earlier error must be gone by the end, and the steps must stand in exactly this order with
  // none besides them.
  await page.click("#firm-start");
  await expect
    .poll(() => reached(page))
    .toEqual([
      "Detecting device  . . .",
      "The device is connected, BOOTLOAD version:0x1606-0001  . . .",
      "Firmware matched successfully  . . .",
      "Updating firmware to the device  . . .",
      completed,
    ]);
  expect(await page.textContent("#firm-progress")).toBe("100%");

  await page.click("[data-adv=setup]");
  // Answered after the page's own question, so the fields are filled by then.
  await setup();
  await page.check("[name=internet][value=right]");
  await page.click("#net-ok");
  // Detecting the device again before asking shows that the choice outlasts a new connection.
  await page.evaluate(() => window.vexilo!.device.redetect());
  await expect.poll(setup).toMatchObject({ internetRadio: 2 });
  await page.fill("#vid", "1ff7");
  await page.click("#vid-ok");
  await dismiss(page, "Successfully saved to device");
});

test("a frame in its bootloader is updated through a broken write, and a pulled one refuses its setup", async () => {
  // This frame starts in its bootloader and isn't connected, so the test waits for the status pill
  // and not for the lit connection dot.
  const tool = await startTool({ language: "en", frames: [{ stuck: true }] });
  const { page, program, frames } = tool;
  const path = join(program.folders.home, "image.bin");
  writeFileSync(path, firmwareImage().file);
  program.choose(path);
  await page.locator("#status-pill").waitFor();
  // The shortcut opens the file question. Its answer was laid ready by choose() above, which
  // therefore has to come first.
  await page.keyboard.press("Alt+KeyZ");
  await expect.poll(() => page.getAttribute("#firm-name", "title")).toBe(path);

  // The break has to be arranged before the update starts. The tool then falls back to detecting
  // with one rewrite counted, and plugging the frame in lets the same update finish without an
  // error step.
  await frames.pullAtPacket(0, 5);
  await page.click("#firm-start");
  await expect
    .poll(() => page.evaluate(() => window.vexilo!.firm.status()))
    .toMatchObject({ phase: "detect", rewriteTimes: 1 });
  await frames.plug(0);
  await expect.poll(() => reached(page)).toContain(completed);
  expect(await page.locator(".step.err").count()).toBe(0);

  // After a wrong file the frame runs its application again.
  const connect = () =>
    page.evaluate(async () => (await window.vexilo!.device.connect("/dev/hidraw1&col03")).ok);
  await expect.poll(connect).toBe(true);
  // The same path gets new content and isn't chosen again, so the update must read the file when
  // it starts. The foreign hardware name ends it in a single error.
  writeFileSync(path, firmwareImage({ hardware: "XY" }).file);
  await page.click("#firm-start");
  await expect.poll(() => page.locator(".step.err").allTextContents()).toHaveLength(1);
  await expect.poll(connect).toBe(true);
  writeFileSync(path, firmwareImage().file);

  // A connected frame is disconnected by its update, whose result stands all the same, also in another language.
  await page.click("#firm-start");
  await page.locator("#conn-dot:not(.on)").waitFor();
  await expect.poll(() => reached(page)).toContain(completed);
  await tool.setLanguage("de");
  await expect.poll(() => page.textContent("#step-done")).toMatch(/abgeschlossen/);
  // Back to English, because the notices below are looked up by their English text.
  await tool.setLanguage("en");

  await expect.poll(connect).toBe(true);
  await page.click("[data-adv=setup]");
  // The filled field shows that the setup has been read. Unplugging before that would test a
  // failed reading and not a refused change.
  await expect.poll(() => page.inputValue("#uart-width")).toBe("6.0");
  await frames.unplug(0);
  await expect.poll(() => reached(page)).toEqual([]);
  // The click can't reach the frame, so after the notice the choice must jump back to the stored
  // 0.
  await page.click("[name=rotation][value='2']");
  await dismiss(page, "Failed to set rotation");
  expect(await chosen(page, "rotation")).toBe("0");
  await page.click("[data-adv=setup]");
  await dismiss(page, "Could not read device config. Connect the device first.");

  // Nothing is there that could be meant, nor will what comes later be.
  await page.keyboard.press("Alt+KeyX");
  await expect.poll(() => reached(page)).toContain("Device connection error, please try again.");
});
