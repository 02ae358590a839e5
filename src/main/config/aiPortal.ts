import { chatServices } from "./chatServices.ts";
import type { StoredConfig } from "./stored.ts";

/** The chat page that answers questions. */
export interface AiPortal {
  /** "doubao", "chatgpt" or the id of a page the user added. */
  key: string;
  /** Null for the built-in pages. */
  name: string | null;
  url: string;
}

const doubao: AiPortal = { key: "doubao", name: null, url: chatServices.doubao.url };
const chatgpt: AiPortal = { key: "chatgpt", name: null, url: chatServices.chatgpt.url };

function builtInPortal(key: string): AiPortal | null {
  const name = key.trim().toLowerCase();
  if (name === "doubao" || name === "doubao_app") return doubao;
  return name === "chatgpt" ? chatgpt : null;
}

export const builtInAiUrl = (key: string): string | null => builtInPortal(key)?.url ?? null;

export function readAiPortal(config: StoredConfig): AiPortal {
  const builtIn = builtInPortal(config.AiAnswerModel);
  if (builtIn) return builtIn;
  const url = config.AiAnswerPortalUrl?.trim() ?? "";
  if (!/^https?:\/\//i.test(url)) return doubao;
  return { key: config.AiAnswerModel.trim(), name: config.AiAnswerPortalName, url };
}

/** The address is stored as given; reading it decides whether it can be used. */
export function chooseAiPortal(config: StoredConfig, chosen: AiPortal): StoredConfig {
  const portal = builtInPortal(chosen.key.trim() || "doubao") ?? chosen;
  return {
    ...config,
    AiAnswerModel: portal.key,
    AiAnswerPortalName: portal.name,
    AiAnswerPortalUrl: portal.url,
  };
}
