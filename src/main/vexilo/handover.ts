import type { Rectangle } from "electron";
import type { BoardRosterSnapshot } from "../../shared/boards.ts";
import { createJobQueue } from "../../shared/jobQueue.ts";
import type { Boards } from "../hid/boards.ts";
import type { DeviceService } from "./deviceService.ts";

interface HandoverHost {
  boards: Pick<
    Boards,
    "pauseBoardsForDeviceTest" | "resumeBoardsAfterDeviceTest" | "boardsPausedForDeviceTest"
  >;
  service: Pick<DeviceService, "shutdown" | "isFlashing">;
  quitting(): boolean;
  /** False while there is no test window. */
  focusTestWindow(): boolean;
  /** Where the board is, before that steps aside. */
  workArea(): Rectangle;
  openTestWindow(workArea: Rectangle, onClosed: () => void): void;
  destroyWindows(): void;
  enterDesktop(): void;
  leaveDesktop(): void;
  onBoardsBack(snapshot: BoardRosterSnapshot): void;
}

/** Frames and writing boards are the same devices: they belong either to the whiteboard or to the tool. */
export function createHandover(host: HandoverHost) {
  const { boards, service } = host;
  /** Each handing over waits for the one before it. */
  const inTurn = createJobQueue();
  let onDesktop = false;

  function moveBoard(toDesktop: boolean): void {
    if (onDesktop === toDesktop) return;
    try {
      onDesktop = false;
      if (toDesktop) host.enterDesktop();
      else host.leaveDesktop();
      onDesktop = toDesktop;
    } catch (error) {
      console.warn("[vexilo-hid] the board's window did not move:", error);
    }
  }

  async function releaseToBoard(): Promise<void> {
    // The boards' commands must not get between the packets of a firmware, but the board needn't wait for those.
    if (service.isFlashing()) moveBoard(false);
    await service.shutdown().catch((error) => console.warn("[vexilo-hid] shutdown failed:", error));
    try {
      if (boards.boardsPausedForDeviceTest() && !host.quitting()) {
        host.onBoardsBack(await boards.resumeBoardsAfterDeviceTest());
      }
    } catch (error) {
      console.error("[vexilo-hid] the boards did not resume:", error);
    }
    moveBoard(false);
  }

  return {
    openDeviceTestWindow: () =>
      inTurn(async (): Promise<{ ok: true } | { ok: false; error: string }> => {
        if (host.focusTestWindow()) return { ok: true };
        try {
          await boards.pauseBoardsForDeviceTest();
          if (host.quitting()) throw new Error("quitting");
          const workArea = host.workArea();
          moveBoard(true);
          host.openTestWindow(workArea, () => void inTurn(releaseToBoard));
          return { ok: true };
        } catch (error) {
          host.destroyWindows();
          await releaseToBoard();
          return { ok: false, error: error instanceof Error ? error.message : String(error) };
        }
      }),

    /** Done when the tool holds no frame any more. */
    shutdownVexilo: (): Promise<void> =>
      inTurn(() => {
        host.destroyWindows();
        return releaseToBoard();
      }),
  };
}
