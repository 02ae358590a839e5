/*
 * Lets the tool work with a simulated frame by wrapping the real device layer. Whether a call goes
 * to the simulation or through to the real layer is decided when the call is made, so the switch
 * can change while the program runs. Simulated links hand their commands to a single shared model
 * and record the exchanges in a single log, so both outlast any one link.
 */
import type { CalData2, CalPoint } from "../../../shared/vexilo/calibration.ts";
import type { ListedDevice } from "../../../shared/vexilo/device.ts";
import type { DeviceLink } from "../device/link.ts";
import { describeList, type Frames, type PluggedIn } from "../device/listing.ts";
import { hexBuf, REPORT_LENGTH, TACTRA_APP_VID } from "../device/reports.ts";
import { decodeCommand } from "./decode.ts";
import { createFrameModel } from "./model.ts";

const SIM_PATH = "sim://tactra-col03";
const loggedBytes = 22;
const mostEntries = 400;

const isSimPath = (path: string): boolean => path.startsWith("sim://");

interface LogEntry {
  op: "transact";
  cmdHex: string;
  replyHex: string;
  decoded: string;
  cal2: CalData2;
  touch: CalPoint & { valid: boolean };
}

export type Simulator = ReturnType<typeof createSimulator>;

/** A frame without hardware, for working on the tool. It keeps its state for as long as the program runs. */
export function createSimulator(isEnabled: () => boolean) {
  const model = createFrameModel();
  const logs: LogEntry[] = [];

  function log(command: Buffer, reply: Buffer | null, touch: LogEntry["touch"]): void {
    const { live } = model.calibration;
    const cmdHex = hexBuf(command, loggedBytes);
    const replyHex = reply ? hexBuf(reply, loggedBytes) : "";
    const decoded = decodeCommand(command, touch);
    logs.push({ op: "transact", cmdHex, replyHex, decoded, cal2: live.cal2, touch: { ...touch } });
    // The array is trimmed in place, so the reference handed out below stays valid: the 401st
    // entry pushes out the oldest and 400 remain.
    if (logs.length > mostEntries) logs.shift();
    // An update has thousands of these.
    if (cmdHex.startsWith("fb a0 02")) return;
    // An empty decoding drops its separator too, and a missing reply prints as null although its
    // entry holds an empty string.
    console.log(`[hid-sim] transact cmd=${cmdHex}${decoded && ` | ${decoded}`} <= ${replyHex || "null"}`);
  }

  function createSimHidLink(path: string): DeviceLink {
    let running = false;
    return {
      isOpen: () => running,
      path: () => path,
      async open() {
        running = true;
        console.log("[hid-sim] open", path);
        return true;
      },
      async close() {
        running = false;
        console.log("[hid-sim] close");
      },
      async transact(command, _waitMs, options) {
        // A closed link, an aborted signal or a command of another length gets null before onSend
        // is called, and leaves no trace in the model or the log.
        if (!running || options?.signal?.aborted || command.length !== REPORT_LENGTH) return null;
        options?.onSend?.();
        // Taken before the model runs, whereas log reads the live calibration afterwards, so an
        // entry pairs the touch object from before the command with cal2 from after it.
        const { touch } = model.calibration;
        const reply = model.handleCommand(command);
        log(command, reply, touch);
        return reply;
      },
    };
  }

  const listSimDevices: Frames["listHidDevices"] = async (already) => {
    // A name already known for this path is kept; an empty one falls back just as a missing one
    // does.
    const name = (already?.path === SIM_PATH && already.name) || "SimTouch-HID";
    const devices: ListedDevice[] = [
      { no: 1, name, path: SIM_PATH, kind: "app", vendorId: TACTRA_APP_VID, productId: 1 },
    ];
    console.log(`[vexilo-hid] SIM ${describeList(devices)}`);
    return devices;
  };

  /** It is one device under one path, whichever of its programs runs. */
  const pluggedIn = (): PluggedIn => ({
    path: SIM_PATH,
    kind: model.bootloader.state.running ? "bootloader" : "app",
    release: model.bootloader.version,
    role: "",
    socket: null,
  });

  return {
    /** The latest exchanges, oldest first. */
    logs: logs as readonly LogEntry[],

    /** While the simulator is on, it is the only frame that is listed. */
    inFrontOf: (real: Frames): Frames => ({
      createHidLink: (path, events) =>
        isSimPath(path) && isEnabled() ? createSimHidLink(path) : real.createHidLink(path, events),
      listHidDevices: (already) => (isEnabled() ? listSimDevices(already) : real.listHidDevices(already)),
      listPluggedIn: async () => (isEnabled() ? [pluggedIn()] : real.listPluggedIn()),
    }),
  };
}
