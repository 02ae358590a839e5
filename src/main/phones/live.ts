/*
 * Opens a live link in one of two ways, behind one publish function. On the local network a server
 * hands out the page and an event stream; in the cloud the page is stored at the relay and packets
 * go through its hub. The one-link keeper runs starts in order and aborts the turn of a start that
 * was overtaken, while packets go to whichever link is current.
 */
import type { ShareMode } from "../../shared/config.ts";
import { type LinkFailure, type LinkResult, type ViewerCopy, withLang } from "../../shared/phone.ts";
import { openLan } from "./lan.ts";
import { joinHub, type LiveListener } from "./liveHub.ts";
import { createLiveStream } from "./liveStream.ts";
import { htmlType } from "./mediaTypes.ts";
import { createOneLink, type Link } from "./oneLink.ts";
import { viewerPage } from "./pages.ts";
import type { Places } from "./places.ts";
import { rawServer } from "./rawHttp.ts";
import { createSession } from "./relay.ts";

interface LiveLink extends Link {
  publish(packet: string): void;
}

/** Relays the packets of the meeting's page to the phones that watch it. */
export function createLiveService(places: Places, listener: LiveListener) {
  const link = createOneLink<LiveLink>();

  async function startLan(
    turn: AbortSignal,
    page: string,
    language: string,
  ): Promise<LiveLink | LinkFailure> {
    const stream = createLiveStream(listener.viewers);
    const server = await openLan(places.lan, turn, {
      name: "live",
      firstPort: 17894,
      path: (token) => `/v/${token}`,
      server: (served) =>
        rawServer({
          maxHeadBytes: 16_384,
          idleMs: 60_000,
          answer({ method, path }) {
            if (method !== "GET") return { status: 405 };
            // The served path holds the random token, so a request without it gets 404.
            if (path === served) return { status: 200, type: htmlType, fresh: true, body: Buffer.from(page) };
            return path === `${served}/events` ? stream.join : { status: 404 };
          },
        }),
    });
    if (typeof server === "string") {
      // The stream's heartbeat timer has run since it was created and would go on without a
      // server.
      await stream.end();
      return server;
    }
    return {
      url: withLang(server.url, language),
      publish: stream.publish,
      async close() {
        // Ending comes before closing, since closing destroys the sockets and viewers would miss
        // the "ended" event.
        await stream.end();
        await server.close();
        // The ended stream has emptied its set of viewers and reports no more counts, so the zero
        // is told here.
        listener.viewers(0);
      },
    };
  }

  async function startCloud(turn: AbortSignal, page: string): Promise<LiveLink | LinkFailure> {
    const base = places.shareBaseUrl();
    const session = await createSession(base, "live", turn);
    if (!session) return "unreachable";
    const url = await session.storePage(page, turn);
    const hub = await joinHub(base, session, turn, listener);
    // By now joinHub has ended the session itself, also when the turn was aborted while the page
    // was being stored.
    if (!hub) return "unreachable";
    return {
      url,
      publish: hub.publish,
      async close() {
        await hub.close();
        listener.viewers(0);
      },
    };
  }

  return {
    startLive(mode: ShareMode, language: string, copy: ViewerCopy): Promise<LinkResult> {
      const page = viewerPage(mode, copy);
      return link.start(mode, (turn) =>
        mode === "lan" ? startLan(turn, page, language) : startCloud(turn, page),
      );
    },
    publish(packet: string): void {
      // Packets that come while no link is open are dropped, not queued.
      if (typeof packet === "string" && packet) link.current()?.publish(packet);
    },
    stopLive: link.stop,
  };
}
