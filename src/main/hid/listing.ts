import type { Device } from "node-hid";
import type { HidAccess } from "./library.ts";
import type { WindowsHid } from "./windowsHid.ts";

/** The one interface of a board that the system talks to. */
export interface BoardIdentity {
  path: string;
  vendorId: number;
  productId: number;
  product: string;
  /** The device's release number; 0 when it has none. */
  release: number;
}

/** Its reports come on the third top-level collection. */
const vendor1101 = 0x1101;
/** Its reports come on the first top-level collection. */
const vendor1102 = 0x1102;
const isBoardVendor = (vendorId: number) => vendorId === vendor1101 || vendorId === vendor1102;

/** A board that runs its bootloader instead of its firmware. Nobody writes on it, and it answers no question. */
export const isBootloader = ({ vendorId, productId }: { vendorId: number; productId: number }): boolean =>
  vendorId === vendor1101 && productId === 0xffff;

export const byPath = (a: { path: string }, b: { path: string }) => a.path.localeCompare(b.path);

export function isTargetPath(path: string): boolean {
  const lower = path.toLowerCase();
  if (isBootloader(idsIn(path))) return false;
  if (lower.includes("vid_1101")) return lower.includes("col03");
  return lower.includes("vid_1102") && lower.includes("col01");
}

/** The interface number in a Windows path; none for a device with a single interface. */
function interfaceNumber(path: string): number | null {
  const digits = /&mi_(\d+)/i.exec(path)?.[1];
  return digits === undefined ? null : Number(digits);
}

const keepOneInterface = (paths: string[]) => paths.filter((path) => (interfaceNumber(path) ?? 0) === 0);

function idsIn(path: string): { vendorId: number; productId: number } {
  const id = (name: string) =>
    Number.parseInt(new RegExp(`${name}_([0-9a-f]{4})`, "i").exec(path)?.[1] ?? "0", 16);
  return { vendorId: id("vid"), productId: id("pid") };
}

const bufferTooSmall = 0x1a;

/** The paths of the boards plugged in now; no device is opened. */
function presentBoardPaths(windows: WindowsHid): string[] {
  // A device that appears between the two calls makes the list longer than announced.
  for (let attempt = 0; attempt < 5; attempt++) {
    const size = windows.listLength();
    if (size.code !== 0) throw new Error("hid path size");
    if (size.length <= 1) return [];
    const list = windows.list(size.length);
    if (list.code === bufferTooSmall) continue;
    if (list.code !== 0) break;
    const boards = list.paths.split("\0").filter(isTargetPath);
    return keepOneInterface(boards).sort((a, b) => a.localeCompare(b));
  }
  throw new Error("hid path list");
}

/** A board's identity, and whether the board itself told it or only its path. */
function readOnce(windows: WindowsHid, path: string): { identity: BoardIdentity; remember: boolean } {
  const fallback = { identity: { path, ...idsIn(path), product: "", release: 0 }, remember: false };
  const handle = windows.open(path);
  if (handle === null) return fallback;
  try {
    const attributes = windows.attributes(handle);
    if (!attributes || !isBoardVendor(attributes.vendorId)) return fallback;
    const product = windows.productName(handle)?.trim() ?? "";
    return { identity: { path, ...attributes, product }, remember: true };
  } finally {
    windows.close(handle);
  }
}

type ListedDevice = Device & { path: string };

/** One entry for each board: systems other than Windows list every top-level collection under one path. */
function linuxBoards(devices: ListedDevice[]): ListedDevice[] {
  const ofBoards = devices.filter((device) => isBoardVendor(device.vendorId) && !isBootloader(device));
  const numbered = ofBoards.some((device) => device.interface === 0);
  const groups = new Map<string, ListedDevice[]>();
  for (const device of ofBoards) {
    if (numbered ? device.interface !== 0 : device.interface >= 0) continue;
    groups.set(device.path, [...(groups.get(device.path) ?? []), device]);
  }
  return [...groups.values()].map((group) => {
    const first = group[0]!;
    return first.vendorId === vendor1101 ? (group[2] ?? first) : first;
  });
}

export interface BoardListing {
  listBoards(): Promise<BoardIdentity[]>;
  /** The paths alone, cheap enough to be asked every few seconds. */
  presentPaths(): Promise<string[]>;
  /** A board that is gone is asked for its name again when it comes back. */
  forgetBoard(path: string): void;
}

export function createWindowsListing(load: () => Promise<WindowsHid>): BoardListing {
  const identities = new Map<string, BoardIdentity>();
  let loaded: WindowsHid | null = null;
  async function system() {
    loaded ??= await load();
    return loaded;
  }

  return {
    async listBoards() {
      const windows = await system();
      return presentBoardPaths(windows).map((path) => {
        const known = identities.get(path);
        if (known) return known;
        const { identity, remember } = readOnce(windows, path);
        if (remember) identities.set(path, identity);
        return identity;
      });
    },
    presentPaths: async () => presentBoardPaths(await system()),
    forgetBoard(path) {
      identities.delete(path);
    },
  };
}

/** For systems whose HID enumeration names devices without opening them. */
export function createEnumeratedListing(hid: HidAccess): BoardListing {
  async function listBoards(): Promise<BoardIdentity[]> {
    const devices = (await hid.list()).filter((device): device is ListedDevice => Boolean(device.path));
    return linuxBoards(devices)
      .map(({ path, vendorId, productId, product, release }) => ({
        path,
        vendorId,
        productId,
        product: product?.trim() ?? "",
        release: release ?? 0,
      }))
      .sort(byPath);
  }
  return {
    listBoards,
    presentPaths: async () => (await listBoards()).map((board) => board.path),
    forgetBoard() {},
  };
}
