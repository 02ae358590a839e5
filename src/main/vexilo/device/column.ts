/*
 * Gives the pages of the signal test their requests, each run as one job through withLink, so that
 * a request of several commands keeps the link until its last one is answered or given up. The
 * work on the wire is left to the functions of signals.ts; here their order is set and their
 * results are put into one answer. The requests share nothing but the counter that thins out the
 * log.
 */
import type {
  ColumnPrep,
  ColumnPrepOptions,
  LedPosRequest,
  SignalFrame,
  SignalOrder,
  SignalReading,
  SignalRequest,
} from "../../../shared/vexilo/signals.ts";
import type { Connection } from "./connection.ts";
import { whole } from "./fields.ts";
import type { CommandLink } from "./link.ts";
import {
  getAutoCheckResult,
  getFirmCnfgEN,
  getLedPos,
  getMCUCoreVoltage,
  getSignals,
  initPower,
  setLedOnOff,
  setShowAll,
  setTestTouchEn,
} from "./signals.ts";

const slowFrameMs = 80;
const fastFramesPerLine = 30;

const isList = (order: readonly SignalRequest[] | SignalOrder): order is readonly SignalRequest[] =>
  Array.isArray(order);

/**
 * False switches touch off, while null and undefined leave it as it stands.
 */
async function switchTouch(link: CommandLink, touchEn: boolean | null | undefined): Promise<void> {
  if (touchEn !== undefined && touchEn !== null) await setTestTouchEn(link, Boolean(touchEn));
}

/** The requests of the signal test. */
export function createColumn({ withLink, rereadInfo }: Pick<Connection, "withLink" | "rereadInfo">) {
  let fastFrames = 0;

  function log({ ok, ms, stats }: { ok: boolean } & SignalReading): void {
    // A slow frame returns no early answer here and doesn't advance the counter, as the && stops
    // before it. Fast frames are logged as the 1st, 31st, 61st and so on.
    if (ms < slowFrameMs && fastFrames++ % fastFramesPerLine !== 0) return;
    console.log(
      `[vexilo-hid] column getSignals ${ms}ms requests=${stats.requests} chunks=${stats.chunks} ok=${ok}`,
    );
  }

  const switchBy = (set: (link: CommandLink, on: boolean) => Promise<boolean>) => (on: boolean) =>
    withLink(async (link) => ({ ok: await set(link, Boolean(on)) }));

  return {
    columnPrep: (options?: ColumnPrepOptions) =>
      withLink(async (link, before): Promise<ColumnPrep> => {
        await setShowAll(link, Boolean(options?.showAll));
        // A failed reread ends as undefined instead of throwing, so the caller still gets an
        // answer with the device as it was known before.
        const device = await rereadInfo(link, before).catch((error: Error) => {
          console.warn("[vexilo-hid] column GetDeviceInfo failed:", error.message);
        });
        if (!device) return { ok: false, error: "info-failed", device: before };
        const { avgValue } = await getFirmCnfgEN(link);
        const { voltage, valid } = await getMCUCoreVoltage(link);
        await switchTouch(link, options?.touchEn);
        return { ok: true, device, avgValue, voltage, voltageOk: valid };
      }),

    columnGetSignals: (given: readonly SignalRequest[] | SignalOrder = {}) =>
      withLink(async (link): Promise<SignalFrame> => {
        // A bare list is short for an order that has neither touchEn nor autoCheck.
        const order = isList(given) ? { requests: given } : given;
        const frame = await getSignals(link, order.requests ?? []);
        // After a failed frame neither the touch switch nor the automatic check is sent.
        if (frame.ok) {
          await switchTouch(link, order.touchEn);
          if (order.autoCheck) frame.autoCheck = await getAutoCheckResult(link, whole(order.autoCheckMode));
        }
        log(frame);
        return frame;
      }),

    columnSetShowAll: switchBy(setShowAll),
    columnSetLedOnOff: switchBy(setLedOnOff),
    columnSetTestTouchEn: switchBy(setTestTouchEn),
    columnInitPower: () => withLink(async (link) => ({ ok: await initPower(link) })),

    columnGetAutoCheck: (mode?: number) =>
      withLink(async (link) => {
        const result = await getAutoCheckResult(link, whole(mode));
        return result ? { ok: true as const, result } : { ok: false as const };
      }),

    columnGetLedPos: ({ coord, dir, textNo }: LedPosRequest = {}) =>
      withLink((link) => getLedPos(link, whole(coord), whole(dir), whole(textNo))),
  };
}
