import type { Rectangle } from "electron";
import type { BoardRosterSnapshot } from "../../shared/boards.ts";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { wait } from "../../shared/wait.ts";
import type { Boards } from "../hid/boards.ts";
import type { DeviceService } from "./deviceService.ts";
import type { TestWindowEvents } from "./windows.ts";

interface HandoverHost {
  boards: Pick<
    Boards,
    "pauseBoardsForDeviceTest" | "resumeBoardsAfterDeviceTest" | "boardsPausedForDeviceTest"
  >;
  service: Pick<DeviceService, "shutdown" | "letFramesGo" | "isUpdating" | "isFlashing" | "flashed">;
  quitting(): boolean;
  /** False while there is no test window. */
  focusTestWindow(): boolean;
  /** Where the board is, before that steps aside. */
  workArea(): Rectangle;
  openTestWindow(workArea: Rectangle, events: TestWindowEvents): void;
  closeTestWindow(): void;
  /** Brings the test window with the progress of an update to the front. */
  showWrite(): void;
  destroyWindows(): void;
  enterDesktop(): void;
  leaveDesktop(): void;
  onBoardsBack(snapshot: BoardRosterSnapshot): void;
}

/** For the failure of a write that held up the quit. Whoever plugs the frame in again meanwhile has it written. */
const readingMs = 5000;

/** Frames and writing boards are the same devices: they belong either to the whiteboard or to the tool. */
export function createHandover(host: HandoverHost) {
  const { boards, service } = host;
  /** Each handing over waits for the one before it. */
  const inTurn = createJobQueue();
  let onDesktop = false;
  let closesAfterWrite = false;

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
    const released = service.shutdown();
    // A frame may be on its way back from its bootloader, for which the board needn't wait.
    if (service.isUpdating()) moveBoard(false);
    await released.catch((error) => console.warn("[vexilo-hid] shutdown failed:", error));
    // Nobody brings it home after the program's end.
    if (host.quitting()) await service.letFramesGo();
    try {
      if (boards.boardsPausedForDeviceTest() && !host.quitting()) {
        host.onBoardsBack(await boards.resumeBoardsAfterDeviceTest());
      }
    } catch (error) {
      console.error("[vexilo-hid] the boards did not resume:", error);
    }
    moveBoard(false);
  }

  async function closeAfterWrite(): Promise<void> {
    if (closesAfterWrite) return;
    closesAfterWrite = true;
    const isWell = await service.flashed();
    closesAfterWrite = false;
    if (isWell) host.closeTestWindow();
  }

  /** A frame that is left in the middle of a write has no firmware, so the window stays until that has ended. */
  function mayClose(): boolean {
    if (!service.isFlashing()) return true;
    host.showWrite();
    void closeAfterWrite();
    return false;
  }

  function openWindow(workArea: Rectangle, mayCrash: boolean): void {
    host.openTestWindow(workArea, {
      mayClose,
      onClosed() {
        // Its page has crashed, and nothing else tells whether the frame gets its firmware.
        if (mayCrash && service.isFlashing() && !host.quitting()) openWindow(workArea, false);
        else void inTurn(releaseToBoard);
      },
    });
  }

  async function letWriteEnd(): Promise<void> {
    while (service.isFlashing()) {
      host.showWrite();
      if (!(await service.flashed())) await wait(readingMs);
    }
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
          openWindow(workArea, true);
          return { ok: true };
        } catch (error) {
          host.destroyWindows();
          await releaseToBoard();
          return { ok: false, error: error instanceof Error ? error.message : String(error) };
        }
      }),

    /** Done when the tool holds no frame any more. */
    shutdownVexilo: (): Promise<void> =>
      inTurn(async () => {
        await letWriteEnd();
        host.destroyWindows();
        return releaseToBoard();
      }),
  };
}
