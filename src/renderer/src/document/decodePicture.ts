import type { Sizes } from "./imageCache.ts";
import { openPicture } from "./png.ts";

/** Longer side of the small copies, for a page thumbnail on a dense display. */
const smallSide = 400;

/** A picture and its small copy, from one decoding. */
export async function decodePicture(data: string): Promise<Sizes<ImageBitmap>> {
  const full = await openPicture(data);
  const scale = smallSide / Math.max(full.width, full.height);
  if (scale >= 1) return { full, small: full };
  const small = await createImageBitmap(full, {
    resizeWidth: Math.max(1, Math.round(full.width * scale)),
    resizeHeight: Math.max(1, Math.round(full.height * scale)),
    resizeQuality: "high",
  });
  return { full, small };
}
