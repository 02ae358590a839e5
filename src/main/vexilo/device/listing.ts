import { realpath } from "node:fs/promises";
import { basename } from "node:path";
import type { Device } from "node-hid";
import type { ListedDevice } from "../../../shared/vexilo/device.ts";
import type { HidAccess } from "../../hid/library.ts";
import { isBootloader } from "../../hid/listing.ts";
import { boardTypeCommand, modelOf } from "./information.ts";
import { createHidLink, type DeviceLink, type LinkEvents } from "./link.ts";
import { TACTRA_APP_VID } from "./reports.ts";

/** The HID collection on which a frame's application takes commands. */
const APP_CHANNEL = "col03";
const mostDevices = 10;
const probeWaitMs = 200;

/** An interface of a frame, as the system lists it. */
export interface PluggedIn {
  path: string;
  kind: ListedDevice["kind"];
  /** The USB release number, which is a bootloader's version word. */
  release: number;
  /** Differs among the interfaces of one frame, and is the same for those of two. */
  role: string;
  /** Where the frame is plugged in; null where the system doesn't tell. */
  socket: string | null;
}

/** The frames within reach. */
export interface Frames {
  createHidLink(path: string, events?: LinkEvents): DeviceLink;
  /** The open device is listed under the given name, without being asked. */
  listHidDevices(already: { path: string; name: string } | null): Promise<ListedDevice[]>;
  /** Opens no device. Null when the system refuses its list, which is not the same as no frame. */
  listPluggedIn(): Promise<PluggedIn[] | null>;
}

type Interface = Device & { path: string };

const pathHasAppChannel = (path: string) => path.toLowerCase().includes(APP_CHANNEL);

export const describeList = (devices: ListedDevice[]): string =>
  `enumerated ${devices.length} device(s): ${devices.map(({ kind, path }) => `${kind} ${path}`).join("; ")}`;

/** Linux gives a path that has become free to whatever is plugged in next, but tells the socket. */
async function socketOf(path: string): Promise<string | null> {
  const node = await realpath(`/sys/class/hidraw/${basename(path)}/device`).catch(() => "");
  return /\/(\d+-[\d.]+):[^/]*\/[^/]*$/.exec(node)?.[1] ?? null;
}

export function createFrames(
  hid: HidAccess,
  platform: NodeJS.Platform,
  findSocket: (path: string) => Promise<string | null> = socketOf,
): Frames {
  /** Only Windows gives each collection a path of its own. */
  function isAppCandidate({ path, vendorId }: Interface): boolean {
    const ofMaker = vendorId === TACTRA_APP_VID;
    return platform === "win32" ? ofMaker && pathHasAppChannel(path) : ofMaker || pathHasAppChannel(path);
  }

  async function hidList(): Promise<Interface[] | null> {
    try {
      return (await hid.list()).filter((device): device is Interface => Boolean(device.path));
    } catch (error) {
      console.warn("[vexilo-hid] device list:", error);
      return null;
    }
  }

  /** Null for an interface that can't be opened or doesn't answer. */
  async function probeBoardName(path: string): Promise<string | null> {
    const link = createHidLink(hid, path);
    try {
      const reply = (await link.open()) ? await link.transact(boardTypeCommand(), probeWaitMs) : null;
      return reply && modelOf(reply);
    } catch (error) {
      console.warn("[vexilo-hid] probe failed:", path, error);
      return null;
    } finally {
      await link.close();
    }
  }

  async function nameOf({ path, product }: Interface): Promise<string | null> {
    const name = await probeBoardName(path);
    return name === null ? null : name || product?.trim() || "Touch";
  }

  return {
    createHidLink: (path, events) => createHidLink(hid, path, events),

    async listHidDevices(already) {
      const devices: ListedDevice[] = [];
      const taken = new Set<string>();
      for (const entry of (await hidList()) ?? []) {
        if (devices.length === mostDevices) break;
        const { path, vendorId, productId } = entry;
        const kind = isBootloader(entry) ? "bootloader" : "app";
        if (taken.has(path) || (kind === "app" && !isAppCandidate(entry))) continue;
        taken.add(path);
        const known = already?.path === path ? already.name : "";
        const name = kind === "bootloader" ? "BootLoader" : known || (await nameOf(entry));
        if (name !== null) devices.push({ no: devices.length + 1, name, path, kind, vendorId, productId });
      }
      console.log(`[vexilo-hid] ${describeList(devices)}`);
      return devices;
    },

    async listPluggedIn() {
      const frames = (await hidList())?.filter((entry) => isBootloader(entry) || isAppCandidate(entry));
      if (!frames) return null;
      const byPath = new Map(frames.map((entry) => [entry.path, entry]));
      return Promise.all(
        Array.from(byPath.values(), async (entry) => ({
          path: entry.path,
          kind: isBootloader(entry) ? ("bootloader" as const) : ("app" as const),
          release: entry.release ?? 0,
          role: [entry.interface, entry.usagePage, entry.usage].join(),
          socket: platform === "linux" ? await findSocket(entry.path) : null,
        })),
      );
    },
  };
}
