import { builtInAiUrls } from "../../shared/ai.ts";

interface ChatService {
  url: string;
  /** Where the service's own page scripts act. */
  origins: string[];
}

/** A setting in the environment takes the place of the service, as for a mirror or a stand-in. */
function service(setting: string | undefined, url: string, otherOrigin: string): ChatService {
  if (setting && URL.canParse(setting)) return { url: setting, origins: [new URL(setting).origin] };
  return { url, origins: [new URL(url).origin, otherOrigin] };
}

export const chatServices = {
  doubao: service(process.env.AI_DOUBAO_URL, builtInAiUrls.doubao, "https://doubao.com"),
  chatgpt: service(process.env.AI_CHATGPT_URL, builtInAiUrls.chatgpt, "https://chat.openai.com"),
};

/** Pages know a service only by its usual address, which a setting may have replaced. */
export function addressInUse(address: string): string {
  if (address === builtInAiUrls.doubao) return chatServices.doubao.url;
  return address === builtInAiUrls.chatgpt ? chatServices.chatgpt.url : address;
}
