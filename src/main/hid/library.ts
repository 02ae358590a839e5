import type { Device } from "node-hid";

/** The part of the HID library that the boards need. */
export interface HidLibrary {
  devicesAsync(): Promise<Device[]>;
  HIDAsync: { open(path: string, options: { nonExclusive: boolean }): Promise<LibraryDevice> };
}

interface LibraryDevice {
  on(event: "data", listener: (report: Uint8Array) => void): unknown;
  on(event: "error", listener: (error: unknown) => void): unknown;
  write(report: Buffer): Promise<number>;
  close(): Promise<void>;
}

export interface HidDevice {
  /** Reads without pause until the device is closed or fails; a failure is told once and ends it. */
  read(onReport: (report: Uint8Array) => void, onFailure: (message: string) => void): void;
  write(report: Buffer): Promise<void>;
  close(): Promise<void>;
}

export interface HidAccess {
  list(): Promise<Device[]>;
  /** Other programs may open the device as well. */
  open(path: string): Promise<HidDevice>;
}

export function createHidAccess(load: () => Promise<HidLibrary>): HidAccess {
  return {
    async list() {
      const { devicesAsync } = await load();
      return devicesAsync();
    },
    async open(path) {
      const { HIDAsync } = await load();
      const device = await HIDAsync.open(path, { nonExclusive: true });
      return {
        // The library reads on a thread of the device's own. Its read() with a time-out would hold one of
        // the four threads that all boards share with the host's file work.
        read(onReport, onFailure) {
          device.on("error", (error) => onFailure(error instanceof Error ? error.message : String(error)));
          device.on("data", onReport);
        },
        async write(report) {
          await device.write(report);
        },
        async close() {
          // Reading starts one tick after "data" is subscribed and would throw there on a closed device.
          await new Promise<void>((resolve) => process.nextTick(resolve));
          await device.close();
        },
      };
    },
  };
}

/** The library's native part is loaded with the first listing, not with the host. */
export const nodeHid = createHidAccess(() => import("node-hid"));
