/*
 * Rounds the corners of a window on Linux by giving the X server the one-pixel rows that should
 * remain. It loads the X libraries at run time, opens a connection of its own, measures the window
 * in pixels, scales the radius to match and sets the rows as both of the window's shapes. A
 * library that can't be loaded, or an error that the server reports, ends as false, so the caller
 * can choose another look.
 */
import type { BrowserWindow } from "electron";
import { roundedMask } from "./roundedMask.ts";

type ClippedWindow = Pick<BrowserWindow, "getNativeWindowHandle" | "getBounds">;

const boundingShape = 0;
const clipShape = 1;
const replaceShape = 0;
const unsorted = 0;

/** X11's rectangle record: x and y signed, width and height unsigned, 16 bits each. */
function packRows(width: number, height: number, radius: number) {
  const rows = roundedMask(width, height, radius);
  // Eight bytes a row without gaps: row 2 fills bytes 16 to 23.
  const bytes = Buffer.alloc(rows.length * 8);
  rows.forEach((row, index) => {
    bytes.writeInt16LE(row.x, index * 8);
    bytes.writeInt16LE(row.y, index * 8 + 2);
    bytes.writeUInt16LE(row.width, index * 8 + 4);
    bytes.writeUInt16LE(row.height, index * 8 + 6);
  });
  return { bytes, count: rows.length };
}

/** Cuts round corners out of a window through the X server; false where that isn't possible. */
export async function clipWindow(window: ClippedWindow, radius: number): Promise<boolean> {
  if (process.platform !== "linux" || !process.env.DISPLAY) return false;
  try {
    const { default: koffi } = await import("koffi");
    const x11 = koffi.load("libX11.so.6");
    const extension = koffi.load("libXext.so.6");
    const openDisplay = x11.func("void *XOpenDisplay(const char *name)");
    const closeDisplay = x11.func("int XCloseDisplay(void *display)");
    const setErrorHandler = x11.func("void *XSetErrorHandler(void *handler)");
    const sync = x11.func("int XSync(void *display, int discard)");
    const getGeometry = x11.func(
      "int XGetGeometry(void *display, unsigned long drawable, void *root, void *x, void *y, void *width, void *height, void *border, void *depth)",
    );
    const combineRectangles = extension.func(
      "void XShapeCombineRectangles(void *display, unsigned long window, int kind, int x, int y, void *rectangles, int count, int operation, int ordering)",
    );

    // Null makes Xlib take the display named in DISPLAY, which is why that variable is checked
    // first.
    const display: unknown = openDisplay(null);
    if (!display) return false;
    let failed = false;
    const onError = koffi.register(
      () => {
        failed = true;
        return 0;
      },
      koffi.pointer(koffi.proto("int", ["void *", "void *"])),
    );
    // Without a handler of our own an X error would end the whole program.
    const earlierHandler: unknown = setErrorHandler(onError);
    try {
      const id = window.getNativeWindowHandle().readUInt32LE();
      const size = Buffer.alloc(4 * 7);
      // A slice shares the buffer's memory, so what the library writes through it can be read
      // below, with the width in part 2 and the height in part 3.
      const part = (index: number) => size.subarray(index * 4);
      const known = getGeometry(
        display,
        id,
        Buffer.alloc(8),
        part(0),
        part(1),
        part(2),
        part(3),
        part(4),
        part(5),
      );
      const [width, height] = [part(2).readUInt32LE(), part(3).readUInt32LE()];
      const widthInDip = window.getBounds().width;
      if (!known || width < 2 || height < 2 || widthInDip < 2) return false;

      // The radius comes in Electron's units, the rows are in pixels: with 640 units shown on 1280
      // pixels, a radius of 16 becomes 32.
      const { bytes, count } = packRows(width, height, Math.round((radius * width) / widthInDip));
      for (const kind of [boundingShape, clipShape]) {
        combineRectangles(display, id, kind, 0, 0, bytes, count, replaceShape, unsorted);
      }
      // Requests are buffered and their errors arrive later. This waits until the server has
      // handled them, so that the flag is settled before it is read.
      sync(display, 0);
      return !failed;
    } finally {
      // The handler counts for the whole process, so the earlier one must be back before the
      // callback is freed; otherwise a later X error would call freed memory.
      setErrorHandler(earlierHandler);
      koffi.unregister(onError);
      closeDisplay(display);
    }
  } catch {
    return false;
  }
}
