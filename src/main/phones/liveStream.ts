import { once } from "node:events";
import type { Socket } from "node:net";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { doneWithin } from "../waits.ts";
import { createPacketHistory } from "./packetHistory.ts";

const heartbeatMs = 15_000;
const farewellMs = 1000;
/** So long the next viewer waits for one's replay to leave. */
const welcomeMs = 5;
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
  const history = createPacketHistory();
  /** A whole room may scan the code at once, and each viewer is sent megabytes. */
  const oneByOne = createJobQueue();
  /** With the bytes that may wait for each. */
  const viewers = new Map<Socket, number>();
  /** An event, since pages don't hear of comments. */
  const heartbeat = setInterval(() => broadcast(event("alive", "1")), heartbeatMs);
  let ended = false;

  function drop(viewer: Socket): void {
    viewer.destroy();
    if (viewers.delete(viewer)) tellViewers(viewers.size);
  }

  function broadcast(frame: Buffer): void {
    for (const [viewer, allowance] of viewers) {
      if (viewer.writableLength > allowance) drop(viewer);
      else viewer.write(frame);
    }
  }

  /** Replay and joining are one step, so no packet falls between them. Settles when the replay is on its way. */
  async function admit(viewer: Socket): Promise<void> {
    if (viewer.destroyed) return;
    if (ended) return void viewer.end(Buffer.concat([head, event("ended", "1")]));
    viewer.cork();
    const told = [head, event("reset", "1"), ...history.replay()].map(
      (piece) => new Promise((resolve) => viewer.write(piece, resolve)),
    );
    viewer.uncork();
    viewers.set(viewer, viewer.writableLength + maxBacklogBytes);
    tellViewers(viewers.size);
    await doneWithin(welcomeMs, Promise.all(told));
  }

  return {
    join(viewer: Socket): void {
      for (const leaving of ["end", "close"]) viewer.on(leaving, () => drop(viewer));
      void oneByOne(() => admit(viewer));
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
