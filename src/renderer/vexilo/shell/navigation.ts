/*
 * Switches the shown tab and the shown advanced page. Both functions write the choice to the
 * shared state first, then mark buttons and pages, and call the hook last, so its listeners find
 * everything already switched.
 */
import { hooks } from "../core/hooks.ts";
import { type AdvName, state, type TabName } from "../core/state.ts";
import { $$ } from "../ui/dom.ts";

function markShown(buttons: "tab" | "adv", name: string, pages: string, pageId: string): void {
  for (const button of $$(`[data-${buttons}]`)) {
    const shown = button.dataset[buttons] === name;
    button.classList.toggle("on", shown);
    button.setAttribute("aria-selected", String(shown));
  }
  for (const page of $$(pages)) page.classList.toggle("on", page.id === pageId);
}

export function showTab(name: TabName): void {
  state.tab = name;
  markShown("tab", name, ".page", `page-${name}`);
  hooks.call("onTabShown", name);
}

/** Gives the class "on" to the rail button `[data-adv=name]` and to the page `.adv-page#adv-name`. */
export function showAdv(name: AdvName | "firmconf"): void {
  // "firmconf" is stored, marked and announced as "firmware".
  state.adv = name === "firmconf" ? "firmware" : name;
  markShown("adv", state.adv, ".adv-page", `adv-${state.adv}`);
  hooks.call("onAdvShown", state.adv);
}
