import { type Scale, scaleOf } from "./designGrid.ts";
import { layoutVariables } from "./layoutVariables.ts";

export const windowScale = (): Scale => scaleOf(window.innerWidth, window.innerHeight);

/** Publishes the layout for the window's size to the style sheets; `startPage` does so after every resize. */
export function applyUiScale(): void {
  const scale = windowScale();
  const { style } = document.documentElement;
  style.setProperty("--sx", String(scale.fx));
  style.setProperty("--sy", String(scale.fy));
  for (const [name, value] of Object.entries(layoutVariables(scale))) style.setProperty(name, `${value}px`);
}
