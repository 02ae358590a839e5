import type { Socket } from "node:net";

/** Anybody can connect and stay silent, and each connection takes a handle of those that the work is stored with. */
export const maxConnections = 1024;

interface Guest {
  socket: Socket;
  /** A whole class has one if it is behind a router. */
  address: string | undefined;
  asked: boolean;
}

/** The connections of a server. When there are too many, whoever comes gets in and one that was silent goes. */
export function createCrowd() {
  /** Whoever has been silent longest comes first. */
  const guests = new Set<Guest>();

  /** Who holds the most connections loses one, and first those that were never used. */
  function makeRoom(): void {
    const held = new Map<string | undefined, Guest[]>();
    for (const guest of guests) {
      const neighbours = held.get(guest.address);
      if (neighbours) neighbours.push(guest);
      else held.set(guest.address, [guest]);
    }
    const most = [...held.values()].reduce((most, each) => (each.length > most.length ? each : most));
    const leaving = most.find(({ asked }) => !asked) ?? most[0]!;
    guests.delete(leaving);
    leaving.socket.destroy();
  }

  return {
    /** Answers what is to be called once the connection has asked for something. */
    enter(socket: Socket): () => void {
      if (guests.size >= maxConnections) makeRoom();
      const guest: Guest = { socket, address: socket.remoteAddress, asked: false };
      guests.add(guest);
      socket.on("close", () => guests.delete(guest));
      return () => {
        guest.asked = true;
        if (guests.delete(guest)) guests.add(guest);
      };
    },
  };
}
