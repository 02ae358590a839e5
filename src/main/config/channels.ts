/*
 * Answers pages that load or save settings. Both paths recolour the page windows once the store is
 * done, so a save that fails changes no window.
 */
import { channels } from "../../shared/channels.ts";
import type { AppConfig } from "../../shared/config.ts";
import { answer } from "../channels.ts";
import { colorPageWindows } from "../pageWindows.ts";
import type { ConfigStore } from "./store.ts";

export function registerConfig(store: ConfigStore): void {
  const show = (config: AppConfig): AppConfig => {
    colorPageWindows(config.boardColor);
    return config;
  };
  answer(channels.loadConfig, async () => show(await store.load()));
  answer(channels.saveConfig, async (patch) => show(await store.save(patch)));
}
