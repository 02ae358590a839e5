/*
 * Lists the chat models and lets the user select one, open its page, or add and edit custom ones.
 * Row presses and the form both end in `render`, which reads the catalog again and rebuilds the
 * rows, so the list shows what the catalog holds and not a local guess. The feature opens this
 * content in its own frame above the settings sheet, which is inert meanwhile.
 */
import type { BoardApi } from "../../../../shared/channels.ts";
import { createModelForm } from "../../ai/modelForm.ts";
import { type ListedModel, listedModels, selectedModel } from "../../ai/models.ts";
import { applyTexts } from "../../language.ts";
import { textButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import type { MeetingFeature, MeetingPage } from "../feature.ts";
import "./modelSheet.css";
import { createSheetFrame, type SheetContent } from "./sheet.ts";

/** What is typed without a scheme is taken as an https address. */
function webUrl(raw: string): string | null {
  const typed = raw.trim();
  const address = typed.includes("://") ? typed : `https://${typed}`;
  // An address that does not parse, such as the bare scheme left by empty input, gives null, and
  // so does any scheme but http and https. Otherwise the text is returned as typed, not
  // normalized.
  return /^https?:$/.test(URL.parse(address)?.protocol ?? "") ? address : null;
}

/** Built anew for every opening, so that an answer which comes late finds only the elements of its own. */
function modelSheet(api: BoardApi): SheetContent {
  const list = element("div", { class: "models-list" });
  const form = createModelForm({ api, address: webUrl, saved: render, removed: render });

  function row(model: ListedModel, selected: boolean): HTMLElement {
    const pick = element(
      "button",
      { type: "button", class: "models-pick", "aria-pressed": String(selected) },
      element("span", { class: "models-name" }, model.name),
      element("span", { class: "models-url", dir: "ltr" }, model.url),
    );
    pick.addEventListener("click", () =>
      form.oneAtATime(async () => {
        // A press on the selected model changes nothing but still reads the catalog again.
        if (!selected) await api.aiSelect(model.id);
        await render();
      }),
    );
    return element(
      "div",
      { class: selected ? "models-row selected" : "models-row" },
      pick,
      textButton("ai_custom.login", () => api.aiShowPage(model.url).catch(() => {})),
      ...(model.custom ? form.buttonsFor(model) : []),
    );
  }

  async function render(): Promise<void> {
    const catalog = await api.aiCatalog().catch(() => null);
    // When the catalog can't be read, the rows already shown stay.
    if (!catalog) return;
    const { id } = selectedModel(catalog);
    // Has to be read before the rows are replaced, because removing the focused button loses the
    // focus. It then goes to the selected row.
    const hadFocus = list.contains(document.activeElement);
    list.replaceChildren(...listedModels(catalog).map((model) => row(model, model.id === id)));
    applyTexts(list);
    if (hadFocus) list.querySelector<HTMLElement>(".selected .models-pick")?.focus({ preventScroll: true });
  }

  void render();
  return {
    title: "meeting.settings.custom_model",
    kind: "models-card",
    body: [list, form.root],
    actions: [form.cancelEdit, form.submit],
  };
}

/** Over the settings: chooses the chat model for notes and explanations, signs in to it, and keeps the user's own. */
export function createMeetingAiModels({ api }: Pick<MeetingPage, "api">): MeetingFeature {
  const frame = createSheetFrame("models-dialog");

  function openMeetingAiModels(): void {
    const settings = document.querySelector("#sheet .sheet-card");
    // Closing makes the settings usable again; without this they would stay inert.
    frame.open({ ...modelSheet(api), closed: () => settings?.removeAttribute("inert") });
    settings?.setAttribute("inert", "");
  }

  return { commands: { aiModels: openMeetingAiModels }, sheetClosed: frame.close };
}
