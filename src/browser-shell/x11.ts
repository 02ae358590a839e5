import { setTimeout as wait } from "node:timers/promises";
import type { Rectangle } from "electron";

// What Chromium's protocol can't do to a window, the X server can. Anywhere else these do nothing.

/** How long Chromium may take to tell of a capture. */
const noticeMs = 10_000;

interface Server {
  /** The window that has this in its class. */
  named(name: string): number | undefined;
  ofProcess(pid: number): number | undefined;
  /** In which Chromium tells that a page of ours captures the screen. */
  captureNotice(): number | undefined;
  setOwner(window: number, owner: number): void;
  setNumbers(window: number, property: string, numbers: number[]): void;
  /** Asks the window manager to turn one of a window's states on or off. */
  setState(window: number, state: string, on: boolean): void;
  setShape(window: number, kind: Shape, parts: Rectangle[]): void;
  active(): number | undefined;
}

/** Where a window is seen, and where it takes the pointer. */
const shapeKinds = { seen: 0, input: 2 };
type Shape = keyof typeof shapeKinds;

const clientMessage = 33;
/** The events that a window manager listens for at the root. */
const toManager = (1 << 19) | (1 << 20);

async function connect(): Promise<Server | undefined> {
  if (process.platform !== "linux" || !process.env.DISPLAY) return undefined;
  const { default: koffi } = await import("koffi");
  const x11 = koffi.load("libX11.so.6");
  const display: unknown = x11.func("void *XOpenDisplay(const char *name)")(null);
  if (!display) return undefined;
  const root: number = x11.func("ulong XDefaultRootWindow(void *display)")(display);
  const internAtom = x11.func("ulong XInternAtom(void *display, const char *name, int onlyIfExists)");
  const getProperty = x11.func(
    "int XGetWindowProperty(void *display, ulong window, ulong property, long offset, long length, int remove, ulong wanted, _Out_ ulong *type, _Out_ int *bits, _Out_ ulong *count, _Out_ ulong *rest, _Out_ void **data)",
  );
  const changeProperty = x11.func(
    "int XChangeProperty(void *display, ulong window, ulong property, ulong type, int bits, int mode, long *data, int count)",
  );
  const setTransient = x11.func("int XSetTransientForHint(void *display, ulong window, ulong owner)");
  const deleteProperty = x11.func("int XDeleteProperty(void *display, ulong window, ulong property)");
  const message = koffi.struct({
    type: "int",
    serial: "ulong",
    sent: "int",
    display: "void *",
    window: "ulong",
    subject: "ulong",
    bits: "int",
    // Longer than a message's five numbers, to fill the size that all events share.
    data: koffi.array("long", 24),
  });
  const sendEvent = x11.func("XSendEvent", "int", ["void *", "ulong", "int", "long", koffi.pointer(message)]);
  const combineRectangles = koffi
    .load("libXext.so.6")
    .func(
      "void XShapeCombineRectangles(void *display, ulong window, int kind, int x, int y, int16_t *parts, int count, int operation, int ordering)",
    );
  const free = x11.func("int XFree(void *data)");
  const sync = x11.func("int XSync(void *display, int discard)");
  // A window may be gone by the time it is asked, and without a handler that would end the program.
  const ignore = koffi.register(() => 0, koffi.pointer(koffi.proto("int", ["void *", "void *"])));
  x11.func("void *XSetErrorHandler(void *handler)")(ignore);

  const atom = (name: string): number => internAtom(display, name, 0);

  function read(window: number, property: string): number[] {
    const [bits, count, data] = [[0], [0], [null]];
    getProperty(display, window, atom(property), 0, 4096, 0, 0, [0], bits, count, [0], data);
    if (!data[0]) return [];
    const items: Iterable<number | bigint> = koffi.decode(
      data[0],
      bits[0] === 8 ? "uint8_t" : "ulong",
      count[0]!,
    );
    const numbers = Array.from(items, Number);
    free(data[0]);
    return numbers;
  }

  const windows = () => read(root, "_NET_CLIENT_LIST");
  return {
    named: (name) => windows().find((window) => Buffer.from(read(window, "WM_CLASS")).includes(name)),
    ofProcess: (pid) => windows().find((window) => read(window, "_NET_WM_PID")[0] === pid),
    // It bears the page's address in every language, and unlike the program's windows no class.
    captureNotice: () =>
      windows().find(
        (window) =>
          read(window, "WM_CLASS").length === 0 &&
          Buffer.from(read(window, "_NET_WM_NAME")).includes("file:///"),
      ),
    setOwner(window, owner) {
      if (owner) setTransient(display, window, owner);
      else deleteProperty(display, window, atom("WM_TRANSIENT_FOR"));
      sync(display, 0);
    },
    setState(window, state, on) {
      const data = [Number(on), atom(state)];
      sendEvent(display, root, 0, toManager, {
        type: clientMessage,
        window,
        subject: atom("_NET_WM_STATE"),
        bits: 32,
        data,
      });
      sync(display, 0);
    },
    setShape(window, kind, parts) {
      const numbers = parts.flatMap(({ x, y, width, height }) => [x, y, width, height]);
      combineRectangles(display, window, shapeKinds[kind], 0, 0, numbers, parts.length, 0, 0);
      sync(display, 0);
    },
    active: () => read(root, "_NET_ACTIVE_WINDOW")[0],
    setNumbers(window, property, numbers) {
      changeProperty(display, window, atom(property), atom(property), 32, 0, numbers, numbers.length);
      sync(display, 0);
    },
  };
}

let connected: Promise<Server | undefined> | undefined;
function server(): Promise<Server | undefined> {
  connected ??= connect().catch(() => undefined);
  return connected;
}

/** Keeps the window that a process is about to open above a window of ours, even one that fills the screen. */
export async function keepAbove(pid: number, ownerName: string, isRunning: () => boolean): Promise<void> {
  const x = await server();
  const owner = x?.named(ownerName);
  while (x && owner && isRunning()) {
    const window = x.ofProcess(pid);
    if (window) return x.setOwner(window, owner);
    await wait(20);
  }
}

/** A recording would show it on the toolbar, and it would take the toolbar's presses. */
export async function hideCaptureNotice(): Promise<void> {
  const x = await server();
  for (const end = Date.now() + noticeMs; x && Date.now() < end; await wait(20)) {
    const notice = x.captureNotice();
    if (!notice) continue;
    x.setShape(notice, "seen", []);
    x.setShape(notice, "input", []);
    return;
  }
}

export async function setFrame(name: string | undefined, framed: boolean): Promise<void> {
  const x = name ? await server() : undefined;
  const window = name && x?.named(name);
  // Of the five hints only that on decorations counts.
  if (window) x?.setNumbers(window, "_MOTIF_WM_HINTS", [2, 0, Number(framed), 0, 0]);
}

/** Keeps one window of ours above another, or without an owner lets it go. */
export async function setOwner(name: string | undefined, ownerName: string | undefined): Promise<void> {
  const x = name ? await server() : undefined;
  const window = name && x?.named(name);
  if (window) x?.setOwner(window, (ownerName && x.named(ownerName)) || 0);
}

export async function setShape(name: string | undefined, kind: Shape, parts: Rectangle[]): Promise<void> {
  const x = name ? await server() : undefined;
  const window = name && x?.named(name);
  if (window) x?.setShape(window, kind, parts);
}

/** Above other programs' windows; one that fills the screen and has the focus still covers it. */
export async function keepOnTop(name: string | undefined): Promise<void> {
  const x = name ? await server() : undefined;
  const window = name && x?.named(name);
  if (window) x?.setState(window, "_NET_WM_STATE_ABOVE", true);
}

/** A way to ask at once whether the window has the focus; none where that can't be known. */
export async function focusOf(name: string | undefined): Promise<(() => boolean) | undefined> {
  const x = name ? await server() : undefined;
  return name && x ? () => x.active() === x.named(name) : undefined;
}

export async function listInTaskbar(name: string, listed: boolean): Promise<void> {
  const x = await server();
  const window = x?.named(name);
  if (window) x?.setState(window, "_NET_WM_STATE_SKIP_TASKBAR", !listed);
}
