import { compressCanvas } from "../../document/compressCanvas.ts";
import type { Point } from "../../document/document.ts";
import { openPicture, pngFromUpload, rawBase64 } from "../../document/png.ts";
import type { Bounds } from "../../document/rotatedBox.ts";
import { at, times } from "../../document/vector.ts";
import { coverageAlpha, maskScale, openingRadius, openThinParts } from "./opening.ts";

const pngAddress = (base64: string) => `data:image/png;base64,${base64}`;

const readableSurface = (w: number, h: number) =>
  new OffscreenCanvas(w, h).getContext("2d", { willReadFrequently: true })!;

/** Cells that the edge only touches count as inside. */
function rasterize(points: readonly Point[], w: number, h: number): Uint8Array {
  const surface = readableSurface(w, h);
  for (const { x, y } of points) surface.lineTo(x + 0.5, y + 0.5);
  surface.fill("nonzero");
  const { data } = surface.getImageData(0, 0, w, h);
  const mask = new Uint8Array(w * h);
  for (let cell = 0; cell < mask.length; cell++) if (data[4 * cell + 3]) mask[cell] = 1;
  return mask;
}

function coveredBounds(alpha: Uint8Array, w: number, h: number): Bounds {
  let [left, top, right, bottom] = [w, h, 0, 0];
  for (let y = 0; y < h; y++) {
    const row = y * w;
    let [first, last] = [0, w - 1];
    while (first < w && !alpha[row + first]) first++;
    if (first === w) continue;
    while (!alpha[row + last]) last--;
    [left, top, right, bottom] = [Math.min(left, first), Math.min(top, y), Math.max(right, last), y];
  }
  return { x: left, y: top, w: right - left + 1, h: bottom - top + 1 };
}

async function applyMask(picture: ImageBitmap, alpha: Uint8Array): Promise<string> {
  const { width, height } = picture;
  const box = coveredBounds(alpha, width, height);
  const surface = readableSurface(box.w, box.h);
  surface.drawImage(picture, -box.x, -box.y);
  const image = surface.getImageData(0, 0, box.w, box.h);
  const { data } = image;
  for (let y = 0, byte = 3; y < box.h; y++) {
    const row = (box.y + y) * width + box.x;
    for (let x = 0; x < box.w; x++, byte += 4) data[byte] = alpha[row + x]!;
  }
  // The surface multiplies colours by their alpha, so nothing of what lay outside is left in the file.
  surface.putImageData(image, 0, 0);
  return pngAddress((await (await compressCanvas(surface.canvas)).bytes()).toBase64());
}

/**
 * Cuts the capture of a box to the path that was drawn in it, both in window px, and answers a PNG's data address.
 * Null when the path encloses nothing or the capture is no picture.
 */
export async function maskFreeform(
  shot: string,
  box: Bounds,
  points: readonly Point[],
): Promise<string | null> {
  if (points.length < 3 || box.w < 1 || box.h < 1) return null;
  let picture: ImageBitmap | undefined;
  try {
    picture = await openPicture(shot);
    const { width: w, height: h } = picture;
    const path = points.map(({ x, y }) => at(((x - box.x) * w) / box.w, ((y - box.y) * h) / box.h));
    const scale = maskScale(w, h);
    const cells = path.map((point) => times(point, scale));
    const inside = rasterize(cells, w * scale, h * scale);
    if (!inside.includes(1)) return null;
    const opened = openThinParts(inside, w * scale, openingRadius(path) * scale);
    return await applyMask(picture, coverageAlpha(opened.includes(1) ? opened : inside, w, h, scale));
  } catch {
    const uncut = await pngFromUpload(rawBase64(shot));
    return uncut && pngAddress(uncut.pngBase64);
  } finally {
    picture?.close();
  }
}
