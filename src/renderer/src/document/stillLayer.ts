import type { Bounds } from "./rotatedBox.ts";
import "./stillLayer.css";
import { boardPixelRatio, clipToZoom, pixelsUnder, restCanvas } from "./zoom.ts";

/**
 * A full-window layer that changes seldom. The browser takes up each canvas that it shows anew in every frame,
 * changed or not, which on a large display costs more than the ink under a pen. A bitmap that was handed over
 * rests for nothing. So the canvas itself sleeps, to be drawn on and read, and tiles in its place show copies.
 */
interface StillLayer {
  /** After a part of the board was painted: it is shown with the next frame. */
  update(box: Bounds): void;
  /** After the canvas was cleared: only what is updated from now on is shown. */
  clear(): void;
}

interface Tile {
  canvas: HTMLCanvasElement;
  /** In device pixels. */
  x: number;
  y: number;
  filled: boolean;
}

/**
 * In device pixels. Common displays hold a whole number of tiles. The browser keeps the memory of bitmaps below
 * 960 KiB for the next one; a larger one comes from the system each time, which takes far longer than the copy.
 */
const [tileWidth, tileHeight] = [640, 360];

export function createStillLayer(canvas: HTMLCanvasElement): StillLayer {
  const shown = document.createElement("div");
  const tiles = new Map<string, Tile>();
  const changed = new Set<Tile>();
  /** That of the canvas, which may have changed on the screen since. */
  let ratio = boardPixelRatio();

  shown.className = "still-layer";
  clipToZoom(shown);
  canvas.before(shown);
  restCanvas(canvas, false);

  function createTile(x: number, y: number): Tile {
    const tile = { canvas: document.createElement("canvas"), x, y, filled: false };
    tile.canvas.width = tileWidth;
    tile.canvas.height = tileHeight;
    shown.append(tile.canvas);
    return tile;
  }

  function note(tile: Tile, filled: boolean): void {
    // Before the next frame, but once for all that one task paints.
    if (changed.size === 0) queueMicrotask(showChanged);
    changed.add(tile);
    tile.filled = filled;
  }

  function showChanged(): void {
    // A new one each time: its bitmap is given away, and an old one may have been lost with the graphics card.
    const copy = new OffscreenCanvas(tileWidth, tileHeight);
    const surface = copy.getContext("2d")!;
    for (const { canvas: target, x, y, filled } of changed) {
      if (filled) surface.drawImage(canvas, -x, -y);
      const css = { left: x, top: y, width: tileWidth, height: tileHeight };
      for (const [name, length] of Object.entries(css)) target.style.setProperty(name, `${length / ratio}px`);
      target
        .getContext("bitmaprenderer")!
        .transferFromImageBitmap(filled ? copy.transferToImageBitmap() : null);
      restCanvas(target, filled);
    }
    changed.clear();
  }

  return {
    update(box) {
      const { x, y, w, h } = pixelsUnder(box);
      const right = Math.min(x + w, canvas.width);
      const bottom = Math.min(y + h, canvas.height);
      for (let top = Math.max(0, y - (y % tileHeight)); top < bottom; top += tileHeight) {
        for (let left = Math.max(0, x - (x % tileWidth)); left < right; left += tileWidth) {
          const key = `${left},${top}`;
          const tile = tiles.get(key) ?? createTile(left, top);
          tiles.set(key, tile);
          note(tile, true);
        }
      }
    },
    clear() {
      ratio = boardPixelRatio();
      for (const tile of tiles.values()) if (tile.filled) note(tile, false);
    },
  };
}
