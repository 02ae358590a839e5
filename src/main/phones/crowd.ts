import type { Socket } from "node:net";

/** Anybody can connect and stay silent, and each connection takes a handle of those that the work is stored with. */
export const maxConnections = 1024;
/** So many may have only just come, and are about to ask. */
const newcomers = 128;

interface Guest {
  socket: Socket;
  address: string | undefined;
  hasAsked: boolean;
}

/**
 * The connections of a server. Whoever comes gets in; when there are too many, one goes of the address that has most.
 * An address has no limit of its own, since a whole class may share one behind its router.
 */
export function createCrowd() {
  /** In the order in which they were last heard. */
  const guests = new Set<Guest>();

  function makeRoom(): void {
    const neighbours = new Map<string | undefined, Guest[]>();
    let most: Guest[] = [];
    for (const guest of guests) {
      const those = neighbours.get(guest.address) ?? [];
      neighbours.set(guest.address, those);
      those.push(guest);
      if (those.length > most.length) most = those;
    }
    // Viewers have asked once and listen from then on.
    const silent = most.filter(({ hasAsked }) => !hasAsked);
    const [leaving] = silent.length > newcomers ? silent : most;
    if (!leaving) return;
    guests.delete(leaving);
    leaving.socket.destroy();
  }

  return {
    /** Answers what is to be called once the connection has asked for something. */
    enter(socket: Socket): () => void {
      if (guests.size >= maxConnections) makeRoom();
      const guest: Guest = { socket, address: socket.remoteAddress, hasAsked: false };
      guests.add(guest);
      socket.on("close", () => guests.delete(guest));
      return () => {
        guest.hasAsked = true;
        if (guests.delete(guest)) guests.add(guest);
      };
    },
  };
}
