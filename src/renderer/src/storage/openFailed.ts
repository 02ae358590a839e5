import { notify } from "../ui/notice.ts";

/** A file, or what the last session left, couldn't be opened. */
export const tellOpenFailed = (tell: typeof notify = notify): Promise<void> =>
  tell("message.open_fail", { title: "message.open_fail", mark: "error" });
