import { event, type Operation, type RequestChannel, request } from "../channelKinds.ts";
import type { AnalysisActions, AnalysisQuestions } from "./analysis.ts";
import type { CalibActions, DeviceCalPage } from "./calibration.ts";
import type { ConnectResult, DeviceEntry, DeviceReport, DeviceState } from "./device.ts";
import type { FirmwareStatus } from "./firmware.ts";
import type { HotKeyPage, HotkeyActions } from "./hotkeys.ts";
import type { Outcome } from "./outcome.ts";
import type { DeviceSetup, DriveRepairResult, SetupActions } from "./setup.ts";
import type {
  AutoCheckResult,
  ColumnPrep,
  ColumnPrepOptions,
  LedPos,
  LedPosRequest,
  SignalFrame,
  SignalOrder,
  SignalRequest,
} from "./signals.ts";
import type { CalibWindowOptions, OpenFileOptions, SavedText, SaveFileOptions } from "./windows.ts";

/** Actions by their names, each written as a function from its payload to its answer. */
export type Actions = Record<string, (...payload: never[]) => unknown>;

/** A request that names one of several actions. */
interface ActionChannel<Table extends Actions>
  extends RequestChannel<[action: string, payload?: unknown], unknown> {
  /** Only for the compiler; never set. */
  readonly actions?: Table;
}

const actions = <Table extends Actions>(name: string): ActionChannel<Table> => request(name);

/**
 * Every way between a page of the test tool and the host, laid out as the page finds it under `window.vexilo`:
 *
 *   await vexilo.device.connect(path);
 *   const { ok } = await vexilo.setup.set("rotation", { mode: 1 });
 *   const stopListening = vexilo.device.onChanged((state) => …);
 *
 * Requests to the frame are carried out one after another in the order they were made, whichever window asks.
 */
export const vexiloChannels = {
  /** These act on the window that asks. */
  minimize: request<[], void>("vexilo-win:minimize"),
  /** Closes the draw and calibration windows too. */
  close: request<[], void>("vexilo-win:close"),
  toggleWorkArea: request<[], void>("vexilo-win:toggle-work-area"),
  /**
   * Moves the window by how far the pointer has gone on the screen since it was pressed; null ends the drag. A title
   * bar that drags by this, unlike a drag region, still hears its double clicks.
   */
  dragWindow: request<[offset: { x: number; y: number } | null], void>("vexilo-win:drag"),
  /** Covers the whole display until every entry has been left again. */
  enterOverlayFullscreen: request<[], void>("vexilo-win:enter-overlay-fs"),
  leaveOverlayFullscreen: request<[], void>("vexilo-win:leave-overlay-fs"),

  openDrawWindow: request<[], void>("vexilo-win:open-draw"),
  /** A window that closes itself gets no answer, and what it asks afterwards is lost. */
  closeDrawWindow: request<[], void>("vexilo-win:close-draw"),
  /** A window that is open already keeps its options. */
  openCalibOverlayWindow: request<[options?: CalibWindowOptions], void>("vexilo-win:open-calib"),
  closeCalibOverlayWindow: request<[payload?: { saved?: boolean }], void>("vexilo-win:close-calib"),
  /** Only the test window hears these two, however the other window was closed. */
  onCalibClosed: event<[payload: { saved: boolean }]>("calib:closed"),
  onDrawClosed: event<[]>("draw:closed"),

  /** The chosen path; null when the person cancels. */
  openFile: request<[options?: OpenFileOptions], string | null>("vexilo-dialog:open"),
  saveFile: request<[options?: SaveFileOptions], string | null>("vexilo-dialog:save"),
  /** Asks like saveFile, and writes the text there. */
  saveText: request<[options: SaveFileOptions, text: string], SavedText>("vexilo-dialog:save-text"),

  device: {
    /** Asks each frame for its name, which takes a moment; disconnects a frame that is no longer there. */
    list: request<[], DeviceEntry[]>("device:list"),
    /** Lists, and connects the frame selected last, or the first one if none ever was. */
    redetect: request<[], ConnectResult>("device:redetect"),
    /** Selects the device even when it fails; a selected bootloader is the one that an update writes to. */
    connect: request<[devPath: string], ConnectResult>("device:connect"),
    disconnect: request<[], DeviceState>("device:disconnect"),
    getState: request<[], DeviceState>("device:getState"),
    onChanged: event<[state: DeviceState]>("device:changed"),
    /** Only the test window hears it. */
    onReport: event<[report: DeviceReport]>("device:report"),
  },

  /** The signal test. Touch output and lamps that were left off are switched on again when the frame is let go. */
  column: {
    prep: request<[options?: ColumnPrepOptions], ColumnPrep>("column:prep"),
    getSignals: request<[order: readonly SignalRequest[] | SignalOrder], SignalFrame>("column:getSignals"),
    setShowAll: request<[on: boolean], Outcome>("column:setShowAll"),
    setLedOnOff: request<[on: boolean], Outcome>("column:setLedOnOff"),
    /** May take many seconds. */
    initPower: request<[], Outcome>("column:initPower"),
    setTestTouchEn: request<[on: boolean], Outcome>("column:setTestTouchEn"),
    getAutoCheck: request<[mode?: number], Outcome<{ result: AutoCheckResult }>>("column:getAutoCheck"),
    getLedPos: request<[lamp: LedPosRequest], Outcome<LedPos>>("column:getLedPos"),
  },

  setup: {
    get: request<[], Outcome<Omit<DeviceSetup, "ok">>>("setup:get"),
    set: actions<SetupActions>("setup:set"),
    driveRepair: request<[], DriveRepairResult>("setup:driveRepair"),
  },

  calib: {
    get: request<[], DeviceCalPage>("calib:get"),
    set: actions<CalibActions>("calib:set"),
  },

  hotkey: {
    get: request<[], Outcome<Omit<HotKeyPage, "ok">>>("hotkey:get"),
    set: actions<HotkeyActions>("hotkey:set"),
  },

  /** The update tells nothing by itself; its page asks. A real frame is disconnected by it and stays so. */
  firm: {
    start: request<[filePath: string], FirmwareStatus>("firm:start"),
    stop: request<[], FirmwareStatus>("firm:stop"),
    status: request<[], FirmwareStatus>("firm:status"),
    /** The window was to close, and stays until the firmware is written. */
    onCloseHeld: event<[]>("firm:close-held"),
  },

  analysis: {
    get: actions<AnalysisQuestions>("analysis:get"),
    set: actions<AnalysisActions>("analysis:set"),
  },

  getLanguage: request<[], string>("vexilo-i18n:getLanguage"),
  t: request<[key: string, args: (string | number)[]], string>("vexilo-i18n:t"),
  /** Every text whose key begins with "vexilo.", in the host's language. */
  getStrings: request<[], Record<string, string>>("vexilo-i18n:strings"),
  onLanguageChange: event<[payload: { language: string }]>("vexilo-i18n:changed"),
};

type Member<C> = "actions" extends keyof C
  ? C extends ActionChannel<infer Table>
    ? <Name extends keyof Table>(
        action: Name,
        ...payload: Parameters<Table[Name]>
      ) => Promise<ReturnType<Table[Name]>>
    : never
  : C extends { kind: string }
    ? Operation<C>
    : { [Name in keyof C]: Member<C[Name]> };

/** What a page of the test tool finds under the global name "vexilo". */
export type VexiloApi = Omit<Member<typeof vexiloChannels>, "t"> & {
  t(key: string, ...args: (string | number)[]): Promise<string>;
  /** Where a dropped File lies; empty when it isn't on a disk. */
  pathForFile(file: { readonly name: string }): Promise<string>;
};
