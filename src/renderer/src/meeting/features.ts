import type { CreateFeature } from "./feature.ts";
import { createMeetingLive } from "./live/liveView.ts";
import { createMeetingShare } from "./share.ts";
import { createMeetingSign } from "./signatures/signatures.ts";

/** Built, and told of what happens, in this order. */
export const meetingFeatures: readonly CreateFeature[] = [
  createMeetingShare,
  createMeetingLive,
  createMeetingSign,
];
