/*
 * Turns key presses in the window into actions. The Alt letters come from a table that is put
 * together once, at installation; engineering mode has its own combination.
 */
import { hooks } from "../core/hooks.ts";
import { state } from "../core/state.ts";
import { applyConnection } from "../device/connection.ts";
import { letterOf } from "../ui/letter.ts";
import type { Feature } from "./feature.ts";
import { showTab } from "./navigation.ts";

function switchEngineering(): void {
  state.more = !state.more;
  state.showFactory = state.more;
  hooks.call("onEngineering");
  applyConnection();
}

/** Alt with a letter, and Ctrl+Shift+E for engineering mode. */
export function installShortcuts(features: readonly Feature[]): void {
  // Later sources win: a feature that brings Q or F replaces the action given here.
  const withAlt: Partial<Record<string, () => unknown>> = Object.assign(
    { Q: () => showTab("home"), F: () => hooks.call("openDraw") },
    ...features.map((feature) => feature.shortcuts),
  );

  function actionOf(event: KeyboardEvent) {
    const { altKey, ctrlKey, shiftKey, metaKey } = event;
    if (metaKey) return undefined;
    // Some systems report AltGr as Ctrl+Alt, so typing with it triggers nothing.
    if (altKey) return ctrlKey || shiftKey ? undefined : withAlt[letterOf(event)];
    return ctrlKey && shiftKey && letterOf(event) === "E" ? switchEngineering : undefined;
  }

  window.addEventListener("keydown", (event) => {
    if (event.target instanceof Element && event.target.matches("input, textarea, select")) return;
    const action = actionOf(event);
    if (!action) return;
    event.preventDefault();
    // A held key acts once, but its repeats are still kept from the browser.
    if (!event.repeat) action();
  });
}
