import { setTimeout as wait } from "node:timers/promises";
import type { Rectangle } from "electron";
import type { PageTarget } from "./chromium.ts";
import { engine } from "./engine.ts";
import type { Protocol, ProtocolSession } from "./protocol.ts";
import { listInTaskbar, setFrame, setOwner } from "./x11.ts";

export interface Place {
  visible: boolean;
  minimized: boolean;
  maximized: boolean;
  fullScreen: boolean;
}

export interface WindowPlace {
  now(): Place;
  bounds(): Rectangle;
  /** Settles once a page that loads now finds its size. */
  sized: Promise<unknown>;
  /** Takes effect a little later, as on any desktop; only being shown or hidden counts at once. */
  change(step: Partial<Place>): void;
  /** After the changes that were asked for so far. */
  settled(): Promise<unknown>;
  move(bounds: Rectangle): void;
  stop(): void;
}

/** Chromium doesn't tell when a person minimises or restores a window; this is how often to look. */
const watchMs = { resting: 1000, minimized: 200, moving: 40 };
/** A window that hasn't changed after this never will. */
const reachMs = 500;

const isSpread = (state: Protocol.Browser.WindowState) => state === "fullscreen" || state === "maximized";

/** Where a window is and how it is shown; Chromium's own window follows, and is followed. */
export function createWindowPlace(
  page: Promise<PageTarget>,
  start: { place: Place; bounds: Rectangle; frame: boolean },
  onChange: (now: Place, before: Place) => void,
): WindowPlace {
  const { headless } = engine().chromium;
  const browser: Pick<ProtocolSession, "send"> = {
    send: async (method, params) => (await page).browser.send(method, params),
  };
  let { place, bounds } = start;
  let spread = bounds;
  let lastSeen: Protocol.Browser.WindowState | undefined;
  /** The state that Chromium's window was last put in, or found in. */
  let applied: Protocol.Browser.WindowState = "normal";
  let watch: NodeJS.Timeout | undefined;
  let heldSize = "";
  let stopped = false;

  const windowId = page.then(async ({ id, session }) => {
    const { windowId } = await browser.send("Browser.getWindowForTarget", { targetId: id });
    await updateFrame();
    session.on("Page.frameResized", () => watchIn(watchMs.moving));
    if (isAway(place)) await Promise.all([holdPageSize(), reach(windowId, "minimized")]);
    else await applyBounds(windowId);
    if (isAway(place)) await updateTaskbar();
    return windowId;
  });
  // The window may close before it has its place.
  let work: Promise<unknown> = windowId.catch(() => {});
  /** One step after the other; a window that closes meanwhile ends them. */
  const enqueue = (step: (windowId: number) => Promise<void>) => {
    work = work.then(async () => stopped || step(await windowId)).catch(() => {});
  };

  /** Chromium hides no windows, so where there is a screen a minimised one has to do. */
  const isAway = ({ visible }: Place) => !visible && !headless;

  function stateOf(place: Place): Protocol.Browser.WindowState {
    if (place.minimized || isAway(place)) return "minimized";
    if (place.fullScreen) return "fullscreen";
    return place.maximized ? "maximized" : "normal";
  }

  /** Window managers take their time, and refuse to size a window that is still on its way. */
  async function reach(windowId: number, windowState: Protocol.Browser.WindowState): Promise<void> {
    await browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState } });
    applied = windowState;
    const since = performance.now();
    while ((await look(windowId)) !== windowState && performance.now() - since < reachMs) await wait(10);
  }

  /** A minimised window takes no size, and one on its way passes through sizes that its page must not see. */
  async function holdPageSize(): Promise<void> {
    if (headless) return;
    const { width, height } = isSpread(applied) ? spread : bounds;
    if (heldSize === String([width, height])) return;
    heldSize = String([width, height]);
    const metrics = { width, height, deviceScaleFactor: 0, mobile: false, dontSetVisibleSize: true };
    await (await page).session.send("Emulation.setDeviceMetricsOverride", metrics);
  }

  /** For windows with a frame, which a person may resize. */
  async function releasePageSize(): Promise<void> {
    if (!heldSize) return;
    heldSize = "";
    await (await page).session.send("Emulation.clearDeviceMetricsOverride");
  }

  /** Nobody may call up a window that is minimised only to be hidden. */
  async function updateTaskbar(): Promise<void> {
    const { windowName } = await page;
    if (windowName) await listInTaskbar(windowName, place.visible);
  }

  /** A window manager shows a frame's way to the taskbar, so a window goes into hiding without one. */
  const updateFrame = async () => setFrame((await page).windowName, start.frame && !isAway(place));

  async function applyBounds(windowId: number): Promise<void> {
    const { x: left, y: top, width, height } = bounds;
    await browser.send("Browser.setContentsSize", { windowId, width, height });
    await browser.send("Browser.setWindowBounds", { windowId, bounds: { left, top } });
  }

  async function look(windowId: number): Promise<Protocol.Browser.WindowState> {
    const seen = await browser.send("Browser.getWindowBounds", { windowId });
    const { left = 0, top = 0, width = 0, height = 0, windowState = "normal" } = seen.bounds;
    spread = { x: left, y: top, width, height };
    return windowState;
  }

  async function put(windowId: number, step: Partial<Place>): Promise<void> {
    const windowState = stateOf({ ...place, ...step });
    if (windowState !== applied) {
      const wasAway = applied === "minimized";
      // Window managers refuse to minimise what isn't in the taskbar.
      if (place.visible) await updateTaskbar();
      // A window that is kept above another would take that one down with it.
      if (isAway(place)) await setOwner((await page).windowName, undefined);
      await holdPageSize();
      if (isAway(place)) await updateFrame();
      // Chromium goes from one special state to another only by way of the normal one.
      if ((await look(windowId)) !== "normal") await reach(windowId, "normal");
      if (wasAway) await updateFrame();
      if (windowState === "normal" || wasAway) await applyBounds(windowId);
      if (windowState !== "normal") await reach(windowId, windowState);
      applied = windowState;
      lastSeen = undefined;
      // Where a frameless window keeps a frame all the same, that isn't taken from its page.
      if (windowState === "normal" && !start.frame) await holdPageSize();
      else if (windowState !== "minimized" && start.frame) await releasePageSize();
    }
    if (isAway(place)) await updateTaskbar();
    commit({ ...place, ...step });
    watchIn(watchMs.moving);
  }

  function commit(next: Place): void {
    const before = place;
    place = next;
    if (!stopped) onChange(next, before);
  }

  /** What a person did to the window by the means of the desktop. */
  async function follow(windowId: number): Promise<void> {
    if (isAway(place)) return;
    const state = await look(windowId);
    // A window passes through other states on its way; what lasts is meant.
    const lasts = state === lastSeen;
    lastSeen = state;
    // A window that spreads has its state before its size.
    if (state === applied && lasts && isSpread(state) && !start.frame) await holdPageSize();
    if (state === applied) return watchIn(state === "minimized" ? watchMs.minimized : watchMs.resting);
    watchIn(watchMs.moving);
    if (!lasts) return;
    if (applied === "minimized") return put(windowId, { minimized: false });
    applied = state;
    lastSeen = undefined;
    if (state === "minimized") return commit({ ...place, minimized: true });
    if (!start.frame) await holdPageSize();
    commit({ ...place, fullScreen: state === "fullscreen", maximized: state === "maximized" });
  }

  function watchIn(ms: number): void {
    clearTimeout(watch);
    if (!stopped) watch = setTimeout(enqueue, ms, follow);
  }

  watchIn(watchMs.moving);
  return {
    now: () => place,
    bounds: () => (place.fullScreen || place.maximized ? spread : bounds),
    sized: work,
    settled: () => work,
    change({ visible = place.visible, ...step }) {
      enqueue((windowId) => put(windowId, step));
      commit({ ...place, visible });
    },
    move(wanted) {
      bounds = wanted;
      enqueue(async (windowId) => {
        if (applied === "normal") await applyBounds(windowId);
        if (isAway(place) || (applied === "normal" && !start.frame)) await holdPageSize();
      });
    },
    stop() {
      stopped = true;
      clearTimeout(watch);
    },
  };
}
