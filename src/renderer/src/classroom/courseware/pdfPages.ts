import { GlobalWorkerOptions, getDocument, type PDFDocumentProxy } from "pdfjs-dist";
import rendererSrc from "pdfjs-dist/build/pdf.renderer.min.mjs?url";
import workerSrc from "pdfjs-dist/build/pdf.worker.min.mjs?url";
import { boardTone } from "../../document/color.ts";
import { compressCanvas } from "../../document/compressCanvas.ts";
import { rememberPageBackground } from "../../document/images.ts";
import { boardPixelRatio } from "../../document/zoom.ts";
import type { Slides } from "./slideImport.ts";

/* The only file that knows the PDF library. It is large, and is loaded when the first PDF is opened. */

// Slides are parsed and painted off the page's thread, so that boards and Cancel answer meanwhile.
Object.assign(GlobalWorkerOptions, { workerSrc, rendererSrc });

/** Beyond this many device pixels to a dip, slides would only cost memory. */
const maxRatio = 2;

/** See scripts/pdf-assets.mjs. Without these, Chinese texts and some pictures come out blank. */
const assets = (folder: string) => new URL(`pdf/${folder}/`, document.baseURI).href;

/** Fails for what is no PDF, or one with a password. */
export async function openPdf(data: Uint8Array): Promise<Slides> {
  const task = getDocument({
    data,
    cMapUrl: assets("cmaps"),
    standardFontDataUrl: assets("standard_fonts"),
    wasmUrl: assets("wasm"),
    iccUrl: assets("iccs"),
    // The browser's own limit. The library would look for it anew at each large picture, longer than that takes.
    canvasMaxAreaInBytes: 2 ** 30,
  });
  const close = () => task.destroy().catch(() => {});
  try {
    const pdf = await task.promise;
    return { count: pdf.numPages, render: (...args) => renderPdfPage(pdf, ...args), close };
  } catch (error) {
    void close();
    throw error;
  }
}

async function renderPdfPage(
  pdf: PDFDocumentProxy,
  number: number,
  { width, height }: { width: number; height: number },
  boardColor: string,
): Promise<string> {
  const page = await pdf.getPage(number);
  // The library paints it in main memory: a picture that the graphics card holds is lost with its next reset.
  const output = document.createElement("canvas");
  try {
    const ratio = Math.min(maxRatio, boardPixelRatio());
    Object.assign(output, { width: Math.round(width * ratio), height: Math.round(height * ratio) });
    const own = page.getViewport({ scale: 1 });
    const scale = Math.min(output.width / Math.max(1, own.width), output.height / Math.max(1, own.height));
    const slide = page.getViewport({ scale });
    // A side that should fill the board may come out a hair short of it.
    const pixels = (length: number) => Math.max(1, Math.floor(length + 1e-6));
    const [w, h] = [pixels(slide.width), pixels(slide.height)];
    // On whole pixels, or every letter would blur.
    const [left, top] = [Math.floor((output.width - w) / 2), Math.floor((output.height - h) / 2)];
    const viewport = page.getViewport({ scale, offsetX: left, offsetY: top });
    await page.render({ canvas: output, viewport }).promise;

    const surface = output.getContext("2d")!;
    surface.fillStyle = boardTone(boardColor).css;
    surface.fillRect(0, 0, left, output.height);
    surface.fillRect(left + w, 0, output.width, output.height);
    surface.fillRect(0, 0, output.width, top);
    surface.fillRect(0, top + h, output.width, output.height);
    const [decoded, file] = await Promise.all([createImageBitmap(output), compressCanvas(output, "opaque")]);
    const base64 = (await file.bytes()).toBase64();
    // What has no address counts as a PNG wherever board files are read.
    const picture = file.type === "image/png" ? base64 : `data:${file.type};base64,${base64}`;
    rememberPageBackground(picture, decoded);
    return picture;
  } finally {
    page.cleanup();
    // Its memory would otherwise wait for the next tidying.
    output.width = 0;
  }
}
