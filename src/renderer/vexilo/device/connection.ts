import { hooks } from "../core/hooks.ts";
import { state } from "../core/state.ts";
import type { TextKey } from "../core/texts.ts";
import { t } from "../core/texts.ts";
import { $, $$ } from "../ui/dom.ts";

export const connectionText = (): TextKey => (state.connected ? "vexilo.conn.ok" : "vexilo.conn.off");

/** Brings the window into line with the connection; what a feature shows of it, it sets in `onConnection`. */
export function applyConnection(): void {
  const { connected } = state;
  const dot = $("#conn-dot");
  dot?.classList.toggle("on", connected);
  dot?.setAttribute("title", t(connectionText()));
  for (const button of $$<HTMLButtonElement>("[data-needs-device]")) button.disabled = !connected;
  hooks.call("onConnection", connected);
  window.dispatchEvent(new CustomEvent("vexilo-connection", { detail: { connected } }));
}
