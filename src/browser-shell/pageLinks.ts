import { randomUUID } from "node:crypto";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { WebSocketServer } from "ws";
import type { ToHost, ToPage } from "./messages.ts";
import { createUnpacker, type Packed, pack } from "./wire.ts";

export interface PageLink {
  /** Where the page's preload script connects; only it knows the address. */
  address: string;
  send(message: ToPage): void;
  /** A document of its own begins: what is sent from now on is for it. */
  expectDocument(): void;
  close(): void;
}

export interface PageLinks {
  open(receive: (message: ToHost) => void): PageLink;
}

/** Messages between the host and its pages go through web sockets, several times as fast as the protocol. */
export async function listenForPages(): Promise<PageLinks> {
  const server = createServer();
  const sockets = new WebSocketServer({ server, perMessageDeflate: false, maxPayload: 2 ** 31 - 1 });
  const pages = new Map<string, (socket: import("ws").WebSocket) => void>();
  sockets.on("connection", (socket, request) => {
    const take = pages.get(request.url ?? "");
    if (take) take(socket);
    else socket.close();
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  server.unref();
  const { port } = server.address() as AddressInfo;

  return {
    open(receive) {
      const path = `/${randomUUID()}`;
      let socket: import("ws").WebSocket | undefined;
      /** Messages for a document whose preload script hasn't connected yet. */
      let early: Packed[] | undefined;

      const send = ({ text, bytes }: Packed) => {
        socket?.send(text);
        // The program may go on using its bytes while the socket still waits.
        for (const each of bytes) socket?.send(each.slice());
      };

      pages.set(path, (opened) => {
        socket = opened;
        opened.binaryType = "arraybuffer";
        early?.forEach(send);
        early = undefined;
        const unpack = createUnpacker((message) => receive(message as ToHost));
        opened.on("message", (data: ArrayBuffer, isBinary) =>
          unpack(isBinary ? data : Buffer.from(data).toString()),
        );
        opened.on("close", () => {
          if (socket === opened) socket = undefined;
        });
      });

      return {
        address: `ws://127.0.0.1:${port}${path}`,
        send(message) {
          const packed = pack(message);
          if (socket) send(packed);
          else early?.push(packed);
        },
        expectDocument() {
          early ??= [];
        },
        close() {
          pages.delete(path);
          socket?.close();
        },
      };
    },
  };
}
