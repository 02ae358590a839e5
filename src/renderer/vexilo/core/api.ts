import type { VexiloApi } from "../../../shared/vexilo/channels.ts";

const done = async () => {};
const cancelled = async () => null;
const neverHeard = () => () => {};
const noWindow = () => Promise.reject(new Error("no host"));

/** Lets a page load and lay out without a host. */
const withoutHost = {
  minimize: done,
  close: done,
  toggleWorkArea: done,
  dragWindow: done,
  enterOverlayFullscreen: done,
  leaveOverlayFullscreen: done,
  openDrawWindow: noWindow,
  closeDrawWindow: done,
  openCalibOverlayWindow: noWindow,
  closeCalibOverlayWindow: done,
  onCalibClosed: neverHeard,
  onDrawClosed: neverHeard,
  openFile: cancelled,
  saveFile: cancelled,
  saveText: async () => ({ ok: false, error: "cancelled" }) as const,
};

/** Missing without a host, and in tests of page logic, which have no window either. */
const bridge: VexiloApi | undefined = typeof window === "undefined" ? undefined : window.vexilo;

/** The window operations are always there; a group is asked as `api.setup?.get()`. */
export const api: Pick<VexiloApi, keyof typeof withoutHost> & Partial<VexiloApi> = bridge ?? withoutHost;
