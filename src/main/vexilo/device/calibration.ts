import type {
  CalArea,
  CalData,
  CalData2,
  CalibActions,
  CalModeKey,
  CalPoint,
  DeviceCalPage,
  PressureCell,
} from "../../../shared/vexilo/calibration.ts";
import type { Handlers } from "./actions.ts";
import { cornersOf, pointBytes, pointsOf, rectangleOf } from "./calibrationPoints.ts";
import { command, f32, isMarked, le16, whole } from "./fields.ts";
import { lampCountsOf, lampsCommand } from "./information.ts";
import { type CommandLink, isAnswered } from "./link.ts";
import { reverseCommand, rotationCommand } from "./setup.ts";

/** The frame's numbers for the modes. */
const TWO_POINTS = 1;
const NINE_POINTS = 2;
const FOUR_POINTS = 3;
type CalMode = typeof TWO_POINTS | typeof NINE_POINTS | typeof FOUR_POINTS;

const modeKeyFromEnum = (mode: number): CalModeKey =>
  mode === FOUR_POINTS ? "4" : mode === NINE_POINTS ? "9" : "2";
const enumFromModeKey = (key: unknown): CalMode =>
  key === "4" ? FOUR_POINTS : key === "9" ? NINE_POINTS : TWO_POINTS;

const pointCount = (mode: CalMode) => (mode === NINE_POINTS ? 9 : 4);

async function getCalibrateMode(link: CommandLink): Promise<CalMode | null> {
  const reply = await link.transact(command(0xa1, 0x05));
  return reply && enumFromModeKey(modeKeyFromEnum(reply.readUInt8(5)));
}

/** Not every frame has the 4-point mode. */
async function setCalibrateMode(link: CommandLink, mode: CalMode): Promise<boolean> {
  const reply = await link.transact(command(0xa1, 0x06, { 5: mode }));
  return reply !== null && (mode !== FOUR_POINTS || isMarked(reply, 5));
}

async function readPoints(link: CommandLink, mode: CalMode): Promise<CalPoint[] | null> {
  const reply = await link.transact(command(0xa1, 0x03, { 3: mode }));
  return reply && pointsOf(reply, pointCount(mode));
}

async function sendPoints(
  link: CommandLink,
  mode: CalMode,
  points?: readonly CalPoint[],
  isTrial = true,
): Promise<boolean> {
  const all = Array.from({ length: pointCount(mode) }, (_, index) => points?.[index]);
  const sent = command(0xa1, 0x01, { 3: mode, 6: pointBytes(all) });
  return (await link.transact(sent, undefined, { isTrial })) !== null;
}

/** Nothing is saved that the frame hasn't got. The 4-point data is saved under the 9-point mode's number. */
const savePoints = async (
  link: CommandLink,
  mode: CalMode,
  points?: readonly CalPoint[],
  isTrial?: boolean,
) =>
  (await sendPoints(link, mode, points, isTrial)) &&
  isAnswered(link, command(0xa1, 0x02, { 3: mode === TWO_POINTS ? 1 : 2 }));

async function getCalibrateData2Raw(link: CommandLink): Promise<CalData2 | null> {
  const corners = await readPoints(link, TWO_POINTS);
  return corners && rectangleOf(corners);
}

const sendCalData2 = (link: CommandLink, data: Partial<CalData2>, isTrial?: boolean) =>
  sendPoints(link, TWO_POINTS, cornersOf(data), isTrial);
const saveCalData2 = (link: CommandLink, data: Partial<CalData2>, isTrial?: boolean) =>
  savePoints(link, TWO_POINTS, cornersOf(data), isTrial);
const resetCalData = (link: CommandLink) => isAnswered(link, command(0xa1, 0x04));

/** Resets the frame if the points of this command are still in force; false when it doesn't answer. */
export async function takeBackPoints(link: CommandLink, sent: Buffer): Promise<boolean> {
  const mode = sent.readUInt8(3);
  const reply = await link.transact(command(0xa1, 0x03, { 3: mode }));
  if (!reply) return false;
  const end = 6 + 4 * pointCount(mode as CalMode);
  return !reply.subarray(6, end).equals(sent.subarray(6, end)) || resetCalData(link);
}

const hex = (value: number) => (value >>> 0).toString(16).toUpperCase();
const rectangleText = ({ leftX, leftY, rightX, rightY }: CalData2) =>
  [leftX, leftY, rightX, rightY].map(hex).join("-");
const pointsText = (points: CalPoint[]) => points.map(({ x, y }) => `(${hex(x)},${hex(y)})`).join("");

async function getLampName(link: CommandLink): Promise<string> {
  const reply = await link.transact(lampsCommand());
  if (!reply) return "";
  const { xLampNo, yLampNo } = lampCountsOf(reply);
  return `${xLampNo}-${yLampNo}`;
}

async function getCalibrateData(link: CommandLink, mode: CalMode): Promise<CalData> {
  const points = await readPoints(link, mode);
  if (!points) return { name: "", line1: "", line2: "", dataOk: false };
  return {
    name: await getLampName(link),
    line1: mode === TWO_POINTS ? rectangleText(rectangleOf(points)) : pointsText(points.slice(0, 4)),
    line2: pointsText(points.slice(4)),
    dataOk: true,
  };
}

async function getWin10Mode(link: CommandLink): Promise<boolean> {
  const reply = await link.transact(command(0xa1, 0x07, { 5: 0 }));
  return reply?.[1] === 0xa1 && reply[2] === 0x87 && reply[5] === 1;
}

const setWin10Mode = (link: CommandLink, on: boolean) =>
  isAnswered(link, command(0xa1, 0x07, { 5: 1, 6: on }));

/** Unlike in the command above, 1 reads here and 0 writes. */
async function getCalArea(link: CommandLink): Promise<CalArea | null> {
  const reply = await link.transact(command(0xa1, 0x09, { 5: 1 }));
  if (!reply || !isMarked(reply, 5)) return null;
  return {
    width: reply.readFloatLE(8),
    height: reply.readFloatLE(12),
    shiftX: reply.readFloatLE(16),
    shiftY: reply.readFloatLE(20),
  };
}

async function setCalArea(
  link: CommandLink,
  { width, height, shiftX, shiftY }: Partial<CalArea>,
): Promise<boolean> {
  const reply = await link.transact(
    command(0xa1, 0x09, { 5: 0, 8: f32(width), 12: f32(height), 16: f32(shiftX), 20: f32(shiftY) }),
  );
  return reply !== null && isMarked(reply, 5);
}

async function getDeviceCoord(link: CommandLink): Promise<CalPoint | null> {
  const reply = await link.transact(command(0xa1, 0x08));
  return reply && isMarked(reply, 5) ? { x: reply.readUInt16LE(8), y: reply.readUInt16LE(10) } : null;
}

const orientation = async (link: CommandLink, question: Buffer) =>
  (await link.transact(question))?.readUInt8(5) ?? 0;

/** As a column or row: no single cell. */
const NO_CELL = -1;
const pressureGrid = { width: 16, height: 9 };

/** Of no cell it is the pressure of this moment. */
async function getPressureValue(link: CommandLink, ix: number, iy: number, raw = false) {
  const fields = ix === NO_CELL || iy === NO_CELL ? { 5: 3 } : { 5: 2, 6: ix, 7: iy, 8: raw };
  const reply = await link.transact(command(0xa8, 0x17, fields));
  return reply && isMarked(reply, 4) ? { ok: true, value: reply.readUInt16LE(6) } : { ok: false, value: 0 };
}

/** For no cell it resets them all. */
function setPressureValue(link: CommandLink, value: number, ix: number, iy: number): Promise<boolean> {
  const fields = ix === NO_CELL || iy === NO_CELL ? { 5: 0 } : { 5: 1, 6: ix, 7: iy, 8: le16(value) };
  return isAnswered(link, command(0xa8, 0x17, fields));
}

async function getPressureGrid(link: CommandLink): Promise<PressureCell[][]> {
  const cells: PressureCell[][] = [];
  for (let i = 0; i <= pressureGrid.width; i++) {
    const column: PressureCell[] = [];
    for (let j = 0; j <= pressureGrid.height; j++) {
      column.push({ i, j, ...(await getPressureValue(link, i, j)), cal: false });
    }
    cells.push(column);
  }
  return cells;
}

export async function getDeviceCalPage(link: CommandLink): Promise<DeviceCalPage> {
  const mode = await getCalibrateMode(link);
  if (!mode || !(await setCalibrateMode(link, mode))) return { ok: false, error: "no-device" };
  const data = await getCalibrateData(link, mode);
  const win10 = await getWin10Mode(link);
  const area = await getCalArea(link);
  return { ok: true, modeKey: modeKeyFromEnum(mode), win10, areaSupported: area !== null, area, ...data };
}

const found = <Fields>(fields: Fields | null) =>
  fields ? { ok: true as const, ...fields } : { ok: false as const };

export const calibActions: Handlers<CalibActions> = {
  async mode(link, { modeKey }) {
    const mode = enumFromModeKey(modeKey);
    if (!(await setCalibrateMode(link, mode))) return { ok: false, error: "no-device" };
    return { ok: true, modeKey: modeKeyFromEnum(mode), ...(await getCalibrateData(link, mode)) };
  },
  async reset(link, { modeKey }) {
    if (!(await resetCalData(link))) return { ok: false, error: "reset-fail" };
    return { ok: true, ...(await getCalibrateData(link, enumFromModeKey(modeKey))) };
  },
  win10: async (link, { value }) => ({ ok: await setWin10Mode(link, Boolean(value)) }),
  getArea: async (link) => found(await getCalArea(link)),
  setArea: async (link, area) => ({ ok: await setCalArea(link, area) }),
  async refreshData(link, { modeKey }) {
    const { dataOk, ...texts } = await getCalibrateData(link, enumFromModeKey(modeKey));
    return { ok: dataOk, ...texts };
  },
  getRaw2: async (link) => found(await getCalibrateData2Raw(link)),
  sendCal2: async (link, data) => ({ ok: await sendCalData2(link, data) }),
  saveCal2: async (link, data) => ({ ok: await saveCalData2(link, data) }),
  sendCal4: async (link, { pts }) => ({ ok: await sendPoints(link, FOUR_POINTS, pts) }),
  sendCal9: async (link, { pts }) => ({ ok: await sendPoints(link, NINE_POINTS, pts) }),
  async saveCalN(link, { modeKey, pts }) {
    const mode = enumFromModeKey(modeKey ?? "4");
    return mode === TWO_POINTS ? { ok: false, error: "bad-mode" } : { ok: await savePoints(link, mode, pts) };
  },
  async trimAdjust(link, { dx1, dx2, dy1, dy2 }) {
    const before = await getCalibrateData2Raw(link);
    if (!before) return { ok: false };
    const reverse = await orientation(link, reverseCommand());
    const data = {
      leftX: before.leftX + whole(dx1),
      leftY: before.leftY + whole(dy1),
      rightX: before.rightX + whole(dx2),
      rightY: before.rightY + whole(dy2),
    };
    // Unlike other points, nudged ones stay without being saved.
    if (!(await sendCalData2(link, data, false))) return { ok: false };
    return { ok: true, reverse, ...data, hex: rectangleText(data) };
  },
  async trimSave(link) {
    const data = await getCalibrateData2Raw(link);
    return { ok: data !== null && (await saveCalData2(link, data, false)) };
  },
  pressureGrid: async (link) => ({ ok: true, ...pressureGrid, cells: await getPressureGrid(link) }),
  pressureLive: (link) => getPressureValue(link, NO_CELL, NO_CELL),
  pressureSet: async (link, { value, ix, iy }) => ({
    ok: await setPressureValue(link, whole(value), whole(ix), whole(iy)),
  }),
  pressureReset: async (link) => ({ ok: await setPressureValue(link, 0, NO_CELL, NO_CELL) }),
  getDeviceCoord: async (link) => found(await getDeviceCoord(link)),
  getOrient: async (link) => ({
    ok: true,
    rotation: await orientation(link, rotationCommand()),
    reverse: await orientation(link, reverseCommand()),
  }),
};
