import { contextBridge, ipcRenderer } from "electron";
import { type Channel, channels } from "../shared/channels.ts";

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

const operations = Object.entries(channels).map(([name, channel]) => [name, operation(channel)]);
contextBridge.exposeInMainWorld("api", Object.fromEntries(operations));
