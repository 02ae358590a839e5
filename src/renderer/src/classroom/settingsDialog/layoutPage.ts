/*
 * Lets the user choose a layout and give its places to boards. Choosing a card builds one row per
 * slot, and paint fills the rows from the roster, which is the one source for who sits where.
 * Assignments go through placing and come back as roster news, which paints again. Showing the
 * page also refreshes the roster and picks the best layout for the boards found, unless the user
 * has chosen one meanwhile.
 */
import type { AppConfig } from "../../../../shared/config.ts";
import { applyTexts, type MessageKey, text } from "../../language.ts";
import { createSwitch, textButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { ask } from "../../ui/prompt.ts";
import { type LayoutSlot, type LayoutTemplate, layoutTemplates } from "../../writingBoards/layout.ts";
import type { BoardRoster } from "../../writingBoards/roster.ts";
import type { BoardSettings } from "../settings.ts";
import type { HidHost } from "../writingBoards/hidHost.ts";
import { bestLayout, canPlace, createPlacing } from "../writingBoards/placing.ts";
import "./layoutPage.css";
import { paintLayoutThumb } from "./layoutThumb.ts";
import type { SettingsPage } from "./settingsPage.ts";

/**
 * In the order of layoutTemplates, as the cards take their titles by index.
 */
const titles = [
  "settings.layout1_title",
  "settings.layout2_title",
  "settings.layout3_title",
  "settings.layout4_title",
  "settings.layout5_title",
  "settings.layout6_title",
] as const satisfies readonly MessageKey[];

interface LayoutPageHost extends Pick<HidHost, "armDetect" | "disarmDetect"> {
  settings: Pick<BoardSettings, "layout2CrossProject">;
  roster: BoardRoster;
  persist(patch: Partial<AppConfig>): void;
  onLayout2CrossProject(): void;
}

interface LayoutPage extends SettingsPage {
  /** Stops waiting for a touch on a board. */
  stop(): void;
}

interface SlotRow {
  root: HTMLElement;
  paint(): void;
}

/** Gives the boards their places on the screen. What it does reaches the boards at once. */
export function createLayoutPage(host: LayoutPageHost): LayoutPage {
  const { settings, roster } = host;
  const placing = createPlacing(roster);
  let chosen = layoutTemplates[0]!;
  /** Refreshes so far; an answer that a newer one has overtaken counts no more. */
  let refreshes = 0;
  // Set by a click on a card and cleared by the next refresh, so a choice made while the boards
  // are still answering is not overridden.
  let userChose = false;
  let rows: SlotRow[] = [];
  // Does nothing until a touch is first waited for; touchedBoard then puts the closing of its
  // prompt here.
  let stop = () => {};

  const cards = layoutTemplates.map((template, index) => {
    const canvas = element("canvas");
    const title = element("span", { "data-text": titles[index] ?? titles[0] });
    const button = element("button", { type: "button", class: "layout-card" }, canvas, title);
    button.addEventListener("click", () => {
      userChose = true;
      choose(template);
    });
    return { template, canvas, button };
  });
  const grid = element("div", { class: "layout-cards" }, ...cards.map(({ button }) => button));
  const heading = element("h3");
  const swap = createSwitch("settings.layout2_cross_project");
  const slots = element("div", { class: "layout-slots" });
  const root = element(
    "div",
    { class: "layout-page" },
    element("h3", { "data-text": "settings.layout_title" }),
    grid,
    element("hr"),
    element("div", { class: "layout-head" }, heading, swap.root),
    slots,
  );

  const placeable = () => roster.current().boards.filter(canPlace);

  // Throws the old rows away and builds new ones, which also closes a list that is open. Choosing
  // changes the view alone; boards move when a row assigns them.
  function choose(template: LayoutTemplate): void {
    chosen = template;
    for (const card of cards) {
      card.button.classList.toggle("selected", card.template === chosen);
      card.button.ariaPressed = String(card.template === chosen);
    }
    // The switch for changing sides belongs to the second template, the one with a board left and
    // right of the display.
    swap.root.hidden = chosen !== layoutTemplates[1];
    // Slots and positions run in parallel: the slot at an index is assigned by the position number
    // at the same index.
    rows = chosen.slots.map((slot, index) => createRow(slot, chosen.positions[index]!));
    slots.replaceChildren(...rows.map((row) => row.root));
    applyTexts(slots);
    paint();
  }

  function paint(): void {
    heading.textContent = text("settings.assign_devices", chosen.slots.length, placeable().length);
    swap.input.checked = settings.layout2CrossProject;
    for (const row of rows) row.paint();
  }

  function createRow({ key }: LayoutSlot, position: number): SlotRow {
    const list = element("select", { class: "select" });
    // The roster has the last word here: paint sets the list to the board that holds the position,
    // whatever the user picked.
    list.addEventListener("change", () => {
      void placing.assign(position, list.value);
      // A change that is refused puts the list back.
      paint();
    });
    const identify = textButton(
      "settings.auto_identify",
      () => void placing.identify(position, () => touchedBoard(text(key))),
    );
    return {
      root: element(
        "div",
        { class: "layout-slot" },
        element("label", {}, element("span", { "data-text": key }), list),
        identify,
      ),
      // Boards that cannot be placed are left out but still counted, so #3 is the same board here
      // as on the page of devices.
      paint() {
        const options = [new Option(text("settings.unassigned"), "")];
        for (const [index, board] of roster.current().boards.entries()) {
          const name = board.name || text("settings.unknown_device");
          if (canPlace(board)) options.push(new Option(`#${index + 1} ${name}`, board.path));
        }
        // Only a change is written, or a list that the user has open would close.
        if (!sameOptions(options, [...list.options])) list.replaceChildren(...options);
        // Comes after the options, since a select can take only a value that it offers. Should two
        // boards claim the position, the later one shows; with none, the empty value selects the
        // unassigned entry.
        list.value = placeable().findLast((board) => board.position === position)?.path ?? "";
      },
    };
  }

  /** Asks the user to touch a board and answers which one it was. */
  async function touchedBoard(place: string): Promise<number | undefined> {
    let touched: number | undefined;
    await ask({
      title: text("settings.tab_interconnect_layout"),
      body: text("settings.touch_to_identify", place),
      choices: [{ id: "cancel", label: text("dialog.cancel") }],
      // The touch is noted before the prompt is finished, because the function goes on as soon as
      // the prompt closes. Cancelling leaves it undefined.
      bind(finish) {
        stop = () => finish("cancel");
        host.armDetect((deviceIndex) => {
          touched = deviceIndex;
          finish("ok");
        });
      },
    });
    // Runs after a touch and after a cancel alike, so that later touches are not taken for an
    // answer.
    host.disarmDetect();
    return touched;
  }

  // Each call takes a number, and its answer counts only while that number is the latest. If the
  // page is shown twice in quick succession, the first call holds 1 while the counter stands at 2,
  // and its answer changes nothing.
  async function refresh(): Promise<void> {
    refreshes++;
    const refreshing = refreshes;
    userChose = false;
    // Until the boards have answered, what is known of them shows.
    if (refreshing === 1) choose(bestLayout(roster.current().boards));
    await roster.refresh();
    const best = bestLayout(roster.current().boards);
    // The same layout is not chosen again, as that would rebuild the rows under the user's hands.
    if (refreshing === refreshes && !userChose && best !== chosen) choose(best);
  }

  function paintThumbs(): void {
    for (const { canvas, template } of cards) paintLayoutThumb(canvas, template);
  }

  swap.input.addEventListener("change", () => {
    // While a placement is under way the switch is refused, and the paint below puts it back to
    // the stored setting. Otherwise the setting is written before the callback runs, so whatever
    // that repaints already finds the new value.
    if (!placing.isBusy()) {
      settings.layout2CrossProject = swap.input.checked;
      host.persist({ layout2CrossProject: settings.layout2CrossProject });
      host.onLayout2CrossProject();
    }
    paint();
  });
  // A thumbnail without a width is skipped when painted, so it needs another turn once the grid
  // gets its size.
  new ResizeObserver(paintThumbs).observe(grid);
  roster.subscribe(paint);
  choose(chosen);

  return {
    root,
    apply() {
      applyTexts(root);
      paintThumbs();
      paint();
    },
    show: () => void refresh().catch(() => {}),
    // Looks the variable up at the time of the call, because touchedBoard replaces it; handing out
    // stop itself would keep the first, empty one.
    stop: () => stop(),
  };
}

/**
 * Texts count as well as values, so a renamed board or another language refreshes the list. Which
 * option is selected does not matter here.
 */
function sameOptions(one: readonly HTMLOptionElement[], other: readonly HTMLOptionElement[]): boolean {
  return (
    one.length === other.length &&
    one.every(({ value, text }, index) => value === other[index]?.value && text === other[index]?.text)
  );
}
