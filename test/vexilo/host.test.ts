/*
 * Follows the host through the bridges of its pages: who holds the frames, how windows open,
 * resize and close, and what happens when a page crashes. The first test passes one frame from the
 * board to the tool and back, then runs an update through a refused close, a crash and a quit. The
 * second does the same round of windows, dialogs and files on the simulator. Pages collect what
 * they are told in window.told, so a listener has to be set before the action it should hear.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { firmwareImage } from "../boards/firmware.ts";
import { startTool } from "./tool.ts";

// The host as the tool's pages find it, asked through their bridge.

declare global {
  interface Window {
    /**
     * Lives in each page separately and exists only after a test has set it there.
     */
    told: unknown[];
  }
}

const heard = (page: Page) => page.evaluate(() => window.told);
const size = (page: Page) => page.evaluate(() => [innerWidth, innerHeight]);
const query = (page: Page) => Object.fromEntries(new URL(page.url()).searchParams);
const phase = (page: Page) => page.evaluate(async () => (await window.vexilo!.firm.status()).phase);
/** The page connects a single frame by itself when it starts. */
const ownConnect = (page: Page) =>
  expect.poll(() => page.evaluate(() => window.vexilo!.device.getState())).toMatchObject({ connected: true });

test("the tool takes the frames from the board and gives them back, also across an update and a quit", async () => {
  const tool = await startTool({ frames: [{ position: 1 }] });
  const { program, board, frames } = tool;
  const firmware = join(program.folders.home, "firmware.bin");
  const image = firmwareImage();
  writeFileSync(firmware, image.file);

  await expect.poll(() => program.state(board)).toBe("minimized");
  // While the tool is open the board still lists the frame, but not as connected.
  expect((await board.evaluate(() => window.api!.refreshBoards())).boards).toMatchObject([
    { connected: false },
  ]);

  await ownConnect(tool.page);
  const connected = await tool.page.evaluate(async () => {
    const { device, column } = window.vexilo!;
    // The list and both listeners come before the new detection, or its messages would be lost.
    window.told = [];
    device.onChanged(({ connected }) => window.told.push(connected));
    device.onReport((report) => window.told.push(report));
    const result = await device.redetect();
    // Touch and lamps are switched off here to see them come back: both are 0 while the tool is
    // open and 1 after it has closed.
    await column.prep({ touchEn: false });
    await column.setLedOnOff(false);
    return result;
  });
  expect(connected).toMatchObject({ ok: true, device: { name: "TF-86" } });
  await frames.touchKey(0, 7, 1);
  await expect
    .poll(() => heard(tool.page))
    .toMatchObject([true, true, { type: "hotkeyStatus", index: 7, status: 1 }]);
  expect(await frames.look(0)).toMatchObject({ touchEn: 0, ledOn: 0 });

  await board.evaluate(() => {
    window.told = [];
    window.api!.onBoardsChanged(({ boards }) => window.told.push(boards.map((card) => card.connected)));
  });
  await tool.close();
  expect(await heard(board)).toEqual([[true]]);
  expect(await frames.look(0)).toMatchObject({ touchEn: 1, ledOn: 1 });
  // A single open handle means that the tool has let go of the frame and the board alone holds it.
  expect(await frames.openHandles()).toBe(1);
  const hasInk = () =>
    board.evaluate(() => {
      const surface = document.querySelector<HTMLCanvasElement>("canvas#dry")!.getContext("2d")!;
      // Any byte that isn't zero in this band counts as ink. The line drawn below runs at half the
      // height, and the check before it makes sure that the band was empty.
      return surface.getImageData(0, 400, 1920, 300).data.some(Boolean);
    });
  expect(await hasInk()).toBe(false);
  await frames.draw(0, {
    line: [
      { x: 0.45, y: 0.5 },
      { x: 0.55, y: 0.5 },
    ],
  });
  await expect.poll(hasInk).toBe(true);

  // Two presses at once open one window, which hears the frame like the first.
  const [page] = await Promise.all([tool.open(), tool.open()]);
  expect(
    page
      .context()
      .pages()
      .filter((each) => each.url().includes("vexilo/")),
  ).toHaveLength(1);
  await ownConnect(page);
  // So slowly that the write outlasts any stall of this test.
  await frames.behave(0, { afterMs: 300 }, "fba002");
  await page.evaluate(async (path) => {
    const { device, firm } = window.vexilo!;
    window.told = [];
    device.onChanged(({ connected }) => window.told.push(connected));
    await device.redetect();
    await firm.start(path);
  }, firmware);
  await expect.poll(() => phase(page)).toBe("sending");
  // First the detection, then the update, which takes the connection away for as long as it lasts.
  expect(await heard(page)).toEqual([true, false]);

  // The frame leaves its bootloader only with all of its firmware, and until then the window shows how far it is.
  await page.evaluate(() => void window.vexilo!.close());
  await page.locator("#adv-firmware.on").waitFor();
  const crashing = await page.context().newCDPSession(page);
  // The crashed page may never confirm the command, so it isn't awaited, and its failure is caught
  // to keep it from failing the test.
  crashing.send("Page.crash").catch(() => {});
  await expect.poll(() => page.isClosed()).toBe(true);
  // The host opens a new window by itself, and this one must show the running update at its
  // sending step, although it didn't start it.
  const anew = await program.page(/vexilo\/index\.html/);
  await anew.locator("#adv-firmware.on #step-send.go").waitFor();
  // Packets are answered faster now, 80 ms instead of 300, since the quit has to last until the
  // firmware is written.
  await frames.behave(0, { afterMs: 80 }, "fba002");
  await program.quit();
  // The last line tells both that no frame was left open and that this one is out of its
  // bootloader.
  expect(program.output()).toContain('frames at the exit: 0 open, [{"inBootloader":false');
});

test("with the simulator: the three windows, their language, their dialogs and an update", async () => {
  const tool = await startTool({ language: "en", uiTest: true, display: { width: 1600, height: 900 } });
  const { program, page } = tool;
  const inHome = (name: string) => join(program.folders.home, name);
  expect(query(page)).toEqual({ lang: "en", uiTest: "1" });
  // The tool's page gets its own bridge and not the board's.
  expect(await page.evaluate(() => [typeof window.api, typeof window.vexilo])).toEqual([
    "undefined",
    "object",
  ]);
  expect(await page.evaluate(() => window.vexilo!.device.redetect())).toMatchObject({
    device: {
      name: "SimTouch-HID",
      fw: "4510 | 0000 | SIM",
      boardX: "[X:64]",
      boardY: "[Y:36]",
      vid: "1101 & 0100",
    },
  });
  await page.evaluate(() => {
    window.told = [];
    window.vexilo!.onDrawClosed(() => window.told.push("draw"));
    window.vexilo!.onCalibClosed((payload) => window.told.push(payload));
  });

  await expect.poll(() => size(page)).toEqual([1600, 900]);
  await page.evaluate(() => window.vexilo!.toggleWorkArea());
  await expect.poll(() => size(page)).toEqual([1100, 760]);
  await page.evaluate(async () => {
    const { enterOverlayFullscreen, leaveOverlayFullscreen } = window.vexilo!;
    // Entering and leaving are counted. The first leave has nothing to undo, and two enters
    // outweigh the one leave after them, so full screen stays until the further leave below.
    for (const step of [
      leaveOverlayFullscreen,
      enterOverlayFullscreen,
      enterOverlayFullscreen,
      leaveOverlayFullscreen,
    ]) {
      await step();
    }
  });
  await expect.poll(() => program.state(page)).toBe("fullscreen");
  await expect.poll(() => size(page)).toEqual([1600, 900]);
  await page.evaluate(() => window.vexilo!.leaveOverlayFullscreen());
  // The window comes back centred: (1600 - 1100) / 2 = 250 pixels from the left.
  const left = (1600 - 1100) / 2;
  await expect.poll(() => page.evaluate(() => [screenX, innerWidth, innerHeight])).toEqual([left, 1100, 760]);
  // The page has its size before the host knows that full screen is over, and only then does the window follow.
  const dragOn = () => page.evaluate(() => window.vexilo!.dragWindow({ x: -20, y: 0 }).then(() => screenX));
  await expect.poll(dragOn).toBe(left - 20);
  await page.evaluate(async () => {
    // An offset counts from where the drag began and not from the last position: after -20 the -50
    // leads to 200, not to 180. Null ends the drag.
    for (const offset of [{ x: -50, y: 0 }, null]) await window.vexilo!.dragWindow(offset);
  });
  await expect.poll(() => page.evaluate(() => screenX)).toBe(left - 50);

  // An overlay that is left before the window has reached full screen.
  await page.evaluate(async () => {
    const { enterOverlayFullscreen, leaveOverlayFullscreen } = window.vexilo!;
    await Promise.all([enterOverlayFullscreen(), leaveOverlayFullscreen()]);
  });

  await page.evaluate(() => window.vexilo!.openDrawWindow());
  const draw = await tool.drawPage();
  await draw.evaluate(() => {
    window.told = [];
    window.vexilo!.onLanguageChange((payload) => window.told.push(payload));
  });
  await tool.setLanguage("zh");
  await expect.poll(() => heard(draw)).toContainEqual({ language: "zh" });
  await tool.setLanguage("en");
  expect(await draw.evaluate(() => window.vexilo!.t("vexilo.usb.saved", "here"))).toBe("Save selected: here");
  // Closing takes the page away under the running call, so an error from it is expected here.
  await draw.evaluate(() => void window.vexilo!.closeDrawWindow()).catch(() => {});
  await expect.poll(() => heard(page)).toEqual(["draw"]);
  // Also settles the overlay left too early above: the window is back at 200 with its old width
  // and not in full screen.
  await expect.poll(() => page.evaluate(() => [screenX, innerWidth])).toEqual([left - 50, 1100]);
  expect(await program.state(page)).toBe("normal");

  await page.evaluate(() => window.vexilo!.openCalibOverlayWindow({ mode: "9", win10: true }));
  let calib = await tool.calibPage();
  expect(query(calib)).toEqual({ lang: "en", mode: "9", win10: "1", uiTest: "1" });
  await calib.evaluate(() => void window.vexilo!.closeCalibOverlayWindow({ saved: true })).catch(() => {});
  await expect.poll(() => calib.isClosed()).toBe(true);
  await page.evaluate(() => window.vexilo!.openCalibOverlayWindow());
  calib = await tool.calibPage();
  // Closed from outside, the window can't pass on a result, and the tool is told that nothing was
  // saved.
  await program.close(calib);
  await expect.poll(() => calib.isClosed()).toBe(true);
  await expect.poll(() => heard(page)).toEqual(["draw", { saved: true }, { saved: false }]);

  // Without a path the file question counts as cancelled, and the page gets null.
  program.choose();
  expect(await page.evaluate(() => window.vexilo!.openFile())).toBeNull();
  program.choose(inHome("log.txt"));
  await page.evaluate(() => window.vexilo!.saveText({ defaultPath: "usb-log.txt" }, "a line"));
  expect(readFileSync(inHome("log.txt"), "utf8")).toBe("a line");
  expect(program.questions).toMatchObject([{ title: "Open" }, { title: "Save", defaultPath: "usb-log.txt" }]);

  const image = inHome("firmware.bin");
  writeFileSync(image, firmwareImage().file);
  await page.evaluate((path) => window.vexilo!.firm.start(path), image);
  await expect.poll(() => phase(page)).toBe("done");

  // The other windows go with the test window, and a crash of its page counts as closing it.
  await page.evaluate(() => window.vexilo!.openCalibOverlayWindow());
  calib = await tool.calibPage();
  const crashing = await page.context().newCDPSession(page);
  crashing.send("Page.crash").catch(() => {});
  await expect.poll(() => calib.isClosed()).toBe(true);
  await program.board();

  const again = await tool.open();
  // A script can't make a File that has a path on disk. An input filled through the browser's
  // protocol can, and its id makes it reachable there under the plain name "dropped".
  const chooser = await again.evaluateHandle(() =>
    document.body.appendChild(
      Object.assign(document.createElement("input"), { type: "file", id: "dropped" }),
    ),
  );
  const protocol = await again.context().newCDPSession(again);
  const { result } = await protocol.send("Runtime.evaluate", { expression: "dropped" });
  await protocol.send("DOM.setFileInputFiles", {
    objectId: result.objectId!,
    files: [image],
  });
  expect(await chooser.evaluate(({ files }) => window.vexilo!.pathForFile(files![0]!))).toBe(image);
});
