import { setTimeout as pause } from "node:timers/promises";
import { type BrowserWindow, type Display, desktopCapturer, type Size, screen } from "electron";
import type { AiCaptureRect } from "../../shared/ai.ts";
import { screenCrop } from "./geometry.ts";
import type { AiWindow } from "./window.ts";
import type { Wanted } from "./work.ts";

/** Until the screen no longer shows the snip's box, and the AI window. */
const settleMs = { board: 80, window: 140 };
const largestPngBytes = 6 * 2 ** 20;
const jpegQuality = 82;
const fallbackSize: Size = { width: 1920, height: 1080 };

async function screenImage(display: Display) {
  const list = (thumbnailSize: Size) => desktopCapturer.getSources({ types: ["screen"], thumbnailSize });
  const pixels = (length: number) => Math.max(1, Math.round(length * (display.scaleFactor || 1)));
  const { width, height } = display.bounds;
  const sources = await list({ width: pixels(width), height: pixels(height) }).catch(() =>
    list(fallbackSize),
  );
  // Not every system tells which display a source shows.
  const source =
    sources.find(({ display_id }) => display_id === String(display.id)) ??
    sources[screen.getAllDisplays().findIndex(({ id }) => id === display.id)] ??
    sources[0];
  return source?.thumbnail;
}

/** A region of the board as the screen shows it, in Base64. The AI window stays hidden afterwards. */
export async function captureRegion(
  window: AiWindow,
  board: BrowserWindow,
  rect: AiCaptureRect,
  wanted: Wanted,
): Promise<string | null> {
  const ms = window.isShown() ? settleMs.window : settleMs.board;
  window.hide();
  await pause(ms);
  if (!wanted()) return null;
  const content = board.getContentBounds();
  const display = screen.getDisplayMatching(content);
  const image = await screenImage(display);
  // Where the board has stepped aside, the screen shows somebody's desktop.
  if (!image || image.isEmpty() || board.isMinimized()) return null;
  const region = image.crop(screenCrop(rect, content, display, image.getSize()));
  const png = region.toPNG();
  return (png.length > largestPngBytes ? region.toJPEG(jpegQuality) : png).toString("base64") || null;
}
