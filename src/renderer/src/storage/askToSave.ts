import { type MessageKey, text } from "../language.ts";
import { ask, type PressBeside } from "../ui/prompt.ts";

export interface LossQuestion {
  /** Settles when the work is saved after all, and nothing is left to ask. */
  saved?: Promise<unknown> | undefined;
  beside?: PressBeside;
}

/** Before work would be lost: true once the user has saved it or given it up. */
export async function askToSave(
  title: MessageKey,
  save: () => Promise<boolean>,
  { saved, beside }: LossQuestion = {},
): Promise<boolean> {
  const answer = await ask({
    title: text(title),
    body: text("dialog.unsaved_prompt"),
    mark: "question",
    beside,
    choices: [
      { id: "save", label: text("dialog.save_btn") },
      { id: "discard", label: text("common.dont_save") },
      { id: "cancel", label: text("common.cancel") },
    ],
    bind(finish) {
      // What has failed is told elsewhere, and the question stays.
      saved?.then(
        () => finish("discard"),
        () => {},
      );
    },
  });
  return answer === "discard" || (answer === "save" && (await save()));
}
