// The client of the cloud share server, which relays between the board and phones that aren't on its network.

import { withTimeLimit } from "../waits.ts";
import { textField } from "./looseFields.ts";
import { htmlType } from "./mediaTypes.ts";

const reachMs = 4000;
const uploadMs = 60_000;
/** For what is said when leaving; the program's end waits for it. */
export const leaveMs = 2000;

const discard = (response: Response) => void response.body?.cancel().catch(() => {});

/** Any answer will do. `base` is empty when no relay is set. */
export async function relayAnswers(base: string, turn?: AbortSignal): Promise<boolean> {
  try {
    discard(await withTimeLimit(reachMs, (signal) => fetch(base, { signal, redirect: "manual" }), turn));
    return true;
  } catch {
    return false;
  }
}

/** The link at which phones get the PDF; empty when the relay didn't take it. */
export async function uploadPdf(
  base: string,
  pdf: Uint8Array,
  name: string,
  turn: AbortSignal,
): Promise<string> {
  const body = new FormData();
  body.append("file", new Blob([new Uint8Array(pdf)], { type: "application/pdf" }), name);
  const post = (signal: AbortSignal) => fetch(`${base}/share`, { method: "POST", body, signal });
  return textField(await jsonOf(withTimeLimit(uploadMs, post, turn)), "downloadLink");
}

/** Undefined after a failure of any kind. */
async function jsonOf(request: Promise<Response>): Promise<unknown> {
  try {
    const response = await request;
    return response.ok ? await response.json() : discard(response);
  } catch {
    return undefined;
  }
}

export interface RelaySession {
  id: string;
  secret: string;
  /** Stores the page for phones and answers its link; failing that, the link of the relay's own page. */
  storePage(page: string, signal: AbortSignal): Promise<string>;
  /** A long poll for what phones have sent. */
  wait(signal: AbortSignal): Promise<Response>;
  delete(): Promise<void>;
}

const linkFields = { live: "viewerUrl", sign: "signUrl" };

export async function createSession(
  base: string,
  kind: "live" | "sign",
  signal: AbortSignal,
): Promise<RelaySession | null> {
  const made = await jsonOf(fetch(`${base}/${kind}-sessions`, { method: "POST", signal }));
  const id = textField(made, "sessionId");
  const secret = textField(made, "hostSecret");
  if (!id || !secret) return null;

  const address = `${base}/${kind}-sessions/${encodeURIComponent(id)}`;
  const query = `?session=${encodeURIComponent(id)}`;
  const headers = { "X-Host-Secret": secret };
  async function accepts(route: string, request: RequestInit): Promise<boolean> {
    const response = await fetch(address + route, request).catch(() => null);
    if (response) discard(response);
    return response?.ok ?? false;
  }

  return {
    id,
    secret,
    async storePage(body, signal) {
      const put = { method: "PUT", headers: { ...headers, "Content-Type": htmlType }, body, signal };
      if (await accepts("/page", put)) return `${address}/page${query}`;
      return textField(made, linkFields[kind]) || `${base}/${kind}.html${query}`;
    },
    wait: (signal) => fetch(`${address}/wait`, { headers, signal }),
    async delete() {
      await withTimeLimit(leaveMs, (signal) => accepts("", { method: "DELETE", headers, signal }));
    },
  };
}
