import { ipcRenderer } from "electron";

interface Channel {
  kind: "request" | "message" | "event";
  name: string;
}

interface ChannelTable {
  [member: string]: Channel | ChannelTable;
}

const isChannel = (entry: Channel | ChannelTable): entry is Channel => typeof entry.kind === "string";

/** Events reach the page without the message envelope, which would hand it the way to every channel. */
function subscribe(name: string, listener: (...payload: unknown[]) => void): () => void {
  const forward = (_event: unknown, ...payload: unknown[]) => listener(...payload);
  ipcRenderer.on(name, forward);
  return () => {
    ipcRenderer.removeListener(name, forward);
  };
}

function operation({ kind, name }: Channel) {
  switch (kind) {
    case "request":
      return (...args: unknown[]) => ipcRenderer.invoke(name, ...args);
    case "message":
      return (...args: unknown[]) => ipcRenderer.send(name, ...args);
    case "event":
      return (listener: (...payload: unknown[]) => void) => subscribe(name, listener);
  }
}

/** A table of channels, which may hold groups of them, with a function in the place of each. */
export const bridgeOf = (table: ChannelTable): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(table).map(([member, entry]) => [
      member,
      isChannel(entry) ? operation(entry) : bridgeOf(entry),
    ]),
  );
