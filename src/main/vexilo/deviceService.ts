import { isRecord } from "../../shared/json.ts";
import type { DeviceReport, DeviceState } from "../../shared/vexilo/device.ts";
import { actionOf, notConnected, unknownAction } from "./device/actions.ts";
import { createCapture, getDustStatus } from "./device/analysis.ts";
import { calibActions, getDeviceCalPage } from "./device/calibration.ts";
import { createColumn } from "./device/column.ts";
import { createConnection } from "./device/connection.ts";
import { getHotKeyPage, hotkeyActions } from "./device/hotkeys.ts";
import type { Frames } from "./device/listing.ts";
import { getDeviceSetup, setupActions } from "./device/setup.ts";
import { toDeviceReport } from "./device/unsolicited.ts";
import { createFirmwareUpdate } from "./firmware/update.ts";
import type { Simulator } from "./simulator/simulator.ts";

function createSubscribers<Payload>() {
  const subscribers = new Set<{ hear(payload: Payload): void }>();
  return {
    subscribe(hear: (payload: Payload) => void): () => void {
      const subscriber = { hear };
      subscribers.add(subscriber);
      return () => void subscribers.delete(subscriber);
    },
    tell(payload: Payload): void {
      for (const { hear } of subscribers) {
        try {
          hear(payload);
        } catch {
          // One whose window is just closing must not keep the news from the others.
        }
      }
    },
  };
}

export type DeviceService = ReturnType<typeof createDeviceService>;

/** All that the tool's pages can do with frames, free of windows. */
export function createDeviceService(realFrames: Frames, simulator: Simulator) {
  const frames = simulator.inFrontOf(realFrames);
  const states = createSubscribers<DeviceState>();
  const reports = createSubscribers<DeviceReport>();
  const capture = createCapture();
  const connection = createConnection(frames, {
    onChanged: states.tell,
    onUnsolicited(report) {
      const told = toDeviceReport(report);
      if (told) reports.tell(told);
      else capture.ingestPacket(report);
    },
  });
  const { withLink, selectedPath, selectedLink } = connection;
  const update = createFirmwareUpdate({
    frames,
    getLink: selectedLink,
    selectedPath,
    select: connection.select,
    connectAt: async (...wanted) => ((await connection.connectOneOf(...wanted)).ok ? selectedLink() : null),
    // One of blank bytes is none.
    mcuId: () => connection.getState().device?.mcuId.replace(/^(00|FF)+$/, "") ?? null,
  });

  return {
    listDevices: connection.listDevices,
    connect(path: string) {
      update.notePick(path);
      return connection.connect(path);
    },
    redetect: connection.redetect,
    disconnect: connection.disconnect,
    getState: connection.getState,
    onChanged: states.subscribe,
    onReport: reports.subscribe,

    ...createColumn(connection),

    setupGet: () =>
      withLink(async (link, device) => {
        const setup = await getDeviceSetup(link, device);
        return link.isOpen() ? setup : notConnected;
      }),
    setupSet: (action: string, payload?: unknown) => withLink(actionOf(setupActions, action, payload)),
    calibGet: () => withLink(getDeviceCalPage),
    calibSet: (action: string, payload?: unknown) => withLink(actionOf(calibActions, action, payload)),
    endCalibration: connection.endCalibration,
    hotkeyGet: () => withLink((link, { firmwareNum }) => getHotKeyPage(link, firmwareNum)),
    hotkeySet: (action: string, payload?: unknown) => withLink(actionOf(hotkeyActions, action, payload)),

    analysisGet: (action: string) =>
      withLink(async (link) => {
        if (action === "dust") return getDustStatus(link);
        if (action === "session") return { ok: true, session: capture.snapshotSession() };
        return { ok: false, error: "unknown" };
      }),

    /** What was captured needs no frame, and doesn't wait for one. */
    async analysisSet(action: string, payload?: unknown) {
      if (action === "stop") return capture.stopRead();
      if (action === "clear") return capture.clearSaved();
      if (action === "save") return capture.save(isRecord(payload) ? String(payload.path ?? "") : "");
      return withLink(async (link) => (action === "start" ? capture.startRead(link) : unknownAction));
    },

    firmStart: update.firmStart,
    firmStop: update.firmStop,
    firmStatus: update.getFirmwareStatus,
    endUpdate: update.endUpdate,
    letFramesGo: update.letFramesGo,
    isFlashing: update.isFlashing,
    flashed: update.flashed,
    isUpdating: update.isUpdating,

    /** Done when no frame is open any more, which is after a running write of firmware. It can be used again then. */
    async shutdown(): Promise<void> {
      await Promise.all([update.endUpdate(), connection.shutdown()]);
      // No page is left to stop it, and the next start would be refused as busy.
      capture.stopRead();
    },
  };
}
