/*
 * Edits the draw test's line width, grid and colour in a dialog. All controls work on a draft
 * through `change`, which merges the new value and then shows the whole draft again. Only OK
 * copies the draft to the shared state and tells the caller; Cancel drops it.
 */
import { clamp } from "../../../shared/clamp.ts";
import { twoDigits } from "../../../shared/twoDigits.ts";
import { BLUE, GREEN, ORANGE, RED } from "../core/palette.ts";
import { state } from "../core/state.ts";
import { onLanguageApplied, type TextKey, t } from "../core/texts.ts";
import { button, label, optionButton, setCaption } from "../ui/controls.ts";
import { element, place } from "../ui/dom.ts";
import { dialogParts, pushLayer } from "../ui/layers.ts";

const COLORS: readonly { css: string; caption: TextKey }[] = [
  { css: RED, caption: "vexilo.draw.color_red" },
  { css: GREEN, caption: "vexilo.draw.color_green" },
  { css: ORANGE, caption: "vexilo.draw.color_yellow" },
  { css: BLUE, caption: "vexilo.draw.color_blue" },
];

export function openDrawSetup({ onApplied }: { onApplied(): void }): void {
  // A shallow copy, so the sheet below keeps its settings until OK.
  const draft = { ...state.draw };

  // Called without settings it only refreshes the controls. The line width can be set at any time,
  // the cell size only while the grid is on.
  function change(settings: Partial<typeof draft> = {}): void {
    Object.assign(draft, settings);
    width.show(true);
    grid.show(draft.gridOn);
    gridCheck.setChecked(draft.gridOn);
    for (const { css, root } of colors) root.setAttribute("aria-checked", String(css === draft.color));
  }

  function stepper(setting: "width" | "grid", caption: TextKey, min: number, max: number) {
    const step = (glyph: string, by: number, name: string) =>
      button({ fixed: glyph }, () => change({ [setting]: clamp(draft[setting] + by, min, max) }), {
        id: `draw-${setting}-${name}`,
      });
    const [up, down] = [step("▲", 1, "up"), step("▼", -1, "down")];
    const text = label({ fixed: "" }, { id: `draw-${setting}`, "aria-live": "polite" });
    return {
      // Gives the two arrows and the value one shared height `y`, so each setting takes up one
      // line of the dialog.
      row: (y: number) => [
        place(up, 130, y, 44, 30),
        place(down, 182, y, 44, 30),
        place(text, 240, y, 204, 30),
      ],
      show(enabled: boolean): void {
        // The caption is passed as finished text because it contains the number; it has no key by
        // which `applyTexts` could renew it.
        setCaption(text, { fixed: t(caption, twoDigits(draft[setting])) });
        up.disabled = !enabled;
        down.disabled = !enabled;
      },
    };
  }

  const width = stepper("width", "vexilo.draw.line_width", 1, 10);
  const grid = stepper("grid", "vexilo.draw.grid_width", 10, 100);
  const gridCheck = optionButton(
    "checkbox",
    "vexilo.draw.grid_enable",
    () => change({ gridOn: !draft.gridOn }),
    {
      id: "draw-grid-on",
    },
  );
  const colors = COLORS.map(({ css, caption }) => ({
    css,
    ...optionButton("radio", caption, () => change({ color: css }), { style: `--swatch: ${css}` }),
  }));
  const colorRow = element(
    "div",
    { class: "draw-colors", role: "radiogroup" },
    ...colors.map(({ root }) => root),
  );

  function apply(): void {
    // The state must be written before `onApplied`, whose repaint reads it: a changed grid makes
    // the sheet lay out its bitmaps again. Strokes carry their own colour and width, so those two
    // settings affect only strokes begun afterwards.
    Object.assign(state.draw, draft);
    layer.close();
    onApplied();
  }

  // `onLanguageApplied` returns the function that ends the listening, and that serves as
  // `onClose`. Until then each change of language runs `change()` to renew the captions with
  // numbers in them.
  const layer = pushLayer({
    dialogClass: "dlg-draw-setup",
    content: dialogParts(
      "vexilo.draw.setup_title",
      [
        ...width.row(12),
        place(gridCheck.root, 18, 52, 104, 30),
        ...grid.row(52),
        place(colorRow, 18, 94, 426, 30),
      ],
      [
        button("vexilo.dialog.cancel", () => layer.close()),
        button("vexilo.dialog.ok", apply, { class: "primary" }),
      ],
    ),
    onClose: onLanguageApplied(() => change()),
  });
  // Fills in the first values. It has to come after the controls it touches are declared.
  change();
}
