import { lastMarked } from "../../shared/replyMarks.ts";
import { renderedText } from "../elements.ts";
import { markup } from "./markup.ts";
import { collectImgs, markRange } from "./pictures.ts";
import { createPlainText } from "./plainText.ts";
import { sourcesBelow } from "./sources.ts";
import { follows, leaves, pageRoots, search, shown } from "./tree.ts";

const anyReply = `${markup.content},${markup.item}`;
const longestExpansion = 8000;
const largestShareOfPage = 0.45;

const isUserMessage = (element: Element) =>
  element.matches(markup.userMessage) || element.closest(markup.userBubble) !== null;

/** Our prompts end with an empty pair of marks. */
const looksLikeOurPrompt = (text: string) => lastMarked(text) === "";

/** Elements that were taken for questions, each with a number that no other has, nor any of another document. */
const questionNumbers = new WeakMap<Element, number>();

function numberOf(question: Element): number {
  const number = questionNumbers.get(question) ?? Math.random();
  questionNumbers.set(question, number);
  return number;
}

/**
 * One look at a chat page of which nothing is known but what such pages have in common. A reply belongs to the latest
 * question: what stands before that answers an earlier one.
 */
export function lookAtReply(preferMarks: boolean) {
  const roots = pageRoots();
  const nodePlain = createPlainText();
  const composer = search(roots, markup.input).findLast(shown);
  const question = search(roots, markup.userMessage).findLast(isQuestion);
  const afterQuestion = (element: Element) => !question || follows(element, question);
  const answers = (selector: string) =>
    search(roots, selector).filter(
      (element) => shown(element) && !isUserMessage(element) && afterQuestion(element),
    );
  const contents = answers(markup.content);
  const items = answers(markup.item);
  const bodyLength = document.body ? renderedText(document.body).length : 0;

  /** Sites name parts of their composer after messages too. */
  function isQuestion(element: HTMLElement): boolean {
    const ofComposer =
      element.closest(markup.control) ||
      element.querySelector(markup.input) ||
      (composer && follows(element, composer));
    return shown(element) && !ofComposer && (nodePlain(element) !== "" || !!element.querySelector("img"));
  }

  /** From a piece of a reply up to all of it, and no further. */
  function expandReply(leaf: Element): Element {
    let best = leaf.closest("table") ?? leaf;
    let bestLength = nodePlain(best).length;
    const limit = Math.min(longestExpansion, bodyLength * largestShareOfPage || longestExpansion);
    for (let up = best.parentElement; up && up !== up.ownerDocument.body; up = up.parentElement) {
      if (isUserMessage(up) || up.querySelectorAll(markup.messageMarker).length > 1) break;
      if (!afterQuestion(up) || (composer && up.contains(composer))) break;
      const { length } = nodePlain(up);
      // Without a question that bounds it, only what is marked as a reply may make up most of the page.
      const bounded = question || up.matches(anyReply);
      if (length >= bestLength && (bounded || length <= limit)) [best, bestLength] = [up, length];
    }
    return best;
  }

  function replyText(reply: Element): string {
    const sources = sourcesBelow(reply, contents);
    return sources.length > 0 ? createPlainText(new Set(sources))(reply) : nodePlain(reply);
  }

  const lastMarkedEl = (elements: HTMLElement[]) =>
    elements.findLast((element) => lastMarked(nodePlain(element)));

  function lastGoodText(elements: HTMLElement[]): string {
    for (const leaf of leaves(elements).reverse()) {
      const own = replyText(leaf);
      if (!own || looksLikeOurPrompt(own)) continue;
      const whole = replyText(expandReply(leaf));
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
    question: question ? numberOf(question) : null,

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
