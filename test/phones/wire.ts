// Reaches the services without a browser.

import { once } from "node:events";
import { connect, type Socket } from "node:net";
import { crc32, deflateSync } from "node:zlib";
import type { LinkResult } from "../../src/shared/phone.ts";

/** Links name this computer by its address on the network, which tests don't use. */
export function onLoopback(link: string): string {
  return Object.assign(new URL(link), { hostname: "127.0.0.1" }).href;
}

export function linkOf(result: LinkResult | undefined): string {
  if (!result?.ok) throw new Error(`No link: ${result?.reason}`);
  return onLoopback(result.url);
}

/** 0 when nobody answers. */
export const statusOf = (link: string, request?: RequestInit): Promise<number> =>
  fetch(onLoopback(link), request).then(
    (response) => response.arrayBuffer().then(() => response.status),
    () => 0,
  );

/** Another test's service may have taken the port since, and doesn't know the token. */
export const isDead = async (link: string): Promise<boolean> => [0, 404].includes(await statusOf(link));

export async function connectTo(link: string): Promise<Socket> {
  const socket = connect(Number(new URL(link).port), "127.0.0.1");
  await once(socket, "connect");
  return socket.on("error", () => {});
}

/** Sends the pieces as they are, and answers all that comes back until the host ends the connection. */
export async function exchange(link: string, ...pieces: (string | Uint8Array)[]): Promise<string> {
  const socket = await connectTo(link);
  const chunks: Buffer[] = [];
  socket.on("data", (chunk) => chunks.push(chunk));
  for (const piece of pieces) socket.write(piece);
  await new Promise((resolve) => socket.on("close", resolve));
  return Buffer.concat(chunks).toString();
}

/** A viewer of the live view that only listens. Its events are the packets, and "reset" and "ended". */
export async function watch(link: string, onEvent: (event: string) => void = () => {}) {
  const address = new URL(onLoopback(link));
  const leaving = new AbortController();
  const { body } = await fetch(`${address.origin}${address.pathname}/events`, { signal: leaving.signal });
  const events: string[] = [];
  async function read(): Promise<void> {
    let rest = "";
    for await (const text of body!.pipeThrough(new TextDecoderStream())) {
      const frames = (rest + text).split("\n\n");
      rest = frames.pop() ?? "";
      for (const frame of frames.filter((each) => !each.startsWith("event: alive"))) {
        const [name = "", ...data] = frame.split("\n").map((line) => line.replace(/^\w+: /, ""));
        const event = name === "payload" ? data.join("\n") : name;
        events.push(event);
        onEvent(event);
      }
    }
  }
  return { events, over: read().catch(() => {}), leave: () => leaving.abort() };
}

/** A PNG with one bit for each pixel, all of them black: a small file at any size. */
export function blackPng(width: number, height: number): Buffer {
  const number = (value: number) => Buffer.from(new Uint32Array([value]).buffer).reverse();
  function chunk(type: string, data: Buffer): Buffer {
    const named = Buffer.concat([Buffer.from(type), data]);
    return Buffer.concat([number(data.length), named, number(crc32(named))]);
  }
  return Buffer.concat([
    Buffer.from("\x89PNG\r\n\x1a\n", "latin1"),
    chunk("IHDR", Buffer.concat([number(width), number(height), Buffer.from([1, 0, 0, 0, 0])])),
    chunk("IDAT", deflateSync(Buffer.alloc(height * (1 + Math.ceil(width / 8))), { level: 1 })),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

/** A small file of a large grey JPEG that a decoder goes over as many times as it has scans. */
export function scannedJpeg(width: number, height: number, scans: number): Buffer {
  const size = Buffer.alloc(4);
  size.writeUInt16BE(height);
  size.writeUInt16BE(width, 2);
  const hex = (text: string) => Buffer.from(text.replaceAll(" ", ""), "hex");
  const onlyCode = `01 ${"00".repeat(15)} 00`;
  return Buffer.concat([
    hex(`ffd8 ffdb 0043 00 ${"01".repeat(64)} ffc2 0011 08`),
    size,
    hex(`03 011100 021100 031100 ffc4 0014 00 ${onlyCode}`),
    ...Array(scans).fill(hex("ffda 000c 03 0100 0200 0300 000000")),
    hex("ffd9"),
  ]);
}
