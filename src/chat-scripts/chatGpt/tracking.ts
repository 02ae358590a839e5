/*
 * Keeps one current attempt and matches it with the page's turns. Arming records the turns already
 * there; sync, which runs on page changes and at the start of a read or check, notes generation,
 * binds the reply and deals with a new path. A read gives out only the last turn, and only if it
 * is bound to the attempt or, with no attempt, if the page hasn't left its conversation.
 */
import type { ChatGptImageRef, ChatGptUnread, ImageWishes } from "../../shared/chatScripts.ts";
import { inputText, last } from "../elements.ts";
import { type Attempt, lostOnNewRoute, replyTo } from "./binding.ts";
import { actionInfo, controls, editor, enabled, isGenerating, labelled, modalShown, turns } from "./page.ts";

interface CopyableReply extends ImageWishes {
  status: "copyable";
  key: string;
  bars: number;
  buttons: HTMLElement[];
  images: ChatGptImageRef[];
}

export const textOnly: ImageWishes = { imagesOnly: false, includeImages: false };

/**
 * A longer draft is stored as "", which turns off the match by text in replyTo; the other evidence
 * still counts.
 */
const longestDraft = 16_000;

/** Follows the latest send to its reply, so that a read takes that reply and no other. */
export function createTracking(onReset: () => void) {
  let page = location.pathname;
  let attempt: Attempt | null = null;
  /** The page has left a conversation: without a send, what it shows answers nothing that was asked here. */
  let switched = false;
  let routeReset: string | null = null;

  // `switched` stays set from here on. It stops mattering once a new attempt is armed, as `bound`
  // then goes by the attempt.
  function clearAttempt(reason: string): void {
    attempt = null;
    switched = true;
    routeReset = reason;
    onReset();
  }

  /** Catches up with the page, and tells what it shows. */
  function sync(generating = isGenerating()) {
    const list = turns();
    // A new path is settled before a reply is looked for, so an attempt that is lost with it can't
    // bind a turn of the other conversation.
    if (location.pathname !== page) {
      page = location.pathname;
      const lost = attempt ? lostOnNewRoute(attempt, list) : (routeReset ?? "no-send");
      if (lost) clearAttempt(lost);
      else if (attempt) attempt.startedOnNewRoute = true;
    }
    if (attempt?.ready) {
      attempt.sawGenerating ||= generating;
      // Bound once: with "a2" as the reply, a later "a3" doesn't replace it, and reading "a3"
      // fails as unbound. The draft has then served its purpose and is let go.
      if (list) attempt.reply ??= replyTo(attempt, list);
      if (attempt.reply !== null) attempt.draft = "";
    }
    return { list, generating };
  }

  // An attempt without a reply matches no key, since its reply is null. That is how arming makes
  // the earlier reply unreadable.
  const bound = (key: string) => (attempt ? attempt.reply === key : !switched);

  return {
    sync,
    clearAttempt,
    attempt: () => attempt,

    /** A link to a place in the same conversation counts as history too. */
    followHistory(): void {
      if (location.pathname !== page) clearAttempt("history");
    },

    /** Starts a new attempt. Without `captureDraft` it only makes the reply before it unreadable. */
    arm(captureDraft: boolean, { imagesOnly, includeImages } = textOnly): Attempt {
      // Brings path and old attempt up to date first; false keeps generation seen at this moment
      // from counting as evidence for that old attempt.
      const { list } = sync(false);
      const input = captureDraft ? editor() : undefined;
      const draft = input ? inputText(input) : "";
      routeReset = null;
      // With untrustworthy keys or an answer still being written the attempt isn't ready: it will
      // bind nothing, yet it replaces the one before.
      attempt = {
        reply: null,
        ready: captureDraft && list !== null && !isGenerating(),
        sawGenerating: false,
        startedOnNewRoute: false,
        imagesOnly,
        includeImages: includeImages || imagesOnly,
        draft: draft.length > longestDraft ? "" : draft,
        baseline: new Set(list?.map(({ key }) => key)),
        requestId: null,
      };
      return attempt;
    },

    isCurrent(key: string): boolean {
      const { list, generating } = sync();
      return !generating && last(list ?? [])?.key === key && bound(key);
    },

    isSendCurrent(id: number): boolean {
      sync();
      return attempt?.requestId === id;
    },

    read(): ChatGptUnread | CopyableReply {
      const { list, generating } = sync();
      const status = "unconfirmed";
      if (generating) return { status: "generating" };
      if (!controls().some((control) => enabled(control) && labelled(control, "send", "voice"))) {
        return { status, reason: "composer" };
      }
      if (modalShown()) return { status, reason: "dialog" };
      const turn = last(list ?? []);
      if (!list || !turn) return { status, reason: "missing-turn" };
      if (!bound(turn.key)) {
        const tracking = {
          turns: list.length,
          seenAtSend: attempt?.baseline.size ?? null,
          answerBars: list.filter((listed) => listed.hasAnswerBar()).length,
          lastHasAnswer: turn.hasAnswerBar(),
          trackedSend: attempt?.ready ?? false,
          sawGenerating: attempt?.sawGenerating ?? false,
          openedNewChat: attempt?.startedOnNewRoute ?? false,
          hadRouteChange: switched,
          routeReset,
          boundReply: Boolean(attempt?.reply),
        };
        return { status, reason: "unbound-turn", tracking };
      }
      const { imagesOnly, includeImages } = attempt ?? textOnly;
      const info = actionInfo(turn.element, includeImages);
      // With `imagesOnly` a reply is copyable even without buttons or pictures, and the caller
      // gets an empty list.
      if (!imagesOnly && info.buttons.length === 0 && info.images.length === 0) {
        return { status, reason: "answer-copy-button", tracking: { bars: info.bars } };
      }
      return { status: "copyable", key: turn.key, imagesOnly, includeImages, ...info };
    },
  };
}
