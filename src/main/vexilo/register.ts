import { channels } from "../../shared/channels.ts";
import { answer } from "../channels.ts";
import { createSystemDialogs } from "../files/dialogs.ts";
import { nodeHid } from "../hid/library.ts";
import { pushToPages } from "../pageWindows.ts";
import type { Host } from "../service.ts";
import { answerToolPages } from "./channels.ts";
import { createFrames } from "./device/listing.ts";
import { createDeviceService } from "./deviceService.ts";
import { createHandover } from "./handover.ts";
import { displayOf } from "./placing.ts";
import { createSimulator } from "./simulator/simulator.ts";
import { isHidSimEnabled } from "./simulator/switches.ts";
import { createToolWindows } from "./windows.ts";

/** The test tool for touch frames, which a board's page may open. */
export function registerVexilo({ edition, board, boards, quitting, add, tell }: Host): void {
  const service = createDeviceService(
    createFrames(nodeHid, process.platform),
    createSimulator(isHidSimEnabled),
  );
  const windows = createToolWindows(edition);
  const { openDeviceTestWindow, shutdownVexilo } = createHandover({
    boards,
    service,
    quitting,
    focusTestWindow: windows.focusTestWindow,
    workArea: () => displayOf(board.loadedWindow()).workArea,
    openTestWindow: windows.openTestWindow,
    showWrite: windows.showWrite,
    closeTestWindow: windows.closeTestWindow,
    destroyWindows: windows.destroyAll,
    enterDesktop: board.showDesktop,
    leaveDesktop: board.requestLeaveDesktop,
    onBoardsBack: (snapshot) => pushToPages(channels.onBoardsChanged, snapshot),
  });

  answer(channels.openDeviceTest, openDeviceTestWindow);
  answerToolPages(
    windows,
    service,
    createSystemDialogs((open) => tell("onDialog", open)),
  );
  add({
    onConfig: ({ language }) => windows.broadcastVexiloLanguage(language),
    // A frame whose firmware is half written has none.
    finish: shutdownVexilo,
    stop: shutdownVexilo,
  });
}
