/*
 * Opens the three meeting sheets in one shared frame, so that opening one closes whichever was
 * there. Every opening goes through one local function, which reports it to the host and chains
 * the host's closing call to the content's own.
 */
import type { BoardApi } from "../../../../shared/channels.ts";
import type { AppConfig } from "../../../../shared/config.ts";
import type { BoardRoster } from "../../writingBoards/roster.ts";
import { aboutSheet } from "./aboutSheet.ts";
import { devicesSheet } from "./devicesSheet.ts";
import { settingsSheet } from "./settingsSheet.ts";
import { createSheetFrame, type SheetContent } from "./sheet.ts";

interface SheetsHost {
  api: BoardApi;
  roster: BoardRoster;
  openAiModels(): void;
  onOpen(): void;
  onClose(): void;
  onSaved(config: AppConfig): void;
}

export function createMeetingSheets(host: SheetsHost): Record<"about" | "settings" | "devices", () => void> {
  const frame = createSheetFrame("sheet");

  function open(content: SheetContent): void {
    frame.open({
      ...content,
      closed() {
        content.closed?.();
        host.onClose();
      },
    });
    // The frame closes the sheet before it first, so on a change of sheets the host hears onClose
    // and then onOpen.
    host.onOpen();
  }

  return {
    about: () => open(aboutSheet()),
    async settings() {
      const config = await host.api.loadConfig().catch(() => undefined);
      // When the configuration can't be loaded nothing opens, and a sheet already open stays.
      if (config) open(settingsSheet(config, { ...host, close: frame.close }));
    },
    devices: () => open(devicesSheet(host.api, host.roster)),
  };
}
