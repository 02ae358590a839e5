import { once } from "node:events";
import type { ServerResponse } from "node:http";
import { createPacketHistory } from "./packetHistory.ts";
import { doneWithin } from "./waits.ts";

const heartbeatMs = 15_000;
const farewellMs = 1000;
/** A viewer so far behind has stopped reading. It is dropped, and gets the replay when it comes back. */
const maxBacklogBytes = 16 * 2 ** 20;

const event = (name: string, data: string) =>
  Buffer.from(`event: ${name}\ndata: ${data.replace(/\r\n?|\n/g, "\ndata: ")}\n\n`);

/** The event streams of the viewers on the local network. They all share the bytes of a frame. */
export function createLiveStream(tellViewers: (count: number) => void) {
  const history = createPacketHistory<Buffer>();
  /** With the bytes that may wait for each. */
  const viewers = new Map<ServerResponse, number>();
  const heartbeat = setInterval(() => broadcast(Buffer.from(":\n\n")), heartbeatMs);
  let ended = false;

  function drop(viewer: ServerResponse): void {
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
    join(viewer: ServerResponse): void {
      viewer.on("error", () => drop(viewer)).on("close", () => drop(viewer));
      viewer.writeHead(200, {
        "Content-Type": "text/event-stream",
        "Cache-Control": "no-cache, no-store",
        Connection: "keep-alive",
      });
      if (ended) return void viewer.end(event("ended", "1"));
      viewer.write(event("reset", "1"));
      for (const frame of history.replay()) viewer.write(frame);
      viewers.set(viewer, viewer.writableLength + maxBacklogBytes);
      tellViewers(viewers.size);
    },

    publish(packet: string): void {
      const frame = event("payload", packet);
      history.remember(packet, frame);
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
