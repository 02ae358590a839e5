import type { Socket } from "node:net";

/** Gathers so many bytes after the head; null when the connection ends before. To be called without waiting. */
export type ReadBody = (length: number) => Promise<Buffer | null>;

/** A body is kept until it is answered; so many bytes at once, by what the phones declare. The others wait in line. */
const maxBytes = 256 * 2 ** 20;
/** Texts and signatures always find room. */
const smallBytes = 2 ** 16;
const patienceMs = 10_000;
/** A link ends long before a phone that needs more of them. */
const patientLooks = 60;

/** Node would read megabytes from each connection in one go, and with many phones the pens would wait for that. */
function breathe(socket: Socket): void {
  socket.pause();
  setImmediate(() => socket.resume());
}

function gather(
  socket: Socket,
  begun: Buffer,
  length: number,
  heard: (missing: number) => void,
): Promise<Buffer | null> {
  // The system gives it memory only as it is filled, so a false length costs nothing.
  const body = Buffer.allocUnsafe(length);
  let filled = 0;
  return new Promise((resolve) => {
    function take(chunk: Buffer): void {
      filled += chunk.copy(body, filled);
      heard(length - filled);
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

/** A body that takes room, or waits for it. */
interface Large {
  socket: Socket;
  address: string | undefined;
  length: number;
  /** Bytes that are still to come, and how many there were when it was last looked at. */
  missing: number;
  before: number;
  enter(): void;
}

/** The bodies of a service's requests, let in as they come. */
export function createBodies(): (socket: Socket, begun: Buffer) => Body {
  const line = new Set<Large>();
  const inside = new Set<Large>();
  let watch: NodeJS.Timeout | undefined;

  /** Whose address holds least comes first, so that nobody's many requests keep the others out. */
  function nextInLine(): Large | undefined {
    const held = new Map<string | undefined, number>();
    let free = maxBytes;
    for (const { address, length } of inside) {
      held.set(address, (held.get(address) ?? 0) + length);
      free -= length;
    }
    let next: Large | undefined;
    for (const body of line) {
      if (body.socket.destroyed) {
        line.delete(body);
        body.enter();
      } else if (!next || (held.get(body.address) ?? 0) < (held.get(next.address) ?? 0)) {
        next = body;
      }
    }
    return next && next.length <= free ? next : undefined;
  }

  function admit(): void {
    for (let next = nextInLine(); next; next = nextInLine()) {
      line.delete(next);
      inside.add(next);
      next.enter();
    }
    if (line.size > 0) {
      watch ??= setInterval(cutSlow, patienceMs).unref();
    } else {
      clearInterval(watch);
      watch = undefined;
    }
  }

  /** While others wait, nobody keeps room with a few bytes now and then. */
  function cutSlow(): void {
    for (const body of inside) {
      if (body.missing > (body.before - body.missing) * patientLooks) body.socket.destroy();
      body.before = body.missing;
    }
  }

  return (socket, begun) => {
    let large: Large | undefined;

    async function findRoom(length: number): Promise<void> {
      socket.pause();
      await new Promise<void>((enter) => {
        const address = socket.remoteAddress;
        large = { socket, address, length, missing: length, before: Infinity, enter };
        line.add(large);
        admit();
      });
      socket.resume();
    }

    return {
      async read(length) {
        if (length > smallBytes) await findRoom(length);
        if (socket.destroyed) return null;
        return gather(socket, begun, length, (missing) => {
          if (large) large.missing = missing;
        });
      },
      drop() {
        if (large && inside.delete(large)) admit();
      },
    };
  };
}
