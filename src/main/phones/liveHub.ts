import { pauseBefore } from "../../shared/phone.ts";
import { wait } from "../../shared/wait.ts";
import { doneBefore, doneWithin } from "../waits.ts";
import { leaveMs, type RelaySession } from "./relay.ts";

/** A try that is not answered makes room for the next. */
const answerMs = 15_000;
const heartbeatMs = 5000;

export interface LiveListener {
  viewers(count: number): void;
  /** Packets were lost on their way to the relay, which can be reached again: viewers need the whole page. */
  missed(): void;
}

interface LiveHub {
  publish(packet: string): void;
  /** Ends the session too. */
  close(): Promise<void>;
}

/**
 * Joins the relay's hub as the host of a session, and joins again whenever the connection is lost, until `turn` aborts.
 * Null, and the session deleted, when the first try fails.
 */
export async function joinHub(
  base: string,
  session: RelaySession,
  turn: AbortSignal,
  listener: LiveListener,
): Promise<LiveHub | null> {
  // Large, and most meetings do without it.
  const { HubConnectionBuilder, HubConnectionState, LogLevel } = await import("@microsoft/signalr");
  const hub = new HubConnectionBuilder()
    .withUrl(`${base}/hubs/stroke`, { timeout: answerMs })
    .configureLogging(LogLevel.None)
    .build();
  /** To come back, since the relay last answered a heartbeat. */
  let tries = 0;
  let missed = false;

  /** Tells whether the relay took it. */
  async function invoke(method: string, ...args: string[]): Promise<boolean> {
    if (hub.state !== HubConnectionState.Connected) return false;
    return hub.invoke(method, session.id, session.secret, ...args).then(
      () => true,
      () => false,
    );
  }

  async function publish(packet: string): Promise<void> {
    if (!(await invoke("PublishToViewers", packet))) missed = true;
  }

  async function join(): Promise<void> {
    if (!(await invoke("JoinHost")) || !missed) return;
    missed = false;
    listener.missed();
  }

  async function comeBack(): Promise<void> {
    do {
      await doneBefore(turn, wait(pauseBefore(tries++)));
      if (turn.aborted) return;
    } while (!(await doneBefore(turn, hub.start())));
    await join();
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
    if (!turn.aborted) listener.viewers(typeof count === "number" ? Math.max(0, count) : 0);
  });
  hub.onclose(comeBack);
  const heartbeat = setInterval(async () => {
    if (await invoke("HostHeartbeat")) tries = 0;
    else await join();
  }, heartbeatMs);

  if (turn.aborted || !(await doneBefore(turn, hub.start()))) {
    await close();
    return null;
  }
  await doneBefore(turn, join());
  return { publish, close };
}
