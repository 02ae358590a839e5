import type { CDPSession, JSHandle, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { BoardDocument, Stroke } from "../src/renderer/src/board/document.ts";
import type { BoardHistory } from "../src/renderer/src/board/history.ts";
import type { Tool } from "../src/renderer/src/classroom/commands.ts";
import type { PointerInput } from "../src/renderer/src/classroom/input/pointerInput.ts";
import type { BoardSettings } from "../src/renderer/src/classroom/settings.ts";
import { openSourcePage, type SourcePage } from "./support/page.ts";

interface Board {
  doc: BoardDocument;
  history: BoardHistory;
  settings: BoardSettings;
  input: PointerInput;
  use(tool: Tool): void;
}

let source: SourcePage;
let page: Page;
let touch: CDPSession;
let board: JSHandle<Board>;

beforeAll(async () => {
  source = await openSourcePage({
    width: 800,
    height: 500,
    hasTouch: true,
    userAgent: "Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 Chrome/140.0.0.0 Safari/537.36",
  });
  page = source.page;
  touch = await page.context().newCDPSession(page);
});
afterAll(() => source.close());

beforeEach(async () => {
  await page.reload();
  board = await page.evaluateHandle(async () => {
    const pages = await load<typeof import("../src/renderer/src/board/pages.ts")>("/src/board/pages.ts");
    const { createHistory } =
      await load<typeof import("../src/renderer/src/board/history.ts")>("/src/board/history.ts");
    const { createView } = await load<typeof import("../src/renderer/src/ink/view.ts")>("/src/ink/view.ts");
    const { createPenTool } =
      await load<typeof import("../src/renderer/src/ink/penTool.ts")>("/src/ink/penTool.ts");
    const { createLiveInk } =
      await load<typeof import("../src/renderer/src/ink/liveInk.ts")>("/src/ink/liveInk.ts");
    const { createEraserTool } =
      await load<typeof import("../src/renderer/src/ink/eraserTool.ts")>("/src/ink/eraserTool.ts");
    const { createSettings } = await load<typeof import("../src/renderer/src/classroom/settings.ts")>(
      "/src/classroom/settings.ts",
    );
    const { createLaserLayer } = await load<typeof import("../src/renderer/src/classroom/input/laser.ts")>(
      "/src/classroom/input/laser.ts",
    );
    const { bindInput } = await load<typeof import("../src/renderer/src/classroom/input/pointerInput.ts")>(
      "/src/classroom/input/pointerInput.ts",
    );
    await load("/src/ui/theme.css");
    await load("/src/classroom/classroom.css");
    const layer = (id: string) => {
      const canvas = document.createElement("canvas");
      canvas.id = id;
      canvas.className = "layer";
      document.body.append(canvas);
      return canvas;
    };
    const [hl, hlLive, dry, wet] = ["hl", "hl-live", "dry", "wet"].map(layer);
    const doc = pages.createDocument();
    const history = createHistory();
    const settings = createSettings();
    const view = createView(hl!, hlLive!, dry!, wet!);
    view.resize();
    view.paintDry(doc.pages[0]!);
    const laser = createLaserLayer(layer("laser"));
    laser.resize();
    const pen = createPenTool();
    let tool: Tool = "pen";
    const untaken = { down: () => false, move() {}, up() {} };
    const input = bindInput(wet!, {
      getTool: () => tool,
      pen,
      ink: createLiveInk({ pen, history, doc, view }),
      eraser: createEraserTool(() => settings.eraserRadius),
      doc,
      history,
      settings,
      view,
      laser,
      selection: { ...untaken, clear() {} },
      shape: { ...untaken, cancel() {} },
      ruler: {
        blocks: () => false,
        begin() {},
        tracking: () => false,
        follow: (_pointerId, point) => point,
        end() {},
      },
      onBoardDown() {},
      commitTexts() {},
    });
    return {
      doc,
      history,
      settings,
      input,
      use(next: Tool) {
        tool = next;
      },
    };
  });
});

type Spot = [x: number, y: number];

const strokes = () => board.evaluate(({ doc }) => doc.pages[0]!.strokes);
/** How many steps could be undone; undoes them. */
const undoAll = () =>
  board.evaluate(({ doc, history }) => {
    let steps = 0;
    while (history.undo(doc)) steps++;
    return steps;
  });
const set = (changes: Partial<BoardSettings>) =>
  board.evaluate(({ settings }, next) => Object.assign(settings, next), changes);
const use = (tool: Tool) => board.evaluate(({ use }, next) => use(next), tool);

async function drag(...spots: Spot[]) {
  await page.mouse.move(...spots[0]!);
  await page.mouse.down();
  for (const spot of spots.slice(1)) await page.mouse.move(...spot, { steps: 5 });
  await page.mouse.up();
}

/** Reports all fingers that are on the glass; each has its number and, if it matters, its size. */
function fingers(
  type: "Start" | "Move" | "End" | "Cancel",
  ...down: [id: number, x: number, y: number, size?: number][]
) {
  return touch.send("Input.dispatchTouchEvent", {
    type: `touch${type}`,
    touchPoints: down.map(([id, x, y, size = 4]) => ({ id, x, y, radiusX: size / 2, radiusY: size / 2 })),
  });
}

const ends = ({ points }: Stroke) =>
  [points[0]!, points.at(-1)!].map(({ x, y }) => [Math.round(x), Math.round(y)]);

/** Whether light ink shows at the spot in the frame that comes next. */
async function inkAt(x: number, y: number): Promise<boolean> {
  const png = await page.screenshot({ clip: { x: x - 4, y: y - 4, width: 8, height: 8 } });
  return page.evaluate(async (data) => {
    const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
    const surface = new OffscreenCanvas(8, 8).getContext("2d")!;
    surface.drawImage(picture, 0, 0);
    return surface.getImageData(0, 0, 8, 8).data.some((value, index) => index % 4 === 0 && value > 100);
  }, png.toString("base64"));
}

describe("writing", () => {
  it("shows ink up to the pointer at once and keeps it as one undo step", async () => {
    await set({ penSize: 6 });
    await page.mouse.move(100, 100);
    await page.mouse.down();
    await page.mouse.move(200, 100, { steps: 5 });
    expect(await inkAt(194, 100)).toBe(true);
    await page.mouse.up();
    expect(await inkAt(194, 100)).toBe(true);
    expect((await strokes()).map(ends)).toEqual([
      [
        [100, 100],
        [expect.closeTo(200, -1), 100],
      ],
    ]);
    expect(await undoAll()).toBe(1);
  });

  it("lets two fingers write at once", async () => {
    await fingers("Start", [1, 100, 100]);
    await fingers("Start", [1, 100, 100], [2, 100, 300]);
    for (let x = 110; x <= 200; x += 10) await fingers("Move", [1, x, 100], [2, x, 300]);
    expect([await inkAt(150, 100), await inkAt(150, 300)]).toEqual([true, true]);
    await fingers("End", [2, 200, 300]);
    await fingers("End");
    const written = await strokes();
    expect(written).toHaveLength(2);
    for (const stroke of written) {
      expect(new Set(stroke.points.map(({ y }) => Math.round(y))).size).toBe(1);
      expect(stroke.pointer).toBe("touch");
    }
  });

  it.each(["cancelled", "lost"])("keeps the stroke of a %s pointer as far as it went", async (way) => {
    await fingers("Start", [1, 100, 100]);
    for (let x = 110; x <= 200; x += 10) await fingers("Move", [1, x, 100]);
    if (way === "cancelled") {
      await fingers("Cancel");
    } else {
      await page.evaluate(() => {
        const wet = document.querySelector("#wet")!;
        for (let id = 0; id < 100; id++) if (wet.hasPointerCapture(id)) wet.releasePointerCapture(id);
      });
      await fingers("Move", [1, 210, 100]);
      await fingers("End");
    }
    const [stroke, ...more] = await strokes();
    expect(more).toEqual([]);
    expect(stroke!.points.every(({ x, y }) => x > 99 && Math.round(y) === 100)).toBe(true);
  });

  it("ignores the right button", async () => {
    await page.mouse.move(100, 100);
    await page.mouse.down({ button: "right" });
    await page.mouse.move(200, 100, { steps: 5 });
    await page.mouse.up({ button: "right" });
    expect(await strokes()).toEqual([]);
  });

  it("points with the laser, which fades and leaves nothing on the page", async () => {
    await set({ inkTool: "laser" });
    await page.mouse.move(100, 100);
    await page.mouse.down();
    await page.mouse.move(200, 100, { steps: 5 });
    expect([await inkAt(150, 100), await inkAt(200, 100)]).toEqual([true, true]);
    await page.mouse.up();
    await page.waitForTimeout(900);
    expect(await inkAt(150, 100)).toBe(false);
    expect(await strokes()).toEqual([]);
    expect(await undoAll()).toBe(0);
  });

  it("writes with the thick pen where a touch is broad enough", async () => {
    await set({ thickPenThreshold: 10, largePenColor: "#e53935", largePenWidth: 6 });
    for (const size of [8, 12]) {
      await fingers("Start", [1, 100, 100, size]);
      await fingers("End");
    }
    expect((await strokes()).map(({ color, size }) => [color, size])).toEqual([
      ["#ffffff", 2],
      ["#e53935", 6],
    ]);
  });
});

describe("erasing", () => {
  beforeEach(async () => {
    await drag([100, 100], [700, 100]);
    await use("eraser");
  });

  it("takes one undo step for a whole gesture, and none when it touches nothing", async () => {
    await drag([100, 400], [700, 400]);
    await drag([300, 50], [300, 150], [500, 150], [500, 50]);
    expect(await strokes()).toHaveLength(3);
    expect(await undoAll()).toBe(2);
  });

  it("leaves alone what others write behind it", async () => {
    await page.mouse.move(300, 100);
    await page.mouse.down();
    await page.mouse.move(300, 300, { steps: 5 });
    await board.evaluate(({ doc }) => {
      const written = doc.pages[0]!.strokes;
      const behind = { ...written[0]!, points: [280, 300, 320].map((x) => ({ x, y: 100, pressure: 0.5 })) };
      written.push(behind);
    });
    await page.mouse.move(300, 301);
    await page.mouse.up();
    expect((await strokes()).at(-1)!.points).toHaveLength(3);
  });

  it("begins with a palm, swallows other touches meanwhile and goes on for a moment", async () => {
    await use("pen");
    await fingers("Start", [1, 200, 100, 60]);
    await fingers("Start", [1, 200, 100, 60], [2, 400, 300]);
    await fingers("Move", [1, 200, 100, 60], [2, 450, 300]);
    await fingers("End", [2, 450, 300]);
    await fingers("End");
    expect(await strokes()).toHaveLength(2);
    await fingers("Start", [1, 500, 100]);
    await fingers("End");
    expect(await strokes()).toHaveLength(3);
    await page.waitForTimeout(250);
    await fingers("Start", [1, 500, 300]);
    await fingers("End");
    expect((await strokes()).at(-1)!.points).toHaveLength(1);
  });
});
