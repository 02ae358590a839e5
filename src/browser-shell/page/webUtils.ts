import type { IpcRenderer } from "electron";
import { filePathChannel } from "../messages.ts";
import type { Part } from "../part.ts";

/** Electron answers at once. Here only the debugging protocol knows, so preload scripts have to await the path. */
export function createWebUtils(ipcRenderer: Part<IpcRenderer>) {
  let lastId = 0;
  return {
    getPathForFile(file: File): Promise<string> | undefined {
      if (!(file instanceof File)) throw new TypeError("getPathForFile expected to receive a File object");
      lastId += 1;
      const name = `askedFile${lastId}`;
      Reflect.set(globalThis, name, file);
      return ipcRenderer
        .invoke?.(filePathChannel, name)
        .finally(() => Reflect.deleteProperty(globalThis, name));
    },
  };
}
