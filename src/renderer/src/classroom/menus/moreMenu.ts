/*
 * Builds the flyout of teaching tools from one list of command names and text keys. Each press
 * closes the flyout and then runs the command through the callback. The buttons are kept in a map
 * by name, so that a tool can be marked from outside at any time, whether or not the menu is open.
 */
import { applyTexts, type MessageKey } from "../../language.ts";
import { element } from "../../ui/element.ts";
import { createFlyout } from "../../ui/flyout.ts";
import { mountToolbarIcons } from "../../ui/icons.ts";
import { type CommandName, isReady } from "../commands.ts";
import type { Panel } from "../panels.ts";
import "./moreMenu.css";
import "../tool.css";

/**
 * The order here is the order of the buttons in the panel.
 */
const items = [
  ["shapes", "toolbar.shape"],
  ["ruler", "toolbar.ruler"],
  ["magnifier", "toolbar.magnifier"],
  ["curtain", "toolbar.curtain"],
  ["timer", "toolbar.timer"],
  ["text", "toolbar.text"],
  ["subBoard", "toolbar.board_in_board"],
  ["record", "toolbar.record"],
] as const satisfies readonly (readonly [CommandName, MessageKey])[];

export interface MoreMenu extends Panel {
  toggle(anchor: Element): void;
  /** Marks a tool that is on the screen, also while the menu is closed. */
  setActive(name: (typeof items)[number][0], on: boolean): void;
  /** Refills the texts in the current language. */
  apply(): void;
}

/** The teaching tools. */
export function createMoreMenu(run: (name: CommandName) => void): MoreMenu {
  // The buttons come before the flyout, which needs the finished panel. Their click handlers use
  // the flyout only later, when it exists.
  const buttons = new Map<CommandName, HTMLElement>(items.map(([name, key]) => [name, button(name, key)]));
  const panel = element("div", { id: "more-menu" }, ...buttons.values());
  const flyout = createFlyout({ panel, opener: "[data-command='more']", gap: 4, margin: 0 });

  function button(name: CommandName, key: MessageKey): HTMLElement {
    const made = element(
      "button",
      { type: "button", class: "tool", "data-command": name, disabled: !isReady(name) },
      element("span", { class: "glyph" }),
      element("span", { class: "label", "data-text": key }),
    );
    made.addEventListener("click", () => {
      flyout.close();
      run(name);
    });
    return made;
  }

  // The glyph spans are created empty, so this must follow once the buttons are in the panel.
  mountToolbarIcons(panel);
  return {
    toggle: flyout.toggle,
    close: flyout.close,
    isOpen: flyout.isOpen,
    setActive: (name, on) => buttons.get(name)?.classList.toggle("selected", on),
    apply: () => applyTexts(panel),
  };
}
