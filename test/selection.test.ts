import type { CDPSession, JSHandle, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { BoardDocument, BoardPage, Stroke } from "../src/renderer/src/board/document.ts";
import type { BoardHistory } from "../src/renderer/src/board/history.ts";
import type { BoardSelection } from "../src/renderer/src/classroom/input/selection.ts";
import { openSourcePage, type SourcePage } from "./support/page.ts";

interface Board {
  doc: BoardDocument;
  history: BoardHistory;
  selection: BoardSelection;
  paint(): void;
}

let source: SourcePage;
let page: Page;
let touch: CDPSession;
let board: JSHandle<Board>;

beforeAll(async () => {
  source = await openSourcePage({ width: 800, height: 500, hasTouch: true });
  page = source.page;
  touch = await page.context().newCDPSession(page);
});
afterAll(() => source.close());

/** A board with two strokes, a text and a picture. */
beforeEach(async () => {
  await page.reload();
  board = await page.evaluateHandle(async () => {
    const { createDocument, currentPage } =
      await load<typeof import("../src/renderer/src/board/pages.ts")>("/src/board/pages.ts");
    const { createHistory } =
      await load<typeof import("../src/renderer/src/board/history.ts")>("/src/board/history.ts");
    const { createPageTexts } =
      await load<typeof import("../src/renderer/src/board/textEditor.ts")>("/src/board/textEditor.ts");
    const { createView } = await load<typeof import("../src/renderer/src/ink/view.ts")>("/src/ink/view.ts");
    const { createSelection } = await load<typeof import("../src/renderer/src/classroom/input/selection.ts")>(
      "/src/classroom/input/selection.ts",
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
    const [hl, hlLive, back, dry, wet, front] = ["hl", "hl-live", "texts", "dry", "wet", "texts-front"].map(
      layer,
    );
    const view = createView(hl!, hlLive!, dry!, wet!);
    view.resize();
    const doc = createDocument();
    const history = createHistory();
    const paint = () => {
      view.paintDry(selection.still(currentPage(doc)));
      texts.paint();
    };
    const selection = createSelection({
      doc,
      history,
      canvas: layer("select"),
      paint,
      beginTextEdit: (item) => texts.begin(item),
    });
    const texts = createPageTexts({
      doc,
      history,
      back: back!,
      front: front!,
      board: wet!,
      boardColor: () => "#1b3a2d",
      paint,
      select: (item) => selection.selectTexts([item]),
      clearSelection: selection.clear,
      refresh: selection.refresh,
    });
    selection.apply();
    wet!.addEventListener("pointerdown", (event) => {
      texts.commit();
      if (selection.down(event)) wet!.setPointerCapture(event.pointerId);
    });
    wet!.addEventListener("pointermove", selection.move);
    for (const type of ["pointerup", "pointercancel"] as const) wet!.addEventListener(type, selection.up);

    const line = (y: number): Stroke => ({
      color: "#ffffff",
      size: 6,
      kind: "pen",
      pointer: "pen",
      points: [100, 150, 200].map((x) => ({ x, y, pressure: 1 })),
    });
    const box = { width: 120, height: 60, angleDegrees: 0, zIndex: 1, aboveInk: false };
    Object.assign(doc.pages[0]!, {
      strokes: [line(100), line(140)],
      texts: [
        {
          ...box,
          id: "text",
          text: "Hello",
          centerX: 400,
          centerY: 350,
          fontFamily: "",
          fontSize: 28,
          fontBold: false,
          color: "#ffffff",
        },
      ],
      images: [{ ...box, id: "image", pngBase64: "", centerX: 600, centerY: 200 }],
    } satisfies Partial<BoardPage>);
    paint();
    return { doc, history, selection, paint };
  });
});

type Spot = readonly [x: number, y: number];
type Pointer = "mouse" | "finger";

/** Presses at the first spot, moves on in steps of some px and lifts at the last one, unless it is to stay. */
async function drag(pointer: Pointer, spots: readonly Spot[], step = 20, lift = true) {
  const send = (type: "Start" | "Move" | "End", [x, y]: Spot) =>
    touch.send("Input.dispatchTouchEvent", {
      type: `touch${type}`,
      touchPoints: type === "End" ? [] : [{ id: 1, x, y }],
    });
  const [start, ...others] = spots;
  let [x, y] = start!;
  if (pointer === "mouse") {
    await page.mouse.move(x, y);
    await page.mouse.down();
  } else {
    await send("Start", [x, y]);
  }
  for (const [toX, toY] of others) {
    const steps = Math.ceil(Math.hypot(toX - x, toY - y) / step);
    for (let done = 1; done <= steps; done++) {
      const spot = [x + ((toX - x) * done) / steps, y + ((toY - y) * done) / steps] as const;
      await (pointer === "mouse" ? page.mouse.move(...spot) : send("Move", spot));
    }
    [x, y] = [toX, toY];
  }
  if (!lift) return;
  await (pointer === "mouse" ? page.mouse.up() : send("End", [x, y]));
}

/** A tap at a moment in seconds, however long the machine takes over it. */
async function tap(pointer: Pointer, [x, y]: Spot, timestamp: number) {
  for (const down of [true, false]) {
    if (pointer === "mouse") {
      const type = down ? "mousePressed" : "mouseReleased";
      await touch.send("Input.dispatchMouseEvent", { type, x, y, button: "left", timestamp });
    } else {
      const type = down ? "touchStart" : "touchEnd";
      await touch.send("Input.dispatchTouchEvent", {
        type,
        touchPoints: down ? [{ id: 1, x, y }] : [],
        timestamp,
      });
    }
  }
}

/** Around the lower stroke. */
const lassoLower = (pointer: Pointer, step = 20) =>
  drag(
    pointer,
    [
      [90, 125],
      [210, 125],
      [210, 155],
      [90, 155],
    ],
    step,
  );

const menu = (name: string) => page.getByRole("button", { name, exact: true }).click();
const content = () => board.evaluate(({ doc }) => doc.pages[0]!);
/** How many steps could be undone; undoes them. */
const undoAll = () =>
  board.evaluate(({ doc, history }) => {
    let steps = 0;
    while (history.undo(doc)) steps++;
    return steps;
  });

/** Whether light ink shows at the spot. */
async function inkAt(x: number, y: number): Promise<boolean> {
  const png = await page.screenshot({ clip: { x: x - 2, y: y - 2, width: 4, height: 4 } });
  return page.evaluate(async (data) => {
    const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
    const surface = new OffscreenCanvas(4, 4).getContext("2d")!;
    surface.drawImage(picture, 0, 0);
    return surface.getImageData(1, 1, 1, 1).data[0]! > 200;
  }, png.toString("base64"));
}

describe.each(["mouse", "finger"] as const)("with the %s", (pointer) => {
  it("moves and resizes strokes caught by a slow lasso, one undo step each", async () => {
    await lassoLower(pointer, 1.5);
    await drag(pointer, [
      [150, 140],
      [250, 240],
    ]);
    const [upper, moved] = (await content()).strokes;
    expect(upper!.points[0]).toMatchObject({ x: 100, y: 100 });
    expect(moved!.points[0]!.x).toBeCloseTo(200, 0);
    expect(moved!.points[0]!.y).toBeCloseTo(240, 0);
    // The frame leaves room for half of the ink's width and 10 more.
    const corner = [300 + 17, 240 + 30] as const;
    await drag(pointer, [corner, [corner[0] + 134, corner[1]]]);
    const resized = (await content()).strokes[1]!.points;
    expect(resized[0]!.x).toBeCloseTo(200, 0);
    expect(resized[2]!.x).toBeCloseTo(400, 0);
    expect(await undoAll()).toBe(2);
  });

  it("turns a picture by its handle", async () => {
    await drag(pointer, [[600, 200]]);
    await drag(pointer, [
      [600, 142],
      [658, 142],
      [658, 200],
    ]);
    expect((await content()).images[0]!.angleDegrees).toBeCloseTo(90, 0);
    expect(await undoAll()).toBe(1);
  });

  it("edits a text that is tapped twice", async () => {
    const now = Date.now() / 1000;
    await tap(pointer, [400, 350], now);
    expect(await page.locator("#page-text-edit").isVisible()).toBe(false);
    await tap(pointer, [400, 350], now + 0.5);
    await page.keyboard.type(" class");
    await drag(pointer, [[700, 450]]);
    expect((await content()).texts[0]!.text).toBe("Hello class");
    expect(await undoAll()).toBe(1);
  });
});

describe("the menu", () => {
  beforeEach(() => lassoLower("mouse"));

  it.each<[string, () => Promise<void>, (strokes: Stroke[]) => unknown, unknown]>([
    ["copies", () => menu("复制"), (strokes) => strokes.map(({ points }) => points[0]!.y), [100, 140, 160]],
    ["deletes", () => menu("删除"), (strokes) => strokes.map(({ points }) => points[0]!.y), [100]],
    [
      "colors",
      async () => {
        await menu("颜色");
        await menu("#e53935");
      },
      (strokes) => strokes.map(({ color }) => color),
      ["#ffffff", "#e53935"],
    ],
  ])("%s in one undo step", async (_name, run, look, expected) => {
    await run();
    expect(look((await content()).strokes)).toEqual(expected);
    expect(await undoAll()).toBe(1);
  });

  it("brings to the front, and does nothing where that is no change", async () => {
    await menu("置顶");
    expect(await undoAll()).toBe(0);
    await board.evaluate(({ doc, selection }) => selection.selectStrokes(doc.pages[0]!.strokes.slice(0, 1)));
    await menu("置顶");
    expect((await content()).strokes.map(({ points }) => points[0]!.y)).toEqual([140, 100]);
    expect(await undoAll()).toBe(1);
  });

  it("does not bring back what was erased meanwhile", async () => {
    await board.evaluate(({ doc }) => {
      doc.pages[0]!.strokes.pop();
    });
    await menu("复制");
    expect((await content()).strokes).toHaveLength(1);
    expect(await undoAll()).toBe(0);
    expect(await page.locator("#selection-menu").isVisible()).toBe(false);
  });
});

it("shows strokes in the hand once, and leaves them where they were when the page is taken away", async () => {
  await lassoLower("mouse");
  await drag(
    "mouse",
    [
      [150, 140],
      [250, 240],
    ],
    20,
    false,
  );
  expect([await inkAt(230, 240), await inkAt(130, 140), await inkAt(130, 100)]).toEqual([true, false, true]);
  await board.evaluate(({ selection }) => selection.clear());
  expect([await inkAt(230, 240), await inkAt(130, 140)]).toEqual([false, true]);
  await page.mouse.up();
  expect(await undoAll()).toBe(0);
});
