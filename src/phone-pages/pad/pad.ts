/*
 * Connects the drawing surface, the phone's remembered signer and the address that takes the
 * signature. What the user may do follows from three facts, namely expired, sending and whether
 * the signer has submitted; refresh turns them into the state of the buttons and must run after
 * each change.
 */
import type { SignSubmission, signPageTexts } from "../../shared/phone.ts";
import { part, say } from "../page.ts";
import { createPadInk } from "./ink.ts";
import { createSigner } from "./signer.ts";

export type PadTexts = Record<keyof typeof signPageTexts, string>;

interface PadLink {
  /** Tells this collection from others in the phone's storage. */
  collection: string;
  postTo: string;
  /** What it means when nobody answers. */
  silence: "expired" | "fail";
}

/** The signature pad, whichever way its signature goes. */
export function createPad(texts: PadTexts, link: PadLink) {
  const status = part("status");
  const submitButton = part<HTMLButtonElement>("submit");
  const resignButton = part<HTMLButtonElement>("resign");
  const signer = createSigner(link.collection);
  let expired = false;
  let sending = false;
  // Handing over refresh before ink is assigned works only because createPadInk calls changed from
  // pointer events and not while it is being built.
  const ink = createPadInk({
    takesInk: () => !expired && !sending && !signer.hasSubmitted(),
    changed: refresh,
  });

  function refresh(): void {
    part("hint").hidden = signer.hasSubmitted() || !ink.isBlank();
    // A blank pad doesn't disable the button; submit answers it with a message instead.
    submitButton.disabled = expired || sending || signer.hasSubmitted();
    resignButton.disabled = expired || sending;
  }

  function expire(): void {
    expired = true;
    part("expired").hidden = false;
    say(status, texts.expired, "err");
    refresh();
  }

  /** Settles with the answer's status, or 0 when there is none. */
  async function send(submission: SignSubmission): Promise<number> {
    sending = true;
    say(status, texts.wait);
    refresh();
    const request = {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(submission),
    };
    const response = await fetch(link.postTo, request).catch(() => null);
    sending = false;
    // Any success becomes 200, so a 201 needs no case of its own in the callers.
    return response?.ok ? 200 : (response?.status ?? 0);
  }

  function refused(code: number): void {
    if (code === 404 || code === 410 || (code === 0 && link.silence === "expired")) expire();
    else say(status, texts.fail, "err");
  }

  async function submit(): Promise<void> {
    const strokes = ink.lines().map((points) => ({ points }));
    if (strokes.length === 0) return say(status, texts.needInk, "err");
    const code = await send({ clientId: signer.clientId(), strokes });
    // A 409 is handled as already signed, so the phone remembers it as it does a success.
    if (code !== 200 && code !== 409) return refused(code);
    signer.setSubmitted(true);
    if (code === 200) say(status, texts.success, "ok");
    else say(status, texts.already, "err");
  }

  async function resign(): Promise<void> {
    const withdraws = signer.hasSubmitted();
    // With nothing submitted there is nothing to withdraw, so the pad is cleared without a
    // request. A refused withdrawal keeps both the ink and the submitted mark.
    const code = withdraws ? await send({ clientId: signer.clientId(), revoke: true }) : 200;
    if (code !== 200) return refused(code);
    ink.clear();
    signer.setSubmitted(false);
    say(status, withdraws ? texts.resignOk : "", "ok");
  }

  submitButton.addEventListener("click", () => submit().then(refresh));
  resignButton.addEventListener("click", () => resign().then(refresh));
  if (signer.hasSubmitted()) say(status, texts.already, "err");
  refresh();
  return { expire };
}
