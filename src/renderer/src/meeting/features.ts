import { createMeetingExplain } from "./explain/explain.ts";
import type { CreateFeature } from "./feature.ts";
import { createMeetingLive } from "./live/liveView.ts";
import { createMeetingShare } from "./share.ts";
import { createMeetingAiModels } from "./sheets/modelSheet.ts";
import { createMeetingSign } from "./signatures/signatures.ts";
import { createMeetingTranscript } from "./transcript/transcript.ts";

/** Built, and told of what happens, in this order. */
export const meetingFeatures: readonly CreateFeature[] = [
  createMeetingShare,
  createMeetingLive,
  createMeetingSign,
  createMeetingTranscript,
  createMeetingExplain,
  createMeetingAiModels,
];
