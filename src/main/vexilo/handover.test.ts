/*
 * Checks in which order the handover passes devices and screen between whiteboard and tool. Most
 * fakes of the host that prepare() builds append a word to one log, happened, while world holds
 * the switches a test flips and the hooks by which it closes or crashes the window. A promise that
 * startWrite() puts into world.write counts as a running write until the returned function ends
 * it. Tests with several stages empty the log by splice(0) in between.
 */
import { expect, test, vi } from "vitest";
import { createHandover } from "./handover.ts";
import type { TestWindowEvents } from "./windows.ts";

function prepare() {
  const happened: string[] = [];
  const note = (what: string) => () => void happened.push(what);
  const world = {
    paused: false,
    windowFails: false,
    waitsInBootloader: false,
    isOnItsWay: false,
    /** Whether the frame has its firmware then. */
    write: null as Promise<boolean> | null,
    /** False when the window stays. */
    closeWindow: () => true,
    loseWindow: () => {},
  };
  let open = false;
  const handover = createHandover({
    boards: {
      async pauseBoardsForDeviceTest() {
        world.paused = true;
        happened.push("pause");
      },
      async resumeBoardsAfterDeviceTest() {
        world.paused = false;
        return { seq: 1, found: 0, boards: [] };
      },
      boardsPausedForDeviceTest: () => world.paused,
    },
    service: {
      isFlashing: () => world.write !== null,
      isUpdating: () => world.isOnItsWay,
      flashed: async () => (await world.write) ?? false,
      async shutdown() {
        // Set before the first await, so that it already holds when releaseToBoard() asks
        // isUpdating() right after calling shutdown(). That is what puts "board" ahead of "list".
        world.isOnItsWay = world.waitsInBootloader || world.write !== null;
        await world.write;
      },
      letFramesGo: async () => {},
    },
    quitting: () => false,
    focusTestWindow: () => open,
    workArea: () => ({ x: 0, y: 0, width: 1, height: 1 }),
    openTestWindow(_area, { mayClose, onClosed }: TestWindowEvents) {
      if (world.windowFails) throw new Error("no window");
      open = true;
      happened.push("window");
      world.loseWindow = () => {
        // Cleared before onClosed(), which may open the next window at once: the other way round,
        // that window would count as gone.
        open = false;
        onClosed();
      };
      world.closeWindow = () => {
        const closes = mayClose();
        if (closes) world.loseWindow();
        return closes;
      };
    },
    closeTestWindow: () => void world.closeWindow(),
    showWrite: note("progress"),
    destroyWindows: note("destroy"),
    enterDesktop: note("desktop"),
    leaveDesktop: note("board"),
    onBoardsBack: note("list"),
  });
  return { handover, happened, world };
}

test("the boards come back when the window fails", async () => {
  const { handover, happened, world } = prepare();
  world.windowFails = true;
  expect(await handover.openDeviceTestWindow()).toEqual({ ok: false, error: "no window" });
  expect(happened).toEqual(["pause", "desktop", "destroy", "list", "board"]);
});

function startWrite(world: ReturnType<typeof prepare>["world"]) {
  let end = (_isWell: boolean) => {};
  world.write = new Promise((resolve) => {
    end = resolve;
  });
  return (isWell: boolean) => {
    // Cleared before the promise resolves: closeAfterWrite() goes on from there to close the
    // window, and mayClose() would refuse again if a write still seemed to run.
    world.write = null;
    end(isWell);
    return new Promise(setImmediate);
  };
}

test("the test window stays until a write has ended, and longer if that has failed", async () => {
  const { handover, happened, world } = prepare();
  await handover.openDeviceTestWindow();
  let endWrite = startWrite(world);
  // Each refusal brings up the progress, but closesAfterWrite lets just the first one wait for the
  // end.
  expect([world.closeWindow(), world.closeWindow()]).toEqual([false, false]);
  await endWrite(false);
  expect(happened.splice(0)).toEqual(["pause", "desktop", "window", "progress", "progress"]);

  endWrite = startWrite(world);
  expect(world.closeWindow()).toBe(false);
  await endWrite(true);
  expect(happened).toEqual(["progress", "list", "board"]);
});

test("the board doesn't wait for a frame that goes back to its application", async () => {
  const { handover, happened, world } = prepare();
  await handover.openDeviceTestWindow();
  world.waitsInBootloader = true;
  world.closeWindow();
  // The close merely queues its release. The shutdown comes after it in the same queue, so
  // awaiting this one covers both; its own "destroy" lies beyond the slice.
  await handover.shutdownVexilo();
  expect(happened.slice(3, 5)).toEqual(["board", "list"]);
});

test("a window that crashes during a write opens once more to show how that ends", async () => {
  const { handover, happened, world } = prepare();
  await handover.openDeviceTestWindow();
  const endWrite = startWrite(world);
  world.loseWindow();
  expect(happened.splice(0)).toEqual(["pause", "desktop", "window", "window"]);

  // The second window was opened with mayCrash false, so losing it starts the release instead of
  // opening a third.
  world.loseWindow();
  const opening = handover.openDeviceTestWindow();
  await new Promise(setImmediate);
  // The release has moved the board but still waits for the write, and the new opening waits
  // behind it.
  expect(happened.splice(0)).toEqual(["board"]);
  await endWrite(true);
  await opening;
  expect(happened).toEqual(["list", "pause", "desktop", "window"]);
});

test("the quit waits for a write, with its progress on screen", async () => {
  const { handover, happened, world } = prepare();
  await handover.openDeviceTestWindow();
  const endWrite = startWrite(world);
  const quit = handover.shutdownVexilo();
  await new Promise(setImmediate);
  expect(happened.splice(0)).toEqual(["pause", "desktop", "window", "progress"]);
  await endWrite(true);
  await quit;
  expect(happened).toEqual(["destroy", "list", "board"]);
});

test("what went wrong with a write stays on screen for a moment before the quit goes on", async () => {
  // setImmediate stays real, because this test and endWrite() need it to let pending promises run.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const { handover, happened, world } = prepare();
  await handover.openDeviceTestWindow();
  const endWrite = startWrite(world);
  const quit = handover.shutdownVexilo();
  await new Promise(setImmediate);
  await endWrite(false);
  expect(happened).not.toContain("destroy");
  // Matches readingMs, which letWriteEnd() waits after a failed write.
  await vi.advanceTimersByTimeAsync(5000);
  await quit;
  expect(happened).toContain("destroy");
});
