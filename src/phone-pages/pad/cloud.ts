/*
 * Starts the pad for the session in the page's address, and expires it when there is no session or
 * its state can't be fetched.
 */
import { sessionId } from "../page.ts";
import { createPad, type PadTexts } from "./pad.ts";

async function isOpen(session: string): Promise<boolean> {
  const response = await fetch(session, { cache: "no-store" }).catch(() => null);
  if (!response?.ok) return false;
  const state = await response.json().catch(() => null);
  // An unreadable body gives null and counts as open.
  return (state?.expired ?? state?.Expired) !== true;
}

export async function start(texts: PadTexts): Promise<void> {
  const id = sessionId();
  const session = `/sign-sessions/${encodeURIComponent(id)}`;
  const pad = createPad(texts, { collection: id, postTo: `${session}/ink`, silence: "fail" });
  if (!id || !(await isOpen(session))) pad.expire();
}
