import type * as electron from "electron";
import type { Rectangle, WebContents, WebContentsViewConstructorOptions } from "electron";
import type { PageTarget } from "./chromium.ts";
import type { Part } from "./part.ts";
import { openPageOf } from "./session.ts";
import { createWebContents } from "./webContents.ts";
import { createWindowPlace, type WindowPlace } from "./windowPlace.ts";
import { setOwner } from "./x11.ts";

/** The window that holds a view. */
export interface ViewOwner {
  arrange(): void;
  askToClose(): void;
}

/** The shell's side of a view. */
export interface ViewControl {
  page: Promise<PageTarget>;
  place: WindowPlace;
  /** Inside its window. */
  bounds: Rectangle;
  owner: ViewOwner | null;
  /** While it is shown it stays above the given page. */
  show(visible: boolean, above?: Promise<PageTarget>): void;
}

const controls = new WeakMap<object, ViewControl>();

export function controlOf(view: object): ViewControl {
  const control = controls.get(view);
  if (!control) throw new TypeError("Only views of pages can be added");
  return control;
}

/**
 * Electron's WebContentsView. In a frame a site would not get its cookies, so each view is a window of Chromium's,
 * which lies where the view would. As in Electron, its page outlives the window unless the program closes it.
 */
export class WebContentsView implements Part<electron.WebContentsView> {
  readonly webContents: WebContents;

  constructor({ webPreferences = {} }: WebContentsViewConstructorOptions = {}) {
    const bounds = { x: 0, y: 0, width: 400, height: 400 };
    const { session, page } = openPageOf(webPreferences, bounds);
    const start = {
      place: { visible: false, minimized: false, maximized: false, fullScreen: false },
      bounds,
      /** Asked once the page is there. The topmost view wears the window's title bar. */
      get frame() {
        return control.bounds.y === 0;
      },
    };
    const place = createWindowPlace(page, start, () => {});
    let shown = false;
    let showing: Promise<unknown> = Promise.resolve();

    function show(visible: boolean, above?: Promise<PageTarget>): void {
      if (visible === shown) return;
      shown = visible;
      // Hiding minimises, and a window manager would minimise the owner along with it.
      const own = async () =>
        setOwner((await page).windowName, visible ? (await above)?.windowName : undefined);
      const change = () => place.change({ visible: shown });
      // At once, or a move that follows would still be seen.
      if (!visible) change();
      showing = showing.then(own).then(change, change);
    }
    const control: ViewControl = { page, place, bounds, owner: null, show };
    controls.set(this, control);

    function close(): void {
      if (contents.isDestroyed()) return;
      place.stop();
      destroy();
      page.then(({ browser, id }) => browser.send("Target.closeTarget", { targetId: id })).catch(() => {});
    }
    const { contents, destroy } = createWebContents({
      session,
      preferences: webPreferences,
      page: place.sized.then(() => page),
      onFirstPaint() {},
      onCloseRequest: () => control.owner?.askToClose(),
      // As in Electron, the person's keys go to the page from then on.
      focus() {
        if (shown) page.then(({ session }) => session.send("Page.bringToFront")).catch(() => {});
      },
    });
    this.webContents = Object.assign(contents, { close });
    page.then(({ closed }) => closed).then(close, close);
  }

  setBounds(bounds: Rectangle): void {
    const control = controlOf(this);
    control.bounds = bounds;
    control.owner?.arrange();
  }
}
