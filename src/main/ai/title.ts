import type { AiPortal } from "../config/aiPortal.ts";

/** The window's title follows the chosen model, in the words that the board's page last used. */
export function createTitle(portal: () => AiPortal) {
  let base = "AI";
  let doubaoLabel = "";

  return {
    /** Learns from a title such as "AI answer-Doubao". */
    note(title: string): void {
      const dash = title.indexOf("-");
      base = (dash > 0 ? title.slice(0, dash) : title).trim() || base;
      if (dash > 0 && portal().key === "doubao") doubaoLabel = title.slice(dash + 1).trim() || doubaoLabel;
    },

    text(): string {
      const { key, name } = portal();
      const label = key === "doubao" ? doubaoLabel : key === "chatgpt" ? "ChatGPT" : name?.trim();
      return label ? `${base}-${label}` : base;
    },
  };
}
