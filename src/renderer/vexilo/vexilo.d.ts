import type { VexiloApi } from "../../shared/vexilo/channels.ts";

declare global {
  interface Window {
    /** The test tool's bridge to the host; missing where the page runs without one. */
    readonly vexilo?: VexiloApi;
  }
}
