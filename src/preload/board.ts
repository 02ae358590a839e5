import { contextBridge } from "electron";
import { channels } from "../shared/channels.ts";
import { bridgeOf } from "./bridge.ts";

contextBridge.exposeInMainWorld("api", bridgeOf(channels));
