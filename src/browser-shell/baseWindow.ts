/*
 * Keeps windows that are no more than a rectangle, a visibility and a list of views, whose pages
 * are each placed on the screen on their own. Adding a view or changing the window's bounds or
 * visibility leads to #arrange, which turns places within the window into places on the screen and
 * shows or hides the views. Two sets shared by the module hold the open windows and the views that
 * belong to them. Closing first asks through a close event, and destroying lets the views go and
 * reports to windowEvents, on which the app's end hangs.
 */
import { EventEmitter } from "node:events";
import type * as electron from "electron";
import type { BaseWindowConstructorOptions, Rectangle, View } from "electron";
import { BrowserWindow, windowEvents } from "./browserWindow.ts";
import type { PageTarget } from "./chromium.ts";
import { bury, createEvent } from "./events.ts";
import type { Part } from "./part.ts";
import { screen } from "./screen.ts";
import { controlOf, type ViewControl, type ViewOwner } from "./webContentsView.ts";

const openWindows = new Set<BaseWindow>();
const heldViews = new Set<ViewControl>();

/** The views that are seen, each with its place on the screen. */
export const shownViews = () =>
  [...heldViews]
    .filter(({ place }) => place.now().visible)
    .map(({ page, place }) => ({ page, bounds: place.bounds() }));

/** X11 keeps 16 bits of a coordinate, which counts pixels. */
const onX11 = (at: number, scale: number) => ((Math.round(at * scale) << 16) >> 16) / scale;

/** A window manager would pull a window onto the screen that Electron leaves beside it. */
const isOnScreen = ({ x: left, y: top, width, height }: Rectangle) =>
  screen.getAllDisplays().some(({ bounds: on, scaleFactor }) => {
    // At scale 1, a left edge of 40000 wraps to -25536 and stays off the screen, while 65636 wraps
    // to 100 and may land on it.
    const [x, y] = [onX11(left, scaleFactor), onX11(top, scaleFactor)];
    // The overlap must be real: a window at x 1920 only touches a display that spans 0 to 1920,
    // and counts as beside it.
    return x < on.x + on.width && on.x < x + width && y < on.y + on.height && on.y < y + height;
  });

/** Electron's BaseWindow: nothing but the place of its views. It stays where the program puts it. */
export class BaseWindow extends EventEmitter implements Part<electron.BaseWindow> {
  readonly contentView: View;
  #views: ViewControl[] = [];
  #bounds: Rectangle;
  #parent: electron.BaseWindow | null;
  #visible: boolean;
  #destroyed = false;

  constructor({
    x = 0,
    y = 0,
    width = 800,
    height = 600,
    show = true,
    parent,
  }: BaseWindowConstructorOptions = {}) {
    super();
    this.#bounds = { x, y, width, height };
    this.#visible = show;
    this.#parent = parent ?? null;
    // The arrows keep hold of this window and open just these two private steps to the controls of
    // its views.
    const owner: ViewOwner = { arrange: () => this.#arrange(), askToClose: () => this.#askToClose() };
    this.contentView = {
      addChildView: (view, index = this.#views.length) => {
        const control = controlOf(view);
        control.owner = owner;
        this.#views.splice(index, 0, control);
        heldViews.add(control);
        this.#arrange();
      },
      removeChildView: (view) => this.#release(controlOf(view)),
    } satisfies Part<View> as View;
    openWindows.add(this);
  }

  /** Of both kinds. */
  static getAllWindows(): electron.BaseWindow[] {
    return [...BrowserWindow.getAllWindows(), ...openWindows] as unknown as electron.BaseWindow[];
  }

  #release(view: ViewControl): void {
    // The list is replaced, not cut in place, so the loop in destroy() still reaches every view
    // while each is released.
    this.#views = this.#views.filter((each) => each !== view);
    heldViews.delete(view);
    view.owner = null;
    view.show(false);
  }

  #arrange(): void {
    const visible = this.#visible && isOnScreen(this.#bounds);
    for (const view of this.#views) {
      const { bounds, place } = view;
      // In a window at 100,50 a view at 10,20 goes to 110,70. Beside the screen the views are
      // hidden, and are placed as if the window stood at 0,0.
      const origin = isOnScreen(this.#bounds) ? this.#bounds : { x: 0, y: 0 };
      const wanted = { ...bounds, x: origin.x + bounds.x, y: origin.y + bounds.y };
      // Spares a move that changes nothing. The texts also depend on the order of the keys, so
      // wanted keeps that of the view's bounds.
      if (JSON.stringify(wanted) !== JSON.stringify(place.bounds())) place.move(wanted);
      view.show(visible, this.#below());
    }
  }

  /** A window without a parent counts as lying on top, and the first window is the one that could cover it. */
  #below(): Promise<PageTarget> | undefined {
    const below = this.#parent ?? BrowserWindow.getAllWindows()[0];
    // A parent that is itself a BaseWindow has no page to lie above, so the views are shown
    // without one.
    return below instanceof BrowserWindow ? BrowserWindow.pageOf(below) : undefined;
  }

  #askToClose(): void {
    const event = createEvent({});
    this.emit("close", event);
    // A listener may have destroyed the window itself during the event.
    if (event.defaultPrevented) windowEvents.emit("refused");
    else if (!this.#destroyed) this.destroy();
  }

  #setVisible(visible: boolean): void {
    if (visible === this.#visible) return;
    this.#visible = visible;
    this.#arrange();
    this.emit(visible ? "show" : "hide");
  }

  show(): void {
    this.#setVisible(true);
  }

  showInactive(): void {
    this.#setVisible(true);
  }

  hide(): void {
    this.#setVisible(false);
  }

  isVisible(): boolean {
    return this.#visible;
  }

  isMinimized(): boolean {
    return false;
  }

  setBounds(bounds: Partial<Rectangle>): void {
    const before = this.#bounds;
    this.#bounds = { ...before, ...bounds };
    this.#arrange();
    // A mere move stays silent; only a new width or height counts as a resize.
    if (before.width !== this.#bounds.width || before.height !== this.#bounds.height) this.emit("resize");
  }

  getContentBounds(): Rectangle {
    return this.#bounds;
  }

  setParentWindow(parent: electron.BaseWindow | null): void {
    this.#parent = parent;
  }

  getParentWindow(): electron.BaseWindow | null {
    return this.#parent;
  }

  // Its views come to the front by being shown.
  focus(): void {}
  moveTop(): void {}
  setAlwaysOnTop(): void {}
  setVisibleOnAllWorkspaces(): void {}
  setFocusable(): void {}
  setSkipTaskbar(): void {}
  setTitle(): void {}

  close(): void {
    // Asks on a later turn of the event loop, so that quit() has gone through all windows before
    // the first one answers.
    setImmediate(() => this.#destroyed || this.#askToClose());
  }

  destroy(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    for (const view of this.#views) this.#release(view);
    // Must come before the closed events, since the app then counts the windows left to tell
    // whether this was the last.
    openWindows.delete(this);
    bury(this, Object.getOwnPropertyNames(BaseWindow.prototype));
    this.emit("closed");
    windowEvents.emit("closed");
  }

  isDestroyed(): boolean {
    return this.#destroyed;
  }
}
