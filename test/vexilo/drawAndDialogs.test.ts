/*
 * Checks the dust query, the USB log and the drawing window against one frame. The tool is started
 * once and shared, so each test has to leave the frame answering and its dialogs closed for the
 * next. The last one unplugs the frame and therefore has to stay last. Strokes are judged by the
 * colours of single pixels on the sheet.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { colorsAt, useFingers } from "./fingers.ts";
import { startTool, type Tool } from "./tool.ts";

/**
 * Written the way colorsAt returns a pixel, so they can be compared directly.
 */
const [red, blue, white] = ["240,64,30", "25,134,199", "255,255,255"];

let tool: Tool;
beforeAll(async () => {
  tool = await startTool({ language: "en", frames: [{}] });
  await tool.page.locator("#conn-dot.on").waitFor();
  await tool.page.click("[data-tab=advanced]");
  await tool.page.click("[data-adv=analysis]");
});
afterAll(() => tool.program.stop());

test("the dust query tells the frame's answer, or that there was none", async () => {
  const { page, frames } = tool;
  await page.click("#an-dust");
  await page.click("#dust-query");
  await page.getByText("Normal (no dust)").waitFor();
  // Without a command's beginning the frame keeps quiet on everything. It is set to answer again
  // below, because the next tests use the same frame.
  await frames.behave(0, "silent");
  await page.click("#dust-query");
  await page.getByText("Query failed.").waitFor();
  await frames.behave(0, "answer");
  await page.keyboard.press("Escape");
});

test("the USB log takes lines, finds them and writes them to a file", async () => {
  const { page, frames, program } = tool;
  const rows = () => page.locator("#usb-log > div").allTextContents();
  await page.click("#an-usb");
  await page.click("#usb-start");
  for (const text of ["Hi", "no", "Hi!"]) await frames.print(0, text);
  await expect.poll(rows).toHaveLength(3);
  const lines = await rows();

  // The search takes hex bytes and ignores blanks around them: 48 69 is "Hi", which stands in rows
  // 0 and 2.
  await page.fill("#usb-search", " 48 69 ");
  // With no row marked yet, going back finds the last match. From there next wraps around to row
  // 0, then skips row 1, and find starts over at the first match.
  for (const [button, row] of [
    ["prev", 2],
    ["next", 0],
    ["next", 2],
    ["find", 0],
  ] as const) {
    await page.click(`#usb-${button}`);
    expect(await page.textContent("#usb-log .current")).toBe(lines[row]);
  }

  // A folder can't be written as a file, so this saving must fail.
  program.choose(program.folders.documents);
  await page.click("#usb-save");
  await page.getByText("Failed to create file!").waitFor();
  await page.keyboard.press("Escape");
  // The name holds character references, which must appear in the log as they are and not turn
  // into markup.
  const file = join(program.folders.documents, "&lt;b&gt;log.txt");
  program.choose(file);
  await page.click("#usb-save");
  await expect.poll(rows).toEqual([...lines, `Save selected: ${file}`]);
  // Each line ends in CRLF, so splitting leaves an empty string at the end. The note about the
  // saving is shown in the log but isn't part of the file.
  expect(readFileSync(file, "utf8").split("\r\n")).toEqual([...lines, ""]);

  await page.keyboard.press("Escape");
  await page.click("#an-usb");
  // Closing the dialog keeps its three lines and the note, but ends the recording.
  expect(await rows()).toHaveLength(4);
  expect(await page.isVisible("#usb-start.on")).toBe(false);
  await page.keyboard.press("Escape");
});

test("two fingers draw at once, the setup changes later strokes, and a pulled frame is told", async () => {
  await tool.page.keyboard.press("Alt+F");
  const draw = await tool.drawPage();
  await draw.locator("#draw-exit").waitFor();
  const fingers = await useFingers(draw);

  await fingers("touchStart", { 0: [100, 100], 1: [100, 180] });
  // Fifty moves of 4 pixels for both fingers. The point between the strokes must stay white, or
  // the two would have been joined into one line.
  for (let x = 104; x <= 300; x += 4) await fingers("touchMove", { 0: [x, 100], 1: [x, 180] });
  await expect
    .poll(() => colorsAt(draw, [110, 100], [290, 100], [290, 180], [290, 140]))
    .toEqual([red, red, red, white]);
  // Lifting the first finger must not end the stroke of the second, which goes on alone to 420.
  await fingers("touchEnd", { 0: [300, 100] });
  await fingers("touchMove", { 1: [420, 180] });
  await expect.poll(() => colorsAt(draw, [410, 180], [410, 100])).toEqual([red, white]);
  await fingers("touchEnd");

  await draw.keyboard.press("x");
  await draw.click("#draw-grid-on");
  // The sheet's keys rest under the dialog, and Escape closes only that.
  for (const key of ["x", "c", "Escape"]) await draw.keyboard.press(key);
  expect(await draw.locator(".dialog").count()).toBe(0);
  // The grid was switched on in the dialog and stays on although Escape closed it. The pixel at
  // 20,39 lies on one of its lines.
  expect(await colorsAt(draw, [20, 39])).not.toEqual([white]);

  await draw.keyboard.press("x");
  for (let press = 0; press < 8; press++) await draw.click("#draw-width-up");
  expect(await draw.textContent("#draw-width")).toBe("Width( 10 )");
  await draw.click("#draw-grid-on");
  await draw.getByRole("radio", { name: "Blue" }).click();
  await draw.getByRole("button", { name: "OK" }).click();
  // The right button draws nothing. The left one leaves a blue dot wide enough to cover a pixel 3
  // to the side, while the older stroke keeps its red.
  await draw.mouse.click(500, 100, { button: "right" });
  await draw.mouse.click(500, 180);
  await expect
    .poll(() => colorsAt(draw, [20, 39], [110, 100], [500, 100], [503, 180]))
    .toEqual([white, red, white, blue]);

  // A finger that is down while the sheet is cleared draws no more.
  await fingers("touchStart", { 0: [100, 260] });
  await draw.keyboard.press("c");
  await fingers("touchMove", { 0: [200, 260] });
  await fingers("touchEnd");
  // The mouse still draws afterwards, so clearing stopped the old stroke and not the sheet.
  await draw.mouse.click(500, 100);
  await expect.poll(() => colorsAt(draw, [110, 100], [150, 260], [500, 100])).toEqual([white, white, blue]);

  await tool.frames.unplug(0);
  await draw.getByText("No Device Connected").waitFor();
  // The window may be gone before the key press is confirmed; the poll below decides whether it
  // closed.
  await draw.keyboard.press("Escape").catch(() => {});
  await expect.poll(() => draw.isClosed()).toBe(true);
});
