import { lastMarked } from "../../shared/replyMarks.ts";
import { last, renderedText } from "../elements.ts";
import { markup } from "./markup.ts";
import { collectImgs, markRange } from "./pictures.ts";
import { createPlainText } from "./plainText.ts";
import { leaves, pageRoots, search, shown } from "./tree.ts";

const longestExpansion = 8000;
const largestShareOfPage = 0.45;

const isUserMessage = (element: Element) =>
  element.matches(markup.userMessage) || element.closest(markup.userBubble) !== null;

/** Our prompts end with an empty pair of marks. */
const looksLikeOurPrompt = (text: string) => lastMarked(text) === "";

/** One look at a chat page of which nothing is known but what such pages have in common. */
export function lookAtReply(preferMarks: boolean) {
  const roots = pageRoots();
  const nodePlain = createPlainText();
  const answers = (selector: string) =>
    search(roots, selector).filter((element) => shown(element) && !isUserMessage(element));
  const contents = answers(markup.content);
  const items = answers(markup.item);
  const question = last(search(roots, markup.userMessage).filter(shown));
  const bodyLength = document.body ? renderedText(document.body).length : 0;

  const afterQuestion = (element: Element) =>
    !question ||
    (!question.contains(element) &&
      (question.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0);

  /** From a piece of a reply up to all of it, and no further. */
  function expandReply(leaf: Element): Element {
    let best = leaf.closest("table") ?? leaf;
    let bestLength = nodePlain(best).length;
    const limit = Math.min(longestExpansion, bodyLength * largestShareOfPage || longestExpansion);
    for (let up = best.parentElement; up && up !== up.ownerDocument.body; up = up.parentElement) {
      if (isUserMessage(up) || up.querySelectorAll(markup.messageMarker).length > 1) break;
      const { length } = nodePlain(up);
      if (length > limit) break;
      if (length >= bestLength) [best, bestLength] = [up, length];
    }
    return best;
  }

  const lastMarkedEl = (elements: HTMLElement[]) =>
    elements.findLast((element) => afterQuestion(element) && lastMarked(nodePlain(element)));

  function lastGoodText(elements: HTMLElement[]): string {
    for (const leaf of leaves(elements).reverse()) {
      const own = nodePlain(leaf);
      if (!own || looksLikeOurPrompt(own)) continue;
      const whole = nodePlain(expandReply(leaf));
      if (!looksLikeOurPrompt(whole)) return whole || own;
    }
    return "";
  }

  function lastAssistantRoot(): Element | undefined {
    const substantial = (leaf: Element) => nodePlain(leaf).length >= 8 || collectImgs(leaf, null).length > 0;
    const leaf = leaves(items).findLast(substantial) ?? leaves(contents).findLast(substantial);
    return leaf && expandReply(leaf);
  }

  const marked = preferMarks ? (lastMarkedEl(contents) ?? lastMarkedEl(items)) : undefined;

  return {
    pickReply: (): string => (marked ? nodePlain(marked) : lastGoodText(contents) || lastGoodText(items)),

    replyImageSrcs(): string[] {
      if (marked) {
        const range = markRange(marked);
        return range ? collectImgs(marked, range) : [];
      }
      const root = lastAssistantRoot();
      return root ? collectImgs(root, preferMarks ? null : markRange(root)) : [];
    },
  };
}
