/*
 * The form by which the user adds and edits chat models of their own, in either edition.
 *   const form = createModelForm({ api, address: (typed) => typed, saved: list, removed: list });
 *   body.append(form.root); foot.append(form.cancelEdit, form.submit); row.append(...form.buttonsFor(model));
 */
import type { AiCustomModel } from "../../../shared/ai.ts";
import type { BoardApi } from "../../../shared/channels.ts";
import { type MessageKey, text } from "../language.ts";
import { textButton } from "../ui/controls.ts";
import { element } from "../ui/element.ts";
import "./modelForm.css";

interface ModelFormHost {
  api: Pick<BoardApi, "aiSaveCustom" | "aiDeleteCustom">;
  /** The address to store for what was typed; null refuses it. */
  address(typed: string): string | null;
  /** The form takes nothing else until these have settled. */
  saved(model: AiCustomModel): Promise<void>;
  removed(): Promise<void>;
}

interface ModelForm {
  root: HTMLFormElement;
  /** These two may stand anywhere on the page. */
  submit: HTMLButtonElement;
  cancelEdit: HTMLButtonElement;
  /** Edit and Delete, for a model's row. */
  buttonsFor(model: AiCustomModel): HTMLButtonElement[];
  /** Other changes to the models take turns with the form's own: one that comes meanwhile is dropped. */
  oneAtATime(work: () => Promise<void>): Promise<void>;
  /** Empty, and ready to add a model. */
  clear(): void;
  focus(): void;
}

const maxName = 10;

export function createModelForm(host: ModelFormHost): ModelForm {
  const typing = { type: "text", autocomplete: "off", spellcheck: "false" };
  const name = element("input", { ...typing, class: "text-field ai-model-name-input", maxlength: maxName });
  const url = element("input", {
    ...typing,
    class: "text-field ai-model-url-input",
    inputmode: "url",
    dir: "ltr",
  });
  const error = element("p", { class: "ai-model-error", role: "alert", "data-text": "ai_custom.invalid" });
  const field = (key: MessageKey, input: HTMLElement) =>
    element("label", {}, element("span", { "data-text": key }), input);
  const root = element(
    "form",
    { id: "ai-model-form", class: "ai-model-form" },
    field("ai_custom.name", name),
    field("ai_custom.url", url),
    error,
  );
  const submit = element("button", { type: "submit", form: root.id, class: "text-button primary" });
  const cancelEdit = textButton("ai_custom.cancel_edit", () => fill());
  let editing: AiCustomModel | undefined;
  let busy = false;

  function fill(model?: AiCustomModel): void {
    editing = model;
    name.value = model?.name ?? "";
    url.value = model?.url ?? "";
    error.hidden = true;
    cancelEdit.hidden = !model;
    const key = model ? "ai_custom.save" : "ai_custom.add";
    submit.dataset.text = key;
    submit.textContent = text(key);
  }

  async function oneAtATime(work: () => Promise<void>): Promise<void> {
    if (busy) return;
    busy = true;
    await work().catch((failure) => console.error("[ai] chat models", failure));
    busy = false;
  }

  async function store(): Promise<void> {
    const address = host.address(url.value);
    const result =
      name.value.trim() && address
        ? await host.api
            .aiSaveCustom({ ...(editing && { id: editing.id }), name: name.value, url: address })
            .catch(() => null)
        : null;
    if (result?.ok) {
      fill();
      await host.saved(result.item);
    } else {
      error.hidden = false;
    }
  }

  async function remove(id: string): Promise<void> {
    await host.api.aiDeleteCustom(id);
    if (editing?.id === id) fill();
    await host.removed();
  }

  const focus = () => name.focus();

  root.addEventListener("submit", (event) => {
    event.preventDefault();
    void oneAtATime(store);
  });
  root.addEventListener("input", () => {
    error.hidden = true;
  });
  fill();

  return {
    root,
    submit,
    cancelEdit,
    buttonsFor: (model) => [
      textButton("ai_custom.edit", () => {
        fill(model);
        focus();
      }),
      textButton("ai_custom.delete", () => void oneAtATime(() => remove(model.id))),
    ],
    oneAtATime,
    clear: () => fill(),
    focus,
  };
}
