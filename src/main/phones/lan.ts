import { randomBytes } from "node:crypto";
import { once } from "node:events";
import type { Server, Socket } from "node:net";
import { doneBefore } from "../waits.ts";

/** The local network as the services see it. */
export interface Lan {
  address(): string | null;
  ensureFirewall(): Promise<void>;
}

interface LanService {
  /** For the console. */
  name: string;
  firstPort: number;
  lastPort?: number;
  /** Whether another port is worth trying after this failure; after any when not given. */
  triesNext?(failure: NodeJS.ErrnoException): boolean;
  /** The link's path for a fresh token. */
  path(token: string): string;
  server(path: string): Server;
}

export interface LanServer {
  address: string;
  url: string;
  /** Cuts off every connection too. */
  close(): Promise<void>;
}

/** The end of the range that the firewall rule opens. */
const lastOpenPort = 17910;

/** Opens a service's server at the first free port of its range. */
export async function openLan(
  lan: Lan,
  turn: AbortSignal,
  service: LanService,
): Promise<LanServer | "offline" | "lan"> {
  const address = lan.address();
  if (!address) return "offline";
  await doneBefore(turn, lan.ensureFirewall());

  const path = service.path(randomBytes(8).toString("hex"));
  let failure: unknown;
  for (let port = service.firstPort; port <= (service.lastPort ?? lastOpenPort); port++) {
    if (turn.aborted) return "lan";
    try {
      return {
        address,
        url: `http://${address}:${port}${path}`,
        close: await listen(service.server(path), port),
      };
    } catch (error) {
      failure = error;
      if (service.triesNext?.(error as NodeJS.ErrnoException) === false) break;
    }
  }
  console.error(`[${service.name}] lan`, failure);
  return "lan";
}

async function listen(server: Server, port: number): Promise<LanServer["close"]> {
  const connections = new Set<Socket>();
  server.on("connection", (socket) => {
    connections.add(socket);
    socket.on("close", () => connections.delete(socket));
  });
  await once(server.listen(port, "0.0.0.0"), "listening");
  // Such as a connection that could not be accepted; the others go on.
  server.on("error", () => {});

  return async () => {
    const closed = new Promise((resolve) => server.close(resolve));
    for (const socket of connections) socket.destroy();
    await closed;
  };
}
