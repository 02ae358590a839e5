import type { HotkeyActions } from "../../../shared/vexilo/hotkeys.ts";
import { api } from "../core/api.ts";
import { t } from "../core/texts.ts";
import { alertBox } from "../ui/layers.ts";

/** The host's answer; null when the request itself failed, as it does over a file. */
export async function request<Action extends keyof HotkeyActions>(
  action: Action,
  ...payload: Parameters<HotkeyActions[Action]>
): Promise<ReturnType<HotkeyActions[Action]> | null> {
  try {
    return (await api.hotkey?.set(action, ...payload)) ?? null;
  } catch (error) {
    console.warn(`[hotkey] ${action} failed`, error);
    return null;
  }
}

/** Whether the frame took it; the person is told when it didn't. Without a host only the page's state counts. */
export async function write<Action extends "apply" | "setCodes" | "setActions">(
  action: Action,
  ...payload: Parameters<HotkeyActions[Action]>
): Promise<boolean> {
  if (!api.hotkey || (await request(action, ...payload))?.ok) return true;
  alertBox(t("vexilo.adv.connect_retry"));
  return false;
}
