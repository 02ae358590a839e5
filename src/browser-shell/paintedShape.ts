import type { Rectangle } from "electron";
import type { PageTarget } from "./chromium.ts";
import { decodePixels, type Pixels } from "./nativeImage.ts";
import { setShape } from "./x11.ts";

/** Of each row, what lies between its first and its last pixel that is more than half opaque. */
function paintedRows({ width, height, data }: Pixels): Rectangle[] {
  return Array.from({ length: height }, (_, y) => {
    const painted = Array.from({ length: width }, (_, x) => data[(y * width + x) * 4 + 3]! > 127);
    const x = painted.indexOf(true);
    return x < 0 ? [] : { x, y, width: painted.lastIndexOf(true) + 1 - x, height: 1 };
  }).flat();
}

/** Chromium's windows are never transparent, so one that should be is cut down to what its page paints now. */
export async function cutToPainted({ session, windowName }: PageTarget): Promise<void> {
  if (!windowName) return;
  const { data } = await session.send("Page.captureScreenshot");
  const rows = paintedRows(decodePixels(Buffer.from(data, "base64")));
  if (rows.length > 0) await setShape(windowName, "seen", rows);
}
