import { execFileSync, spawnSync } from "node:child_process";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openSourcePage, type SourcePage } from "../support/page.ts";
import { difference } from "../support/pixels.ts";
import { showSurface } from "../support/surface.ts";

let source: SourcePage;
beforeAll(async () => {
  source = await openSourcePage({ width: 640, height: 400 });
});
afterAll(() => source.close());

const hasReader = spawnSync("pdftoppm", ["-v"]).status === 0;

/** A page as another program shows it, with a pixel for each dip. */
function pictureOf(pdf: Buffer, page: number): Buffer {
  // At 96 dots for each inch it would stretch the picture by a pixel.
  const options = ["-png", "-r", "95.99", "-f", `${page}`, "-l", `${page}`];
  return execFileSync("pdftoppm", [...options, "-"], { input: pdf });
}

test.skipIf(!hasReader)("another program shows the pages of a PDF as the board does", async () => {
  const { page } = source;
  const board = await showSurface(page);
  const base64 = await board.evaluate(async ({ doc, settings }) => {
    const { createPage } =
      await load<typeof import("../../src/renderer/src/document/pages.ts")>("/src/document/pages.ts");
    const { pagesToPdf } =
      await load<typeof import("../../src/renderer/src/export/pdf.ts")>("/src/export/pdf.ts");

    function picture(color: string): string {
      const canvas = document.createElement("canvas");
      const surface = canvas.getContext("2d")!;
      surface.fillStyle = color;
      surface.fillRect(0, 0, canvas.width, canvas.height);
      return canvas.toDataURL();
    }
    const line = (y: number) =>
      Array.from({ length: 30 }, (_, index) => ({ x: 20 + index * 20, y: y + (index % 7) * 4, pressure: 1 }));
    const ink = { size: 6, pointer: "pen" as const };
    const placed = { centerY: 280, height: 80, angleDegrees: 20, zIndex: 0, aboveInk: true };
    const image = { ...placed, id: "1", centerX: 200, width: 120 };
    const text = { ...placed, id: "2", centerX: 450, width: 250, color: "#ffffff" };

    settings.boardGrid = "grid";
    doc.pages = [
      {
        ...createPage(),
        strokes: [
          { ...ink, color: "rgba(255,235,59,0.314)", kind: "highlighter", points: line(40) },
          { ...ink, color: "#ff8080", kind: "pen", points: line(90) },
        ],
        images: [{ ...image, pngBase64: picture("#ff0000").split(",")[1]! }],
        texts: [{ ...text, text: "Water 水", fontFamily: "", fontSize: 40, fontBold: true }],
      },
      { ...createPage(), backgroundImage: picture("#3366cc") },
      { ...createPage(), width: 1600, height: 900 },
    ];
    const pdf = await pagesToPdf(doc, settings.boardColor, settings.boardGrid, 640, 400);
    return pdf!.toBase64();
  });

  const pdf = Buffer.from(base64, "base64");
  // Pictures that the library has to pack anew hold the page up for seconds.
  expect(pdf.toString("latin1").match(/\/Predictor/g)).toHaveLength(3);
  for (const index of [0, 1]) {
    await board.evaluate(({ doc, resize }, next) => {
      doc.pageIndex = next;
      resize();
    }, index);
    const shown = await difference(page, await page.screenshot(), pictureOf(pdf, index + 1));
    expect(shown.worst).toBeLessThan(40);
  }
  const wide = pictureOf(pdf, 3);
  expect([wide.readUInt32BE(16), wide.readUInt32BE(20)]).toEqual([1600, 900]);
});

test.skipIf(!hasReader).each([
  { kind: "a picture with an alpha channel", photo: false, within: 10 },
  { kind: "a photograph", photo: true, within: 30 },
])("$kind keeps its colours in a PDF", async ({ photo, within }) => {
  const { page } = source;
  const [pdf, png] = await page.evaluate(async (photo) => {
    const { createPdf } =
      await load<typeof import("../../src/renderer/src/export/pdfFile.ts")>("/src/export/pdfFile.ts");
    const canvas = Object.assign(document.createElement("canvas"), { width: 64, height: 32 });
    const surface = canvas.getContext("2d")!;
    surface.fillStyle = "#3366cc";
    surface.fillRect(0, 0, 64, 32);
    for (let at = 0; photo && at < 64 * 32; at++) {
      // Without a pattern, so that it takes a PNG more than a JPEG.
      surface.fillStyle = `rgb(0 0 0 / ${15 * Math.abs(Math.sin(at * at))}%)`;
      surface.fillRect(at % 64, at >> 6, 1, 1);
    }
    const file = await createPdf();
    await file.addPage(64, 32, canvas);
    return [(await file.save()).toBase64(), canvas.toDataURL().split(",")[1]!] as const;
  }, photo);
  const file = Buffer.from(pdf, "base64");
  expect(file.includes("/DCTDecode")).toBe(photo);
  const shown = await difference(page, Buffer.from(png, "base64"), pictureOf(file, 1));
  expect(shown.worst).toBeLessThan(within);
});

test.skipIf(!hasReader)(
  "a photograph goes into a PDF as it is, unless it would look different there",
  async () => {
    const { page } = source;
    const board = await showSurface(page);
    const [pdf, photo] = await board.evaluate(async ({ doc, settings }) => {
      const { compressCanvas } = await load<
        typeof import("../../src/renderer/src/document/compressCanvas.ts")
      >("/src/document/compressCanvas.ts");
      const { createPage } =
        await load<typeof import("../../src/renderer/src/document/pages.ts")>("/src/document/pages.ts");
      const { pagesToPdf } =
        await load<typeof import("../../src/renderer/src/export/pdf.ts")>("/src/export/pdf.ts");

      const canvas = new OffscreenCanvas(640, 400);
      const surface = canvas.getContext("2d", { alpha: false, willReadFrequently: true })!;
      const pixels = surface.createImageData(640, 400);
      for (let at = 0; at < pixels.data.length; at++) {
        const light = [at / 8000, 160 - at / 8000, (at % 2560) / 20, 255][at % 4]!;
        pixels.data[at] = light + 12 * Math.abs(Math.sin(at * at));
      }
      surface.putImageData(pixels, 0, 0);
      const file = await (await compressCanvas(canvas, "opaque")).bytes();
      // As a camera notes that it was held upside down.
      const exif = [0x45, 0x78, 0x69, 0x66, 0, 0, 0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1];
      const turned = [0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, 3, 0, 0, 0, 0, 0, 0];
      const note = [0xff, 0xe1, 0, 2 + exif.length + turned.length, ...exif, ...turned];
      const upsideDown = Uint8Array.of(...file.subarray(0, 2), ...note, ...file.subarray(2));

      const small = new OffscreenCanvas(160, 100);
      const line = small.getContext("2d", { alpha: false })!;
      line.strokeStyle = "#ffffff";
      line.lineWidth = 8;
      line.lineTo(0, 0);
      line.lineTo(160, 100);
      line.stroke();
      const enlarged = await (await small.convertToBlob({ type: "image/jpeg", quality: 0.9 })).bytes();

      const slide = (jpeg: Uint8Array) => ({
        ...createPage(),
        backgroundImage: `data:image/jpeg;base64,${jpeg.toBase64()}`,
      });
      const points = [100, 300, 500].map((x) => ({ x, y: 200, pressure: 1 }));
      const stroke = { color: "#ffffff", size: 6, kind: "pen", pointer: "pen", points } as const;
      doc.pages = [slide(file), slide(upsideDown), { ...slide(file), strokes: [stroke] }, slide(enlarged)];
      const pdf = await pagesToPdf(doc, settings.boardColor, settings.boardGrid, 640, 400);
      return [pdf!.toBase64(), file.toBase64()] as const;
    });
    const file = Buffer.from(pdf, "base64");
    expect(file.includes(Buffer.from(photo, "base64"))).toBe(true);
    for (const index of [0, 1, 2, 3]) {
      await board.evaluate(async ({ doc, resize }, next) => {
        const { decodeView } =
          await load<typeof import("../../src/renderer/src/document/images.ts")>("/src/document/images.ts");
        doc.pageIndex = next;
        await decodeView(doc);
        resize();
      }, index);
      const shown = await difference(page, await page.screenshot(), pictureOf(file, index + 1));
      expect(shown.worst).toBeLessThan(40);
    }
  },
);
