import { element } from "./element.ts";
import "./veil.css";
import { pleaseWait } from "./waitCard.ts";

/**
 * Lays a clear veil over all but prompts, and takes it away. Whoever asks for the page's dialogs sees it too, and people
 * are asked to wait.
 */
export function veilPage(on: boolean): void {
  document.getElementById("veil")?.remove();
  if (on) document.body.append(element("div", { id: "veil" }));
  pleaseWait(on);
}
