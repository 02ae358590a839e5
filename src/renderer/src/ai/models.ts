import { type AiCatalog, type AiCustomModel, builtInAiUrls } from "../../../shared/ai.ts";
import { text } from "../language.ts";

export interface ListedModel extends AiCustomModel {
  /** The user has added it. */
  custom: boolean;
}

/** What holds while the host tells nothing else. */
export const defaultCatalog: AiCatalog = { selected: "doubao", custom: [] };

/** The built-in chat models, named in the current language, and then the user's. */
export function listedModels(catalog: AiCatalog): [ListedModel, ...ListedModel[]] {
  return [
    { id: "doubao", name: text("toolbar.ai_model_doubao"), url: builtInAiUrls.doubao, custom: false },
    { id: "chatgpt", name: text("toolbar.ai_model_chatgpt"), url: builtInAiUrls.chatgpt, custom: false },
    ...catalog.custom.map((model) => ({ ...model, custom: true })),
  ];
}

export function selectedModel(catalog: AiCatalog): ListedModel {
  const models = listedModels(catalog);
  return models.find(({ id }) => id === catalog.selected) ?? models[0];
}
