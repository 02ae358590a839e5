import type { AiCatalog } from "../../../../shared/ai.ts";
import type { BoardApi } from "../../../../shared/channels.ts";
import { createModelForm } from "../../ai/modelForm.ts";
import { type ListedModel, listedModels, selectedModel } from "../../ai/models.ts";
import { applyTexts } from "../../language.ts";
import { textButton } from "../../ui/controls.ts";
import { createDialog } from "../../ui/dialog.ts";
import { element } from "../../ui/element.ts";
import { withAiAside } from "../../ui/prompt.ts";
import type { Panel } from "../panels.ts";
import "./modelDialog.css";

interface AiModelDialog extends Panel {
  open(): void;
  /** Closes it, and waits until the AI window is back where it had stepped aside. */
  leave(): Promise<void>;
  /** After a change of the language. */
  apply(): void;
}

/** Differs when the AI window has to show another page or title. */
function snapOf(catalog: AiCatalog): string {
  const { id, name, url, custom } = selectedModel(catalog);
  return JSON.stringify([id, custom ? name : "", url]);
}

/** The dialog for the user's own chat models. The board menu chooses between models; here only saving one does. */
export function createAiModels(api: BoardApi): AiModelDialog {
  const list = element("div", { class: "ai-model-list" });
  const form = createModelForm({
    api,
    address: (typed) => (/^https?:\/\//i.test(typed.trim()) ? typed : null),
    async saved({ id }) {
      await api.aiSelect(id).finally(render);
      list.querySelector(".is-current")?.scrollIntoView({ block: "nearest" });
    },
    removed: render,
  });
  const dialog = createDialog({
    id: "ai-models",
    title: "ai_custom.title",
    width: 680,
    height: 640,
    buttons: [form.cancelEdit, textButton("ai_custom.close", () => dialog.dismiss()), form.submit],
    dismiss() {
      form.clear();
      closed(openedSnap);
    },
  });
  dialog.body.append(list, form.root);
  let openedSnap: string | undefined;
  let closed = (_openedSnap: string | undefined) => {};
  let released: Promise<unknown> | undefined;

  function entry(model: ListedModel, selected: string): HTMLElement {
    const row = element(
      "div",
      { class: "ai-model-row" },
      element("div", {}, element("b", {}, model.name), element("span", { class: "ai-model-url" }, model.url)),
      ...(model.custom ? form.buttonsFor(model) : []),
    );
    row.classList.toggle("is-current", model.id === selected);
    return row;
  }

  async function render(): Promise<void> {
    const catalog = await api.aiCatalog().catch(() => null);
    if (!catalog || !dialog.isOpen()) return;
    openedSnap ??= snapOf(catalog);
    list.replaceChildren(...listedModels(catalog).map((model) => entry(model, catalog.selected)));
    if (catalog.custom.length === 0) list.append(element("p", { "data-text": "ai_custom.empty" }));
    applyTexts(list);
  }

  /** A hidden AI window hasn't followed the changes made here; selecting the model again makes it. */
  async function settle(previous: string | undefined): Promise<void> {
    if (previous === undefined) return;
    const catalog = await api.aiCatalog();
    if (snapOf(catalog) !== previous && (await api.aiShown())) await api.aiSelect(selectedModel(catalog).id);
  }

  function apply(): void {
    dialog.apply();
    if (dialog.isOpen()) void render();
  }

  return {
    open() {
      if (dialog.isOpen()) return;
      openedSnap = undefined;
      // Its old names would show until the host has answered.
      list.replaceChildren();
      dialog.open();
      apply();
      form.focus();
      const closing = new Promise<string | undefined>((resolve) => {
        closed = resolve;
      });
      const aside = withAiAside(() => closing);
      released = aside;
      aside.then(settle).catch((error) => console.error("[ai] chat models", error));
    },
    async leave() {
      dialog.dismiss();
      await released;
    },
    close: dialog.dismiss,
    isOpen: dialog.isOpen,
    apply,
  };
}
