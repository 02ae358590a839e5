import { channels } from "../shared/channels.ts";
import { answer } from "./channels.ts";

// What the start and the windows ask of services that are still to come. Each service replaces its lines.

/** Until a service exists, pages hear that it is out of reach. */
export function registerLaterServices(): void {
  answer(channels.openDeviceTest, () => ({ ok: false, error: "unavailable" }));
}
