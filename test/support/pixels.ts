/*
 * Unpacks two screenshots on canvases in the page and compares their RGBA bytes one by one. The
 * pictures cross into the page as base64 text.
 */
import type { Page } from "playwright-core";

interface Difference {
  /** Bytes that differ, and by how much the worst one does. */
  count: number;
  worst: number;
}

/** Compares two screenshots of one size. */
export function difference(page: Page, one: Buffer, other: Buffer): Promise<Difference> {
  return page.evaluate(
    async (pictures) => {
      const [a, b] = await Promise.all(
        pictures.map(async (base64) => {
          const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
          const picture = await createImageBitmap(new Blob([bytes]));
          const surface = new OffscreenCanvas(picture.width, picture.height).getContext("2d")!;
          surface.drawImage(picture, 0, 0);
          return surface.getImageData(0, 0, picture.width, picture.height).data;
        }),
      );
      let count = 0;
      let worst = a!.length === b!.length ? 0 : 255;
      // A pixel has four bytes, so one that turns from opaque black to opaque white adds 3 to the
      // count, its alpha being equal, and makes the worst 255.
      for (const [index, value] of a!.entries()) {
        const apart = Math.abs(value - b![index]!);
        if (apart > 0) count++;
        worst = Math.max(worst, apart);
      }
      return { count, worst };
    },
    [one.toString("base64"), other.toString("base64")],
  );
}
