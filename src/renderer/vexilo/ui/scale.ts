import { DESIGN_CONTENT_H, DESIGN_W, type Scale, scaleOf } from "./designGrid.ts";
import { layoutVariables } from "./layoutVariables.ts";

export const windowScale = (): Scale => scaleOf(window.innerWidth, window.innerHeight);
export const sx = (n: number): number => windowScale().sx(n);
export const sy = (n: number): number => windowScale().sy(n);

/** Publishes the layout for the window's size to the style sheets; `startPage` does so after every resize. */
export function applyUiScale(): void {
  const scale = windowScale();
  const { style } = document.documentElement;
  style.setProperty("--sx", String(scale.fx));
  style.setProperty("--sy", String(scale.fy));
  for (const [name, value] of Object.entries(layoutVariables(scale))) style.setProperty(name, `${value}px`);
}

/** Where the hotkey tab's keycaps lie, in px of the tab. */
export function hotkeyMetrics(
  { left = 0, right = 0, up = 0, down = 0 }: { left?: number; right?: number; up?: number; down?: number },
  { sx, sy }: Scale = windowScale(),
) {
  const [keyW, space, leftX, margin] = [sx(40), sx(5), sx(250), sy(20)];
  const share = (length: number, n: number) => (n > 0 ? Math.floor((length - (n - 1) * space) / n) : 0);
  const height = sy(DESIGN_CONTENT_H) - 2 * margin;
  const width = sx(DESIGN_W) - leftX - 3 * keyW - 2 * margin;
  return {
    ...{ keyW, space, leftX, rightX: sx(DESIGN_W) - keyW - sx(40), yStart: margin },
    ...{ upX: sx(315), upY: sy(20), upH: sy(40), downX: sx(315), downY: sy(519), downH: sy(40) },
    ...{ leftH: share(height, left), rightH: share(height, right) },
    ...{ upW: share(width, up), downW: share(width, down) },
  };
}
