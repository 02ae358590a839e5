import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { blackPng, scannedJpeg } from "../phones/wire.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";

let source: SourcePage;
beforeAll(async () => {
  source = await openSourcePage({ width: 400, height: 300 });
});
afterAll(() => source.close());

declare global {
  interface Window {
    /** A PNG as base64 text, left half in one color and right half in another. */
    picture(width: number, height: number, left: string, right: string): string;
    surface: CanvasRenderingContext2D;
    colorAt(x: number, y: number): string;
  }
}

beforeEach(() =>
  source.page.evaluate(() => {
    const canvas = document.createElement("canvas");
    canvas.width = 400;
    canvas.height = 300;
    window.surface = canvas.getContext("2d", { willReadFrequently: true })!;
    window.colorAt = (x, y) => [...window.surface.getImageData(x, y, 1, 1).data].join();
    window.picture = (width, height, left, right) => {
      const drawn = document.createElement("canvas");
      drawn.width = width;
      drawn.height = height;
      const surface = drawn.getContext("2d")!;
      surface.fillStyle = left;
      surface.fillRect(0, 0, width / 2, height);
      surface.fillStyle = right;
      surface.fillRect(width / 2, 0, width / 2, height);
      return drawn.toDataURL().split(",")[1]!;
    };
  }),
);

test("a picture is drawn once it is decoded, turned clockwise about its centre", async () => {
  const colors = await source.page.evaluate(async () => {
    const { drawPageImages, whenPageImagesReady } =
      await load<typeof import("../../src/renderer/src/document/images.ts")>("/src/document/images.ts");
    const place = {
      id: "1",
      centerX: 200,
      centerY: 150,
      width: 200,
      height: 100,
      zIndex: 0,
      aboveInk: false,
    };
    const image = { ...place, angleDegrees: 90, pngBase64: window.picture(40, 20, "#ff0000", "#0000ff") };
    const ready = new Promise<void>((resolve) => {
      const stop = whenPageImagesReady(() => {
        stop();
        resolve();
      });
    });
    drawPageImages(window.surface, [image]);
    const before = window.colorAt(200, 80);
    await ready;
    drawPageImages(window.surface, [image]);
    return [before, window.colorAt(200, 80), window.colorAt(200, 220), window.colorAt(120, 150)];
  });
  expect(colors).toEqual(["0,0,0,0", "255,0,0,255", "0,0,255,255", "0,0,0,0"]);
});

test.each(["phone", "chat"])(
  "small print in a picture from a %s is drawn as sharp as it was",
  async (from) => {
    const tones = await source.page.evaluate(async (sender) => {
      const { createDocument } =
        await load<typeof import("../../src/renderer/src/document/pages.ts")>("/src/document/pages.ts");
      const { createHistory } =
        await load<typeof import("../../src/renderer/src/document/history.ts")>("/src/document/history.ts");
      const { drawPageImages, withPagePictures } =
        await load<typeof import("../../src/renderer/src/document/images.ts")>("/src/document/images.ts");
      const { createArrivals } = await load<
        typeof import("../../src/renderer/src/classroom/upload/arrivals.ts")
      >("/src/classroom/upload/arrivals.ts");
      const { placeAiReply } = await load<typeof import("../../src/renderer/src/classroom/ai/placement.ts")>(
        "/src/classroom/ai/placement.ts",
      );
      const { surface } = window;
      const doc = createDocument();
      const host = {
        ...{ doc, history: createHistory(), board: surface.canvas, boardColor: () => "#1b3a2d" },
        ...{
          paint() {},
          paintNewest() {},
          refresh() {},
          selectImage() {},
          selectImages() {},
          selectText() {},
        },
      };
      document.body.replaceChildren(surface.canvas);
      const print = new OffscreenCanvas(101, 51);
      const pen = print.getContext("2d")!;
      for (let x = 0; x < 101; x += 2) pen.fillRect(x, 0, 1, 51);
      for (let y = 0; y < 51; y += 2) pen.fillRect(0, y, 101, 1);
      const data = (await (await print.convertToBlob()).bytes()).toBase64();

      const arrivals = createArrivals(host);
      if (sender === "phone") await arrivals.image(data);
      const images = [{ data, addresses: [] }];
      const reply = { text: { shown: "" }, images, includeImages: true, id: 1 };
      if (sender === "chat") await placeAiReply(host, reply, async () => true);
      const [page] = doc.pages;
      await withPagePictures(page!, () => drawPageImages(surface, page!.images));
      const { data: pixels } = surface.getImageData(0, 0, 400, 300);
      return [...new Set(pixels.filter((_, index) => index % 4 === 3))].sort((a, b) => a - b);
    }, from);
    expect(tones).toEqual([0, 255]);
  },
);

test("a thumbnail fits the whole board into its box and shows the slide as soon as it is decoded", async () => {
  const shown = await source.page.evaluate(async () => {
    const { whenPageImagesReady } =
      await load<typeof import("../../src/renderer/src/document/images.ts")>("/src/document/images.ts");
    const { createPage } =
      await load<typeof import("../../src/renderer/src/document/pages.ts")>("/src/document/pages.ts");
    const { paintPageThumb } =
      await load<typeof import("../../src/renderer/src/export/thumbnails.ts")>("/src/export/thumbnails.ts");
    const backgroundImage = `data:image/png;base64,${window.picture(1600, 900, "#00ff00", "#ff00ff")}`;
    const page = { ...createPage(), backgroundImage };
    const { canvas } = window.surface;
    const paint = () => paintPageThumb(canvas, page, "#1b3a2d", "none", 0, 0);
    await new Promise<void>((resolve) => {
      whenPageImagesReady(resolve);
      paint();
    });
    paint();
    // The board is 177.8 by 100 in the middle of the box.
    return [canvas.width, canvas.height, ...[5, 12, 183, 190].map((x) => window.colorAt(x, 52))];
  });
  expect(shown).toEqual([196, 104, "27,58,45,255", "0,255,0,255", "255,0,255,255", "27,58,45,255"]);
});

test("every thin line of a slide leaves its trace on the thumbnail", async () => {
  const darkest = await source.page.evaluate(async () => {
    const { whenPageImagesReady } =
      await load<typeof import("../../src/renderer/src/document/images.ts")>("/src/document/images.ts");
    const { createPage } =
      await load<typeof import("../../src/renderer/src/document/pages.ts")>("/src/document/pages.ts");
    const { paintPageThumb } =
      await load<typeof import("../../src/renderer/src/export/thumbnails.ts")>("/src/export/thumbnails.ts");
    const slide = Object.assign(document.createElement("canvas"), { width: 1600, height: 900 });
    const paper = slide.getContext("2d")!;
    paper.fillStyle = "white";
    paper.fillRect(0, 0, 1600, 900);
    paper.fillStyle = "black";
    const lines = Array.from({ length: 9 }, (_, index) => 200 + 100 * index);
    for (const x of lines) paper.fillRect(x, 0, 2, 900);
    const page = { ...createPage(), backgroundImage: slide.toDataURL() };
    const paint = () => paintPageThumb(window.surface.canvas, page, "#1b3a2d", "none", 0, 0);
    await new Promise<void>((resolve) => {
      whenPageImagesReady(resolve);
      paint();
    });
    paint();
    const around = (x: number) => window.surface.getImageData(Math.round(9 + x / 9) - 2, 52, 5, 1).data;
    return lines.map((x) => Math.min(...around(x)));
  });
  expect(Math.max(...darkest)).toBeLessThan(240);
});

test.each([
  ["fill the memory", () => blackPng(8200, 8200)],
  ["take minutes to decode", () => scannedJpeg(8000, 8000, 90)],
])("a picture that would %s is left out, and the rest of its page is drawn", async (_name, make) => {
  const colors = await source.page.evaluate(async (huge) => {
    const [{ drawPageBackground, drawPageImages, withPagePictures }, { createPage }] = await Promise.all([
      load<typeof import("../../src/renderer/src/document/images.ts")>("/src/document/images.ts"),
      load<typeof import("../../src/renderer/src/document/pages.ts")>("/src/document/pages.ts"),
    ]);
    const place = { centerY: 150, width: 100, height: 100, angleDegrees: 0, zIndex: 0, aboveInk: false };
    const images = [
      { ...place, id: "1", centerX: 100, pngBase64: huge },
      { ...place, id: "2", centerX: 300, pngBase64: window.picture(40, 40, "#ff0000", "#ff0000") },
    ];
    const page = { ...createPage(), images, backgroundImage: `data:image/png;base64,${huge}` };
    await withPagePictures(page, () => {
      drawPageBackground(window.surface, page.backgroundImage, 400, 300);
      drawPageImages(window.surface, images);
    });
    return [window.colorAt(10, 10), window.colorAt(100, 150), window.colorAt(300, 150)];
  }, make().toString("base64"));
  expect(colors).toEqual(["0,0,0,0", "0,0,0,0", "255,0,0,255"]);
});

test("nobody waits longer than ten seconds for a picture", async () => {
  const outcome = await source.page.evaluate(async (picture) => {
    const { openPicture } =
      await load<typeof import("../../src/renderer/src/document/png.ts")>("/src/document/png.ts");
    const { createImageBitmap, setTimeout } = window;
    try {
      Object.assign(window, {
        createImageBitmap: () => new Promise(() => {}),
        setTimeout: (run: () => void, ms: number) => setTimeout(run, ms === 10_000 ? 0 : ms),
      });
      return await openPicture(picture).catch(() => "given up");
    } finally {
      Object.assign(window, { createImageBitmap, setTimeout });
    }
  }, blackPng(8, 8).toString("base64"));
  expect(outcome).toBe("given up");
});

test("pictures from outside become PNGs; anything else is refused", async () => {
  const converted = await source.page.evaluate(async () => {
    const { pngFromUpload } =
      await load<typeof import("../../src/renderer/src/document/png.ts")>("/src/document/png.ts");
    const canvas = document.createElement("canvas");
    canvas.width = 30;
    canvas.height = 20;
    canvas.getContext("2d")!.fillRect(0, 0, 30, 20);
    const jpeg = canvas.toDataURL("image/jpeg").split(",")[1]!;
    const png = await pngFromUpload(jpeg);
    const coarse = (await pngFromUpload(jpeg, 150))!;
    const pixels = await createImageBitmap(new Blob([Uint8Array.fromBase64(coarse.pngBase64)]));
    return [
      `${coarse.width} x ${coarse.height} in ${pixels.width} x ${pixels.height}`,
      png?.width,
      png?.height,
      png?.pngBase64.slice(0, 8),
      await pngFromUpload(btoa("no picture")),
      await pngFromUpload("?"),
    ];
  });
  expect(converted).toEqual(["30 x 20 in 15 x 10", 30, 20, "iVBORw0K", null, null]);
});

test("photographs are kept as JPEGs, drawings and pictures with transparent places as PNGs", async () => {
  const kept = await source.page.evaluate(async () => {
    const { convertPicture } = await load<typeof import("../../src/renderer/src/document/convertPicture.ts")>(
      "/src/document/convertPicture.ts",
    );
    const { compressCanvas } = await load<typeof import("../../src/renderer/src/document/compressCanvas.ts")>(
      "/src/document/compressCanvas.ts",
    );
    const canvas = new OffscreenCanvas(400, 300);
    const surface = canvas.getContext("2d")!;
    const detail = surface.createImageData(400, 300);
    crypto.getRandomValues(new Uint8Array(detail.data.buffer, 0, 65_536));
    for (let at = 65_536; at < detail.data.length; at++)
      detail.data[at] = detail.data[at - 65_536 + (at >> 16)]!;
    for (let at = 3; at < detail.data.length; at += 4) detail.data[at] = 255;

    const formats: string[] = [];
    async function keep(): Promise<void> {
      const sent = (await (await canvas.convertToBlob()).bytes()).toBase64();
      const { pngBase64 } = (await convertPicture(sent))!;
      formats.push(`${atob(pngBase64.slice(0, 8)).slice(1, 4) === "PNG" ? "PNG" : "JPEG"}`);
    }
    surface.putImageData(detail, 0, 0);
    formats.push((await compressCanvas(canvas, "opaque")).type);
    await keep();
    surface.clearRect(10, 10, 1, 1);
    await keep();
    surface.clearRect(0, 0, 400, 300);
    surface.fillRect(50, 50, 200, 2);
    await keep();
    return formats;
  });
  expect(kept).toEqual(["image/jpeg", "JPEG", "PNG", "PNG"]);
});

test("coloured lines on and beside a photograph stay sharp in its JPEG", async () => {
  const { type, faded } = await source.page.evaluate(async () => {
    const { compressCanvas } = await load<typeof import("../../src/renderer/src/document/compressCanvas.ts")>(
      "/src/document/compressCanvas.ts",
    );
    const canvas = new OffscreenCanvas(400, 300);
    const surface = canvas.getContext("2d", { alpha: false, willReadFrequently: true })!;
    const grain = surface.createImageData(400, 300);
    // The same in every run.
    let noise = 1;
    for (let at = 0; at < grain.data.length; at++) {
      noise = (noise * 48_271) % 2_147_483_647;
      grain.data[at] = at % 4 === 3 ? 255 : 150 + (noise % 32);
    }
    surface.putImageData(grain, 0, 0);
    surface.fillStyle = "white";
    surface.fillRect(200, 0, 200, 300);
    for (const [index, color] of ["#d00000", "#0040ff", "#d000d0"].entries()) {
      surface.fillStyle = color;
      surface.fillRect(20, 21 + 50 * index, 360, 1);
      surface.fillRect(231 + 50 * index, 180, 1, 100);
      // At 45 degrees both ways, and slowly through the corners of what a JPEG packs by itself.
      for (let x = 0; x < 100; x++) {
        surface.fillRect(20 + x, 180 + 9 * index + x, 1, 1);
        surface.fillRect(130 + x, 290 - 9 * index - x, 1, 1);
        surface.fillRect(290 + x, Math.round(30 + 50 * index + 0.3 * x), 1, 1);
      }
    }

    const file = await compressCanvas(canvas, "opaque");
    const drawn = surface.getImageData(0, 0, 400, 300).data;
    surface.drawImage(await createImageBitmap(file), 0, 0);
    const kept = surface.getImageData(0, 0, 400, 300).data;
    return { type: file.type, faded: kept.filter((value, at) => Math.abs(value - drawn[at]!) > 40).length };
  });
  expect([type, faded]).toEqual(["image/jpeg", 0]);
});
