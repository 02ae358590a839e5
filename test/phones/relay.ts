// Stands in for the cloud share server, for the real host and the real pages.
//
//   const relay = await startRelay();              // its `url` goes into the setting CloudShareBaseUrl
//   relay.trouble["POST /share"] = 500;            // or "stall" or "drop"; also "hub EndSession"
//   relay.dropHub();                               // cuts every connection to the hub
//   await relay.close();

import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { createRequire } from "node:module";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import { type WebSocket, WebSocketServer } from "ws";

/**
 * One live or signing session, kept until endSession removes it from the map. `packets` is the
 * history replayed to viewers who join late, `signers` holds the client ids whose ink currently
 * stands, `items` queues inks that no wait has fetched yet, and `waiting` is the open response of
 * a long poll.
 */
interface Session {
  secret: string;
  page?: string;
  host?: WebSocket;
  viewers: Set<WebSocket>;
  packets: string[];
  signers: Set<string>;
  items: unknown[];
  waiting?: ServerResponse | undefined;
}

/** Ends each message of the hub's protocol. */
const separator = "\x1e";
const [invocation, completion, ping] = [1, 3, 6];
const hubClient = createRequire(import.meta.url).resolve("@microsoft/signalr/dist/browser/signalr.min.js");

const send = (socket: WebSocket, message: object) => socket.send(JSON.stringify(message) + separator);
/**
 * Does nothing without a socket, so viewers can come and go before a host has joined. The message
 * carries no invocationId, so no completion is expected back.
 */
const call = (socket: WebSocket | undefined, target: string, ...args: unknown[]) =>
  socket && send(socket, { type: invocation, target, arguments: args });

export type Relay = Awaited<ReturnType<typeof startRelay>>;

/**
 * Resolves once the server listens on a free loopback port. HTTP requests and hub messages work on
 * the same `sessions` map, which lives in this closure, so two relays share no state.
 */
export async function startRelay({ pascalCase = false } = {}) {
  const sessions = new Map<string, Session>();
  const files: File[] = [];
  /** Requests as "PUT /live-sessions/{sid}/page" and invocations as "hub JoinHost", oldest first. */
  const heard: string[] = [];
  // Looked up anew for each request or invocation, so a fault lasts until the test takes it out.
  // For HTTP a number becomes the status; on the hub a number gives the error "Failed" instead.
  const trouble: Record<string, number | "stall" | "drop" | undefined> = {};

  // With `pascalCase` only the outermost names change: `sessionId` goes out as `SessionId`, but
  // the fields inside each entry of `items` keep their case.
  function json(response: ServerResponse, fields: object): void {
    const key = (name: string) => (pascalCase ? name.charAt(0).toUpperCase() + name.slice(1) : name);
    const body = Object.fromEntries(Object.entries(fields).map(([name, value]) => [key(name), value]));
    response.writeHead(200, { "Content-Type": "application/json" }).end(JSON.stringify(body));
  }

  // Runs both when an ink arrives and when a wait begins, so whichever comes second completes the
  // exchange. splice(0) empties the queue as it reads it, so no ink is handed out twice.
  function deliver(session: Session): void {
    if (!session.waiting || session.items.length === 0) return;
    json(session.waiting, { items: session.items.splice(0) });
    session.waiting = undefined;
  }

  // The session leaves the map first, so a second call for the same id finds nothing to do. An
  // open long poll gets 410 here, as nothing would answer it later.
  function endSession(id: string): void {
    const session = sessions.get(id);
    sessions.delete(id);
    session?.waiting?.writeHead(410).end();
    for (const viewer of session?.viewers ?? []) call(viewer, "meetingEnded");
  }

  /** Answers by itself, or gives the status of an answer without a body. */
  async function answer(request: IncomingMessage, response: ServerResponse): Promise<unknown> {
    const { pathname, searchParams } = new URL(request.url ?? "", url);
    // The id is matched while still encoded and decoded afterwards: "1a2b3c4d%2F%2B" has no slash
    // to stop the pattern early, and decodes to the map's key "1a2b3c4d/+".
    const id = decodeURIComponent(/-sessions\/([^/]+)/.exec(pathname)?.[1] ?? "");
    const route = `${request.method} ${pathname.replace(/-sessions\/[^/]+/, "-sessions/{sid}")}`;
    const body = await buffer(request);
    // Recorded before the fault is looked up, so a request that is dropped, stalled or refused
    // still counts as heard. Its body has been read in full by then.
    heard.push(route);
    const fault = trouble[route];
    if (fault === "drop") return response.destroy();
    // "stall" leaves here as a string, and the server's callback answers only numbers, so the
    // response stays open.
    if (fault) return fault;

    if (route === "GET /lib/signalr.min.js") return response.end(readFileSync(hubClient));
    if (route === "GET /download")
      return response.end(Buffer.from(await files[Number(searchParams.get("file"))]!.arrayBuffer()));
    if (route === "POST /share") {
      const form = await new Response(body, {
        headers: { "Content-Type": request.headers["content-type"] ?? "" },
      }).formData();
      const count = files.push(form.get("file") as File);
      // push returns the new length, so the first file gets `file=0`. The link goes out with a
      // space at each end.
      return json(response, { downloadLink: ` ${url}/download?file=${count - 1} ` });
    }
    if (route === "POST /hubs/stroke/negotiate") {
      // WebSockets is the one transport offered because the hub below speaks nothing else; a
      // client has no other to fall back on.
      const availableTransports = [{ transport: "WebSockets", transferFormats: ["Text"] }];
      return response.end(
        JSON.stringify({
          negotiateVersion: 1,
          connectionId: randomUUID(),
          connectionToken: randomUUID(),
          availableTransports,
        }),
      );
    }
    if (/^POST \/(live|sign)-sessions$/.test(route)) {
      // With letters that an address must encode.
      const [sessionId, hostSecret] = [`${randomUUID().slice(0, 8)}/+`, randomUUID()];
      sessions.set(sessionId, {
        secret: hostSecret,
        viewers: new Set(),
        packets: [],
        signers: new Set(),
        items: [],
      });
      return json(response, { sessionId, hostSecret });
    }

    const session = sessions.get(id);
    if (!session) return 404;
    // "POST /sign-sessions/{sid}/ink" becomes "POST /ink", and a bare "GET /live-sessions/{sid}"
    // becomes "GET", so both kinds of session share the branches below.
    const action = route.replace(/\/\w+-sessions\/\{sid\}/, "").trim();
    if (action === "GET") return json(response, { expired: false });
    if (action === "GET /page")
      return response.writeHead(200, { "Content-Type": "text/html" }).end(session.page);
    if (action === "POST /ink") {
      const item = JSON.parse(body.toString());
      if (item.revoke) session.signers.delete(item.clientId);
      else if (session.signers.has(item.clientId)) return 409;
      else session.signers.add(item.clientId);
      // A revocation is queued like an ink, so the host hears of it too. It also frees the client
      // id, which would otherwise get 409 for a second ink.
      session.items.push(item);
      deliver(session);
      return 204;
    }
    // The order matters: the branches above serve phones, which have no secret, and those below
    // are for the host alone.
    if (request.headers["x-host-secret"] !== session.secret) return 401;
    // The response is parked before deliver runs, so inks already queued are answered at once.
    // deliver returns nothing, which keeps the server's callback from ending a wait that is still
    // open.
    if (action === "GET /wait") {
      session.waiting = response;
      return deliver(session);
    }
    if (action === "PUT /page") session.page = body.toString();
    else if (action === "DELETE") endSession(id);
    else return 404;
    return 204;
  }

  /** Answers the error, if there is one. */
  function invoke(
    socket: WebSocket,
    target: string,
    [id = "", secret, packet = ""]: string[],
  ): string | undefined {
    const session = sessions.get(id);
    if (!session) return "No such session";
    // A viewer needs only the session id. Other targets need the secret, and except for JoinHost
    // they must come from the socket that joined as host, so a host that reconnects has to join
    // again before it publishes.
    if (target === "JoinViewer") {
      session.viewers.add(socket);
      // The reset goes first, so the replayed packets build on an empty board; a viewer who
      // connects again doesn't get them on top of what it had.
      call(socket, "resetSession");
      for (const each of session.packets) call(socket, "payload", each);
      socket.on("close", () => {
        session.viewers.delete(socket);
        call(session.host, "viewerCount", session.viewers.size);
      });
    } else if (secret !== session.secret) return "Wrong secret";
    else if (target === "JoinHost") session.host = socket;
    else if (session.host !== socket) return "Not joined";

    // Reported on either kind of join, so a host that arrives after its viewers still learns how
    // many there are.
    if (target.startsWith("Join")) call(session.host, "viewerCount", session.viewers.size);
    if (target === "EndSession") endSession(id);
    if (target === "PublishToViewers") {
      session.packets.push(packet);
      for (const viewer of session.viewers) call(viewer, "payload", packet);
    }
    return undefined;
  }

  const server = createServer(async (request, response) => {
    const status = await answer(request, response);
    if (typeof status === "number") response.writeHead(status).end();
  });
  const hub = new WebSocketServer({ server, path: "/hubs/stroke" });
  hub.on("connection", (socket) => {
    // Without a listener, an error on the socket would be thrown and could end the test process.
    socket.on("error", () => {});
    socket.on("message", (data) => {
      // One frame can hold several messages. The text after the last separator is empty, and
      // filter removes it before JSON.parse would fail on it.
      for (const text of String(data).split(separator).filter(Boolean)) {
        const { protocol, type, target, invocationId, arguments: args } = JSON.parse(text);
        // Only the handshake names a protocol, and an empty object accepts it. It has no type, so
        // the loop then moves on.
        if (protocol) send(socket, {});
        if (type === ping) send(socket, { type });
        if (type !== invocation) continue;
        heard.push(`hub ${target}`);
        // Hubs take no more at once, unless they are told to.
        const fault = text.length > 2 ** 15 ? "drop" : trouble[`hub ${target}`];
        if (fault === "drop") socket.terminate();
        else if (fault !== "stall")
          send(socket, {
            type: completion,
            invocationId,
            error: fault ? "Failed" : invoke(socket, target, args),
          });
      }
    });
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  // The sessions and their packets stay, so a viewer that connects and joins again gets the
  // history once more.
  function dropHub(): void {
    for (const socket of hub.clients) socket.terminate();
  }

  return {
    url,
    sessions,
    files,
    trouble,
    heard,
    count: (what: string) => heard.filter((each) => each === what).length,
    endSession,
    dropHub,
    async close(): Promise<void> {
      // server.close calls back only when no connection is left. closeAllConnections ends stalled
      // and waiting requests but not sockets upgraded to WebSocket, so those are cut first.
      dropHub();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}
