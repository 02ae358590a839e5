import { type LivePacket, packetText } from "../../../../shared/phone.ts";
import type { Size } from "../../../../shared/size.ts";
import type { Stroke } from "../../document/document.ts";
import { lineStarts, strokePacket, stylePacket } from "./packets.ts";

interface BroadcastHost {
  send(packet: string): Promise<void>;
  /** Those of the page in view. */
  strokes(): readonly Stroke[];
  size(): Size;
  color(): string;
}

/** Keeps the viewers of one link up to date: a new stroke goes alone, any other change as a snapshot of the page. */
export interface Broadcast {
  noteStroke(stroke: Stroke): void;
  /** The page has changed in more than one new stroke. */
  settled(): void;
  recolor(): void;
  /** The canvas may have another size. */
  measure(): void;
  /** Packets were lost after they had been sent. */
  renew(): void;
  /** What has not been sent yet never is. */
  end(): void;
}

interface Queued {
  /** Built when its turn comes, so that a full page doesn't hold up a frame. */
  build(): LivePacket | undefined;
  isStyle?: true;
}

const snapshotMs = 50;
const leastSide = 64;

/** Begins with the style and the whole page. */
export function startBroadcast(host: BroadcastHost): Broadcast {
  let paper = measured() ?? { width: 1920, height: 1080 };
  let queue: Queued[] = [];
  let sending = false;
  let snapshotOwed = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function measured(): Size | undefined {
    const { width, height } = host.size();
    return Math.min(width, height) > leastSide ? { width, height } : undefined;
  }

  async function drain(): Promise<void> {
    sending = true;
    for (let next = queue.shift(); next; next = queue.shift()) {
      const packet = next.build();
      // The next snapshot makes up for a packet that was lost.
      if (packet) await host.send(packetText(packet)).catch(() => {});
    }
    sending = false;
  }

  function publish(packet: Queued): void {
    queue.push(packet);
    if (!sending) void drain();
  }

  function publishStyle(): void {
    const packet = stylePacket(host.color(), paper);
    publish({ build: () => packet, isStyle: true });
  }

  function publishStroke(stroke: Stroke): void {
    const drawnOn = paper;
    for (const start of lineStarts(stroke)) publish({ build: () => strokePacket(stroke, start, drawnOn) });
  }

  function publishSnapshot(): void {
    snapshotOwed = false;
    // It replaces all ink that still waits; else leafing through full pages would leave the viewers far behind.
    queue = queue.filter(({ isStyle }) => isStyle);
    publish({ build: () => ({ t: "snapBegin" }) });
    for (const stroke of host.strokes()) publishStroke(stroke);
    publish({ build: () => ({ t: "snapEnd" }) });
  }

  function scheduleSnapshot(): void {
    snapshotOwed = true;
    clearTimeout(timer);
    timer = setTimeout(publishSnapshot, snapshotMs);
  }

  function renew(): void {
    publishStyle();
    scheduleSnapshot();
  }

  publishStyle();
  publishSnapshot();

  return {
    noteStroke(stroke) {
      if (snapshotOwed) scheduleSnapshot();
      else publishStroke(stroke);
    },
    settled: scheduleSnapshot,
    recolor: publishStyle,
    measure() {
      const now = measured();
      if (!now || (now.width === paper.width && now.height === paper.height)) return;
      paper = now;
      renew();
    },
    renew,
    end() {
      clearTimeout(timer);
      queue = [];
    },
  };
}
