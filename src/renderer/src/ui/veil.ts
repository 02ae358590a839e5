import { element } from "./element.ts";
import "./veil.css";

/** Lays a clear veil over all but prompts, and takes it away. Whoever asks for the page's dialogs sees it too. */
export function veilPage(on: boolean): void {
  document.getElementById("veil")?.remove();
  if (on) document.body.append(element("div", { id: "veil" }));
}
