// The title bar with the window's buttons, the tabs and the connection dot.

import { pointerDrag } from "../../src/ui/pointerDrag.ts";
import { api } from "../core/api.ts";
import { hooks } from "../core/hooks.ts";
import { VEXILO_TITLE } from "../core/product.ts";
import type { TabName } from "../core/state.ts";
import { button } from "../ui/controls.ts";
import { drawing, element } from "../ui/dom.ts";
import { showTab } from "./navigation.ts";
import "./chrome.css";

const tabs: TabName[] = ["home", "column", "hotkey", "advanced", "pen", "multi"];
const hiddenTabs: TabName[] = ["pen", "multi"];

function windowButton(name: "about" | "minimize" | "close", d: string, onClick: () => unknown) {
  const glyph = drawing("svg", { viewBox: "0 0 16 16", "aria-hidden": "true" }, drawing("path", { d }));
  const made = element(
    "button",
    { type: "button", id: `btn-${name}`, "data-title": `vexilo.chrome.${name}` },
    glyph,
  );
  made.addEventListener("click", () => void onClick());
  return made;
}

function tabButton(name: TabName): HTMLElement {
  const hidden = hiddenTabs.includes(name);
  // The test runs at the time of the click, so a tab that is unhidden later works without further
  // wiring, and a click sent by script to a hidden one does nothing.
  const tab = button(`vexilo.tab.${name}`, () => tab.hidden || showTab(name), {
    role: "tab",
    "data-tab": name,
    hidden,
  });
  // `replace` adds nothing when "btn" is missing, so this relies on `button` giving that class.
  tab.classList.replace("btn", "tab");
  return tab;
}

/** The bar moves the window itself: as a drag region it would hear no double click. */
function moveWindowBy(bar: HTMLElement): void {
  // A press or double click on a button, or anywhere in the strip of tabs, is not meant for the
  // window.
  const isBare = ({ target }: Event) => !(target as Element).closest("button, .tabs");
  // Null takes the place of an offset when the drag is over, whether it was finished or cancelled.
  const drop = () => void api.dragWindow(null);
  let from = { x: 0, y: 0 };
  pointerDrag(bar, {
    slop: 4,
    start(event) {
      // Screen coordinates, because the window follows the pointer and coordinates within it would
      // hardly change.
      from = { x: event.screenX, y: event.screenY };
      return isBare(event);
    },
    // The offset counts from the start of the drag, not from the last event: pressed at 100 and
    // now at 130 gives 30.
    move: ({ event }) => void api.dragWindow({ x: event.screenX - from.x, y: event.screenY - from.y }),
    end: drop,
    cancel: drop,
  });
  bar.addEventListener("dblclick", (event) => isBare(event) && void api.toggleWorkArea());
}

export function createChrome(): HTMLElement {
  const bar = element(
    "header",
    { id: "titlebar" },
    element("bdi", { id: "version" }, VEXILO_TITLE),
    element(
      "div",
      { class: "window-buttons" },
      windowButton("about", "M2 3.5h12M2 8h12M2 12.5h12", () => hooks.call("openAbout")),
      windowButton("minimize", "M2.5 8h11", () => api.minimize()),
      windowButton("close", "M3 3l10 10M13 3L3 13", () => api.close()),
    ),
    element("nav", { class: "tabs", role: "tablist" }, ...tabs.map(tabButton)),
    element("span", { id: "conn-dot", role: "img" }),
  );
  moveWindowBy(bar);
  return bar;
}
