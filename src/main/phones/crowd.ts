import type { Socket } from "node:net";

/** Anybody can connect and stay silent, and each connection takes a handle of those that the work is stored with. */
export const maxConnections = 1024;
/** A whole class may have one address, behind its router. */
export const maxConnectionsOfOne = 128;

interface Guest {
  socket: Socket;
  address: string | undefined;
  hasAsked: boolean;
}

/** The connections of a server. Whoever comes gets in; when there are too many, the one that was silent longest goes. */
export function createCrowd() {
  /** In the order in which they were last heard. */
  const guests = new Set<Guest>();

  /** Viewers have asked once and listen from then on. */
  function dropSilent(crowd: Guest[]): void {
    const leaving = crowd.find(({ hasAsked }) => !hasAsked) ?? crowd[0];
    if (!leaving) return;
    guests.delete(leaving);
    leaving.socket.destroy();
  }

  return {
    /** Answers what is to be called once the connection has asked for something. */
    enter(socket: Socket): () => void {
      const address = socket.remoteAddress;
      const neighbours = [...guests].filter((guest) => guest.address === address);
      if (neighbours.length >= maxConnectionsOfOne) dropSilent(neighbours);
      else if (guests.size >= maxConnections) dropSilent([...guests]);

      const guest: Guest = { socket, address, hasAsked: false };
      guests.add(guest);
      socket.on("close", () => guests.delete(guest));
      return () => {
        guest.hasAsked = true;
        if (guests.delete(guest)) guests.add(guest);
      };
    },
  };
}
