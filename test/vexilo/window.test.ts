/*
 * Two end-to-end tests drive the tool's window with real clicks and keys, and judge its canvas
 * charts by their pixels and by the text painted on them. The helpers read the canvas back and
 * find bars by exact colour and row. watchChart has to be evaluated in a page before chartText is
 * asked there, because it wraps the canvas methods that fill chartTexts. Steps build on the state
 * that earlier ones left, so one can't be moved or dropped alone. What the page reaches in its own
 * time is awaited with expect.poll.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startTool } from "./tool.ts";

// The test window: its home tab, its keys and the signal test.

const textsOf = (page: Page, ...ids: string[]) => Promise.all(ids.map((id) => page.textContent(`#${id}`)));
const shownTab = (page: Page) => page.getAttribute(".page.on", "id");

/**
 * Red, green and blue, compared exactly: if the charts change a colour, it must change here too,
 * or the bars are no longer found.
 */
const colors = { value: [25, 134, 199], pass: [11, 100, 18], black: [33, 33, 33] };

declare global {
  /** What the chart says that was painted last. */
  var chartTexts: string[];
}

/**
 * Runs inside the page, where evaluate sends it as source text, so it can't use anything from this
 * module. The patched prototype serves every canvas there: setTransform on one also clears the
 * texts of another.
 */
function watchChart(): void {
  const surface = CanvasRenderingContext2D.prototype;
  const { setTransform, fillText } = surface;
  surface.setTransform = function (...matrix: unknown[]) {
    // The list holds the texts painted since the last setTransform. Until the first such call the
    // global doesn't exist and chartText throws.
    globalThis.chartTexts = [];
    setTransform.apply(this, matrix as []);
  };
  surface.fillText = function (text, ...place) {
    chartTexts.push(text);
    fillText.call(this, text, ...place);
  };
}
const chartText = (page: Page) => page.evaluate(() => chartTexts.join("\n"));

/** The rows of a chart in which a colour stands, at one x or at any. */
const rowsWith = (page: Page, id: string, color: number[], x?: number) =>
  page.locator(`#${id}`).evaluate(
    (canvas: HTMLCanvasElement, { color, x }) => {
      // With x given, a strip one pixel wide is read, so the byte at 80 lies in row 80 / 4 = 20.
      // On a whole canvas 200 wide the same byte is still in row 0.
      const width = x === undefined ? canvas.width : 1;
      const { data } = canvas.getContext("2d")!.getImageData(x ?? 0, 0, width, canvas.height);
      const rows = new Set<number>();
      for (let at = 0; at < data.length; at += 4) {
        // Alpha isn't compared, and blended edge pixels don't match. The scan goes from top to
        // bottom, so the rows come out ascending, as barTops needs them.
        if (color.every((part, i) => data[at + i] === part)) rows.add(Math.floor(at / 4 / width));
      }
      return [...rows];
    },
    { color, x },
  );

/** The top rows of the bars that the line at x crosses; a mark's dash doesn't part a bar. */
async function barTops(page: Page, id: string, x = 8): Promise<number[]> {
  const rows = await rowsWith(page, id, colors.value, x);
  // Rows 10, 11, 14, 15, 40, 41 give the tops 10 and 40, since 14 - 11 is not more than 3. No rows
  // give an empty list.
  return rows.filter((row, i) => i === 0 || row - rows[i - 1]! > 3);
}

test("the card tells the frame, the signal test runs in both charts, and closing brings the board back", async () => {
  const tool = await startTool({ language: "en" });
  const { page } = tool;
  await expect
    .poll(() => textsOf(page, "info-model", "info-fw", "info-board", "info-board-y", "info-vid"))
    .toEqual(["SimTouch-HID", "4510 | 0000 | SIM", "[X:64]", "[Y:36]", "1101 & 0100"]);
  expect(await page.isVisible("#info-factory")).toBe(false);
  await page.dblclick("#status-pill");
  expect(await page.isVisible("#info-factory")).toBe(true);

  await page.evaluate(watchChart);
  await page.click("[data-tab=column]");
  // The simulator's power bars would cover its values.
  await page.click("[data-flag=power]");
  await page.click("#btn-col-start");
  await expect.poll(() => barTops(page, "hist")).toHaveLength(2);
  const [before] = await barTops(page, "hist");
  await page.click("#btn-col-init");
  await page.click("#btn-col-init");
  // Rows count from the top, so a higher bar has a smaller top row: from 100 it must come to 94 or
  // less. While no bar is found the matcher throws and the poll tries again.
  await expect.poll(async () => (await barTops(page, "hist"))[0]).toBeLessThan(before! - 5);
  await page.click("#btn-col-auto");
  await expect.poll(() => rowsWith(page, "hist", colors.pass)).not.toEqual([]);

  await page.dblclick("#btn-col-full");
  const x = 900;
  await expect.poll(() => barTops(page, "zoom-canvas", x)).toHaveLength(6);
  // A point 20 rows into the fifth bar. The canvas row serves as a mouse position too, which holds
  // while the canvas starts at the page's corner unscaled.
  const y = (await barTops(page, "zoom-canvas", x))[4]! + 20;
  await page.mouse.dblclick(x, y, { button: "right" });
  await page.mouse.move(x + 1, y);
  await expect.poll(() => rowsWith(page, "zoom-canvas", colors.black, x)).toContain(y + 10);
  expect(await barTops(page, "zoom-canvas", x)).toHaveLength(5);
  expect(await chartText(page)).toContain("T(B");
  await page.keyboard.press("Escape");
  // Escape closes the layer but not the test, so the start button stays disabled.
  expect([await page.locator(".layer").count(), await page.isDisabled("#btn-col-start")]).toEqual([0, true]);
  await expect.poll(() => barTops(page, "hist")).toHaveLength(2);
  expect(await chartText(page)).not.toContain("T(B");

  // Engineering mode stops the test, and steps the direction.
  await page.keyboard.press("Control+Shift+E");
  await expect.poll(() => barTops(page, "hist")).toEqual([]);
  await page.click("#btn-scan-middle");
  await page.keyboard.press("Alt+H");
  expect(await page.getAttribute("[data-flag=fluctuate]", "aria-checked")).toBe("true");
  await tool.setLanguage("ar");
  await expect.poll(() => page.getAttribute("html", "dir")).toBe("rtl");
  await tool.setLanguage("zh");
  await expect.poll(() => textsOf(page, "btn-col-start", "btn-scan-middle")).toEqual(["开始", "TB"]);

  await page.keyboard.press("Alt+P");
  expect(await shownTab(page)).toBe("page-pen");
  await page.keyboard.press("Alt+P");
  expect([await shownTab(page), await page.isVisible("[data-tab=pen]")]).toEqual(["page-home", false]);

  // The page may be gone before the click is answered, so a rejection is dropped and the poll
  // below decides.
  await page.click("#btn-close").catch(() => {});
  await expect.poll(() => page.isClosed()).toBe(true);
  await tool.program.board();
});

test("of two frames one is picked, and pulling it leaves a page that says so", async () => {
  // The tag in the name shows that it is displayed as text: parsed as markup, it would be missing
  // from textContent.
  const tool = await startTool({ language: "en", frames: [{}, { descriptor: "<b>Second" }] });
  const { page, frames } = tool;
  const second = page.locator(".dlg-devices tbody tr").nth(1);
  expect(await second.locator("td").nth(1).textContent()).toBe("<b>Second");
  expect(await page.locator("[aria-selected=true] td").first().textContent()).toBe("0");
  await page.keyboard.press("Escape");
  // This needs the dialog still open, so it also proves that Escape didn't close it.
  await second.dblclick();
  await expect
    .poll(() => textsOf(page, "status-text", "info-model"))
    .toEqual(["Device Connected", "<b>Second"]);

  await page.click("#btn-hw");
  await page.click("[data-flag=power]");
  await page.keyboard.press("Alt+G");
  // Frames count from 0, so 1 is the second one, picked above.
  await expect.poll(() => frames.look(1)).toMatchObject({ touchEn: 0 });
  await page.keyboard.press("Alt+S");
  await expect.poll(() => frames.look(1)).toMatchObject({ touchEn: 1 });

  await page.click("#btn-col-full");
  await expect.poll(() => barTops(page, "zoom-canvas")).toHaveLength(6);
  // The test rests while the draw test is open.
  await page.click("#zoom-draw");
  const draw = await tool.drawPage();
  await expect.poll(() => barTops(page, "zoom-canvas")).toEqual([]);
  await draw
    .getByText("Exit")
    .click({ noWaitAfter: true })
    .catch(() => {});
  await expect.poll(() => draw.isClosed()).toBe(true);
  await expect.poll(() => barTops(page, "zoom-canvas")).toHaveLength(6);
  await frames.unplug(1);
  await page.locator(".zoom").getByText("No Device Connected").waitFor();
  await expect.poll(() => barTops(page, "zoom-canvas")).toEqual([]);
  await page.click("#zoom-exit");
  expect(await page.isDisabled("#btn-col-start")).toBe(true);
  // Without a frame the key must leave the status and the dash as they are.
  await page.keyboard.press("Alt+Q");
  expect(await textsOf(page, "status-text", "info-model")).toEqual(["No Device Connected", "—"]);

  await frames.plug(1);
  await page.click("#btn-redetect");
  await expect.poll(() => textsOf(page, "info-model")).toEqual(["<b>Second"]);

  // From one frame straight to the other: nothing of the one before runs on or stays in view.
  await page.evaluate(watchChart);
  await page.click("#btn-hw");
  await expect.poll(() => chartText(page)).toContain("<b>Second|");
  await page.click("[data-tab=advanced]");
  await page.click("[data-adv=calib]");
  await expect.poll(() => textsOf(page, "cal-data")).toEqual(["200-200-E00-E00"]);
  await page.click("#cal-tab-4");
  await expect.poll(() => textsOf(page, "cal-data")).toEqual(["(80,80)(F80,80)(F80,F80)(80,F80)"]);
  expect(await page.isDisabled("#btn-col-start")).toBe(true);
  await page.click("[data-tab=home]");
  await page.click("#btn-pick-dev");
  await page.locator(".dlg-devices tbody tr").first().dblclick();
  await expect.poll(() => textsOf(page, "info-model", "cal-data")).toEqual(["TF-86", "200-200-E00-E00"]);
  expect(await page.getAttribute(".cal-tab.on", "id")).toBe("cal-tab-2");
  await page.click("[data-tab=column]");
  expect(await page.isDisabled("#btn-col-start")).toBe(false);
  // An empty list joins to "", so this waits for a repaint without text; otherwise the last
  // frame's name would still be found.
  await expect.poll(() => chartText(page)).toBe("");
});
