import { afterAll, beforeAll, expect, it } from "vitest";
import { openSourcePage, type SourcePage } from "../support/page.ts";

let source: SourcePage;

beforeAll(async () => {
  source = await openSourcePage({ width: 200, height: 100, deviceScaleFactor: 2 });
  await source.page.evaluate(() => {
    document.body.innerHTML = `<style>.asleep { display: none } body { margin: 0 }</style>
      <canvas id="bg" class="asleep" style="position: fixed; left: 10px; width: 190px; height: 100px"></canvas>`;
  });
});

afterAll(() => source.close());

it("paints the board's colour and grid on a layer that sleeps, magnified with the board", async () => {
  const seen = await source.page.evaluate(async () => {
    const { createBackground } = await load<typeof import("../../src/renderer/src/document/background.ts")>(
      "/src/document/background.ts",
    );
    const zoom =
      await load<typeof import("../../src/renderer/src/document/zoom.ts")>("/src/document/zoom.ts");
    const layer = document.querySelector<HTMLCanvasElement>("#bg")!;
    const background = createBackground(layer);
    /** Device pixels of the column at x = 3 that differ from the board's colour. */
    function lines(): number[] {
      const { data } = layer.getContext("2d")!.getImageData(3, 0, 1, layer.height);
      return Array.from({ length: layer.height }, (_, row) => row).filter((row) => data[row * 4] !== 255);
    }
    background.resize();
    background.paint("#ffffff", "ruled");
    const plain = lines();
    zoom.setBoardZoom({ scale: 2, ox: 0, oy: 0, rx: 0, ry: 20, rw: 95, rh: 50 });
    background.paint("#ffffff", "ruled");
    const magnified = lines();
    zoom.setBoardZoom(undefined);
    background.paint("#ffffff", "none");
    return {
      plain,
      magnified,
      none: lines(),
      size: [layer.width, layer.height],
      pointer: zoom.pointerOnBoard(layer, 15, 7),
      asleep: layer.classList.contains("asleep"),
      root: getComputedStyle(document.documentElement).backgroundColor,
    };
  });
  expect(seen).toEqual({
    plain: [78, 79, 158, 159],
    magnified: [77, 78],
    none: [],
    size: [380, 200],
    pointer: { x: 5, y: 7 },
    asleep: true,
    root: "rgb(255, 255, 255)",
  });
});
