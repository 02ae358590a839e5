/*
 * Answers questions about the displays from a list that readDisplays fills from Chromium. Until
 * then the list is empty, and the questions that need a primary display throw. The primary display
 * stands first; the lookups by rectangle and by point start from it and move on only to a strictly
 * better one, so it wins ties and gets rectangles that touch no display.
 */
import { EventEmitter } from "node:events";
import type { Display, Point, Rectangle, Screen } from "electron";
import { engine } from "./engine.ts";
import type { Part } from "./part.ts";
import type { Protocol } from "./protocol.ts";

let displays: Display[] = [];

function toDisplay(info: Protocol.Emulation.ScreenInfo): Display {
  const { left: x, top: y, width, height } = info;
  const workArea = { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight };
  return {
    id: Number(info.id),
    label: info.label,
    bounds: { x, y, width, height },
    size: { width, height },
    workArea,
    workAreaSize: { width: workArea.width, height: workArea.height },
    scaleFactor: info.devicePixelRatio,
    internal: info.isInternal,
  } as Display;
}

/** Programs ask without waiting, so the displays are read before they start; they stay the same for the run. */
export async function readDisplays(): Promise<void> {
  const { screenInfos } = await engine().chromium.browser.send("Emulation.getScreenInfos");
  // True counts as 1, so the primary display moves to the front, where getPrimaryDisplay takes it;
  // the others keep their order, as the sort is stable.
  displays = [...screenInfos].sort((a, b) => Number(b.isPrimary) - Number(a.isPrimary)).map(toDisplay);
}

/**
 * Zero inside the span: with a start of 0 and a length of 1920, 1919 gives 0, 1920 gives 1 and -5
 * gives 5.
 */
const distance = (at: number, start: number, length: number) =>
  Math.max(start - at, 0, at - (start + length - 1));

/**
 * Spans of 0 to 1920 and 1900 to 2700 share 20. Without the floor of 0, two negative overlaps
 * would multiply to a positive area.
 */
const overlap = (start: number, length: number, otherStart: number, otherLength: number) =>
  Math.max(0, Math.min(start + length, otherStart + otherLength) - Math.max(start, otherStart));

function getPrimaryDisplay(): Display {
  const [primary] = displays;
  if (!primary) throw new Error("Cannot use screen before app is ready");
  return primary;
}

/** The program listens for changes, which this runtime never sees. */
export const screen = Object.assign(new EventEmitter(), {
  getPrimaryDisplay,
  getAllDisplays: () => displays,
  getDisplayMatching({ x, y, width, height }: Rectangle): Display {
    const shared = ({ bounds }: Display) =>
      overlap(x, width, bounds.x, bounds.width) * overlap(y, height, bounds.y, bounds.height);
    return displays.reduce((best, each) => (shared(each) > shared(best) ? each : best), getPrimaryDisplay());
  },
  getDisplayNearestPoint({ x, y }: Point): Display {
    const away = ({ bounds }: Display) =>
      Math.hypot(distance(x, bounds.x, bounds.width), distance(y, bounds.y, bounds.height));
    return displays.reduce((near, each) => (away(each) < away(near) ? each : near), getPrimaryDisplay());
  },
} satisfies Part<Screen>);
