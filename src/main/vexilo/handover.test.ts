import { expect, test } from "vitest";
import { createHandover } from "./handover.ts";

function prepare() {
  const happened: string[] = [];
  const note = (what: string) => () => void happened.push(what);
  const world = {
    paused: false,
    windowFails: false,
    write: null as Promise<void> | null,
    closeWindow: () => {},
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
    service: { isFlashing: () => world.write !== null, shutdown: async () => void (await world.write) },
    quitting: () => false,
    focusTestWindow: () => open,
    workArea: () => ({ x: 0, y: 0, width: 1, height: 1 }),
    openTestWindow(_area, onClosed) {
      if (world.windowFails) throw new Error("no window");
      open = true;
      happened.push("window");
      world.closeWindow = () => {
        open = false;
        onClosed();
      };
    },
    destroyWindows() {},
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
  expect(happened).toEqual(["pause", "desktop", "list", "board"]);
});

test("closed during a write, the board returns at once, but its boards and the next opening wait", async () => {
  const { handover, happened, world } = prepare();
  await handover.openDeviceTestWindow();
  let endWrite = () => {};
  world.write = new Promise((resolve) => {
    endWrite = resolve;
  });
  world.closeWindow();
  const opening = handover.openDeviceTestWindow();
  await new Promise(setImmediate);
  expect(happened.splice(0)).toEqual(["pause", "desktop", "window", "board"]);
  endWrite();
  await opening;
  expect(happened).toEqual(["list", "pause", "desktop", "window"]);
});
