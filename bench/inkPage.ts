import type { BoardDocument, BoardPage } from "../src/renderer/src/document/document.ts";
import { createPage } from "../src/renderer/src/document/pages.ts";
import { pagesToPdf } from "../src/renderer/src/export/pdf.ts";
import { createLiveInk } from "../src/renderer/src/ink/liveInk.ts";
import { createPenTool } from "../src/renderer/src/ink/penTool.ts";
import { createInkBoard } from "../test/support/inkBoard.ts";
import { strokes } from "./strokes.ts";

/** Runs inside a page. Times are in ms. */

const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));

export function percentile(times: readonly number[], share: number): number {
  return times.toSorted((a, b) => a - b)[Math.floor(times.length * share)]!;
}

/** The mean of the faster half: what else the machine does only ever adds, and a page's clock is coarse. */
export function usual(times: readonly number[]): number {
  const faster = times.toSorted((a, b) => a - b).slice(0, Math.ceil(times.length / 2));
  return faster.reduce((sum, one) => sum + one, 0) / faster.length;
}

function time(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

/**
 * Pens of a board that reports 200 times a second write for some seconds while the screen shows 60 frames.
 * Answers the time that each frame took.
 */
export async function write(pens: number, seconds: number, strokesOnPage: number): Promise<number[]> {
  const { view, page } = createInkBoard();
  page.strokes = strokes(strokesOnPage);
  view.paintDry(page);
  const doc: BoardDocument = { pageIndex: 0, pages: [page] };
  const ink = createLiveInk({ pen: createPenTool(), doc, history: { remember() {} }, view });
  /** To and fro in the pen's own part of the window, a line lower each time. */
  const sample = (pen: number, t: number) => ({
    x: innerWidth * ((pen % 3) / 3 + 0.02 + 0.28 * Math.abs(((t / 2) % 2) - 1)),
    y: innerHeight * (Math.floor(pen / 3) / 2 + 0.05) + 40 * t + 9 * Math.sin(20 * t),
    pressure: 0.5,
  });
  const each = (act: (pen: number, key: string) => void) => {
    for (let pen = 0; pen < pens; pen++) act(pen, `0:${pen}`);
  };
  each((pen, key) => ink.down(key, [sample(pen, 0)], "#ffffff", 4, "pen"));
  const times: number[] = [];
  let reported = 0;
  for (let shown = 1; shown <= seconds * 60; shown++) {
    await frame();
    times.push(
      time(() => {
        for (; reported < (shown * 200) / 60; reported++) {
          each((pen, key) => ink.move(key, [sample(pen, reported / 200)]));
        }
        ink.paint();
        view.paintTips();
      }),
    );
  }
  return times;
}

/** Medians of painting a page of 3,000 strokes anew, of erasing on it, and of the browser drawing as many lines. */
export async function repaint(): Promise<{ whole: number; erase: number; lines: number }> {
  const { view, page, erase } = createInkBoard();
  page.strokes = strokes(3000);
  const surface = document.querySelector<HTMLCanvasElement>("#dry")!.getContext("2d")!;
  /** Reading a pixel back waits until everything is painted. */
  const painted = (work: () => void) =>
    time(() => {
      work();
      surface.getImageData(0, 0, 1, 1);
    });
  const rounds = async (work: (round: number) => void) => {
    const times: number[] = [];
    for (let round = 0; round < 9; round++) {
      await frame();
      times.push(painted(() => work(round)));
    }
    return percentile(times, 0.5);
  };
  const whole = await rounds(() => {
    view.resize();
    view.paintDry(page);
  });
  const erasing = await rounds((round) => erase(() => [200 * round + 100, 500], 20, 1));
  const lines = await rounds(() => {
    surface.clearRect(0, 0, innerWidth, innerHeight);
    surface.lineWidth = 4.8;
    surface.lineCap = surface.lineJoin = "round";
    surface.strokeStyle = "#ffffff";
    for (const { points } of page.strokes) {
      surface.beginPath();
      for (const { x, y } of points) surface.lineTo(x, y);
      surface.stroke();
    }
  });
  return { whole, erase: erasing, lines };
}

/** Pages with a slide and some ink each. */
export function slides(count: number): BoardPage[] {
  const ink = strokes(100);
  return Array.from({ length: count }, (_, index) => {
    const canvas = document.createElement("canvas");
    canvas.width = 1920;
    canvas.height = 1080;
    const surface = canvas.getContext("2d")!;
    surface.fillStyle = `hsl(${index * 17} 60% 90%)`;
    surface.fillRect(0, 0, 1920, 1080);
    surface.fillStyle = "#203040";
    surface.font = "48px sans-serif";
    for (let line = 1; line < 18; line++) surface.fillText(`Slide ${index}, line ${line}`, 80, line * 58);
    return { ...createPage(), backgroundImage: canvas.toDataURL(), strokes: ink };
  });
}

/** Writes a PDF and answers how long that took and how long the slowest click waited meanwhile. */
export async function exportPdf(pages: BoardPage[]): Promise<{ click: number; seconds: number }> {
  let click = 0;
  addEventListener("click", ({ timeStamp }) => {
    click = Math.max(click, performance.now() - timeStamp);
  });
  const start = performance.now();
  await pagesToPdf({ pageIndex: 0, pages }, "#1b3a2d", "grid", 1920, 1080);
  return { click, seconds: (performance.now() - start) / 1000 };
}
