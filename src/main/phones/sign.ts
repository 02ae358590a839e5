import type { IncomingMessage } from "node:http";
import { json } from "node:stream/consumers";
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
import { openLan, patientServer } from "./lan.ts";
import { htmlType, jsonType, mediaType, plainType } from "./mediaTypes.ts";
import { createOneLink, type Link } from "./oneLink.ts";
import { signPage } from "./pages.ts";
import type { Places } from "./places.ts";
import { createSession, type RelaySession } from "./relay.ts";
import { parseSubmission } from "./submission.ts";
import { withTimeLimit } from "./waits.ts";

interface SignListener {
  ink(ink: SignInk): void;
  /** The relay has ended the collection. */
  ended(): void;
}

const maxJsonBytes = 512 * 1024;
const startMs = 45_000;
const retryMs = 1000;
const sessionOver = [401, 404, 410];

type Answer = [status: number, body: string, type?: string];

function pathOf(target = ""): string {
  const base = "http://pad";
  return URL.parse(target, base)?.pathname.toLowerCase() ?? "";
}

/** Collects signatures from phones. */
export function createSignService(places: Places, listener: SignListener) {
  const link = createOneLink<Link>();

  function startLan(turn: AbortSignal, page: string): Promise<Link | LinkFailure> {
    const submitted = new Set<string>();

    async function answer(request: IncomingMessage, served: string): Promise<Answer> {
      const { method, headers } = request;
      if (pathOf(request.url) !== served) return [404, "expired"];
      if (method === "GET") return [200, page, htmlType];
      if (method === "HEAD") return [200, "", htmlType];
      if (method !== "POST") return [405, "bad"];
      if (mediaType(headers["content-type"]) !== "application/json") return [400, "bad"];
      // Node hands on no more than the length that was declared.
      const length = Number(headers["content-length"]);
      if (length > maxJsonBytes) return [413, "bad"];
      const ink = length >= 1 ? await json(request).then(parseSubmission, () => null) : null;
      if (!ink) return [400, "bad"];

      if (ink.revoke) submitted.delete(ink.clientId);
      else if (submitted.has(ink.clientId)) return [409, "already"];
      else submitted.add(ink.clientId);
      listener.ink(ink);
      return [200, '{"ok":true}', jsonType];
    }

    return openLan(places.lan, turn, {
      name: "sign",
      firstPort: 17892,
      triesNext: ({ code }) => code === "EADDRINUSE" || code === "EACCES",
      path: (token) => `/g/${token}`,
      server: (served) =>
        patientServer(async (request, response) => {
          const [status, body, type = plainType] = await answer(request, served);
          response.writeHead(status, {
            "Content-Type": type,
            "Content-Length": Buffer.byteLength(body),
            "Cache-Control": "no-store",
            Connection: "close",
          });
          response.end(body);
        }),
    });
  }

  async function waitLoop(session: RelaySession, turn: AbortSignal): Promise<void> {
    while (!turn.aborted) {
      const response = await session.wait(turn).catch(() => null);
      const answer = await response?.json().catch(() => null);
      if (turn.aborted) return;
      if (response && sessionOver.includes(response.status)) return listener.ended();
      if (response?.ok && isRecord(answer)) {
        const items: unknown[] = [answer.items, answer.Items].find(Array.isArray) ?? [];
        for (const ink of items.map(parseSubmission)) if (ink) listener.ink(ink);
      } else {
        await pause(retryMs, null, { signal: turn }).catch(() => {});
      }
    }
  }

  function startCloud(turn: AbortSignal, page: string): Promise<Link | LinkFailure> {
    async function open(signal: AbortSignal): Promise<Link | LinkFailure> {
      const session = await createSession(places.shareBaseUrl(), "sign", signal);
      if (!session) return "unreachable";
      const url = await session.storePage(page, signal);
      void waitLoop(session, turn);
      return { url, close: session.delete };
    }
    return withTimeLimit(startMs, open, turn);
  }

  return {
    async startSign(mode: ShareMode, language: string, copy: SignPageCopy): Promise<LinkResult> {
      const open = mode === "lan" ? startLan : startCloud;
      const result = await link.start(mode, (turn) => open(turn, signPage(mode, copy)));
      return result.ok ? { ok: true, url: withLang(result.url, language) } : result;
    },
    stopSign: link.stop,
  };
}
