import { contextBridge, ipcRenderer, webUtils } from "electron";
import { vexiloChannels } from "../shared/vexilo/channels.ts";
import { bridgeOf } from "./bridge.ts";

contextBridge.exposeInMainWorld("vexilo", {
  ...bridgeOf(vexiloChannels),
  t: (key: string, ...args: unknown[]) => ipcRenderer.invoke(vexiloChannels.t.name, key, args),
  pathForFile: async (file: File) => webUtils.getPathForFile(file),
});
