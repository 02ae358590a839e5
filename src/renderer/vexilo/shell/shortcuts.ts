import { hooks } from "../core/hooks.ts";
import { state } from "../core/state.ts";
import { applyConnection } from "../device/connection.ts";
import type { Feature } from "./feature.ts";
import { showTab } from "./navigation.ts";

function switchEngineering(): void {
  state.more = !state.more;
  state.showFactory = state.more;
  hooks.call("onEngineering");
  applyConnection();
}

/** Alt with a letter, and Ctrl+Shift+E for engineering mode. Keys count by their place, so in every layout. */
export function installShortcuts(features: readonly Feature[]): void {
  const withAlt: Partial<Record<string, () => unknown>> = Object.assign(
    { KeyQ: () => showTab("home"), KeyF: () => hooks.call("openDraw") },
    ...features.map((feature) => feature.shortcuts),
  );

  function actionOf({ code, altKey, ctrlKey, shiftKey, metaKey }: KeyboardEvent) {
    if (metaKey) return undefined;
    if (altKey) return ctrlKey || shiftKey ? undefined : withAlt[code];
    return ctrlKey && shiftKey && code === "KeyE" ? switchEngineering : undefined;
  }

  window.addEventListener("keydown", (event) => {
    if (event.target instanceof Element && event.target.matches("input, textarea, select")) return;
    const action = actionOf(event);
    if (!action) return;
    event.preventDefault();
    if (!event.repeat) action();
  });
}
