import { setImmediate as nextTurn } from "node:timers/promises";
import { createJobQueue } from "../../../shared/jobQueue.ts";
import type { HidAccess, HidDevice } from "../../hid/library.ts";
import { BOOT_REPORT, isAck, isUnsolicited, normalize, REPORT_LENGTH } from "./reports.ts";

const replyWaitMs = 400;

export interface TransactOptions {
  /** False forbids the one resend after silence. */
  retry?: boolean;
  /** Gives the exchange up: what hasn't been written by then never is. */
  signal?: AbortSignal | undefined;
  /** Told when the command goes out, also before its resend. */
  onSend?(): void;
  /** Its points hold until they are saved, and may not stay otherwise. */
  isTrial?: boolean;
}

/** What commands need of a link. */
export interface CommandLink {
  isOpen(): boolean;
  path(): string;
  /** Writes a command after all earlier ones were settled; answers the frame's reply or none, and never fails. */
  transact(command: Buffer, waitMs?: number, options?: TransactOptions): Promise<Buffer | null>;
}

/** The tool's connection to one interface of a frame. */
export interface DeviceLink extends CommandLink {
  open(): Promise<boolean>;
  /** Done once the device is released, also when it was still opening. */
  close(): Promise<void>;
}

export interface LinkEvents {
  /** The frame was lost; never told of a link that its owner closed. */
  onGone?(): void;
  onUnsolicited?(report: Buffer): void;
}

/** Sends a command whose reply says no more than that it has arrived. */
export const isAnswered = async (link: CommandLink, command: Buffer, waitMs?: number): Promise<boolean> =>
  (await link.transact(command, waitMs)) !== null;

/** The library would take a listener's failure for one of the device. */
function tell(listener: () => void): void {
  try {
    listener();
  } catch (error) {
    console.error("[vexilo-hid] listener failed:", error);
  }
}

export function createHidLink(hid: HidAccess, path: string, events: LinkEvents = {}): DeviceLink {
  const exchanges = createJobQueue();
  /** Opening and closing take turns, so that no handle is left behind. */
  const changes = createJobQueue();
  let device: HidDevice | null = null;
  let running = false;
  let closes = 0;
  let pending: { command: Buffer; settle(reply: Buffer | null): void } | null = null;

  function receive(data: Uint8Array): void {
    const report = running ? normalize(data) : null;
    if (!report) return;
    if (isUnsolicited(report)) tell(() => events.onUnsolicited?.(report));
    else if (pending && isAck(pending.command, report)) pending.settle(report);
  }

  function close(): Promise<void> {
    const held = device;
    device = null;
    running = false;
    closes += 1;
    pending?.settle(null);
    return changes(() => held?.close().catch(() => {}));
  }

  function fail(message: string): void {
    console.warn("[vexilo-hid] device error:", path, message);
    void close();
    tell(() => events.onGone?.());
  }

  async function connect(isWanted: () => boolean): Promise<boolean> {
    if (running) return true;
    const opened = await hid.open(path).catch(() => null);
    if (!opened) return false;
    if (!isWanted()) {
      await opened.close().catch(() => {});
      return false;
    }
    device = opened;
    opened.read(
      (data) => device === opened && receive(data),
      (message) => device === opened && fail(message),
    );
    // The library begins to read one turn later, and no command may be answered before that.
    await nextTurn();
    running = device === opened;
    return running;
  }

  function send(
    command: Buffer,
    waitMs: number,
    { signal, onSend }: TransactOptions,
  ): Promise<Buffer | null> {
    const target = running ? device : null;
    if (!target || signal?.aborted || command.length !== REPORT_LENGTH) return Promise.resolve(null);
    return new Promise((resolve) => {
      const own = {
        command,
        settle(reply: Buffer | null) {
          if (pending !== own) return;
          pending = null;
          clearTimeout(timer);
          signal?.removeEventListener("abort", giveUp);
          resolve(reply);
        },
      };
      const giveUp = () => own.settle(null);
      const timer = setTimeout(giveUp, waitMs);
      signal?.addEventListener("abort", giveUp);
      pending = own;
      onSend?.();
      target.write(command).catch(giveUp);
    });
  }

  return {
    isOpen: () => running,
    path: () => path,
    open() {
      const closesBefore = closes;
      return changes(() => connect(() => closes === closesBefore));
    },
    close,
    transact: (command, waitMs = replyWaitMs, options = {}) =>
      exchanges(async () => {
        const reply = await send(command, waitMs, options);
        // A bootloader might carry a repeated command out twice.
        const resend = !reply && options.retry !== false && command[0] !== BOOT_REPORT;
        return resend ? send(command, waitMs, options) : reply;
      }),
  };
}
