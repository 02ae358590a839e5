import { createRequire } from "node:module";
import type { SimulatedHid } from "./simulatedHid.ts";

/**
 * Puts simulated boards in the place of the HID library, in a process that has not used it yet. The host loads the
 * library as always and finds these functions in it.
 */
export function installSimulatedHid({ devicesAsync, HIDAsync }: SimulatedHid): void {
  Object.assign(createRequire(import.meta.url)("node-hid"), { devicesAsync, HIDAsync });
}
