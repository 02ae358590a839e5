import { createJobQueue } from "../../../shared/jobQueue.ts";
import type {
  ConnectError,
  ConnectResult,
  DeviceEntry,
  DeviceInfo,
  DeviceState,
  ListedDevice,
} from "../../../shared/vexilo/device.ts";
import { notConnected } from "./actions.ts";
import { type Debts, type HeldLink, holdLink } from "./heldLink.ts";
import { getDeviceInfo } from "./information.ts";
import type { CommandLink } from "./link.ts";
import type { Frames } from "./listing.ts";

interface ConnectionEvents {
  onChanged(state: DeviceState): void;
  onUnsolicited(report: Buffer): void;
}

export type Connection = ReturnType<typeof createConnection>;

const refused = (error: ConnectError): ConnectResult => ({ ok: false, device: null, error });

/** The one frame under test, and the chain on which all work with frames takes its turn. */
export function createConnection(frames: Frames, events: ConnectionEvents) {
  const chain = createJobQueue();
  const closings = createJobQueue();
  let held: { link: HeldLink; info: DeviceInfo } | null = null;
  /** Not yet held, since its frame is still being read. */
  let connecting: HeldLink | null = null;
  /** Outlasts everything, so that a frame which has restarted is found again. */
  let selectedPath = "";
  let lastList: ListedDevice[] = [];
  let shutdowns = 0;
  /** What frames are owed, also those whose link has failed: they may still be there, as after the computer's sleep. */
  const owed = new Map<string, { path: string; debts: Debts }>();

  const connected = () => (held?.link.isOpen() ? held : null);
  const getState = (): DeviceState => ({
    connected: connected() !== null,
    device: held?.info ?? null,
    devices: lastList.map((device) => ({ ...device })),
  });
  const emit = () => events.onChanged(getState());

  /** A job is told whether the tool was shut down since it was asked for; it must open no frame then. */
  function serializeHid<Result>(job: (isOver: () => boolean) => Promise<Result>): Promise<Result> {
    const asked = shutdowns;
    return chain(() => job(() => shutdowns !== asked));
  }

  /** Done when every link that was let go so far is closed. */
  function letGo(link: HeldLink | null | undefined): Promise<void> {
    const closed = link?.letGo();
    return closings(() => closed);
  }

  function drop(): Promise<void> {
    const link = held?.link;
    held = null;
    return letGo(link);
  }

  async function disconnect(): Promise<DeviceState> {
    await drop();
    emit();
    return getState();
  }

  async function unplugged(): Promise<void> {
    if (!held) return;
    console.log("[vexilo-hid] device gone:", selectedPath || "(none)");
    await disconnect();
  }

  async function list(isOver: () => boolean): Promise<ListedDevice[]> {
    if (isOver()) return [];
    const info = connected()?.info;
    lastList = await frames.listHidDevices(info ? { path: info.path, name: info.name } : null);
    if (!lastList.some(({ path }) => path === selectedPath)) await unplugged();
    return lastList;
  }

  async function remember(link: HeldLink, { path, mcuId }: DeviceInfo): Promise<void> {
    const frame = `${path} ${mcuId}`;
    Object.assign(link.debts, owed.get(frame)?.debts);
    owed.set(frame, { path, debts: link.debts });
    await link.endCalibration();
  }

  async function payDebts(): Promise<void> {
    for (const [frame, { path, debts }] of [...owed]) {
      const isOwed = debts.switches.size > 0 || debts.points;
      // A frame that can't be opened now gets it the next time.
      if (!isOwed) owed.delete(frame);
      else if ((await open(path, undefined)).ok) await drop();
    }
  }

  async function open(path: string, listed: ListedDevice | undefined): Promise<ConnectResult> {
    const opened = frames.createHidLink(path, { onGone: unplugged, onUnsolicited: events.onUnsolicited });
    const link = holdLink(opened);
    connecting = link;
    let failure: ConnectError = "open-failed";
    try {
      if (await opened.open()) {
        failure = "info-failed";
        const info = await getDeviceInfo(link, listed);
        await remember(link, info);
        // The last commands may go unanswered, also by a frame that is gone.
        if (!link.isOpen()) throw new Error("the link was closed");
        held = { link, info };
        return { ok: true, device: info };
      }
    } catch (error) {
      console.warn("[vexilo-hid] GetDeviceInfo failed:", (error as Error).message);
    } finally {
      connecting = null;
    }
    await letGo(link);
    return refused(failure);
  }

  async function refuse(error: ConnectError): Promise<ConnectResult> {
    await disconnect();
    return refused(error);
  }

  async function connectTo(path: string, isOver: () => boolean): Promise<ConnectResult> {
    if (!path) return refuse("no-path");
    const listed = lastList.find((device) => device.path === path);
    if (listed?.kind === "bootloader") return refuse("bootloader");
    const present = connected();
    if (present?.link.path() === path) {
      emit();
      return { ok: true, device: present.info };
    }
    await drop();
    const result = isOver() ? refused("open-failed") : await open(path, listed);
    emit();
    return result;
  }

  /** Lists and connects within one job; a job that waited for another would wait for ever. */
  function connectFirst(
    isWanted: (device: ListedDevice) => boolean,
    mcuId: string | null = null,
  ): Promise<ConnectResult> {
    const selectedBefore = selectedPath;
    return serializeHid(async (isOver) => {
      const applications = (await list(isOver)).filter(({ kind }) => kind === "app");
      const wanted = applications.find(isWanted);
      if (!wanted) return refuse(selectedPath ? "gone" : "none");
      // Somebody may have selected another meanwhile, which is connected next.
      if (selectedPath === selectedBefore) selectedPath = wanted.path;
      const result = await connectTo(wanted.path, isOver);
      return result.ok && mcuId && result.device.mcuId !== mcuId ? refuse("gone") : result;
    });
  }

  /** The link to the selected frame, once that is connected. */
  function selectedLink(): CommandLink | null {
    const link = connected()?.link;
    return link?.path() === selectedPath ? link : null;
  }

  return {
    getState,
    disconnect,
    selectedPath: () => selectedPath,
    selectedLink,

    listDevices: (): Promise<DeviceEntry[]> =>
      serializeHid(async (isOver) =>
        (await list(isOver)).map(({ no, name, path, kind }) => ({ no, name, path, kind })),
      ),

    connect(path: string): Promise<ConnectResult> {
      const wanted = String(path ?? "");
      // Selected at once: what is started before its turn comes is not for the frame before.
      selectedPath = wanted || selectedPath;
      return serializeHid((isOver) => connectTo(wanted, isOver));
    },

    redetect: () => connectFirst(({ path }) => !selectedPath || path === selectedPath),
    /** Connects the frame that has one of these paths, and lets it go if it has another id. */
    connectOneOf: (paths: string[], mcuId: string | null) =>
      connectFirst(({ path }) => paths.includes(path), mcuId),
    /** The selected frame is there now, unless another has been connected at its old path meanwhile. */
    select(path: string): void {
      if (!selectedLink()) selectedPath = path;
    },

    withLink: <Result>(job: (link: CommandLink, device: DeviceInfo) => Promise<Result>) =>
      chain(async () => {
        const present = connected();
        return present ? job(present.link, present.info) : notConnected;
      }),

    /** For a job on the chain: reads the frame's information anew and tells it. */
    async rereadInfo(link: CommandLink, before: DeviceInfo): Promise<DeviceInfo> {
      const info = await getDeviceInfo(link, before);
      if (held?.link === link) {
        held.info = info;
        emit();
      }
      return info;
    },

    /** However the window of a calibration was closed. */
    endCalibration: (): Promise<void> => chain(() => connected()?.link.endCalibration()),

    /** Done when no frame is open any more, not even for a probe of a listing. */
    async shutdown(): Promise<void> {
      shutdowns += 1;
      await Promise.all([drop(), letGo(connecting), chain(() => {})]);
      await payDebts();
    },
  };
}
