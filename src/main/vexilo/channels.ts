import type { BrowserWindow } from "electron";
import type { RequestChannel } from "../../shared/channelKinds.ts";
import { vexiloChannels } from "../../shared/vexilo/channels.ts";
import type { SaveFileOptions } from "../../shared/vexilo/windows.ts";
import { answerWindow } from "../channels.ts";
import type { SystemDialogs } from "../files/dialogs.ts";
import { replaceChosenFile } from "../files/replaceFile.ts";
import { currentLanguage, text, textsWithPrefix } from "../texts.ts";
import type { DeviceService } from "./deviceService.ts";
import { repairDrivers } from "./driveRepair.ts";
import type { ToolWindows } from "./windows.ts";

/** Answers the tool's pages, and no other page of the program. */
export function answerToolPages(windows: ToolWindows, service: DeviceService, dialogs: SystemDialogs): void {
  function answerFor<Args extends unknown[], Result>(
    channel: RequestChannel<Args, Result>,
    handler: NoInfer<(window: BrowserWindow, ...args: Args) => Result | Promise<Result>>,
  ): void {
    answerWindow(channel, (window, ...args) => {
      if (!window || !windows.isToolWindow(window)) throw new Error("foreign page");
      return handler(window, ...args);
    });
  }
  const answer = <Args extends unknown[], Result>(
    channel: RequestChannel<Args, Result>,
    handler: NoInfer<(...args: Args) => Result | Promise<Result>>,
  ) => answerFor(channel, (_window, ...args) => handler(...args));

  const { device, column, setup, calib, hotkey, firm, analysis, ...own } = vexiloChannels;

  answerFor(own.minimize, (window) => window.minimize());
  answerFor(own.close, (window) => {
    windows.closeDrawWindow();
    windows.closeCalibOverlayWindow();
    if (!window.isDestroyed()) window.close();
  });
  answerFor(own.toggleWorkArea, windows.toggleWorkArea);
  answerFor(own.dragWindow, windows.dragWindow);
  answerFor(own.enterOverlayFullscreen, windows.enterOverlayFullscreen);
  answerFor(own.leaveOverlayFullscreen, windows.leaveOverlayFullscreen);
  answer(own.openDrawWindow, windows.openDrawWindow);
  answer(own.closeDrawWindow, windows.closeDrawWindow);
  answer(own.openCalibOverlayWindow, (options) =>
    windows.openCalibOverlayWindow(options, service.endCalibration),
  );
  answer(own.closeCalibOverlayWindow, windows.closeCalibOverlayWindow);

  const askWhereToSave = (
    window: BrowserWindow,
    { title, defaultPath = "", filters = [] }: SaveFileOptions = {},
  ) => dialogs.save(window, defaultPath, filters, title || text("vexilo.dialog.save"));
  answerFor(own.openFile, (window, { title, filters = [] } = {}) =>
    dialogs.open(window, "", filters, title || text("vexilo.dialog.open")),
  );
  answerFor(own.saveFile, askWhereToSave);
  answerFor(own.saveText, async (window, options, content) => {
    const path = await askWhereToSave(window, options);
    if (!path) return { ok: false, error: "cancelled" };
    try {
      await replaceChosenFile(path, String(content));
      return { ok: true, path };
    } catch (error) {
      return { ok: false, error: "write-fail", message: (error as Error).message };
    }
  });

  answer(own.getLanguage, currentLanguage);
  answer(own.t, (key, args) => text(key, ...(Array.isArray(args) ? args : [])));
  answer(own.getStrings, () => textsWithPrefix("vexilo."));

  answer(device.list, service.listDevices);
  answer(device.redetect, service.redetect);
  answer(device.connect, service.connect);
  answer(device.disconnect, service.disconnect);
  answer(device.getState, service.getState);

  answer(column.prep, service.columnPrep);
  answer(column.getSignals, service.columnGetSignals);
  answer(column.setShowAll, service.columnSetShowAll);
  answer(column.setLedOnOff, service.columnSetLedOnOff);
  answer(column.initPower, service.columnInitPower);
  answer(column.setTestTouchEn, service.columnSetTestTouchEn);
  answer(column.getAutoCheck, service.columnGetAutoCheck);
  answer(column.getLedPos, service.columnGetLedPos);

  answer(setup.get, service.setupGet);
  answer(setup.set, service.setupSet);
  answer(setup.driveRepair, async () => {
    if (process.platform !== "win32") return { ok: false, admin: false, unsupported: true };
    // It would take the bootloader away from under the write.
    if (service.isFlashing()) return { ok: false, admin: false };
    // Nor may a write begin while it runs, and a frame that was told to restart is back first.
    await service.endUpdate();
    // Windows removes no device that is held open.
    await Promise.all([service.letFramesGo(), service.disconnect()]);
    return repairDrivers();
  });

  answer(calib.get, service.calibGet);
  answer(calib.set, service.calibSet);
  answer(hotkey.get, service.hotkeyGet);
  answer(hotkey.set, service.hotkeySet);
  answer(firm.start, service.firmStart);
  answer(firm.stop, service.firmStop);
  answer(firm.status, service.firmStatus);
  answer(analysis.get, service.analysisGet);
  answer(analysis.set, service.analysisSet);

  service.onChanged((state) => windows.tellAll(device.onChanged, state));
  service.onReport((report) => windows.tellTest(device.onReport, report));
}
