import { setTimeout as wait } from "node:timers/promises";
import type { Rectangle } from "electron";
import type { PageTarget } from "./chromium.ts";
import { engine } from "./engine.ts";
import type { Protocol } from "./protocol.ts";

export interface Place {
  visible: boolean;
  minimized: boolean;
  maximized: boolean;
  fullScreen: boolean;
}

export interface WindowPlace {
  now(): Place;
  bounds(): Rectangle;
  /** Takes effect a little later, as on any desktop. */
  change(step: Partial<Place>): void;
  move(bounds: Rectangle): void;
  stop(): void;
}

/** How often to look whether a person has minimised or restored the window. */
const watchMs = 50;
/** A window that hasn't changed after this never will. */
const reachMs = 500;

/** Where a window is and how it is shown; Chromium's own window follows, and is followed. */
export function createWindowPlace(
  page: Promise<PageTarget>,
  start: { place: Place; bounds: Rectangle },
  onChange: (now: Place, before: Place) => void,
): WindowPlace {
  const { browser, headless } = engine().chromium;
  let { place, bounds } = start;
  let spread = bounds;
  let lastSeen: Protocol.Browser.WindowState | undefined;
  let stopped = false;

  const windowId = page.then(async ({ id }) => {
    const { windowId } = await browser.send("Browser.getWindowForTarget", { targetId: id });
    if (isAway(place)) await reach(windowId, "minimized");
    else await applyBounds(windowId);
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
    const start = performance.now();
    while ((await look(windowId)) !== windowState && performance.now() - start < reachMs) await wait(10);
  }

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

  async function put(windowId: number, next: Place): Promise<void> {
    const windowState = stateOf(next);
    if (windowState !== stateOf(place)) {
      // Chromium goes from one special state to another only by way of the normal one.
      if ((await look(windowId)) !== "normal") await reach(windowId, "normal");
      if (windowState === "normal" || isAway(place)) await applyBounds(windowId);
      if (windowState !== "normal") await reach(windowId, windowState);
    }
    commit(next);
  }

  function commit(next: Place): void {
    const before = place;
    place = next;
    if (!stopped) onChange(next, before);
  }

  /** What a person did to the window by the means of the desktop. */
  async function follow(windowId: number): Promise<void> {
    const expected = stateOf(place);
    const state = await look(windowId);
    // A window passes through other states on its way; what lasts is meant.
    const lasts = state === lastSeen;
    lastSeen = state;
    if (state === expected || !lasts || isAway(place)) return;
    if (state === "minimized") commit({ ...place, minimized: true });
    else if (expected === "minimized") await put(windowId, { ...place, minimized: false });
    else commit({ ...place, fullScreen: state === "fullscreen", maximized: state === "maximized" });
  }

  const watch = setInterval(() => enqueue(follow), watchMs);
  return {
    now: () => place,
    bounds: () => (place.fullScreen || place.maximized ? spread : bounds),
    change: (step) => enqueue((windowId) => put(windowId, { ...place, ...step })),
    move(wanted) {
      bounds = wanted;
      enqueue(async (windowId) => {
        if (stateOf(place) === "normal") await applyBounds(windowId);
      });
    },
    stop() {
      stopped = true;
      clearInterval(watch);
    },
  };
}
