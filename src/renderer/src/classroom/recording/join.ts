/*
 * Ties screen recording to the classroom page: a command toggles it, the menu shows its state, and
 * an exit lets it finish.
 */
import type { ClassroomPage } from "../feature.ts";
import type { MoreMenu } from "../menus/moreMenu.ts";
import { createRecording } from "./screenRecording.ts";

export function joinRecording(page: ClassroomPage, moreMenu: MoreMenu): void {
  const recording = createRecording({ api: page.api, setActive: (on) => moreMenu.setActive("record", on) });
  page.add({ commands: { record: recording.toggle }, beforeExit: recording.finishForExit });
}
