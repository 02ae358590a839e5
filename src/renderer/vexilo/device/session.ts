// The test window's view of the host's one link to a frame.

import type { ConnectResult, DeviceEntry, DeviceState } from "../../../shared/vexilo/device.ts";
import { api } from "../core/api.ts";
import { hooks } from "../core/hooks.ts";
import { state } from "../core/state.ts";
import { applyConnection } from "./connection.ts";
import { highlightKey, takeReport } from "./reports.ts";

/**
 * The answer when the host offers no device interface, so callers get a result instead of
 * undefined.
 */
const noInterface: ConnectResult = { ok: false, device: null, error: "none" };
let started = false;

type KnownState = Omit<DeviceState, "devices"> & { devices: DeviceEntry[] };

/**
 * Connected without a device counts as not connected, and the device then becomes an empty object,
 * so its path is undefined. The old path is read first, because only a changed path clears the lit
 * key and calls `onFrameChanged`. `applyConnection` runs each time, after the state is complete.
 */
function takeState({ connected, device, devices }: KnownState): void {
  const pathBefore = state.device.path;
  state.connected = connected && device !== null;
  state.device = (connected && device) || {};
  state.devices = devices;
  if (state.device.path !== pathBefore) {
    highlightKey(-1);
    hooks.call("onFrameChanged", state.connected);
  }
  applyConnection();
}

/** Asks for the state instead of waiting for its event, so that the page is current when the request settles. */
async function settled<Answer>(request: Promise<Answer> | undefined): Promise<Answer | undefined> {
  const answer = await request;
  // Without a device interface the state falls back to disconnected, but the known list is kept.
  takeState((await api.device?.getState()) ?? { connected: false, device: null, devices: state.devices });
  return answer;
}

export function startDeviceSession(): void {
  // A second call would subscribe again, and each printed line would be logged twice.
  if (started) return;
  started = true;
  api.device?.onChanged(takeState);
  api.device?.onReport((report) => takeReport(report));
  applyConnection();
}

/**
 * Renews only the list; the connected frame stays as it was.
 */
export async function listDevices(): Promise<DeviceEntry[]> {
  state.devices = (await api.device?.list()) ?? [];
  applyConnection();
  return state.devices;
}

export const redetect = async (): Promise<ConnectResult> =>
  (await settled(api.device?.redetect())) ?? noInterface;

export const connectByPath = async (path: string): Promise<ConnectResult> =>
  (await settled(api.device?.connect(path))) ?? noInterface;
