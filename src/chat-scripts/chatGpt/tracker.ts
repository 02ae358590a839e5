// The turn tracker, which stays in the page: sends what the host has pasted, and notices what the person does.

import type { ChatGptDraft, ChatGptSendResult, ImageWishes } from "../../shared/chatScripts.ts";
import { wait } from "../../shared/wait.ts";
import { calm } from "../calm.ts";
import { inputText, normalized, sourceOf } from "../elements.ts";
import { holdSend } from "../holdSend.ts";
import { markup } from "./markup.ts";
import {
  attachmentPreviews,
  controls,
  editor,
  enabled,
  formControls,
  isGenerating,
  labelled,
  modalShown,
  sendButton,
  uploading,
} from "./page.ts";
import { createTracking, textOnly } from "./tracking.ts";

/**
 * What prepareSend saw in the composer. Later steps compare the page with it, and a different
 * path, form, input or draft stops the send.
 */
interface SendRequest extends ImageWishes {
  id: number;
  form: HTMLFormElement;
  input: HTMLElement;
  path: string;
  draft: string;
  promptPasted: boolean;
  imageCount: number;
  /**
   * Earlier attachments are known by element and by address, because a preview that the page
   * builds anew is a new element with perhaps the same address.
   */
  oldImages: ReadonlySet<Element>;
  oldSources: ReadonlySet<string>;
  /** The person has sent it. */
  manual: boolean;
  clicked: boolean;
}

const pollMs = 125;
const uploadMs = 15_000;
/** The page enables Send for a moment between a paste and its upload. */
const steadyMs = 250;
const confirmMs = 5000;

/**
 * Counts added pictures by distinct address, so two previews of one address are one. `decoded` is
 * true when nothing was added, which is why the count has to be checked beside it.
 */
function sendState({ form, oldImages, oldSources }: SendRequest) {
  const added = attachmentPreviews(form).filter(
    (image) => !oldImages.has(image) && !oldSources.has(sourceOf(image)),
  );
  return {
    images: new Set(added.map(sourceOf).filter(Boolean)).size,
    busy: uploading(form),
    decoded: added.every((image) => image.complete && image.naturalWidth > 0 && image.naturalHeight > 0),
    button: sendButton(formControls(form)),
  };
}

const modified = (event: KeyboardEvent | MouseEvent) =>
  event.shiftKey || event.ctrlKey || event.altKey || event.metaKey;

/**
 * A link with a target may open elsewhere and leave this page as it is, and one that differs only
 * in its hash stays in the conversation.
 */
const leavesConversation = (link: HTMLAnchorElement) =>
  !link.hasAttribute("target") && link.origin === location.origin && link.pathname !== location.pathname;

export type Tracker = ReturnType<typeof createTracker>;

/**
 * Joins two paths to one tracked attempt. The host goes through focusComposer, prepareSend and
 * sendWhenReady; the person's own Enter or click on Send is caught by the listeners and goes
 * through armManualSend. `sendRequest` is the host's pending send, and setting it to null is how
 * the other methods cancel a sendWhenReady that is still waiting.
 */
export function createTracker() {
  let sendRequest: SendRequest | null = null;
  let sendId = 0;
  /** Lasts while the host puts a question in. */
  let filling = new AbortController();
  /** The button that the tracker itself is clicking. */
  let autoButton: Element | null = null;
  const tracking = createTracking(() => {
    sendRequest = null;
  });

  // Null when the request may go on. `clicked` and `manual` are looked at first, because
  // armManualSend has already cleared `sendRequest`, and the person's send would otherwise be
  // reported as cancelled.
  function obstacle(request: SendRequest): ChatGptSendResult | null {
    if (request.clicked) return { status: "clicked-unconfirmed", reason: "already-clicked" };
    if (request.manual || isGenerating()) return { status: "handled-manually" };
    const { form, input } = request;
    const samePage = location.pathname === request.path && form.isConnected && form.contains(input);
    // While no editor is found the old input is taken as still in use; a different editor cancels.
    if (request !== sendRequest || !samePage || (editor() ?? input) !== input) return { status: "cancelled" };
    if (inputText(input) !== request.draft) return { status: "not-ready", reason: "draft-changed" };
    return request.promptPasted ? null : { status: "not-ready", reason: "prompt-not-pasted" };
  }

  // Arming comes before the click, as the baseline must hold the turns from before the send.
  // `clicked` is set before it too, so a later call reports already-clicked instead of sending
  // twice.
  async function send(request: SendRequest, button: HTMLElement): Promise<ChatGptSendResult> {
    const attempt = tracking.arm(true, request);
    attempt.requestId = request.id;
    if (!attempt.ready) return { status: "not-ready", reason: "turn-baseline" };
    request.clicked = true;
    filling.abort();
    // The click runs the listeners before it returns, so the mark is needed just for this call.
    // Without it onClick would take the click for the person's and arm another attempt, without
    // the request's id.
    autoButton = button;
    try {
      button.click();
    } catch {
      return { status: "clicked-unconfirmed", reason: "button-click" };
    } finally {
      autoButton = null;
    }
    // Looks for up to 5 s for generation or a key outside the baseline. A replaced attempt ends
    // the wait, since further evidence would belong to another send. Without evidence the result
    // stays unconfirmed, because the message may have gone out.
    for (const end = performance.now() + confirmMs; performance.now() < end; await wait(pollMs)) {
      const { list } = tracking.sync();
      if (tracking.attempt() !== attempt) break;
      if (attempt.sawGenerating || list?.some(({ key }) => !attempt.baseline.has(key))) {
        if (sendRequest === request) sendRequest = null;
        return { status: "sent" };
      }
    }
    return { status: "clicked-unconfirmed", reason: "no-new-turn" };
  }

  // The host's image wishes carry over only if form, path and text are still as prepared; any
  // other message is followed as text only.
  function armManualSend(): void {
    const request = sendRequest;
    const input = editor();
    sendRequest = null;
    if (request) request.manual = true;
    const prepared =
      request &&
      input?.closest("form") === request.form &&
      location.pathname === request.path &&
      inputText(input) === request.draft;
    tracking.arm(true, prepared ? request : textOnly);
  }

  function onKey(event: KeyboardEvent): void {
    if (event.key !== "Enter" || modified(event) || event.isComposing) return;
    if (!(event.target instanceof Node && editor()?.contains(event.target))) return;
    if (controls().some((control) => enabled(control) && labelled(control, "send"))) armManualSend();
  }

  function onClick(event: MouseEvent): void {
    if (!(event.target instanceof Element)) return;
    const link = event.target.closest<HTMLAnchorElement>("a[href]");
    // Leaving takes a trusted event, while a scripted click on Send counts as a send, apart from
    // the tracker's own.
    if (event.isTrusted && link && !modified(event) && leavesConversation(link))
      tracking.clearAttempt("link");
    const button = event.target.closest("button");
    if (!button || button === autoButton) return;
    if (event.isTrusted && labelled(button, "newChat")) tracking.clearAttempt("new-chat");
    else if (enabled(button) && labelled(button, "send") && controls().includes(button)) armManualSend();
  }

  // Capturing at the document comes before handlers further down, so the baseline is taken before
  // they can add the new turn.
  document.addEventListener("keydown", onKey, true);
  document.addEventListener("click", onClick, true);
  // Before the page's own listener, which shows the other conversation.
  addEventListener("popstate", tracking.followHistory, true);
  new MutationObserver(() => tracking.sync()).observe(document, {
    subtree: true,
    childList: true,
    attributeFilter: markup.watchedAttributes,
  });

  return {
    isSendCurrent: tracking.isSendCurrent,
    isCurrent: tracking.isCurrent,
    read: tracking.read,

    // A false result leaves the earlier request and attempt as they were. Only once the focus is
    // in the input are they dropped and a new filling begun, with a new controller because an
    // aborted one can't be used again.
    focusComposer(): boolean {
      const input = editor();
      if (!input || modalShown() || isGenerating()) return false;
      input.focus();
      if (!input.contains(document.activeElement)) return false;
      sendRequest = null;
      tracking.arm(false);
      filling.abort();
      filling = new AbortController();
      holdSend(input, filling.signal);
      return true;
    },

    // Meant for the moment when the text is in and the pictures are still to come: previews
    // present now count as old and don't add to `imageCount`. A null result has dropped the
    // previous request all the same.
    prepareSend({ prompt, imageCount, imagesOnly, includeImages }: ChatGptDraft): number | null {
      sendRequest = null;
      const input = editor();
      const form = input?.closest("form");
      if (!input || !form || modalShown() || isGenerating()) return null;
      tracking.arm(false);
      const draft = inputText(input);
      const previews = attachmentPreviews(form);
      sendRequest = {
        id: ++sendId,
        form,
        input,
        path: location.pathname,
        draft,
        promptPasted: !prompt || draft === normalized(prompt),
        imageCount,
        imagesOnly,
        includeImages,
        oldImages: new Set(previews),
        oldSources: new Set(previews.map(sourceOf)),
        manual: false,
        clicked: false,
      };
      return sendId;
    },

    async sendWhenReady(id: number): Promise<ChatGptSendResult> {
      const request = sendRequest;
      if (request?.id !== id) return { status: "cancelled" };
      let readySince: number | null = null;
      // All conditions must hold for 250 ms without a break, and a lapse starts the count anew.
      // Ready at 1000 and 1125, busy at 1250 and ready again from 1375, the send comes at 1625 at
      // the earliest.
      for (const end = performance.now() + uploadMs; ; await calm(pollMs)) {
        const result = obstacle(request);
        if (result) return result;
        const { button, ...state } = sendState(request);
        const now = performance.now();
        if (button && state.images >= request.imageCount && state.decoded && !state.busy && !modalShown()) {
          readySince ??= now;
          if (now - readySince >= steadyMs) return send(request, button);
        } else {
          readySince = null;
        }
        // Checked after the readiness test, so a state that becomes steady on the last pass is
        // still sent.
        if (now >= end)
          return { status: "not-ready", reason: "upload-timeout", sendEnabled: !!button, ...state };
      }
    },

    // A clicked request is kept, as its message may be out already and send is still looking for
    // proof.
    cancelSend(id: number): void {
      filling.abort();
      if (sendRequest?.id === id && !sendRequest.clicked) sendRequest = null;
    },
  };
}
