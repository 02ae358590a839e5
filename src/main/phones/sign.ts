/*
 * Gives phones a page to sign on and passes the signatures they send to the listener. On the local
 * network the server here hands out the page, reads the posted JSON and keeps, for each link, who
 * has signed and from where. Through the relay the page is stored in a session, and a loop waits
 * for what the session has gathered. Both ways run under the one link, whose signal for the turn
 * ends the work.
 */
import { setTimeout as pause } from "node:timers/promises";
import type { ShareMode } from "../../shared/config.ts";
import { isRecord } from "../../shared/json.ts";
import {
  type LinkFailure,
  type LinkResult,
  type SignInk,
  type SignPageCopy,
  withLang,
} from "../../shared/phone.ts";
import { withTimeLimit } from "../waits.ts";
import type { ReadBody } from "./bodies.ts";
import { openLan } from "./lan.ts";
import { htmlType, jsonType, mediaType, plainType } from "./mediaTypes.ts";
import { createOneLink, type Link } from "./oneLink.ts";
import { signPage } from "./pages.ts";
import type { Places } from "./places.ts";
import { contentLength, type Head, type Reply, rawServer, type Status } from "./rawHttp.ts";
import { createSession, type RelaySession } from "./relay.ts";
import { createSubmissionReader, parseSubmission } from "./submission.ts";

interface SignListener {
  ink(ink: SignInk): void;
  /** The relay has ended the collection. */
  ended(): void;
}

/**
 * A router may give a whole meeting one address. Invented signers beyond that would leave the notes no room. Of those who
 * come through the relay only the relay knows the addresses.
 */
export const maxSignersOfOne = 40;
const maxJsonBytes = 512 * 1024;
/**
 * Covers creating the relay session and storing the page together, not the waiting afterwards.
 */
const startMs = 45_000;
const retryMs = 1000;
/**
 * These end the collection in waitLoop; after another failure it tries again.
 */
const sessionOver = [401, 404, 410];

const reply = (status: Status, body: string, type = plainType): Reply => ({
  status,
  type,
  fresh: true,
  body: Buffer.from(body),
});

function pathOf(target: string): string {
  // The base lets a bare path be parsed, and a query falls away: "/G/Ab?x=1" gives "/g/ab". What
  // it is compared with must be in small letters too.
  return URL.parse(target, "http://pad")?.pathname.toLowerCase() ?? "";
}

/** Collects signatures from phones. */
export function createSignService(places: Places, listener: SignListener) {
  const link = createOneLink<Link>();

  function startLan(turn: AbortSignal, page: string): Promise<Link | LinkFailure> {
    // The signers whose signature stands. It belongs to one link, so a new link starts with
    // nobody.
    const submitted = new Set<string>();
    /** Where each signer first came from. Whoever withdraws keeps the place for the next try. */
    const origins = new Map<string, string>();
    const read = createSubmissionReader();

    // A known signer passes even from another address and stays counted under the first. When 40
    // signers hold places from one address, a new one from there is turned away.
    function admit(clientId: string, address: string): boolean {
      if (origins.has(clientId)) return true;
      const neighbours = [...origins.values()].filter((origin) => origin === address);
      if (neighbours.length >= maxSignersOfOne) return false;
      origins.set(clientId, address);
      return true;
    }

    function take(ink: SignInk, address: string): Reply {
      // A withdrawal needs no place and frees the signer to sign again; without one, a second
      // signature gets 409.
      if (ink.revoke) submitted.delete(ink.clientId);
      else if (submitted.has(ink.clientId)) return reply(409, "already");
      else if (admit(ink.clientId, address)) submitted.add(ink.clientId);
      else return reply(400, "bad");
      listener.ink(ink);
      return reply(200, '{"ok":true}', jsonType);
    }

    async function answer(head: Head, served: string, readBody: ReadBody): Promise<Reply | null> {
      const method = head.method.toUpperCase();
      if (pathOf(head.path) !== served) return reply(404, "expired");
      if (method === "GET") return reply(200, page, htmlType);
      if (method === "HEAD") return reply(200, "", htmlType);
      if (method !== "POST") return reply(405, "bad");
      if (mediaType(head.headers.get("content-type")) !== "application/json") return reply(400, "bad");
      const length = contentLength(head);
      // A missing length and a length of zero both end here, before any of the body is read.
      if (!length) return reply(400, "bad");
      if (length > maxJsonBytes) return reply(413, "bad");
      const body = await readBody(length);
      if (!body) return null;
      const ink = await read(body);
      // The link may have ended while the body was read or waited for its turn; the listener must
      // then hear nothing of it.
      if (turn.aborted) return null;
      return ink ? take(ink, head.address) : reply(400, "bad");
    }

    return openLan(places.lan, turn, {
      name: "sign",
      firstPort: 17892,
      // Yes for a port that is in use or not permitted, no for any other error.
      triesNext: ({ code }) => code === "EADDRINUSE" || code === "EACCES",
      path: (token) => `/g/${token}`,
      server: (served) =>
        rawServer({
          maxHeadBytes: 16_384,
          idleMs: 60_000,
          answer: (head, readBody) => answer(head, served, readBody),
        }),
    });
  }

  async function waitLoop(session: RelaySession, turn: AbortSignal): Promise<void> {
    while (!turn.aborted) {
      // A failed request becomes null and takes the same way as a bad answer: a pause of one
      // second, then another try.
      const response = await session.wait(turn).catch(() => null);
      const answer = await response?.json().catch(() => null);
      // Checked after both waits, so that neither ink nor the end of an abandoned session reaches
      // the listener.
      if (turn.aborted) return;
      if (response && sessionOver.includes(response.status)) return listener.ended();
      if (response?.ok && isRecord(answer)) {
        // Takes whichever spelling holds a list. With neither, there is nothing to pass on and the
        // loop asks again without a pause.
        const items: unknown[] = [answer.items, answer.Items].find(Array.isArray) ?? [];
        // An item that can't be read is skipped alone; the others still arrive.
        for (const ink of items.map(parseSubmission)) if (ink) listener.ink(ink);
      } else {
        // An abort makes the pause reject. Swallowed here, it leaves the ending to the loop's
        // condition.
        await pause(retryMs, null, { signal: turn }).catch(() => {});
      }
    }
  }

  function startCloud(turn: AbortSignal, page: string): Promise<Link | LinkFailure> {
    async function open(signal: AbortSignal): Promise<Link | LinkFailure> {
      const session = await createSession(places.shareBaseUrl(), "sign", signal);
      if (!session) return "unreachable";
      const url = await session.storePage(page, signal);
      // Not awaited, since it runs as long as the link does. It follows the turn, while the steps
      // before it also had the time limit.
      void waitLoop(session, turn);
      return { url, close: session.delete };
    }
    return withTimeLimit(startMs, open, turn);
  }

  return {
    async startSign(mode: ShareMode, language: string, copy: SignPageCopy): Promise<LinkResult> {
      const open = mode === "lan" ? startLan : startCloud;
      const result = await link.start(mode, (turn) => open(turn, signPage(mode, copy)));
      // The language goes into the address alone; the page is built without it.
      return result.ok ? { ok: true, url: withLang(result.url, language) } : result;
    },
    stopSign: link.stop,
  };
}
