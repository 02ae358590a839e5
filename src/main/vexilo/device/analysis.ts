import { localTime } from "../../../shared/localTime.ts";
import type { AnalysisActions, AnalysisSession } from "../../../shared/vexilo/analysis.ts";
import { replaceChosenFile } from "../../files/replaceFile.ts";
import { command, le16 } from "./fields.ts";
import { type CommandLink, isAnswered } from "./link.ts";
import { isBulkData } from "./reports.ts";

const CMD_TABLE = 0xaf;
const CMD_TABLE_GET = 0x01;
const CMD_BULK_SET = 0x12;
const WB_COLLABORATIVE = 0xa9;
const WB_DUST_GET = 0x02;
const WB_DUST_GET_RE = 0x82;

const chunkBytes = 55;
const shortestTable = 200;
/** The tools that read a capture expect so many empty frames at its head. */
const leadingFrames = 8;
/** 64 MB, a quarter of an hour at the full rate of the bus; a forgotten capture ends there. */
const mostPackets = 1_000_000;

type Answer<Name extends keyof AnalysisActions> = ReturnType<AnalysisActions[Name]>;

export async function getDustStatus(link: CommandLink) {
  const reply = await link.transact(command(WB_COLLABORATIVE, WB_DUST_GET, { 3: 0x02 }));
  if (reply?.[1] !== WB_COLLABORATIVE || reply[2] !== WB_DUST_GET_RE) return { ok: false, dust: 0 };
  return { ok: true, dust: reply.readUInt8(5) };
}

async function getDeviceTableData(link: CommandLink): Promise<Buffer | "open_fail" | "mismatch"> {
  const size = await link.transact(command(CMD_TABLE, CMD_TABLE_GET, { 5: 0 }));
  if (!size) return "open_fail";
  const table = Buffer.alloc(size.readUInt16LE(6));
  for (let offset = 0; offset < table.length; offset += chunkBytes) {
    const count = Math.min(chunkBytes, table.length - offset);
    const chunk = await link.transact(command(CMD_TABLE, CMD_TABLE_GET, { 5: 1, 6: le16(offset), 8: count }));
    if (!chunk) return "open_fail";
    chunk.copy(table, offset, 9, 9 + count);
  }
  return table.length < shortestTable ? "mismatch" : table;
}

const makeBulkEndFrame = (number: number) => command(0x04, 0xff, { 3: 0xff, 4: number });

const emptyCapture = () => ({
  active: false,
  cfg: null as Buffer | null,
  packets: [] as Buffer[],
  frameTotal: 0,
  fileName: "",
});

/** Records the raw data that a frame sends while it is touched. The data outlasts the frame. */
export function createCapture() {
  let capture = emptyCapture();

  function snapshotSession(): AnalysisSession {
    const { active, frameTotal, packets, fileName, cfg } = capture;
    return { active, frameTotal, packetCount: packets.length, fileName, cfgLen: cfg?.length ?? 0 };
  }

  function ingestPacket(report: Buffer): void {
    if (!capture.active || !isBulkData(report)) return;
    capture.packets.push(Buffer.from(report));
    if (report[2] === 0xff && report[3] === 0xff) capture.frameTotal += 1;
    if (capture.packets.length === mostPackets) capture.active = false;
  }

  return {
    snapshotSession,
    ingestPacket,

    async startRead(link: CommandLink): Promise<Answer<"start">> {
      const failed = (error: "busy" | "open_fail" | "mismatch") =>
        ({ ok: false, error, session: snapshotSession() }) as const;
      if (capture.active) return failed("busy");
      const cfg = await getDeviceTableData(link);
      if (typeof cfg === "string") return failed(cfg);
      if (!(await isAnswered(link, command(0xa8, CMD_BULK_SET, { 5: 1 })))) return failed("open_fail");
      const { date, time } = localTime();
      capture = { ...emptyCapture(), active: true, cfg, fileName: `${date.join("")}_${time.join("")}_C.dat` };
      for (let number = 0; number < leadingFrames; number++) ingestPacket(makeBulkEndFrame(number));
      return { ok: true, session: snapshotSession() };
    },

    /** The frame goes on sending. */
    stopRead(): Answer<"stop"> {
      capture.active = false;
      return { ok: true, session: snapshotSession() };
    },

    clearSaved(): Answer<"clear"> {
      capture = emptyCapture();
      return { ok: true };
    },

    async save(path: string): Promise<Answer<"save">> {
      const saved = capture;
      if (!saved.cfg) return { ok: false, error: "no-data" };
      if (!path) return { ok: false, error: "no-path" };
      const { packets, frameTotal } = saved;
      const { length } = packets;
      const file = Buffer.concat([saved.cfg, ...packets]);
      try {
        await replaceChosenFile(path, file);
      } catch (error) {
        return { ok: false, error: "write-fail", message: (error as Error).message };
      }
      // The capture ends where the file does, whatever came in while it was written.
      Object.assign(saved, { active: false, packets: packets.slice(0, length), frameTotal });
      return { ok: true, session: snapshotSession(), bytes: file.length };
    },
  };
}
