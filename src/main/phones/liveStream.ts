import { once } from "node:events";
import type { Socket } from "node:net";
import { createPacketHistory } from "./packetHistory.ts";
import { doneWithin } from "./waits.ts";

const heartbeatMs = 15_000;
const farewellMs = 1000;
/** A viewer so far behind has stopped reading. It is dropped, and gets the replay when it comes back. */
const maxBacklogBytes = 16 * 2 ** 20;

/** The stream ends with its connection. */
const head = Buffer.from(
  [
    "HTTP/1.1 200 OK",
    "Content-Type: text/event-stream",
    "Cache-Control: no-cache, no-store",
    "Connection: keep-alive",
    "\r\n",
  ].join("\r\n"),
);
const event = (name: string, data: string) =>
  Buffer.from(`event: ${name}\ndata: ${data.replace(/\r\n?|\n/g, "\ndata: ")}\n\n`);

/** The event streams of the viewers on the local network. They all share the bytes of a frame, and of the replay. */
export function createLiveStream(tellViewers: (count: number) => void) {
  const history = createPacketHistory<Buffer>();
  /** What a new viewer is told, until the next packet. */
  let welcome: Buffer | undefined;
  /** With the bytes that may wait for each. */
  const viewers = new Map<Socket, number>();
  const heartbeat = setInterval(() => broadcast(Buffer.from(":\n\n")), heartbeatMs);
  let ended = false;

  function drop(viewer: Socket): void {
    if (!viewers.delete(viewer)) return;
    viewer.destroy();
    tellViewers(viewers.size);
  }

  function broadcast(frame: Buffer): void {
    for (const [viewer, allowance] of viewers) {
      if (viewer.writableLength > allowance) drop(viewer);
      else viewer.write(frame);
    }
  }

  return {
    /** Replay and joining are one step, so no packet falls between them. */
    join(viewer: Socket): void {
      if (ended) return void viewer.end(Buffer.concat([head, event("ended", "1")]));
      for (const leaving of ["end", "close"]) viewer.on(leaving, () => drop(viewer));
      welcome ??= Buffer.concat([head, event("reset", "1"), ...history.replay()]);
      viewer.write(welcome);
      viewers.set(viewer, viewer.writableLength + maxBacklogBytes);
      tellViewers(viewers.size);
    },

    publish(packet: string): void {
      const frame = event("payload", packet);
      history.remember(packet, frame);
      welcome = undefined;
      broadcast(frame);
    },

    /** Settles when every viewer has been told, or one that doesn't listen has had its second. */
    async end(): Promise<void> {
      ended = true;
      clearInterval(heartbeat);
      const told = [...viewers.keys()].map((viewer) => once(viewer.end(event("ended", "1")), "close"));
      viewers.clear();
      await doneWithin(farewellMs, Promise.allSettled(told));
    },
  };
}
