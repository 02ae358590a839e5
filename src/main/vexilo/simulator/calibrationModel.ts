import type { CalData2, CalPoint } from "../../../shared/vexilo/calibration.ts";
import { cornersOf, pointBytes, pointsOf, rectangleOf } from "../device/calibrationPoints.ts";
import { type Fields, f32, le16, MARK } from "../device/fields.ts";

interface Calibrations {
  cal2: CalData2;
  cal4: CalPoint[];
  cal9: CalPoint[];
}

const units = 4096;
const point = (x: number, y: number): CalPoint => ({ x, y });
const corners = [point(128, 128), point(3968, 128), point(3968, 3968), point(128, 3968)];
const factoryData: Calibrations = {
  cal2: { leftX: 512, leftY: 512, rightX: 3584, rightY: 3584 },
  cal4: corners,
  cal9: [
    ...corners,
    point(2048, 2048),
    point(128, 2048),
    point(2048, 128),
    point(3968, 2048),
    point(2048, 3968),
  ],
};

/** The commands of group A1. Calibrations are replaced, never changed, so copies may share them. */
export function createCalibrationModel() {
  const state = {
    calMode: 1,
    live: factoryData,
    lastSave: null as (Calibrations & { modeByte: number; time: number }) | null,
    touch: { x: 512, y: 512, valid: true },
    /** Each time it is asked for, the touch has gone to the opposite corner, as a calibration wants it. */
    touchMoves: true,
    win10: false,
    area: [1890, 1062, 20, 20],
  };

  function sent(asked: Buffer): Partial<Calibrations> {
    if (asked[3] === 1) return { cal2: rectangleOf(pointsOf(asked, 4)) };
    if (asked[3] === 3) return { cal4: pointsOf(asked, 4) };
    return asked[3] === 2 ? { cal9: pointsOf(asked, 9) } : {};
  }

  function obey(asked: Buffer): Fields {
    const { live, touch } = state;
    switch (asked[2]) {
      case 0x01:
        state.live = { ...live, ...sent(asked) };
        return {};
      case 0x02:
        state.lastSave = { ...live, modeByte: asked.readUInt8(3), time: Date.now() };
        return {};
      case 0x03:
        return { 6: pointBytes([[], cornersOf(live.cal2), live.cal9, live.cal4][asked.readUInt8(3)] ?? []) };
      case 0x04:
        state.live = factoryData;
        return {};
      case 0x05:
        return { 5: state.calMode };
      case 0x06:
        state.calMode = asked.readUInt8(5);
        return state.calMode === 3 ? { 5: MARK } : {};
      case 0x07:
        if (asked[5] !== 0) state.win10 = asked[6] !== 0;
        return { 5: state.win10 };
      case 0x08:
        if (!touch.valid) return {};
        if (state.touchMoves) state.touch = { ...touch, x: units - touch.x, y: units - touch.y };
        return { 5: MARK, 8: le16(touch.x), 10: le16(touch.y) };
      case 0x09:
        if (asked[5] === 1) return { 5: MARK, 8: state.area.flatMap((value) => [...f32(value)]) };
        state.area = [8, 12, 16, 20].map((at) => asked.readFloatLE(at));
        return { 5: MARK };
      default:
        return {};
    }
  }

  return { state, obey };
}
