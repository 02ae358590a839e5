import { notify } from "../ui/notice.ts";

/** A file, or what the last session left, couldn't be opened. */
export const tellOpenFailed = (): Promise<void> =>
  notify("message.open_fail", { title: "message.open_fail", mark: "error" });
