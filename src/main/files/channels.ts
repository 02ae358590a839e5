import { join } from "node:path";
import { channels } from "../../shared/channels.ts";
import { answer, answerWindow } from "../channels.ts";
import { createBoardFiles } from "./boardFiles.ts";
import { fileDialogs, pickFolder } from "./dialogs.ts";
import { createMeetingSetup } from "./meetingSetup.ts";
import { createSnapshotStore } from "./snapshots.ts";

export interface FilesHost {
  userData: string;
  shareDirectory(): Promise<string>;
}

/** Everything that pages keep in files, except the settings. */
export function registerFiles({ userData, shareDirectory }: FilesHost): void {
  const boards = createBoardFiles({ dialogs: fileDialogs, shareDirectory });
  answerWindow(channels.pickSave, boards.pickSave);
  answer(channels.writeSave, boards.writeSave);
  answer(channels.cancelSave, boards.cancelSave);
  answerWindow(channels.openBoard, boards.openBoard);
  answer(channels.saveMeetingPdf, boards.saveMeetingPdf);
  answerWindow(channels.pickFolder, async (asker, current) =>
    pickFolder(asker, current.trim() || (await shareDirectory())),
  );

  const lesson = createSnapshotStore(join(userData, "classroom-session.json"));
  answer(channels.sessionPart, lesson.setPart);
  answer(channels.sessionSave, lesson.saveParts);
  answer(channels.sessionExists, lesson.exists);
  answer(channels.sessionLoad, lesson.load);
  answer(channels.sessionDelete, lesson.delete);

  const meeting = createSnapshotStore(join(userData, "meeting-session.json"));
  answer(channels.meetingSessionSave, meeting.save);
  answer(channels.meetingSessionLoad, meeting.load);
  answer(channels.meetingSessionDelete, meeting.delete);

  const setup = createMeetingSetup(join(userData, "meeting-setup.json"));
  answer(channels.loadPreviewWidth, setup.previewWidth);
  answer(channels.savePreviewWidth, setup.savePreviewWidth);
}
