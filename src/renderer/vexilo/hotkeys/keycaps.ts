import type { HotKeyCounts } from "../../../shared/vexilo/hotkeys.ts";
import { state } from "../core/state.ts";
import { DESIGN_CONTENT_H, DESIGN_W, type Scale } from "../ui/designGrid.ts";
import { element } from "../ui/dom.ts";
import { windowScale } from "../ui/scale.ts";
import type { Box } from "./dialogLayouts.ts";
import { isUpright, keyLength, keysInOrder, SIDES, type SideKey } from "./keyOrder.ts";

/** Where the keycaps lie, in px of the tab. */
function hotkeyMetrics({ left, right, up, down }: HotKeyCounts, { sx, sy }: Scale) {
  const [keyW, space, leftX, margin] = [sx(40), sx(5), sx(250), sy(20)];
  const height = sy(DESIGN_CONTENT_H) - 2 * margin;
  const width = sx(DESIGN_W) - leftX - 3 * keyW - 2 * margin;
  return {
    ...{ keyW, space, leftX, rightX: sx(DESIGN_W) - keyW - sx(40), yStart: margin },
    ...{ upX: sx(315), upY: sy(20), upH: sy(40), downX: sx(315), downY: sy(519), downH: sy(40) },
    ...{ leftH: keyLength(height, left, space), rightH: keyLength(height, right, space) },
    ...{ upW: keyLength(width, up, space), downW: keyLength(width, down, space) },
  };
}

function capBox({ side, index }: SideKey, metrics: ReturnType<typeof hotkeyMetrics>): Box {
  const along = (length: number) => index * (length + metrics.space);
  if (isUpright(side)) {
    const h = metrics[`${side}H`];
    return { x: metrics[`${side}X`], y: metrics.yStart + along(h), w: metrics.keyW, h };
  }
  const w = metrics[`${side}W`];
  return { x: metrics[`${side}X`] + along(w), y: metrics[`${side}Y`], w, h: metrics[`${side}H`] };
}

/** The picture of the frame with its keys. `onOpen` gets the number of the key that was double-clicked. */
export function createKeycaps(onOpen: (deviceIndex: number) => void) {
  const strips = new Map(SIDES.map((side) => [side, element("div", { id: `keys-${side}`, class: "keys" })]));
  const root = element(
    "div",
    { class: "hk-scene" },
    element("div", { class: "hk-board" }),
    ...strips.values(),
  );
  let caps: HTMLElement[] = [];

  /** Leaves the caps in place, so that a double click survives the frame's reports. */
  function highlight(): void {
    for (const [index, cap] of caps.entries()) cap.classList.toggle("on", index === state.hk.activeIndex);
  }

  function renderKeys(): void {
    const metrics = hotkeyMetrics(state.hk, windowScale());
    for (const strip of strips.values()) strip.replaceChildren();
    caps = keysInOrder(state.hk).map((key, deviceIndex) => {
      const { x, y, w, h } = capBox(key, metrics);
      const cap = element("div", { class: "keycap", "data-index": deviceIndex }, String(key.index + 1));
      Object.assign(cap.style, { left: `${x}px`, top: `${y}px`, width: `${w}px`, height: `${h}px` });
      cap.style.setProperty("--room", `${Math.min(w * 0.7, h)}px`);
      cap.addEventListener("dblclick", () => onOpen(deviceIndex));
      return strips.get(key.side)!.appendChild(cap);
    });
    highlight();
  }

  return { root, renderKeys, highlight };
}
