/*
 * The twelve colours of ink, as the pen menu and the selection offer them.
 *   const palette = createPalette((color) => choose(color));
 *   menu.append(palette.root);
 *   palette.show(settings.penColor);
 */
import { element } from "./element.ts";
import "./palette.css";

/** Each colour with that of the dot which marks it when it is chosen. */
export const palette = [
  { color: "#ffffff", dot: "#212121" },
  { color: "#e53935", dot: "#ffffff" },
  { color: "#212121", dot: "#ffffff" },
  { color: "#ff9800", dot: "#ffffff" },
  { color: "#fdd835", dot: "#333333" },
  { color: "#3949ab", dot: "#ffffff" },
  { color: "#1e88e5", dot: "#ffffff" },
  { color: "#2e7d32", dot: "#ffffff" },
  { color: "#8bc34a", dot: "#333333" },
  { color: "#e91e63", dot: "#ffffff" },
  { color: "#00bcd4", dot: "#ffffff" },
  { color: "#795548", dot: "#ffffff" },
] as const;

interface Palette {
  root: HTMLElement;
  /** Marks the swatch of this colour; a colour outside the palette marks none. */
  show(color: string): void;
}

export function createPalette(choose: (color: string) => void): Palette {
  const swatches = palette.map(({ color, dot }) => {
    const swatch = element("button", {
      type: "button",
      class: "swatch",
      "data-color": color,
      "aria-label": color,
    });
    swatch.style.setProperty("--swatch", color);
    swatch.style.setProperty("--dot", dot);
    swatch.addEventListener("click", () => choose(color));
    return swatch;
  });
  return {
    root: element("div", { class: "palette" }, ...swatches),
    show(color) {
      const wanted = color.trim().toLowerCase();
      for (const swatch of swatches) swatch.classList.toggle("selected", swatch.dataset.color === wanted);
    },
  };
}
