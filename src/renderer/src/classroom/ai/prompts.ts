import { type MessageKey, text } from "../../language.ts";

/** "auto" is the language that is marked in the picture. */
export const translateLanguages = ["en", "ja", "ko", "fr", "de", "ru", "auto"] as const;

type TranslateLanguage = (typeof translateLanguages)[number];

/** What the user asks about a region of the board. */
export type SnipChoice =
  { kind: "literature" | "solve" | "image" | "ink" | "ask" } | { kind: "translate"; lang: TranslateLanguage };

export const languageName = (lang: TranslateLanguage): MessageKey => `ai_answer.translate_lang_${lang}`;

const prompts = {
  literature: "ai_answer.literature_prompt",
  solve: "ai_answer.solve_prompt",
  image: "ai_answer.web_search_prompt",
  ink: "ai_answer.organize_ink_prompt",
  ask: "ai_answer.web_explain_prompt",
} as const;

const translate = (lang: TranslateLanguage) =>
  lang === "auto"
    ? text("ai_answer.translate_prompt")
    : text("ai_answer.translate_prompt_to", text(languageName(lang)));

const withBoardSuffix = (prompt: string) =>
  `${prompt.trimEnd()}\n${text("ai_answer.web_board_prompt_suffix")}`;

export const imagesOnly = ({ kind }: SnipChoice): boolean => kind === "image";

export const copiesImages = (choice: SnipChoice): boolean => choice.kind === "ask" || imagesOnly(choice);

export function promptFor(choice: SnipChoice): string {
  const prompt = choice.kind === "translate" ? translate(choice.lang) : text(prompts[choice.kind]);
  return copiesImages(choice) ? prompt : withBoardSuffix(prompt);
}
