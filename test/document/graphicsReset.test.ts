import { PDFDocument, rgb } from "pdf-lib";
import { test } from "vitest";
import { openSourcePage } from "../support/page.ts";
import { difference } from "../support/pixels.ts";
import { until } from "../support/shell.ts";
import { showSurface } from "../support/surface.ts";

/** A graphics card played by the processor. */
const graphics = [
  "--use-angle=swiftshader",
  "--enable-unsafe-swiftshader",
  "--ignore-gpu-blocklist",
  "--enable-gpu-rasterization",
];

test("what a reset of the graphics card takes off the board comes back by itself", async () => {
  const source = await openSourcePage({ width: 800, height: 500, switches: graphics });
  const { page } = source;
  try {
    const board = await showSurface(page);
    const pdf = await PDFDocument.create();
    pdf.addPage([800, 500]).drawCircle({ x: 400, y: 250, size: 200, color: rgb(0.2, 0.3, 0.9) });
    await board.evaluate(
      async ({ doc, settings, texts, repaint }, file) => {
        const { openPdf } = await load<
          typeof import("../../src/renderer/src/classroom/courseware/pdfPages.ts")
        >("/src/classroom/courseware/pdfPages.ts");
        const slides = await openPdf(Uint8Array.fromBase64(file));
        const [shown] = doc.pages;
        // The grid shows beside the slide.
        Object.assign(shown!, { width: 400, height: 250 });
        shown!.backgroundImage = await slides.render(1, { width: 400, height: 250 }, "#000000");
        settings.boardGrid = "grid";
        for (const aboveInk of [false, true]) {
          const text = { ...texts.create()!, text: "Sugar", centerY: aboveInk ? 100 : 300, aboveInk };
          shown!.texts.push(text);
        }
        const points = [100, 400, 700].map((x) => ({ x, y: 200, pressure: 1 }));
        shown!.strokes.push({ color: "#ffffff", size: 6, kind: "pen", pointer: "pen", points });
        repaint();
        const { paintPageThumb } =
          await load<typeof import("../../src/renderer/src/export/thumbnails.ts")>(
            "/src/export/thumbnails.ts",
          );
        const thumbnail = document.createElement("canvas");
        thumbnail.style.cssText = "position: fixed; inset: 0 0 auto auto";
        document.body.append(thumbnail);
        paintPageThumb(thumbnail, shown!, "#000000", "grid", 800, 500);
        for (const layer of document.querySelectorAll("canvas[id]")) {
          layer.addEventListener("contextrestored", () => layer.setAttribute("data-restored", ""));
        }
      },
      Buffer.from(await pdf.save()).toString("base64"),
    );
    await page.mouse.move(500, 400);
    await page.mouse.down();
    await page.mouse.move(700, 450, { steps: 9 });
    await page.evaluate(
      () => new Promise((painted) => requestAnimationFrame(() => requestAnimationFrame(painted))),
    );
    const before = await page.screenshot();
    const browser = await page.context().browser()!.newBrowserCDPSession();
    const { processInfo } = await browser.send("SystemInfo.getProcessInfo");
    process.kill(processInfo.find(({ type }) => type === "GPU")!.id);
    await page.locator("canvas#dry[data-restored]").waitFor({ state: "attached" });
    const returned = async () =>
      (await difference(page, before, await page.screenshot())).count === 0 || undefined;
    await until("the board to come back", returned, 60_000);
  } finally {
    await source.close();
  }
});
