// One request for each connection, on plain TCP: Node's own server refuses requests that the services answer.

import { createServer, type Server, type Socket } from "node:net";
import { createBodies, type ReadBody } from "./bodies.ts";
import { createCrowd } from "./crowd.ts";

export interface Head {
  /** The phone's own, or that of the router before it. */
  address: string;
  /** Both are empty for a first line that is no request. */
  method: string;
  path: string;
  /** By their names in lower case. */
  headers: Map<string, string>;
}

const reasons = {
  200: "OK",
  400: "Bad Request",
  404: "Not Found",
  405: "Method Not Allowed",
  409: "Conflict",
  410: "Gone",
  413: "Payload Too Large",
  500: "Internal Server Error",
};

export type Status = keyof typeof reasons;

export interface Reply {
  status: Status;
  type?: string;
  /** Has the phone save the body under this name. */
  fileName?: string;
  /** Phones ask again for it each time. */
  fresh?: boolean;
  body?: Uint8Array;
  /** Only the body's length is told. */
  headOnly?: boolean;
}

/** Answers by itself, for as long as it likes. The phone's own end is told as "end". */
type TakeOver = (connection: Socket) => void;

interface RawService {
  maxHeadBytes: number;
  /** So long a connection may be silent, unless it is taken over. */
  idleMs: number;
  /** Null ends the connection without a word. */
  answer(head: Head, readBody: ReadBody, connection: Socket): Reply | TakeOver | Promise<Reply | null>;
}

const headEnd = "\r\n\r\n";

function parseHead(text: string, address: string): Head {
  const [first = "", ...lines] = text.split("\r\n");
  const [, method = "", target = ""] = /^(\w+)\s+(\S+)/.exec(first) ?? [];
  const headers = new Map<string, string>();
  for (const line of lines) {
    const colon = line.indexOf(":");
    if (colon >= 0) headers.set(line.slice(0, colon).trim().toLowerCase(), line.slice(colon + 1).trim());
  }
  return { address, method, path: target.split("?", 1)[0] ?? "", headers };
}

/** Of the body; 0 when none is declared, null when it can't be read. */
export function contentLength({ headers }: Head): number | null {
  const declared = headers.get("content-length") ?? "";
  return /^\d*$/.test(declared) && Number.isSafeInteger(Number(declared)) ? Number(declared) : null;
}

/** What follows the head and isn't asked for is read and dropped, or a phone still sending would miss the reply. */
export function rawServer(service: RawService): Server {
  const bodyOf = createBodies();
  const crowd = createCrowd();
  return createServer({ allowHalfOpen: true }, (socket) => {
    // A connection that has ended no longer tells it.
    const { remoteAddress = "" } = socket;
    const hasAsked = crowd.enter(socket);
    const cutOff = () => void socket.destroy();
    socket.setTimeout(service.idleMs);
    socket.on("timeout", cutOff);
    socket.on("error", cutOff);
    socket.on("end", cutOff);

    let gathered = Buffer.alloc(0);
    socket.on("data", async function gather(chunk: Buffer) {
      const searched = Math.max(0, gathered.length - headEnd.length);
      gathered = Buffer.concat([gathered, chunk]);
      const end = gathered.indexOf(headEnd, searched);
      if (end < 0) {
        if (gathered.length > service.maxHeadBytes) cutOff();
        return;
      }
      socket.off("data", gather).off("end", cutOff);
      hasAsked();
      const head = parseHead(gathered.toString("latin1", 0, end), remoteAddress);
      const body = bodyOf(socket, gathered.subarray(end + headEnd.length));
      try {
        const reply = await service.answer(head, body.read, socket);
        if (typeof reply === "function") reply(socket.setTimeout(0));
        else if (reply) send(socket, reply);
        else cutOff();
      } catch (error) {
        console.error("[phones] request", error);
        cutOff();
      } finally {
        body.drop();
      }
    });
  });
}

function send(socket: Socket, { status, type, fileName, fresh, body, headOnly }: Reply): void {
  const lines = [
    `HTTP/1.1 ${status} ${reasons[status]}`,
    ...(type ? [`Content-Type: ${type}`] : []),
    `Content-Length: ${body?.length ?? 0}`,
    ...(fileName ? [`Content-Disposition: attachment; filename="${fileName}"`] : []),
    ...(fresh ? ["Cache-Control: no-store"] : []),
    "Connection: close",
  ];
  socket.write(lines.join("\r\n") + headEnd);
  if (body && !headOnly) socket.write(body);
  socket.end();
}
