export interface ChatService {
  /** The site's root, so that any conversation on it counts as being there. */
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
  doubao: service(process.env.AI_DOUBAO_URL, "https://www.doubao.com/", "https://doubao.com"),
  chatgpt: service(process.env.AI_CHATGPT_URL, "https://chatgpt.com/", "https://chat.openai.com"),
};
