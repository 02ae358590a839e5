import type { GridKind } from "../../../../shared/config.ts";
import { paintSwatch } from "../../document/background.ts";
import { boardTone, sameColor } from "../../document/color.ts";
import type { MessageKey } from "../../language.ts";
import { createDialog } from "../../ui/dialog.ts";
import { element } from "../../ui/element.ts";
import { fluentIcon } from "../../ui/icons.ts";
import "./backgroundDialog.css";

/** Five light ones, five dark ones. */
const colors = [
  "#c7edcc",
  "#faf9de",
  "#dce2f1",
  "#e8e8e8",
  "#ffffff",
  "#1b3a2d",
  "#2d5a3e",
  "#1e2d45",
  "#2d2d2d",
  "#1f1b14",
] as const;
const grids = ["none", "ruled", "grid", "diagonal", "dot"] as const satisfies readonly GridKind[];

interface Look {
  color: string;
  grid: GridKind;
}

interface BackgroundDialog {
  open(): void;
  /** Puts back the look in force when the dialog opened. */
  dismiss(): void;
  isOpen(): boolean;
  apply(): void;
}

/** Chooses the board's colour and grid; every choice is live on the board behind the dialog, and only OK keeps it. */
export function createBackgroundDialog(
  read: () => Look,
  onPreview: (color: string, grid: GridKind) => void,
  onCommit: () => void,
): BackgroundDialog {
  let opening = read();
  let chosen = opening;

  const preview = ({ color, grid }: Look) => onPreview(color, grid);
  const dialog = createDialog({
    id: "bg-backdrop",
    title: "dialog.bg_color_title",
    width: 876,
    height: 600,
    accept() {
      preview(chosen);
      onCommit();
    },
    dismiss: () => preview(opening),
  });

  function choose(change: Partial<Look>): void {
    chosen = { ...chosen, ...change };
    preview(chosen);
    paint();
  }

  const colorCards = colors.map((color, index) =>
    createCard("dialog.bg_color_section", index + 1, () => choose({ color })),
  );
  const gridCards = grids.map((grid, index) =>
    createCard("dialog.bg_grid_section", index + 1, () => choose({ grid })),
  );

  function paint(): void {
    for (const [index, color] of colors.entries()) {
      colorCards[index]?.paint(
        { color, grid: "none" },
        sameColor(color, chosen.color),
        boardTone(color).light,
      );
    }
    for (const [index, grid] of grids.entries()) {
      gridCards[index]?.paint({ color: chosen.color, grid }, grid === chosen.grid, true);
    }
  }

  const colorRows = element("div", { class: "background-cards" }, ...colorCards.map((card) => card.button));
  dialog.body.append(
    element("h3", { "data-text": "dialog.bg_color_section" }),
    colorRows,
    element("hr"),
    element("h3", { "data-text": "dialog.bg_grid_section" }),
    element("div", { class: "background-cards" }, ...gridCards.map((card) => card.button)),
  );
  new ResizeObserver(() => {
    if (dialog.isOpen()) paint();
  }).observe(colorRows);

  return {
    open() {
      dialog.dismiss();
      opening = read();
      chosen = opening;
      dialog.open();
      paint();
    },
    dismiss: dialog.dismiss,
    isOpen: dialog.isOpen,
    apply: dialog.apply,
  };
}

function createCard(name: MessageKey, number: number, press: () => void) {
  const canvas = element("canvas");
  const button = element(
    "button",
    { type: "button", class: "background-card", "data-name": name, "data-number": number },
    canvas,
    fluentIcon("check"),
  );
  button.addEventListener("click", press);
  return {
    button,
    paint({ color, grid }: Look, selected: boolean, bordered: boolean) {
      paintSwatch(canvas, button.clientWidth, button.clientHeight, color, grid);
      button.classList.toggle("selected", selected);
      button.classList.toggle("bordered", bordered);
      button.style.color = boardTone(color).light ? "#000000" : "#ffffff";
    },
  };
}
