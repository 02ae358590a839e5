// Which turn of a conversation answers a send. The page mounts and drops turns as it scrolls, so a new key alone
// proves nothing.

import type { ImageWishes } from "../../shared/chatScripts.ts";
import { last } from "../elements.ts";

export interface Turn {
  key: string;
  // Both cost a look at the page, and are seldom needed.
  hasAnswerBar(): boolean;
  text(): string;
}

/** What one send is expected to produce. */
export interface Attempt extends ImageWishes {
  /** The key of the turn that answers it; never changes once it is known. */
  reply: string | null;
  /** It follows a real send. */
  ready: boolean;
  sawGenerating: boolean;
  /** It began an empty conversation, which has got an address since. */
  startedOnNewRoute: boolean;
  draft: string;
  /** The turns that were there before. */
  baseline: ReadonlySet<string>;
  requestId: number | null;
}

/** Why an attempt doesn't outlive a change of the page's route; null when it does. */
export function lostOnNewRoute(attempt: Attempt, turns: readonly Turn[] | null): string | null {
  if (!attempt.ready) return "send-not-ready";
  if (attempt.baseline.size > 0) return "prior-turns";
  return attempt.reply === null || turns?.some(({ key }) => key === attempt.reply) ? null : "different-reply";
}

/** The key of the last turn, if there is evidence that it answers the attempt. */
export function replyTo(attempt: Attempt, turns: readonly Turn[]): string | null {
  const { baseline, draft } = attempt;
  const candidate = last(turns);
  if (!candidate || baseline.has(candidate.key) || !candidate.hasAnswerBar()) return null;
  const boundary = turns.map(({ key }) => baseline.has(key)).lastIndexOf(true);
  const questions = turns.slice(boundary + 1, -1);
  if (questions.some((turn) => turn.hasAnswerBar())) return null;

  const sameDraft = draft !== "" && questions.some((turn) => turn.text() === draft);
  const generated = attempt.sawGenerating && (boundary >= 0 || baseline.size === 0);
  const asked = !attempt.startedOnNewRoute && boundary >= 0 && questions.length > 0;
  return sameDraft || generated || asked ? candidate.key : null;
}
