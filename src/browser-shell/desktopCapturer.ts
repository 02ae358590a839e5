import type { DesktopCapturer, DesktopCapturerSource, Display, Rectangle, Size } from "electron";
import { shownViews } from "./baseWindow.ts";
import { BrowserWindow } from "./browserWindow.ts";
import type { PageTarget } from "./chromium.ts";
import { blankPixels, decodePixels, imageOf, type Pixels } from "./nativeImage.ts";
import type { Part } from "./part.ts";
import { screen } from "./screen.ts";

/** Lays a picture over another, stretched to a place that may reach beyond it. */
function paint(target: Pixels, source: Pixels, { x, y, width, height }: Rectangle): void {
  for (let row = Math.max(0, y); row < Math.min(target.height, y + height); row++) {
    const sourceRow = Math.floor(((row - y + 0.5) * source.height) / height) * source.width;
    for (let column = Math.max(0, x); column < Math.min(target.width, x + width); column++) {
      const from = (sourceRow + Math.floor(((column - x + 0.5) * source.width) / width)) * 4;
      const to = (row * target.width + column) * 4;
      const opacity = source.data[from + 3]! / 255;
      for (let part = 0; part < 3; part++) {
        target.data[to + part] =
          source.data[from + part]! * opacity + target.data[to + part]! * (1 - opacity);
      }
    }
  }
}

/** Only of what is seen: Chromium never answers for a minimised window. */
async function photographWindows(): Promise<{ bounds: Rectangle; pixels: Pixels }[]> {
  const windows = BrowserWindow.getAllWindows()
    .filter((window) => window.isVisible())
    .map((window) => ({
      bounds: window.getBounds(),
      page: BrowserWindow.pageOf(window as unknown as BrowserWindow),
    }));
  const photograph = async ({ bounds, page }: { bounds: Rectangle; page: Promise<PageTarget> }) => {
    const { data } = await (await page).session.send("Page.captureScreenshot", { optimizeForSpeed: true });
    return { bounds, pixels: decodePixels(Buffer.from(data, "base64")) };
  };
  return Promise.all([...windows, ...shownViews()].map(photograph));
}

/** As in Electron, a thumbnail keeps its display's shape inside the size that was asked for. */
function thumbnailOf(
  { bounds: display }: Display,
  size: Size,
  windows: { bounds: Rectangle; pixels: Pixels }[],
) {
  const scale = Math.min(size.width / display.width, size.height / display.height);
  const scaled = (length: number) => Math.round(length * scale);
  const thumbnail = blankPixels(scaled(display.width), scaled(display.height));
  thumbnail.data.fill(Buffer.from([0, 0, 0, 255]));
  for (const { bounds, pixels } of windows) {
    const [x, y] = [scaled(bounds.x - display.x), scaled(bounds.y - display.y)];
    paint(thumbnail, pixels, { x, y, width: scaled(bounds.width), height: scaled(bounds.height) });
  }
  return imageOf(thumbnail);
}

/** A screen shows the program's own windows on black, the newer above the older. */
export const desktopCapturer = {
  async getSources({ types, thumbnailSize = { width: 150, height: 150 } }) {
    if (!types.includes("screen")) return [];
    // There Electron shows the system's question, and here is nobody to answer it.
    if (process.env.WAYLAND_DISPLAY && process.env.XDG_SESSION_TYPE === "wayland") {
      return new Promise<never>(() => {});
    }
    const windows = thumbnailSize.width && thumbnailSize.height ? await photographWindows() : [];
    return screen.getAllDisplays().map(
      (display, index) =>
        ({
          id: `screen:${index}:0`,
          name: `Screen ${index + 1}`,
          display_id: String(display.id),
          thumbnail: thumbnailOf(display, thumbnailSize, windows),
        }) as DesktopCapturerSource,
    );
  },
} satisfies Part<DesktopCapturer>;
