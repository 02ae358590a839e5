import { setTimeout as pause } from "node:timers/promises";
import {
  type BrowserWindow,
  type Display,
  desktopCapturer,
  type NativeImage,
  type Size,
  screen,
} from "electron";
import type { AiCaptureRect } from "../../shared/ai.ts";
import { withTimeout } from "../../shared/withTimeout.ts";
import { asksBeforeCapture } from "../displayServer.ts";
import { pageCrop, screenCrop } from "./geometry.ts";
import type { AiWindow } from "./window.ts";

/** Until the screen no longer shows the snip's box, and the AI window. */
const settleMs = { board: 80, window: 140 };
const largestPngBytes = 6 * 2 ** 20;
/** A system that is waiting for its user may never answer. */
const screenMs = 5000;
const jpegQuality = 82;
const fallbackSize: Size = { width: 1920, height: 1080 };

/** None where the system refuses, or asks its user first. */
async function screenImage(display: Display): Promise<NativeImage | undefined> {
  if (asksBeforeCapture(process)) return undefined;
  const list = (thumbnailSize: Size) => desktopCapturer.getSources({ types: ["screen"], thumbnailSize });
  const pixels = (length: number) => Math.max(1, Math.round(length * (display.scaleFactor || 1)));
  const { width, height } = display.bounds;
  const listing = list({ width: pixels(width), height: pixels(height) }).catch(() => list(fallbackSize));
  const sources = await withTimeout(listing, screenMs).catch(() => []);
  // Not every system tells which display a source shows.
  const source =
    sources.find(({ display_id }) => display_id === String(display.id)) ??
    sources[screen.getAllDisplays().findIndex(({ id }) => id === display.id)] ??
    sources[0];
  return source?.thumbnail.isEmpty() ? undefined : source?.thumbnail;
}

/** A region of the board as the screen shows it, in Base64. The AI window stays hidden afterwards. */
export async function captureRegion(
  window: AiWindow,
  board: BrowserWindow,
  rect: AiCaptureRect,
  running: () => boolean,
): Promise<string | null> {
  const ms = window.isShown() ? settleMs.window : settleMs.board;
  window.hide();
  await pause(ms);
  if (!running()) return null;
  const content = board.getContentBounds();
  const display = screen.getDisplayMatching(content);
  const image = await screenImage(display);
  // Where the board has stepped aside, the screen shows somebody's desktop.
  if (board.isMinimized()) return null;
  const region = image
    ? image.crop(screenCrop(rect, content, display, image.getSize()))
    : await withTimeout(board.webContents.capturePage(pageCrop(rect, content)), screenMs);
  const png = region.toPNG();
  return (png.length > largestPngBytes ? region.toJPEG(jpegQuality) : png).toString("base64") || null;
}
