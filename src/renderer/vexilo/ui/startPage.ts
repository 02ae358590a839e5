import "../../src/ui/touched.ts";
import { initI18n, onLanguageApplied, type TextKey, t } from "../core/texts.ts";
import { ignoreKeysUnderCover } from "./cover.ts";
import { element } from "./dom.ts";
import { installEscape } from "./layers.ts";
import { applyUiScale } from "./scale.ts";

/** What each of the three windows does first: look, scaling, layers, Escape and texts. */
export async function startPage(onEscapeWithoutLayer?: () => void): Promise<void> {
  applyUiScale();
  window.addEventListener("resize", applyUiScale);
  document.body.append(element("div", { id: "layers" }));
  ignoreKeysUnderCover();
  installEscape(onEscapeWithoutLayer);
  // A file dropped beside its target would replace the page.
  for (const type of ["dragover", "drop"]) window.addEventListener(type, (event) => event.preventDefault());
  await initI18n();
}

/** The page's title follows the language. */
export function titlePage(key: TextKey): void {
  const setTitle = () => {
    document.title = t(key);
  };
  setTitle();
  onLanguageApplied(setTitle);
}
