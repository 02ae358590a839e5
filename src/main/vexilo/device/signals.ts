import type { Outcome } from "../../../shared/vexilo/outcome.ts";
import {
  ALL_LAMPS,
  type AutoCheckResult,
  CHUNK_LAMPS,
  type LedPos,
  type SignalReading,
  type SignalRequest,
} from "../../../shared/vexilo/signals.ts";
import { command, isMarked, le16, whole } from "./fields.ts";
import { type CommandLink, isAnswered } from "./link.ts";

/** For the commands of the running test, where a lost reply must not hold the bars still for long. */
const briefWaitMs = 100;
const powerWaitMs = 8000;
const chunkAttempts = 42;

export const setShowAll = (link: CommandLink, on: boolean) =>
  isAnswered(link, command(0xa5, 0x06, { 5: on }));

export const setLedOnOff = (link: CommandLink, on: boolean) =>
  isAnswered(link, command(0xa8, 0x08, { 5: on }));

export const setTestTouchEn = (link: CommandLink, on: boolean) =>
  isAnswered(link, command(0xa4, 0x08, { 5: on }), briefWaitMs);

export const initPower = (link: CommandLink) => isAnswered(link, command(0xa2, 0x09), powerWaitMs);

export async function getAutoCheckResult(link: CommandLink, mode: number): Promise<AutoCheckResult | null> {
  const reply = await link.transact(command(0xa6, 0x02, { 5: mode }), briefWaitMs);
  return (
    reply && {
      bError: reply.readInt8(4),
      iDir: reply.readUInt8(5),
      iLedAtt: reply.readUInt8(6),
      iLedStart: reply.readUInt16BE(7),
      iLedEnd: reply.readUInt16BE(9),
    }
  );
}

export async function getFirmCnfgEN(link: CommandLink) {
  const reply = await link.transact(command(0xa8, 0x01));
  if (!reply) return { ok: false, firmCnfgEn: false, avgValue: true };
  return {
    ok: true,
    firmCnfgEn: isMarked(reply, 6) && reply[5] !== 0,
    avgValue: !isMarked(reply, 16) || reply[15] === 0,
  };
}

export async function getMCUCoreVoltage(link: CommandLink) {
  const reply = await link.transact(command(0xa3, 0x0a));
  if (!reply || !isMarked(reply, 5)) return { ok: false, voltage: 0, valid: false };
  return { ok: true, voltage: reply.readFloatLE(8), valid: reply[7] !== 0 };
}

export async function getLedPos(
  link: CommandLink,
  coord: number,
  dir: number,
  lamp: number,
): Promise<Outcome<LedPos>> {
  const reply = await link.transact(command(0xa5, 0x02, { 5: coord, 6: le16(lamp), 8: dir + 0x80 }));
  if (!reply) return { ok: false };
  return {
    ok: true,
    iTPos: reply.readUInt16LE(5),
    iTBoard: reply.readUInt8(7),
    iRPos: reply.readUInt16LE(8),
    iRBoard: reply.readUInt8(10),
    iMode: reply.readUInt8(11),
    iSelectInfo: reply.readUInt8(12),
    iTIndex: reply.readUInt16LE(13),
    iRIndex: reply.readUInt16LE(15),
    iDir: coord,
  };
}

/** One series as the frame knows it. */
interface Series {
  lampNo: number;
  type: number;
  dir: number;
}

/** The directions 3 and 4 share their data types with 0 and 2. */
const dataTypeOf = (coord: number, dataKind: number, dir: number) =>
  2 * (dir === 3 ? 0 : dir === 4 ? 2 : dir) + 6 * dataKind + coord;

const dirByte = (dir: number) => [5, 3, 1, 4, 2][dir] ?? 3;

async function getSignalChunkOnce(link: CommandLink, { lampNo, type, dir }: Series, start: number) {
  if (lampNo <= 0) return [];
  const count = Math.max(0, Math.min(CHUNK_LAMPS, lampNo - start));
  const question = command(0xa5, 0x01, { 5: type, 6: le16(start), 8: le16(count), 10: dirByte(dir) });
  const reply = await link.transact(question, briefWaitMs);
  if (reply?.[2] !== 0x81) return null;
  return Array.from({ length: reply.readUInt8(8) }, (_, index) => reply[9 + index] ?? 0);
}

async function getSignalChunk(link: CommandLink, series: Series, start: number): Promise<number[] | null> {
  for (let attempt = 0; attempt < chunkAttempts; attempt++) {
    const values = await getSignalChunkOnce(link, series, start);
    if (values || !link.isOpen()) return values;
  }
  return null;
}

async function getSignalData(link: CommandLink, request: SignalRequest, stats: SignalReading["stats"]) {
  const dir = whole(request.dir);
  const type = dataTypeOf(whole(request.coord), whole(request.dataKind), dir);
  const series = { lampNo: whole(request.lampNo), type, dir };
  const read = (start: number) => {
    stats.chunks += 1;
    return getSignalChunk(link, series, start);
  };

  const ledStart = whole(request.ledStart ?? ALL_LAMPS);
  if (ledStart !== ALL_LAMPS) {
    const chunk = await read(ledStart);
    if (!chunk) return null;
    const merged: number[] = Array.isArray(request.previous) ? [...request.previous] : [];
    for (const [index, value] of chunk.entries()) merged[Math.min(ledStart + index, merged.length)] = value;
    return merged;
  }
  const values: number[] = [];
  for (let start = 0; start < series.lampNo; start += CHUNK_LAMPS) {
    const chunk = await read(start);
    if (!chunk) return null;
    values.push(...chunk);
  }
  return values;
}

export async function getSignals(
  link: CommandLink,
  requests: readonly SignalRequest[],
): Promise<{ ok: boolean } & SignalReading> {
  const startedAt = performance.now();
  const ms = () => Math.round(performance.now() - startedAt);
  const stats = { chunks: 0, requests: requests.length };
  const series: Record<string, number[]> = {};
  for (const request of requests) {
    const values = await getSignalData(link, request, stats);
    if (!values) return { ok: false, series: {}, ms: ms(), stats };
    series[request.key] = values;
  }
  return { ok: true, series, ms: ms(), stats };
}
