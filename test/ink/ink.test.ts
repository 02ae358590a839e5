import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { openSourcePage, type SourcePage } from "../support/page.ts";
import { difference } from "../support/pixels.ts";

type InkBoard = ReturnType<typeof import("../support/inkBoard.ts").createInkBoard>;

declare global {
  interface Window {
    board: InkBoard;
  }
}

const inkBoard = `/@fs${import.meta.dirname}/../support/inkBoard.ts`;

function newBoard({ page }: SourcePage): Promise<void> {
  return page.evaluate(async (path) => {
    const { createInkBoard } = await load<typeof import("../support/inkBoard.ts")>(path);
    window.board = createInkBoard();
  }, inkBoard);
}

/** Red, green and blue of the screen at points in dip. */
async function colorsAt({ page }: SourcePage, points: [number, number][]): Promise<number[][]> {
  const picture = (await page.screenshot()).toString("base64");
  return page.evaluate(
    async ([base64, places]) => {
      const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
      const bitmap = await createImageBitmap(new Blob([bytes]));
      const surface = new OffscreenCanvas(bitmap.width, bitmap.height).getContext("2d")!;
      surface.drawImage(bitmap, 0, 0);
      const ratio = bitmap.width / innerWidth;
      return places.map(([x, y]) => [...surface.getImageData(x * ratio, y * ratio, 1, 1).data.slice(0, 3)]);
    },
    [picture, points] as const,
  );
}

describe.each([1, 1.5])("on a display with %d pixels for each dip", (deviceScaleFactor) => {
  let source: SourcePage;
  beforeAll(async () => {
    source = await openSourcePage({ width: 800, height: 500, deviceScaleFactor });
  });
  afterAll(() => source.close());

  test("the narrow groove of the meeting pen is one line without dots, however long the stroke", async () => {
    const light = await source.page.evaluate(async () => {
      const { drawStroke } =
        await load<typeof import("../../src/renderer/src/ink/drawStroke.ts")>("/src/ink/drawStroke.ts");
      return [200, 3000].map((length) => {
        const surface = new OffscreenCanvas(200, 40).getContext("2d")!;
        const points = Array.from({ length: length / 2 }, (_, index) => ({
          x: 2 * index,
          y: 20,
          pressure: 0.5,
        }));
        const look = { color: "#000000", size: 3, baseWidth: 3, kind: "pen", pointer: "pen" } as const;
        drawStroke(surface, { ...look, glass: true, grooveSlice: 77, points });
        const reds = (x: number) => surface.getImageData(x, 0, 1, 40).data.filter((_, at) => at % 4 === 0);
        return Array.from({ length: 180 }, (_, x) => reds(x + 10).reduce((sum, red) => sum + red, 0));
      });
    });
    for (const line of light) {
      expect(Math.min(...line)).toBeGreaterThan(10);
      const steps = line.slice(1).map((red, index) => Math.abs(red - line[index]!));
      expect(steps.toSorted((a, b) => b - a)[15]).toBeLessThan(8);
    }
  });

  test("ink painted bit by bit is the same picture as painted anew", async () => {
    const { page } = source;
    await newBoard(source);
    await page.evaluate(() => {
      const { board } = window;
      const loop = (t: number): [number, number, number] => [
        80 + 500 * t + 60 * Math.sin(t * 30),
        200 + 110 * Math.cos(t * 30),
        0.2 + 0.8 * Math.abs(Math.sin(t * 9)),
      ];
      board.commit(board.write(loop, { samples: 200 }));
      board.commit(board.write(loop, { kind: "highlighter", color: "#ffe040", size: 20 }));
      board.commit(board.write((t) => [700 * t, 240], { kind: "highlighter", color: "#40c0ff", size: 16 }));
      board.commit(board.write(() => [700, 100], { samples: 1 }));
      const glass = board.write((t) => [100 + 500 * t, 400 + 30 * Math.sin(t * 9)], { size: 6 });
      board.commit({ ...glass, baseWidth: 9, glass: true });
    });
    const written = await page.screenshot();
    await page.evaluate(() => window.board.repaint());
    expect(await difference(page, written, await page.screenshot())).toEqual({ count: 0, worst: 0 });

    await page.evaluate(() => {
      window.board.erase((t) => [100 + 450 * t, 80 + 370 * t]);
      window.board.erase((t) => [600 - 300 * t, 150 + 200 * t], 25);
    });
    const erased = await page.screenshot();
    expect((await difference(page, written, erased)).count).toBeGreaterThan(1000);
    await page.evaluate(() => window.board.repaint());
    expect(await difference(page, erased, await page.screenshot())).toEqual({ count: 0, worst: 0 });
  });

  test.each([
    ["plain", undefined],
    ["zoomed", { scale: 1.7, ox: 11, oy: 7, rx: 60, ry: 40, rw: 460, rh: 290 }],
  ])("ink does not move when the pen is lifted from a %s board", async (_name, zoom) => {
    const { page } = source;
    await page.evaluate(async (next) => {
      const { setBoardZoom } =
        await load<typeof import("../../src/renderer/src/document/zoom.ts")>("/src/document/zoom.ts");
      setBoardZoom(next);
    }, zoom);
    await newBoard(source);
    const stroke = await page.evaluateHandle(() =>
      window.board.write((t) => [110 + 330 * t, 180 + 100 * Math.sin(t * 12), 0.3 + t / 2], { samples: 150 }),
    );
    const live = await page.screenshot();
    await page.evaluate((written) => window.board.commit(written), stroke);
    const finished = await page.screenshot();
    // Soft edges of a stroke that was painted in parts may differ a little from those of the whole one.
    expect((await difference(page, live, finished)).worst).toBeLessThan(40);
    expect(await page.locator(".tip-float:not(.asleep)").count()).toBe(0);
    await page.evaluate(() => window.board.view.paintDry({ ...window.board.page, strokes: [] }));
    expect((await difference(page, live, await page.screenshot())).worst).toBeGreaterThan(150);
  });
});

describe("full pages, highlighters and the groove", () => {
  let source: SourcePage;
  beforeAll(async () => {
    source = await openSourcePage({ width: 640, height: 400 });
  });
  afterAll(() => source.close());

  test("a very full page appears whole, also when somebody erases and writes meanwhile", async () => {
    const { page } = source;
    await newBoard(source);
    await page.evaluate(() => {
      const { board } = window;
      const { points, ...line } = board.write((t) => [10 + 60 * t, 20 + 9 * Math.sin(9 * t)]);
      board.page.strokes = Array.from({ length: 3000 }, (_, index) => {
        const [dx, dy] = [(index * 37) % 560, (index * 7) % 350];
        return { ...line, points: points.map(({ x, y, pressure }) => ({ x: x + dx, y: y + dy, pressure })) };
      });
      board.view.turnTo(board.page);
      board.erase((t) => [640 * t, 100]);
      board.view.turnTo({ ...board.page, strokes: [] });
      board.view.turnTo(board.page);
      board.commit(board.write((t) => [640 * t, 400 * t], { color: "#ff0000" }));
    });
    const appeared = await page.screenshot();
    await page.evaluate(() => window.board.repaint());
    expect(await difference(page, appeared, await page.screenshot())).toEqual({ count: 0, worst: 0 });
  });

  test("a highlighter is even where it crosses itself and darker only under another one", async () => {
    await newBoard(source);
    const places: [number, number][] = [
      [100, 100], // once
      [200, 200], // where it crosses itself
      [300, 100], // under the second one
      [500, 50], // bare board
    ];
    await source.page.evaluate(() => {
      const { board } = window;
      document.body.style.background = "#ffffff";
      const line = { kind: "highlighter", color: "#ff0000", size: 20, samples: 200 } as const;
      // Down to the right, up, and down to the left through itself.
      const cross = (t: number): [number, number] =>
        t < 0.5 ? [100 + 400 * t, 100 + 400 * t] : [300 - 400 * (t - 0.5), 100 + 400 * (t - 0.5)];
      board.commit(board.write(cross, line));
      board.commit(board.write((t) => [300, 40 + 80 * t], line));
    });
    const [once, crossing, twice, bare] = await colorsAt(source, places);
    expect(crossing).toEqual(once);
    expect(once![1]).toBeGreaterThan(170);
    expect(once![1]).toBeLessThan(180);
    expect(twice![1]).toBeLessThan(125);
    expect(bare).toEqual([255, 255, 255]);
  });

  test("ink under the pen ends at the edge of a magnified slot", async () => {
    await newBoard(source);
    await source.page.evaluate(async () => {
      const { setBoardZoom } =
        await load<typeof import("../../src/renderer/src/document/zoom.ts")>("/src/document/zoom.ts");
      // It is shown from 200 to 600.
      setBoardZoom({ scale: 2, ox: 200, oy: 0, rx: 200, ry: 0, rw: 200, rh: 250 });
      window.board.repaint();
      window.board.write((t) => [150 + 100 * t, 100], { samples: 10 });
      setBoardZoom(undefined);
    });
    const [beside, within, bare] = await colorsAt(source, [
      [180, 200],
      [220, 200],
      [180, 100],
    ]);
    expect([beside, within]).toEqual([bare, [255, 255, 255]]);
  });

  test("two hands highlight at once, and what one of them finishes stays", async () => {
    await newBoard(source);
    await source.page.evaluate(() => {
      const { board } = window;
      const line = { kind: "highlighter", color: "#ffff00", size: 20 } as const;
      board.write((t) => [100 + 200 * t, 100], line);
      board.write((t) => [100 + 200 * t, 200], line);
    });
    const [one, other, bare] = await colorsAt(source, [
      [200, 100],
      [200, 200],
      [200, 300],
    ]);
    expect(one).toEqual(other);
    expect(one).not.toEqual(bare);
  });

  test("the groove of finished meeting ink is lighter than its edge and one line without gaps", async () => {
    await newBoard(source);
    await source.page.evaluate(() => {
      const { board } = window;
      const stroke = board.write((t) => [50 + 500 * t, 200], { color: "#102040", size: 20, samples: 100 });
      board.commit({ ...stroke, baseWidth: 20, glass: true });
    });
    const along = Array.from({ length: 30 }, (_, index): [number, number] => [70 + index * 12, 200]);
    const groove = await colorsAt(source, along);
    const edge = await colorsAt(
      source,
      along.map(([x, y]) => [x, y + 7]),
    );
    for (const [index, [red]] of groove.entries()) expect(red).toBeGreaterThan(edge[index]![0]!);
    expect(new Set(groove.map(String)).size).toBeGreaterThan(4);
    expect(edge[0]).toEqual([0x10, 0x20, 0x40]);
  });
});

// The last width is one that the browser tells a hair too small.
test.each([
  [1.75, 900],
  [2, 900],
  [2.25, 1139],
])(
  "with %d pixels for each dip, the screen shows just what the layers hold",
  async (deviceScaleFactor, width) => {
    const source = await openSourcePage({ width, height: 500, deviceScaleFactor });
    try {
      const { page } = source;
      await newBoard(source);
      await page.evaluate(() => {
        const { board } = window;
        // Layers under a toolbar may begin within a pixel.
        Object.assign(document.body.style, { position: "fixed", inset: "46px 0 0", contain: "strict" });
        board.repaint();
        const wave = (t: number): [number, number] => [10 + 880 * t, 220 + 200 * Math.sin(t * 30)];
        board.commit(board.write(wave, { samples: 200 }));
        board.commit(board.write(wave, { kind: "highlighter", color: "#ffe040", size: 20 }));
        board.erase((t) => [900 * t, 300], 25);
      });
      const shown = await page.screenshot();
      await page.evaluate(() => {
        for (const tiles of document.querySelectorAll<HTMLElement>(".still-layer")) tiles.hidden = true;
      });
      expect((await difference(page, shown, await page.screenshot())).count).toBeGreaterThan(1000);
      await page.evaluate(() => {
        for (const id of ["hl", "dry"]) document.getElementById(id)!.classList.remove("asleep");
      });
      expect(await difference(page, shown, await page.screenshot())).toEqual({ count: 0, worst: 0 });
    } finally {
      await source.close();
    }
  },
);
