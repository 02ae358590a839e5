import type { BoardApi } from "../../shared/channels.ts";

declare global {
  interface Window {
    /** The bridge to the host; missing where the page runs without one. */
    readonly api?: BoardApi;
  }
}
