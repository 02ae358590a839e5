import { randomUUID } from "node:crypto";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { type WebSocket, WebSocketServer } from "ws";
import type { ToHost, ToPage } from "./messages.ts";
import { createUnpacker, type Packed, pack } from "./wire.ts";

interface PageLink {
  /** Where the page's preload script connects; only it knows the address. */
  address: string;
  send(message: ToPage): void;
  /** A document of its own begins: what is sent from now on is for it. */
  expectDocument(): void;
  close(): void;
}

/** The answer goes to the document that sent the message, which another may have replaced meanwhile. */
type Receive = (message: ToHost, answer: (message: ToPage) => void) => void;

export interface PageLinks {
  open(receive: Receive): PageLink;
}

function post(socket: WebSocket, { text, bytes }: Packed): void {
  // Texts that wait for a busy page would all be encoded in one go, with the host standing still.
  socket.send(Buffer.from(text), { binary: false });
  // The program may go on using its bytes while the socket still waits.
  for (const each of bytes) socket.send(each.slice());
}

/** Messages between the host and its pages go through web sockets, several times as fast as the protocol. */
export async function listenForPages(): Promise<PageLinks> {
  const pages = new Map<string, (socket: WebSocket) => void>();
  const server = createServer();
  const sockets = new WebSocketServer({
    server,
    perMessageDeflate: false,
    maxPayload: 2 ** 31 - 1,
    // Every program on this machine could try.
    verifyClient: ({ req }: { req: IncomingMessage }) => pages.has(req.url ?? ""),
  });
  sockets.on("connection", (socket, { url = "" }) => pages.get(url)?.(socket));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  server.unref();
  const { port } = server.address() as AddressInfo;

  return {
    open(receive) {
      const path = `/${randomUUID()}`;
      let newest: WebSocket | undefined;
      /** Messages for a document whose preload script hasn't connected yet. */
      let early: Packed[] | undefined;

      pages.set(path, (socket) => {
        newest = socket;
        socket.binaryType = "arraybuffer";
        for (const packed of early ?? []) post(socket, packed);
        early = undefined;
        const answer = (message: ToPage) => post(socket, pack(message));
        const unpack = createUnpacker((message) => receive(message as ToHost, answer));
        socket.on("message", (data: ArrayBuffer, isBinary) =>
          unpack(isBinary ? data : Buffer.from(data).toString()),
        );
        socket.on("close", () => {
          if (newest === socket) newest = undefined;
        });
      });

      return {
        address: `ws://127.0.0.1:${port}${path}`,
        send(message) {
          const packed = pack(message);
          if (newest) post(newest, packed);
          else early?.push(packed);
        },
        expectDocument() {
          early ??= [];
        },
        close() {
          pages.delete(path);
          newest?.close();
        },
      };
    },
  };
}
