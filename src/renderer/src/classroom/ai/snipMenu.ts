import type { AiCaptureRect } from "../../../../shared/ai.ts";
import { applyTexts, type MessageKey } from "../../language.ts";
import { element } from "../../ui/element.ts";
import { fluentIcon, type IconKey } from "../../ui/icons.ts";
import { menuPlace } from "./layout.ts";
import { languageName, type SnipChoice, translateLanguages } from "./prompts.ts";

interface SnipMenu {
  root: HTMLElement;
  show(box: AiCaptureRect): void;
  hide(): void;
  /** Fills its texts and places it anew. */
  apply(): void;
  /** What the button at this place of the window does; a writing board's pen makes no clicks. */
  actionAt(x: number, y: number): (() => void) | undefined;
}

/** What can be asked about a box. */
export function createSnipMenu(choose: (choice: SnipChoice) => void, cancel: () => void): SnipMenu {
  let beside: AiCaptureRect | undefined;

  function button(icon: IconKey | null, key: MessageKey, action: () => void): HTMLElement {
    const caption = element("span", { "data-text": key });
    const made = element("button", { type: "button" }, icon ? fluentIcon(icon) : "", caption);
    made.addEventListener("click", action);
    return made;
  }

  const languages = element(
    "div",
    { class: "ai-snip-langs" },
    ...translateLanguages.map((lang) =>
      button(null, languageName(lang), () => choose({ kind: "translate", lang })),
    ),
  );
  const translate = button("translate", "ai_answer.snip_translate", () =>
    showLanguages(languages.hidden !== false),
  );
  const root = element(
    "div",
    { class: "ai-snip-menu", hidden: true },
    element(
      "div",
      { class: "ai-snip-actions" },
      button("book", "ai_answer.snip_literature", () => choose({ kind: "literature" })),
      button("calculator", "ai_answer.snip_solve", () => choose({ kind: "solve" })),
      translate,
      button("image", "ai_answer.snip_image", () => choose({ kind: "image" })),
      button("text", "ai_answer.snip_ink", () => choose({ kind: "ink" })),
      button("ai", "ai_answer.snip_ask", () => choose({ kind: "ask" })),
      button("dismiss", "ai_answer.snip_cancel", cancel),
    ),
    languages,
  );

  function showLanguages(open: boolean): void {
    languages.hidden = !open;
    translate.ariaExpanded = String(open);
    apply();
  }

  function apply(): void {
    if (!beside) return;
    applyTexts(root);
    const toolbar = document.getElementById("toolbar")?.getBoundingClientRect();
    const window = { width: innerWidth, height: innerHeight };
    const { x, y } = menuPlace(
      beside,
      root.getBoundingClientRect(),
      window,
      toolbar?.height ? toolbar.top : undefined,
    );
    root.classList.toggle("grows-up", y < beside.y + beside.h);
    root.style.left = `${Math.round(x)}px`;
    root.style.top = `${Math.round(y)}px`;
  }

  return {
    root,
    show(box) {
      beside = box;
      root.hidden = false;
      showLanguages(false);
    },
    hide() {
      beside = undefined;
      root.hidden = true;
    },
    apply,
    actionAt(x, y) {
      const pressed = document.elementFromPoint(x, y)?.closest("button");
      return root.contains(pressed ?? null) ? () => pressed?.click() : undefined;
    },
  };
}
