import type { BoardPoint } from "../../shared/boards.ts";
import { createJobQueue } from "../../shared/jobQueue.ts";
import type { HidAccess, HidDevice } from "./library.ts";
import { createParser, type Outline } from "./parser.ts";

const replyWaitMs = 1200;

interface LinkEvents {
  frame(points: BoardPoint[]): void;
  shortcut(action: number): void;
  outline(outline: Outline): void;
  /** The board was lost; never told of a link that its owner closed. */
  gone(): void;
}

/** The host's connection to one board. A lost or closed link is replaced by a new one, never reopened. */
export interface BoardLink {
  isOpen(): boolean;
  open(): Promise<boolean>;
  /** Done once the device is released, also when it was still opening. */
  close(): Promise<void>;
  setAcceptInput(on: boolean): void;
  /** Writes a command after all earlier ones were settled; answers the board's reply or none. */
  transact(command: Buffer, waitMs?: number): Promise<Uint8Array | null>;
}

/** True for the reply that belongs to the command and carries its information. */
export const repliesTo = (command: Uint8Array, reply: Uint8Array) =>
  reply[0] === command[0] && reply[1] === command[1] && reply[2] === ((command[2]! + 0x80) & 0xff);

/** A reply without information that acknowledges whatever was sent last. */
const acknowledges = (reply: Uint8Array) => reply[0] === 0xfd && reply[1] === 0xfe && reply[2] === 0x81;

interface PendingCommand {
  command: Uint8Array;
  settle(reply: Uint8Array | null): void;
}

export function createHidLink(hid: HidAccess, path: string, events: LinkEvents): BoardLink {
  const parser = createParser();
  const inTurn = createJobQueue();
  let device: HidDevice | null = null;
  let opening: Promise<boolean> | null = null;
  let retired = false;
  let accepting = false;
  let pending: PendingCommand | null = null;

  function receive(raw: Uint8Array) {
    const result = parser.push(raw);
    if (result.kind === "ack") {
      const { report } = result;
      if (pending && (repliesTo(pending.command, report) || acknowledges(report))) pending.settle(report);
      return;
    }
    if (!accepting) return;
    if (result.kind === "frame") events.frame(result.points);
    else if (result.kind === "hull") events.outline(result.outline);
    else if (result.kind === "shortcut" && result.action !== null) events.shortcut(result.action);
  }

  /** Takes the device out of use and answers the waiting command. */
  function release(): HidDevice | null {
    const held = device;
    device = null;
    accepting = false;
    parser.reset();
    pending?.settle(null);
    return held;
  }

  const closeQuietly = (held: HidDevice | null) => held?.close().catch(() => {});

  async function connect(): Promise<boolean> {
    let opened: HidDevice;
    try {
      opened = await hid.open(path);
    } catch {
      return false;
    }
    if (retired) {
      await closeQuietly(opened);
      return false;
    }
    device = opened;
    opened.read(
      (raw) => {
        if (device !== opened) return;
        try {
          receive(raw);
        } catch (error) {
          // The library would take it for a failure of the device.
          console.error("[hid] board input:", error);
        }
      },
      (message) => {
        if (device !== opened) return;
        console.warn("[hid] device error:", path, message);
        closeQuietly(release());
        events.gone();
      },
    );
    return true;
  }

  function exchange(command: Buffer, waitMs: number): Promise<Uint8Array | null> {
    const target = device;
    if (!target) return Promise.resolve(null);
    return new Promise((resolve) => {
      const own: PendingCommand = {
        command,
        settle(reply) {
          if (pending !== own) return;
          pending = null;
          clearTimeout(timer);
          resolve(reply);
        },
      };
      const timer = setTimeout(() => own.settle(null), waitMs);
      pending = own;
      target.write(command).catch(() => own.settle(null));
    });
  }

  return {
    isOpen: () => device !== null,
    async open() {
      if (device) return true;
      opening ??= connect().finally(() => {
        opening = null;
      });
      return opening;
    },
    async close() {
      retired = true;
      const held = release();
      await opening;
      await closeQuietly(held);
    },
    setAcceptInput(on) {
      const next = on && device !== null;
      if (next === accepting) return;
      accepting = next;
      parser.reset();
    },
    transact: (command, waitMs = replyWaitMs) => inTurn(() => exchange(command, waitMs)),
  };
}
