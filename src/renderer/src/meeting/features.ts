import type { CreateFeature } from "./feature.ts";
import { createMeetingShare } from "./share.ts";

/** Built, and told of what happens, in this order. */
export const meetingFeatures: readonly CreateFeature[] = [createMeetingShare];
