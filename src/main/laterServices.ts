import { channels } from "../shared/channels.ts";
import { answer } from "./channels.ts";

// What the start and the windows ask of services that are still to come. Each service replaces its lines.

const nothing = () => {};

/** Until a service exists, pages hear that it is out of reach. */
export function registerLaterServices(): void {
  answer(channels.shareStart, () => ({ ok: false, reason: "unreachable" }));
  answer(channels.shareProbe, () => "unreachable");
  answer(channels.lanAddress, () => null);
  answer(channels.shareStop, nothing);
  answer(channels.shareWriteFile, () => null);
  answer(channels.shareRemoveFile, nothing);
  answer(channels.liveStart, () => ({ ok: false, reason: "unreachable" }));
  answer(channels.livePublish, nothing);
  answer(channels.liveStop, nothing);
  answer(channels.signStart, () => ({ ok: false, reason: "unreachable" }));
  answer(channels.signStop, nothing);
  answer(channels.uploadStart, () => ({ ok: false, reason: "lan" }));
  answer(channels.uploadStop, nothing);
  answer(channels.uploadOpenFolder, nothing);

  answer(channels.openDeviceTest, () => ({ ok: false, error: "unavailable" }));
}
