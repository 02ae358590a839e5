import { startMeeting } from "./meeting/start.ts";
import { withoutHost } from "./withoutHost.ts";

void startMeeting(window.api ?? withoutHost());
