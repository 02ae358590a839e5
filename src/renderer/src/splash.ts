import "./splash.css";
import { isSupportedLanguage } from "../../shared/languages.ts";
import { applyTexts, setLanguage } from "./language.ts";
import { fluentIcon, type IconKey } from "./ui/icons.ts";

/** A faint glyph on the card: its place and size in px, and its colour. */
type Mark = readonly [icon: IconKey, left: number, top: number, size: number, color: string];

/**
 * Fills the splash page after its query: "lang", "shell" (the platform) and "v", the version, which it answers.
 * Later the host only adds the classes "flat" and "leave" to the root.
 */
export async function fillSplash(marks: readonly Mark[]): Promise<string> {
  const query = new URLSearchParams(location.search);

  const shell = query.get("shell");
  document.documentElement.classList.toggle("solid", shell === "win32" || shell === "darwin");
  document.documentElement.classList.toggle("win", shell === "win32");

  const language = query.get("lang") ?? "";
  await setLanguage(isSupportedLanguage(language) ? language : "zh");
  applyTexts(document);

  const layer = document.querySelector(".marks");
  for (const [icon, left, top, size, color] of marks) {
    const glyph = fluentIcon(icon);
    Object.assign(glyph.style, {
      left: `${left}px`,
      top: `${top}px`,
      width: `${size}px`,
      height: `${size}px`,
      color,
    });
    layer?.append(glyph);
  }
  return query.get("v") || "1.0.0";
}
