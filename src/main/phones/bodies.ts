import type { Socket } from "node:net";

/** Gathers so many bytes after the head; null when the connection ends before. To be called without waiting. */
export type ReadBody = (length: number) => Promise<Buffer | null>;

/** A body is kept until it is answered; so many bytes at once, by what the phones declare. The others wait in line. */
const maxBytes = 256 * 2 ** 20;
/** Texts and signatures always find room. */
const smallBytes = 2 ** 16;
const patienceMs = 10_000;

/** Node would read megabytes from each connection in one go, and with many phones the pens would wait for that. */
function breathe(socket: Socket): void {
  socket.pause();
  setImmediate(() => socket.resume());
}

function gather(socket: Socket, begun: Buffer, length: number): Promise<Buffer | null> {
  // The system gives it memory only as it is filled, so a false length costs nothing.
  const body = Buffer.allocUnsafe(length);
  let filled = 0;
  return new Promise((resolve) => {
    function take(chunk: Buffer): void {
      filled += chunk.copy(body, filled);
      if (filled === length) settle(body);
      else breathe(socket);
    }
    const broken = () => settle(null);
    function settle(whole: Buffer | null): void {
      socket.off("data", take).off("end", broken).off("close", broken);
      resolve(whole);
    }
    socket.on("data", take).on("end", broken).on("close", broken);
    take(begun);
  });
}

/** What belongs to one request. */
interface Body {
  read: ReadBody;
  /** To be called once the request is answered. */
  drop(): void;
}

/** The bodies of a service's requests, let in as they come. */
export function createBodies(): (socket: Socket, begun: Buffer) => Body {
  const line: { length: number; enter(): void }[] = [];
  /** With the bytes that each had sent when it was last looked at. */
  const senders = new Map<Socket, number>();
  let held = 0;
  let watch: NodeJS.Timeout | undefined;

  function admit(): void {
    for (let next = line[0]; next && held + next.length <= maxBytes; next = line[0]) {
      line.shift();
      held += next.length;
      next.enter();
    }
    if (line.length > 0) {
      watch ??= setInterval(cutSilent, patienceMs).unref();
    } else {
      clearInterval(watch);
      watch = undefined;
    }
  }

  /** While others wait, nobody keeps room without using it. */
  function cutSilent(): void {
    for (const [socket, before] of senders) {
      if (socket.bytesRead === before) socket.destroy();
      else senders.set(socket, socket.bytesRead);
    }
  }

  return (socket, begun) => {
    let room = 0;

    async function findRoom(length: number): Promise<void> {
      socket.pause();
      await new Promise<void>((enter) => {
        line.push({ length, enter });
        admit();
      });
      room = length;
      socket.resume();
    }

    return {
      async read(length) {
        if (length > smallBytes) await findRoom(length);
        if (socket.destroyed) return null;
        senders.set(socket, 0);
        const body = await gather(socket, begun, length);
        senders.delete(socket);
        return body;
      },
      drop() {
        held -= room;
        admit();
      },
    };
  };
}
