import { EventEmitter } from "node:events";
import type {
  BrowserWindowConstructorOptions,
  BrowserWindow as ElectronWindow,
  Rectangle,
  WebContents,
} from "electron";
import type { PageTarget } from "./chromium.ts";
import { parseColor } from "./color.ts";
import { bury, createEvent } from "./events.ts";
import { cutToPainted } from "./paintedShape.ts";
import type { Part } from "./part.ts";
import { openPageOf } from "./session.ts";
import { createWebContents, type PageControl } from "./webContents.ts";
import { createWindowPlace, type Place, type WindowPlace } from "./windowPlace.ts";
import { focusOf, keepOnTop, setOwner, setShape } from "./x11.ts";

/** What the application's own life hangs on. */
export const windowEvents = new EventEmitter<{
  created: [window: ElectronWindow];
  /** A window doesn't want to close, which ends a quit. */
  refused: [];
  closed: [];
}>();

const openWindows = new Set<BrowserWindow>();
/** Those that are shown without the focus. */
const floating = new Set<BrowserWindow>();
let lastId = 0;

/** As large as X11 knows. */
const everywhere: Rectangle = { x: 0, y: 0, width: 32_767, height: 32_767 };

/** Which events follow when a part of a window's place turns on, and off. */
const placeEvents: [keyof Place, string, string][] = [
  ["visible", "show", "hide"],
  ["minimized", "minimize", "restore"],
  ["maximized", "maximize", "unmaximize"],
  ["fullScreen", "enter-full-screen", "leave-full-screen"],
];

/**
 * Electron's BrowserWindow. Where platforms differ, the shell is as strict as the strictest: opacity does nothing,
 * as on Linux; a minimised window isn't visible, as on Windows and macOS; a window that isn't closable stops a quit,
 * as on Windows, yet a person may close it, as on Linux.
 */
export class BrowserWindow extends EventEmitter implements Part<ElectronWindow> {
  readonly id = ++lastId;
  #page: Promise<PageTarget>;
  #control: PageControl;
  #place: WindowPlace;
  #closable: boolean;
  #fullScreenable: boolean;
  #options: BrowserWindowConstructorOptions;
  #hasFocus: (() => boolean) | undefined;
  #ignoresMouse = false;
  #destroyed = false;

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super();
    const { x = 0, y = 0, width = 800, height = 600, show = true, webPreferences = {} } = options;
    const { session: owner, page } = openPageOf(webPreferences, { x, y, width, height });
    this.#closable = options.closable ?? true;
    this.#page = page;
    this.#options = options;
    page
      .then(async ({ windowName }) => {
        this.#hasFocus = await focusOf(windowName);
      })
      .catch(() => {});
    this.#fullScreenable = options.fullscreenable ?? true;
    this.#place = createWindowPlace(
      this.#page,
      {
        place: { visible: show, minimized: false, maximized: false, fullScreen: false },
        bounds: { x, y, width, height },
        frame: options.frame ?? true,
      },
      (now, before) => {
        for (const [part, on, off] of placeEvents) {
          if (now[part] !== before[part]) this.emit(now[part] ? on : off);
        }
        if (now.fullScreen !== before.fullScreen) BrowserWindow.#restack();
      },
    );
    this.#control = createWebContents({
      session: owner,
      preferences: webPreferences,
      page: this.#place.sized.then(() => this.#page),
      onFirstPaint: () => {
        if (!this.#place.now().visible) this.emit("ready-to-show");
      },
      onCloseRequest: () => this.#askToClose(),
      focus: () => this.focus(),
    });
    if (options.fullscreen) this.setFullScreen(true);
    this.#paint(options.transparent ? "#00000000" : (options.backgroundColor ?? "#ffffff"));
    this.#page
      .then(({ closed }) => closed)
      .then(() => {
        if (!this.#destroyed) this.destroy();
      })
      .catch((error) => console.error("Chromium opens no window:", error.message));
    openWindows.add(this);
    windowEvents.emit("created", this as unknown as ElectronWindow);
  }

  static getAllWindows(): ElectronWindow[] {
    return [...openWindows] as unknown as ElectronWindow[];
  }

  static fromWebContents(contents: WebContents): ElectronWindow | null {
    const window = [...openWindows].find((each) => each.webContents === contents);
    return (window as unknown as ElectronWindow | undefined) ?? null;
  }

  /** The shell's own; Electron has no such call. */
  static pageOf(window: BrowserWindow): Promise<PageTarget> {
    return window.#page;
  }

  get webContents(): WebContents {
    return this.#control.contents;
  }

  /** The colour behind the page, seen until the page has painted and where it paints nothing. */
  #paint(color: string): void {
    this.#page
      .then(({ session }) =>
        session.send("Emulation.setDefaultBackgroundColorOverride", { color: parseColor(color) }),
      )
      .catch(() => {});
  }

  #askToClose(): void {
    const event = createEvent({});
    this.emit("close", event);
    if (event.defaultPrevented) windowEvents.emit("refused");
    else if (!this.#destroyed) this.destroy();
  }

  loadURL(url: string): Promise<void> {
    return this.webContents.loadURL(url);
  }

  show(): void {
    this.#place.change({ visible: true });
    this.#takeMouse();
  }

  showInactive(): void {
    this.show();
    floating.add(this);
    BrowserWindow.#restack();
    const others = [...openWindows].filter((each) => each !== this && each.isVisible());
    this.#float(others.find((each) => each.isFocused()) ?? others[0]).catch(() => {});
  }

  async #float(focused: BrowserWindow | undefined): Promise<void> {
    const page = await this.#page;
    await this.#place.settled();
    // Chromium gives the focus to every window that it shows.
    if (page.windowName && focused && !focused.#destroyed) focused.focus();
    if (this.#options.alwaysOnTop) await keepOnTop(page.windowName);
    if (this.#options.transparent) await cutToPainted(page);
  }

  /** A window that fills the screen covers all but those that it owns, and takes those along when it is minimised. */
  static #restack(): void {
    const owner = [...openWindows].findLast((each) => each.isFullScreen());
    for (const window of floating) window.#lieAbove(owner).catch(() => {});
  }

  async #lieAbove(owner: BrowserWindow | undefined): Promise<void> {
    const [own, below] = await Promise.all([this.#page, owner && BrowserWindow.pageOf(owner)]);
    if (floating.has(this)) await setOwner(own.windowName, below?.windowName);
  }

  hide(): void {
    floating.delete(this);
    // A window manager would minimise its owner with it.
    this.#page.then(({ windowName }) => setOwner(windowName, undefined)).catch(() => {});
    this.#place.change({ visible: false });
  }

  setIgnoreMouseEvents(ignore: boolean): void {
    this.#ignoresMouse = ignore;
    // After the steps with its place that were asked for before.
    Promise.all([this.#page, this.#place.settled()])
      .then(([{ windowName }]) => setShape(windowName, "input", ignore ? [] : [everywhere]))
      .catch(() => {});
  }

  /** As in Electron on X11, whatever places or shows a window makes it take the mouse again. */
  #takeMouse(): void {
    if (this.#ignoresMouse) this.setIgnoreMouseEvents(false);
  }

  setVisibleOnAllWorkspaces(): void {}

  isVisible(): boolean {
    const { visible, minimized } = this.#place.now();
    return visible && !minimized;
  }

  focus(): void {
    this.#page.then(({ session }) => session.send("Page.bringToFront")).catch(() => {});
  }

  isFocused(): boolean {
    return this.isVisible() && (this.#hasFocus?.() ?? true);
  }

  minimize(): void {
    this.#place.change({ minimized: true });
  }

  restore(): void {
    this.#place.change({ minimized: false });
  }

  isMinimized(): boolean {
    return this.#place.now().minimized;
  }

  setFullScreen(fullScreen: boolean): void {
    if (this.#fullScreenable || !fullScreen) this.#place.change({ fullScreen });
  }

  setFullScreenable(fullScreenable: boolean): void {
    this.#fullScreenable = fullScreenable;
  }

  isFullScreenable(): boolean {
    return this.#fullScreenable;
  }

  isFullScreen(): boolean {
    return this.#place.now().fullScreen;
  }

  setSimpleFullScreen(fullScreen: boolean): void {
    this.setFullScreen(fullScreen);
  }

  isSimpleFullScreen(): boolean {
    return this.isFullScreen();
  }

  setBounds(bounds: Partial<Rectangle>): void {
    this.#place.move({ ...this.#place.bounds(), ...bounds });
    this.#takeMouse();
  }

  getBounds(): Rectangle {
    return this.#place.bounds();
  }

  getContentBounds(): Rectangle {
    return this.getBounds();
  }

  setMinimumSize(): void {}

  setClosable(closable: boolean): void {
    this.#closable = closable;
  }

  setBackgroundColor(color: string): void {
    this.#paint(color);
  }

  setOpacity(): void {}

  setIcon(): void {}

  /** Chromium's windows bear their page's title and stack as the desktop pleases. */
  setTitle(): void {}

  setAlwaysOnTop(): void {}

  moveTop(): void {}

  close(): void {
    setImmediate(() => {
      if (this.#destroyed) return;
      if (this.#closable) this.#askToClose();
      else windowEvents.emit("refused");
    });
  }

  destroy(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.#place.stop();
    this.#control.destroy();
    this.#page
      .then(({ browser, id }) => browser.send("Target.closeTarget", { targetId: id }))
      .catch(() => {});
    openWindows.delete(this);
    floating.delete(this);
    BrowserWindow.#restack();
    bury(this, Object.getOwnPropertyNames(BrowserWindow.prototype));
    this.emit("closed");
    windowEvents.emit("closed");
  }

  isDestroyed(): boolean {
    return this.#destroyed;
  }
}
