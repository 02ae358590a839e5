import { applyTexts, type MessageKey } from "../../language.ts";
import { element } from "../../ui/element.ts";
import { createFlyout, type Flyout, type FlyoutOptions } from "../../ui/flyout.ts";
import "./toolPicker.css";

const moreButton = "[data-command='more']";

interface ToolPickerOptions<Kind extends string> extends Pick<FlyoutOptions, "onChange"> {
  id: string;
  title: MessageKey;
  kinds: readonly Kind[];
  icon(kind: Kind): SVGElement;
  pick(kind: Kind): void;
  /** Selector of what closes the picker by itself when it is pressed, besides the more button. */
  except?: string;
}

export interface ToolPicker<Kind> extends Flyout {
  /** Unless it is pinned. */
  makeWay(): void;
  mark(kind: Kind | undefined): void;
  /** Refills the texts in the current language. */
  apply(): void;
}

/** The kinds of one teaching tool as a grid of glyphs above the more button, where it can be pinned. */
export function createToolPicker<Kind extends string>(options: ToolPickerOptions<Kind>): ToolPicker<Kind> {
  const buttons = options.kinds.map((kind, index) => {
    const attributes = { "data-kind": kind, "data-name": options.title, "data-number": index + 1 };
    const button = element("button", { type: "button", ...attributes }, options.icon(kind));
    button.addEventListener("click", () => options.pick(kind));
    return button;
  });
  const head = element("div", { class: "flyout-head" }, element("span", { "data-text": options.title }));
  const grid = element("div", { class: "picker-grid" }, ...buttons);
  const panel = element("div", { id: options.id, class: "tool-picker" }, head, grid);
  const flyout = createFlyout({
    panel,
    opener: [moreButton, options.except].filter(Boolean).join(),
    gap: 4,
    margin: 0,
    pin: { head, name: options.title, unpinned: "returns" },
    onChange: (open) => options.onChange?.(open),
  });

  return {
    ...flyout,
    open: () => flyout.open(document.querySelector(`#toolbar ${moreButton}`) ?? undefined),
    makeWay() {
      if (!flyout.isPinned()) flyout.close();
    },
    mark(kind) {
      for (const button of buttons) button.classList.toggle("selected", button.dataset.kind === kind);
    },
    apply: () => applyTexts(panel),
  };
}
