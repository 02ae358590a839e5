import { join } from "node:path";
import { app } from "electron";
import { channels } from "../../shared/channels.ts";
import { asText } from "../../shared/json.ts";
import { answer, answerWindow } from "../channels.ts";
import type { Host } from "../service.ts";
import { createBoardFiles } from "./boardFiles.ts";
import { createSystemDialogs } from "./dialogs.ts";
import { indentJson } from "./indentJson.ts";
import { endWithoutDrives, lastCalls } from "./lastCalls.ts";
import { createMeetingSetup } from "./meetingSetup.ts";
import { dropUnfinished, sweepOwnFolder } from "./replaceFile.ts";
import { createSnapshotStore } from "./snapshots.ts";
import { createTextParts } from "./textParts.ts";

/** Everything that pages keep in files, except the settings. */
export function registerFiles({ edition, config: { shareDirectory, nearDirectory }, add, tell }: Host): void {
  const userData = app.getPath("userData");
  void sweepOwnFolder(userData);
  add({
    async close() {
      dropUnfinished();
      await lastCalls();
    },
  });
  process.on("exit", endWithoutDrives);
  const dialogs = createSystemDialogs((open) => tell("onDialog", open));
  const boards = createBoardFiles({ dialogs, shareDirectory, nearDirectory });
  const parts = createTextParts();
  answer(channels.boardParts, parts.add);
  answerWindow(channels.pickSave, boards.pickSave);
  answer(channels.writeSave, boards.writeSave);
  answer(channels.writeParts, (path, keys) => boards.writeSave(path, indentJson(parts.take(keys))));
  answer(channels.cancelSave, boards.cancelSave);
  answerWindow(channels.openBoard, boards.openBoard);
  answer(channels.openedNext, boards.openedNext);
  answer(channels.saveMeetingPdf, boards.saveMeetingPdf);
  answerWindow(channels.pickFolder, async (asker, current) =>
    dialogs.folder(asker, asText(current).trim() || (await nearDirectory())),
  );

  const sessionFile = edition.meeting ? "meeting-session.json" : "classroom-session.json";
  const session = createSnapshotStore(join(userData, sessionFile), parts);
  answer(channels.sessionSave, session.saveParts);
  answer(channels.sessionExists, session.exists);
  answer(channels.sessionLoad, session.load);
  answer(channels.sessionNext, session.next);
  answer(channels.sessionSetAside, session.setAside);
  answer(channels.sessionDelete, session.delete);

  const setup = createMeetingSetup(join(userData, "meeting-setup.json"));
  answer(channels.loadPreviewWidth, setup.previewWidth);
  answer(channels.savePreviewWidth, setup.savePreviewWidth);
}
