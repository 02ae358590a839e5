/*
 * Turns one successful preparation answer into the column fields that a signal test works with,
 * among them a caption whose colour tells how the voltage was judged.
 */
import type { DeviceInfo } from "../../../shared/vexilo/device.ts";
import type { ColumnPrep } from "../../../shared/vexilo/signals.ts";
import type { ColumnState } from "../core/columnState.ts";
import { currentLanguage, t } from "../core/texts.ts";
import { RGB_CAPTION, RGB_POWER, RGB_RED } from "./colors.ts";

export type Prepared = Extract<ColumnPrep, { ok: true }>;

/**
 * Gives for instance "ABC|4700|1A2B    [X:10+12·Y:8]"; a frame without Y boards loses the part
 * from the dot to the bracket.
 */
function describe({ model, name, firmwareV, checkSum, boardsX, boardsY }: DeviceInfo): string {
  const sideY = boardsY.length > 0 ? `·Y:${boardsY.join("+")}` : "";
  return `${model || name}|${firmwareV}|${checkSum}    [X:${boardsX.join("+")}${sideY}]`;
}

export function captionOf({ device, voltage, voltageOk }: Prepared) {
  if (voltage === 0) return { caption: describe(device), captionColor: RGB_CAPTION };
  // After an Arabic word the digits would part from their unit.
  const mark = currentLanguage() === "ar" ? "\u200e" : "";
  // NaN and the infinities pass the test for 0 above, so they get a remark too, with 0.000000 as
  // their number.
  const volts = mark + (Number.isFinite(voltage) ? voltage : 0).toFixed(6);
  const remark = t(voltageOk ? "vexilo.column.voltage_ok" : "vexilo.column.voltage_bad", volts);
  return { caption: describe(device) + remark, captionColor: voltageOk ? RGB_POWER : RGB_RED };
}

/** What a test keeps of the frame that it starts on. */
export function frameFields(prepared: Prepared): Partial<ColumnState> {
  const { xLampNo, yLampNo, boardsX, boardsY, minAdc, errAdc, obqErrAdc, autoRAgc, firmwareNum, magn } =
    prepared.device;
  // Both board lists are copied, so changing the column's arrays leaves the device's own
  // untouched. The magn texts stay empty under autoRAgc.
  return {
    ...{ xLampNo, yLampNo, minAdc, errAdc, obqErrAdc, autoRAgc, firmwareNum },
    boardsX: [...boardsX],
    boardsY: [...boardsY],
    viewY: boardsY.length > 0,
    avgValue: prepared.avgValue,
    magnX: autoRAgc ? "" : [magn.xF, magn.xM, magn.xB].join("·"),
    magnY: autoRAgc ? "" : [magn.yF, magn.yM, magn.yB].join("·"),
    ...captionOf(prepared),
  };
}
