/*
 * Builds the main menu as one flyout with a main column and two side columns that share the space
 * beside it. A row of the main column either toggles its side column or closes the flyout and runs
 * a command. The switches write to the shared settings first and then persist the change, and they
 * are painted from those settings whenever the menu opens. The list of AI models is fetched anew
 * each time its column is shown, so its rows come from the answer and not from stored state.
 */
import type { AiCatalog } from "../../../../shared/ai.ts";
import type { AppConfig } from "../../../../shared/config.ts";
import { defaultCatalog, listedModels } from "../../ai/models.ts";
import { applyTexts, type MessageKey } from "../../language.ts";
import { createSwitch } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { createFlyout } from "../../ui/flyout.ts";
import { fluentIcon } from "../../ui/icons.ts";
import { type CommandName, isReady } from "../commands.ts";
import { contactSizeAvailable, pressureToggleAvailable } from "../contactSize.ts";
import type { Panel } from "../panels.ts";
import type { BoardSettings } from "../settings.ts";
import "./boardMenu.css";

const items = [
  ["open", "menu.open"],
  ["save", "menu.save"],
  ["aiModel", "menu.ai_settings"],
  ["boardSettings", "menu.board_canvas_settings"],
  ["softwareSettings", "menu.software_settings"],
  ["exit", "menu.exit"],
] as const satisfies readonly (readonly [CommandName, MessageKey])[];

interface BoardMenuAi {
  catalog(): Promise<AiCatalog>;
  select(id: string): Promise<unknown>;
  openCustom(): void;
}

interface BoardMenuHost {
  run(name: CommandName): void;
  boardColor(): string;
  settings: Pick<BoardSettings, "dualPenEnabled" | "pressureEnabled" | "penSlot">;
  persist(patch: Partial<AppConfig>): void;
  ai: BoardMenuAi;
}

export interface BoardMenu extends Panel {
  toggle(anchor: Element): void;
  /** The toolbar has its menu button on the other side. */
  setMirrored(on: boolean): void;
  /** After a change of the language or of the board's colour. */
  apply(): void;
}

/** The main menu. Two of its items open a second column beside it. */
export function createBoardMenu({ run, boardColor, settings, persist, ai }: BoardMenuHost): BoardMenu {
  const dualPen = createSwitch("menu.dual_color_pen");
  const pressure = createSwitch("menu.pressure_toggle");
  const chip = element("span", { class: "color-chip" });
  const boardColumn = element("div", { id: "board-settings", class: "menu-column", hidden: true });
  const aiColumn = element("div", { id: "ai-picker", class: "menu-column", hidden: true });
  const sideColumns = { aiModel: aiColumn, boardSettings: boardColumn };
  const mainColumn = element("div", { class: "menu-column" }, ...items.map(([name, key]) => item(name, key)));
  const panel = element("div", { id: "board-menu" }, mainColumn, boardColumn, aiColumn);
  const flyout = createFlyout({
    panel,
    opener: "[data-command='menu']",
    // To the right when exactly one of the two holds: a mirrored toolbar or right-to-left text.
    // Both together cancel out.
    align: () => (panel.matches(".mirrored:dir(ltr), :dir(rtl):not(.mirrored)") ? "right" : "left"),
    margin: 0,
    // Settings may have changed while the menu was closed, so they are read on opening. Closing
    // hides both side columns, so the next opening starts with the main one alone.
    onChange(open) {
      if (open) paint();
      else showSide();
    },
  });

  function item(name: (typeof items)[number][0], key: MessageKey): HTMLElement {
    const content = [fluentIcon(name), label(key)];
    const made =
      name === "aiModel" || name === "boardSettings"
        ? row([...content, chevron()], () => showSide(sideColumns[name]))
        : row(content, () => leaveFor(() => run(name)));
    made.dataset.command = name;
    // Asked once, when the menu is built; a command that becomes ready later does not enable its
    // row.
    made.disabled = !isReady(name);
    return made;
  }

  /** A second press on its item hides a column again. */
  function showSide(column?: HTMLElement): void {
    for (const [name, side] of Object.entries(sideColumns)) {
      // The column asked for flips and the other one hides. With no argument neither matches, so
      // both hide.
      side.hidden = side !== column || !side.hidden;
      mainColumn.querySelector(`[data-command="${name}"]`)?.classList.toggle("open", !side.hidden);
    }
    // The panel's size depends on which column is visible, so it is placed again.
    flyout.place();
    if (!aiColumn.hidden) void fillAi();
  }

  // Closes first, so that what comes next does not open under or beside a menu that is still
  // there.
  function leaveFor(next: () => void): void {
    flyout.close();
    next();
  }

  function paint(): void {
    chip.style.background = boardColor();
    dualPen.input.checked = settings.dualPenEnabled;
    pressure.input.checked = settings.pressureEnabled;
  }

  async function fillAi(): Promise<void> {
    // A failed request falls back to the default catalog, so the column is still filled.
    const catalog = await ai.catalog().catch(() => defaultCatalog);
    const { selected } = catalog;
    // The column may have been hidden during the wait; the answer is then dropped, and the next
    // showing asks again.
    if (aiColumn.hidden) return;
    const model = (id: string, name: HTMLElement) => {
      const made = row([name], () => {
        // A press on the current model does nothing. Otherwise the list is filled again after
        // success and failure alike, so the mark follows what the catalog reports and not what was
        // pressed.
        if (id !== selected) ai.select(id).then(fillAi, fillAi);
      });
      made.classList.toggle("is-current", id === selected);
      return made;
    };
    aiColumn.replaceChildren(
      ...listedModels(catalog).map(({ id, name }) => model(id, element("span", {}, name))),
      row([label("menu.ai_custom"), chevron()], () => leaveFor(ai.openCustom)),
    );
    applyTexts(aiColumn);
    flyout.place();
  }

  dualPen.input.addEventListener("change", () => {
    settings.dualPenEnabled = dualPen.input.checked;
    // With one pen only the first slot is in use. This comes before persist, whose handler in
    // join.ts repaints the pen menu from these settings.
    if (!settings.dualPenEnabled) settings.penSlot = 0;
    persist({ dualPenEnabled: settings.dualPenEnabled });
  });
  pressure.input.addEventListener("change", () => {
    settings.pressureEnabled = pressure.input.checked;
    persist({ pressureEnabled: settings.pressureEnabled });
  });
  const threshold = row([label("menu.dual_pen_threshold"), chevron()], () =>
    leaveFor(() => run("touchThreshold")),
  );
  const background = row([label("menu.bg_color"), chip, chevron()], () => leaveFor(() => run("background")));
  // The two pen rows about contact need contact sizes; the pressure switch alone has a check of
  // its own. The background row is there in every case.
  if (contactSizeAvailable()) boardColumn.append(dualPen.root, pressure.root, threshold, background);
  else if (pressureToggleAvailable()) boardColumn.append(pressure.root, background);
  else boardColumn.append(background);

  return {
    toggle: flyout.toggle,
    close: flyout.close,
    isOpen: flyout.isOpen,
    setMirrored(on) {
      panel.classList.toggle("mirrored", on);
      flyout.place();
    },
    apply() {
      applyTexts(panel);
      paint();
      // Its old names would show until the host has answered.
      if (aiColumn.hidden) aiColumn.replaceChildren();
      else void fillAi();
      flyout.place();
    },
  };
}

const label = (key: MessageKey) => element("span", { "data-text": key });

/** Points to where a column or dialog opens. */
function chevron(): SVGSVGElement {
  const made = fluentIcon("chevronRight");
  made.classList.add("chevron");
  return made;
}

function row(content: readonly Element[], press: () => void): HTMLButtonElement {
  const made = element("button", { type: "button", class: "menu-row" }, ...content);
  made.addEventListener("click", press);
  return made;
}
