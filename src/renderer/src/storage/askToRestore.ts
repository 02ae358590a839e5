import { text } from "../language.ts";
import { ask } from "../ui/prompt.ts";

/**
 * Whether the user wants the last session's pages back. Each edition has its own words for the answers. The question
 * stays while `load` runs: an empty board would look as if the work were lost.
 */
export async function askToRestore(
  words: "common" | "meeting.session",
  load?: () => Promise<unknown>,
): Promise<boolean> {
  const answer = await ask({
    title: text("meeting.session.load_title"),
    body: text("meeting.session.load_prompt"),
    mark: "question",
    choices: [
      { id: "yes", label: text(`${words}.yes`) },
      { id: "no", label: text(`${words}.no`) },
    ],
    focus: "yes",
    // Yesterday's work must not go because a hand rests on the board, or somebody wants to get out with Escape.
    beside: "nothing",
    during: (id) => (id === "yes" ? load?.() : undefined),
  });
  return answer === "yes";
}
