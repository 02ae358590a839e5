import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished, vi } from "vitest";
import { createHidAccess } from "../../src/main/hid/library.ts";
import { createFrames, type Frames } from "../../src/main/vexilo/device/listing.ts";
import { createDeviceService } from "../../src/main/vexilo/deviceService.ts";
import { createSimulator } from "../../src/main/vexilo/simulator/simulator.ts";
import type { SimulatedBoard } from "./simulatedBoard.ts";
import { SimulatedHid } from "./simulatedHid.ts";

// The test tool's device service without the program around it.

export function framesOf(boards: SimulatedBoard[], platform: NodeJS.Platform = "linux"): Frames {
  const hid = new SimulatedHid(...boards);
  return createFrames(
    createHidAccess(async () => hid),
    platform,
    async (path) =>
      boards.find((board) => board.entries().some((entry) => entry.path === path))?.socket ?? null,
  );
}

/** It ends with the test, and so does the folder of `file`. */
export function startService(frames: Frames) {
  for (const level of ["log", "warn"] as const) vi.spyOn(console, level).mockImplementation(() => {});
  const service = createDeviceService(
    frames,
    createSimulator(() => false),
  );
  const folder = mkdtempSync(join(tmpdir(), "vexilo-"));
  onTestFinished(async () => {
    await service.shutdown();
    rmSync(folder, { recursive: true });
  });
  return { service, file: (name: string) => join(folder, name) };
}

/** A report from its bytes in hexadecimal digits, where "@13" goes on at byte 13. */
export function report(text: string): Buffer {
  const bytes = Buffer.alloc(64);
  let at = 0;
  for (const word of text.split(" ").filter(Boolean)) {
    if (word.startsWith("@")) at = Number(word.slice(1));
    else at += bytes.write(word, at, "hex");
  }
  return bytes;
}
