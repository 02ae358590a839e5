import { doneBefore, doneWithin } from "../waits.ts";
import { leaveMs, type RelaySession } from "./relay.ts";

const reconnectDelaysMs = [0, 2000, 5000];
const heartbeatMs = 5000;

interface LiveHub {
  publish(packet: string): void;
  /** Ends the session too. */
  close(): Promise<void>;
}

/** Joins the relay's hub as the host of a session; null, and the session deleted, when that fails or `turn` aborts. */
export async function joinHub(
  base: string,
  session: RelaySession,
  turn: AbortSignal,
  tellViewers: (count: number) => void,
): Promise<LiveHub | null> {
  // Large, and most meetings do without it.
  const { HubConnectionBuilder, HubConnectionState, LogLevel } = await import("@microsoft/signalr");
  const hub = new HubConnectionBuilder()
    .withUrl(`${base}/hubs/stroke`)
    .withAutomaticReconnect(reconnectDelaysMs)
    .configureLogging(LogLevel.None)
    .build();
  let heartbeat: NodeJS.Timeout | undefined;

  /** Tells whether the relay took it. Nothing waits for a connection that is lost. */
  async function invoke(method: string, ...args: string[]): Promise<boolean> {
    if (hub.state !== HubConnectionState.Connected) return false;
    return hub.invoke(method, session.id, session.secret, ...args).then(
      () => true,
      () => false,
    );
  }

  async function close(): Promise<void> {
    clearInterval(heartbeat);
    const ending = invoke("EndSession");
    const ended = (await doneWithin(leaveMs / 2, ending)) && (await ending);
    // A stop waits for a start that may never be answered.
    hub.stop().catch(() => {});
    if (!ended) await session.delete();
  }

  hub.on("viewerCount", (count: unknown) => {
    if (!turn.aborted) tellViewers(typeof count === "number" ? Math.max(0, count) : 0);
  });
  hub.onreconnected(() => {
    if (!turn.aborted) void invoke("JoinHost");
  });

  if (turn.aborted || !(await doneBefore(turn, hub.start()))) {
    await close();
    return null;
  }
  await doneBefore(turn, invoke("JoinHost"));
  heartbeat = setInterval(() => void invoke("HostHeartbeat"), heartbeatMs);
  return { publish: (packet) => void invoke("PublishToViewers", packet), close };
}
