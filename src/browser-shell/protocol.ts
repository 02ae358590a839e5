/*
 * Turns Chromium's debugging protocol into promises and events. A command gets the next number and
 * waits in a table until a message with that number settles it; a message without a number is an
 * event and goes to the listeners of its session and method. All sessions share one pair of pipes,
 * one count and both tables, so a session is no more than an id that goes along with its commands.
 */
import type { Readable, Writable } from "node:stream";
import type { Protocol } from "../../node_modules/playwright-core/types/protocol.d.ts";

export type { Protocol };

type Listener = (payload: never) => void;

/** Commands to one page of Chromium, or to the browser itself, by its debugging protocol. */
export interface ProtocolSession {
  send<Method extends keyof Protocol.CommandParameters>(
    method: Method,
    params?: Protocol.CommandParameters[Method],
  ): Promise<Protocol.CommandReturnValues[Method]>;
  on<Event extends keyof Protocol.Events>(
    event: Event,
    listener: (payload: Protocol.Events[Event]) => void,
  ): void;
}

export interface ProtocolConnection extends ProtocolSession {
  session(id: string): ProtocolSession;
}

interface Message {
  id?: number;
  method?: string;
  sessionId?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

interface Waiting {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** Speaks over the two pipes that Chromium opens with --remote-debugging-pipe; a zero byte ends each message. */
export function connectProtocol(output: Writable, input: Readable): ProtocolConnection {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Listener[]>();
  let lastId = 0;
  let chunks: Buffer[] = [];
  let closed = false;

  function receive(message: Message): void {
    if (message.id === undefined) {
      const heard = listeners.get(`${message.sessionId ?? ""} ${message.method}`) ?? [];
      for (const listener of heard) listener(message.params as never);
      return;
    }
    const asked = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.error) asked?.reject(new Error(message.error.message));
    else asked?.resolve(message.result);
  }

  input.on("data", (data: Buffer) => {
    let start = 0;
    // One chunk can hold several messages or only a part of one: of "{}\0{" the loop receives
    // "{}", and the lone brace waits in chunks for more data. Bytes are joined before they become
    // text, so a character split between two chunks stays whole.
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      chunks.push(data.subarray(start, end));
      const text = Buffer.concat(chunks).toString();
      chunks = [];
      start = end + 1;
      receive(JSON.parse(text));
    }
    if (start < data.length) chunks.push(data.subarray(start));
  });
  input.on("close", () => {
    closed = true;
    for (const { reject } of waiting.values()) reject(new Error("Chromium has ended"));
    waiting.clear();
  });
  // Writing to a Chromium that has just ended is no fault of the program.
  output.on("error", () => {});

  const session = (sessionId?: string): ProtocolSession => ({
    send: (method, params) =>
      new Promise((resolve, reject) => {
        // A throw in here rejects the promise, so a command sent after the end fails at once and
        // doesn't wait for an answer that can't come.
        if (closed) throw new Error("Chromium has ended");
        lastId += 1;
        // The protocol's table tells which result belongs to which method.
        waiting.set(lastId, { resolve: resolve as (result: unknown) => void, reject });
        output.write(`${JSON.stringify({ id: lastId, method, params, sessionId })}\0`);
      }),
    on(event, listener) {
      const key = `${sessionId ?? ""} ${event}`;
      // The list is replaced and not extended, so a listener added while an event is being told
      // isn't called for that same event.
      listeners.set(key, [...(listeners.get(key) ?? []), listener as Listener]);
    },
  });
  return { ...session(), session };
}
