/*
 * Turns a reply into plain text, taking what stands between the reply marks where there are any.
 * Shown text is then only trimmed, while Markdown is replaced token by token, with labels and
 * emphasis formatted recursively.
 */
import type { ReplyText } from "../ai.ts";
import { lastMarked } from "../replyMarks.ts";
import { formatBoardMath } from "./math.ts";
import { replaceDisplayTokens } from "./tokens.ts";

/**
 * Markup nested deeper than this stays as it was written, which bounds the recursion.
 */
const deepestNesting = 4;

function unwrapReplyMarks(text: string): string {
  const lines = text.replace(/\r\n?/g, "\n");
  return lastMarked(lines) ?? lines;
}

function formatMarkdown(text: string, includeImages: boolean, depth = 0): string {
  const nested = (inner: string) =>
    depth < deepestNesting ? formatMarkdown(inner, includeImages, depth + 1) : inner;
  return replaceDisplayTokens(text, (token) => {
    switch (token.kind) {
      case "literal":
        return token.text;
      case "math":
        return formatBoardMath(token.text);
      case "emphasis":
        return nested(token.text);
      case "link": {
        if (token.picture && !includeImages) return "";
        const label = nested(token.label);
        // "notes" with the address "u" gives "notes（u）"; a blank label, or one equal to the
        // address, leaves the address alone.
        return !label.trim() || label === token.address ? token.address : `${label}（${token.address}）`;
      }
      default:
        return token.address;
    }
  });
}

/** A reply as the plain text that a text box can show. */
export function formatBoardText(text: ReplyText, includeImages = true): string {
  if ("shown" in text) return unwrapReplyMarks(text.shown).trim();
  const answer = unwrapReplyMarks(text.markdown);
  try {
    return formatMarkdown(answer, includeImages).trim();
  } catch {
    // A failure costs the formatting but not the answer.
    return answer;
  }
}
