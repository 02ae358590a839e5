/*
 * Exports boards to PDF and looks at the pictures inside, pixel by pixel. The export runs in a
 * browser page that the tests share, since the slides are drawn on a canvas there. The bytes come
 * back to Node as base64, pdf-lib opens them, and pictureOf undoes the compression and the row
 * filter by hand.
 */
import { inflateSync } from "node:zlib";
import { PDFDict, PDFDocument, PDFName, PDFNumber, PDFRawStream } from "pdf-lib";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { BoardPage, Stroke } from "../src/renderer/src/board/document.ts";
import { openSourcePage, type SourcePage } from "./support/page.ts";

let source: SourcePage;
beforeAll(async () => {
  source = await openSourcePage({ width: 400, height: 300 });
});
afterAll(() => source.close());

/** Writes a PDF in the page; every page gets a slide of its color that was never shown before. */
async function exportPdf(pages: (Partial<BoardPage> & { slide?: string })[]): Promise<PDFDocument> {
  const base64 = await source.page.evaluate(async (given) => {
    const { pagesToPdf } = await load<typeof import("../src/renderer/src/board/pdf.ts")>("/src/board/pdf.ts");
    const { createPage } =
      await load<typeof import("../src/renderer/src/board/pages.ts")>("/src/board/pages.ts");
    const made = given.map(({ slide, ...fields }) => {
      // The given fields win over those of a new page; the slide was taken out before, as it isn't
      // a field of a page.
      const made = { ...createPage(), ...fields };
      if (!slide) return made;
      // A canvas without a given size has 300 by 150 pixels; in one plain color it looks the same
      // at any scale.
      const canvas = document.createElement("canvas");
      const surface = canvas.getContext("2d")!;
      surface.fillStyle = slide;
      surface.fillRect(0, 0, canvas.width, canvas.height);
      return { ...made, backgroundImage: canvas.toDataURL() };
    });
    const pdf = await pagesToPdf({ pageIndex: 0, pages: made }, "#ffffff", "none", 400, 300);
    // Each byte becomes a character below 256, the range that btoa accepts.
    return btoa(Array.from(pdf!, (byte) => String.fromCharCode(byte)).join(""));
  }, pages);
  return PDFDocument.load(Buffer.from(base64, "base64"));
}

/** Reads the one picture of a page as another program would and gives its pixels in hexadecimal. */
function pictureOf(pdf: PDFDocument, index: number) {
  const pictures = pdf.getPage(index).node.Resources()!.lookup(PDFName.of("XObject"), PDFDict);
  const stream = pdf.context.lookup(pictures.values()[0]);
  if (!(stream instanceof PDFRawStream)) throw new Error("The page has no picture");
  const side = (name: string) => stream.dict.lookup(PDFName.of(name), PDFNumber).asNumber();
  const [width, height] = [side("Width"), side("Height")];
  const rows = inflateSync(stream.getContents());
  // A row is one filter byte and three bytes for each pixel, without alpha: 400 by 300 pixels make
  // 300 * 1201 = 360300 bytes.
  expect(rows.length).toBe(height * (1 + 3 * width));
  const pixel = (x: number, y: number): string => {
    const row = rows.subarray(y * (1 + 3 * width), (y + 1) * (1 + 3 * width));
    // Filter 1 is PNG's Sub: a byte holds the difference from the same channel of the pixel to its
    // left. The sum below is right for this filter alone.
    expect(row[0]).toBe(1);
    const rgb = Buffer.alloc(3);
    // Adds up the differences from the start of the row to pixel x. The buffer wraps at 256, as
    // the filter needs: 200 and a difference of 100 give 44.
    for (let at = 1; at <= 3 * x + 1; at += 3) for (const c of [0, 1, 2]) rgb[c] = rgb[c]! + row[at + c]!;
    return rgb.toString("hex");
  };
  return { width, height, pixel };
}

const line = (color: string, y: number, kind: Stroke["kind"] = "pen"): Stroke => ({
  color,
  size: kind === "highlighter" ? 20 : 6,
  kind,
  pointer: "pen",
  points: [
    { x: 20, y, pressure: 1 },
    { x: 300, y, pressure: 1 },
  ],
});

test("a PDF shows each page of the board in order with its slide and its ink", async () => {
  // The laser line must not show in the PDF, so the pixel on it at y 100 is expected in the
  // slide's color. The last page has neither slide nor ink and still has to appear.
  const pdf = await exportPdf([
    { slide: "#3366cc", strokes: [line("#ff0000", 50), line("#00ff00", 100, "laser")] },
    { slide: "#ffffff", width: 1600, height: 900, strokes: [line("rgba(255,0,0,0.314)", 50, "highlighter")] },
    {},
  ]);
  // A pixel is three quarters of a point, so 400 by 300 becomes 300 by 225; a page with a size of
  // its own keeps that one.
  expect(pdf.getPages().map((page) => page.getSize())).toEqual([
    { width: 300, height: 225 },
    { width: 1200, height: 675 },
    { width: 300, height: 225 },
  ]);
  const first = pictureOf(pdf, 0);
  expect([first.width, first.height]).toEqual([400, 300]);
  expect([first.pixel(100, 50), first.pixel(100, 100), first.pixel(399, 299)]).toEqual([
    "ff0000",
    "3366cc",
    "3366cc",
  ]);
  // Red at 0.314 over white leaves 255 * (1 - 0.314), about 175 or af, in green and blue. More
  // would mean that the ink was laid on twice or too thick.
  const second = pictureOf(pdf, 1);
  expect([second.pixel(100, 50), second.pixel(1599, 899)]).toEqual(["ffafaf", "ffffff"]);
});
