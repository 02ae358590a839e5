/*
 * Table-driven checks of which turn counts as the reply to a send. A row gives the keys before the
 * send, the keys shown now and the attempt's evidence; the expected key is null where that
 * evidence is too weak.
 */
import { expect, test } from "vitest";
import { type Attempt, replyTo } from "./binding.ts";

// Keys that begin with "a" are answers; a question's text is its key.
test.each<[string, string, string, Partial<Attempt>, string | null]>([
  ["a question and its answer behind the known turns", "q1 a1", "q1 a1 q2 a2", {}, "a2"],
  ["an answer that was seen being written", "q1 a1", "q1 a1 a2", { sawGenerating: true }, "a2"],
  ["the answer to the draft, the known turns scrolled away", "q1 a1", "q2 a2", { draft: "q2" }, "a2"],
  ["a new turn alone", "q1 a1", "q1 a1 a2", {}, null],
  ["older turns mounted by scrolling", "q5 a5", "q1 a1", { sawGenerating: true, draft: "q6" }, null],
  ["two new answers", "q1 a1", "a1 q2 a2 q3 a3", { sawGenerating: true }, null],
  ["another conversation opened from an empty one", "", "q1 a1", { startedOnNewRoute: true }, null],
])("%s", (_name, before, now, known, reply) => {
  // The default is a ready attempt without evidence, so a row names only what differs. The filter
  // matters for an empty `before`, since splitting "" gives one empty string.
  const attempt: Attempt = {
    reply: null,
    ready: true,
    sawGenerating: false,
    startedOnNewRoute: false,
    imagesOnly: false,
    includeImages: false,
    draft: "",
    baseline: new Set(before.split(" ").filter(Boolean)),
    requestId: null,
    ...known,
  };
  const turns = now.split(" ").map((key) => ({ key, hasAnswerBar: () => key[0] === "a", text: () => key }));
  expect(replyTo(attempt, turns)).toBe(reply);
});
