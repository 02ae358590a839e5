import { EventEmitter } from "node:events";
import { type Rectangle, screen } from "electron";
import { expect, onTestFinished, test, vi } from "vitest";
import { createBoardWindow } from "./boardWindow.ts";
import { classroomEdition } from "./edition.ts";
import { createPageWindow } from "./pageWindows.ts";

const display = vi.hoisted(() => ({ bounds: { x: 0, y: 0, width: 1366, height: 768 } }));

vi.mock("./pageWindows.ts");
vi.mock("electron", async () => {
  const { EventEmitter } = await import("node:events");
  const displays = { getPrimaryDisplay: () => display, getDisplayNearestPoint: () => display };
  return { app: { getVersion: () => "1" }, screen: Object.assign(new EventEmitter(), displays) };
});

test("on Windows the board covers whatever display it is left with", () => {
  const platform = vi.spyOn(process, "platform", "get").mockReturnValue("win32");
  onTestFinished(() => platform.mockRestore());
  let bounds: Rectangle = display.bounds;
  const window = Object.assign(new EventEmitter(), {
    webContents: new EventEmitter(),
    isVisible: () => true,
    isMinimized: () => false,
    isFullScreen: () => true,
    setMinimumSize() {},
    getBounds: () => bounds,
    setBounds(next: Rectangle) {
      bounds = next;
    },
  });
  vi.mocked(createPageWindow).mockReturnValue(window as never);
  const hooks = { quitting: () => false, onReady() {}, onDesktop() {}, onPageGone() {} };
  createBoardWindow({ edition: classroomEdition, ...hooks }).open("#000000");

  for (const [change, width, height] of [
    ["display-metrics-changed", 1280, 720],
    ["display-added", 1920, 1080],
    ["display-removed", 1366, 768],
  ] as const) {
    display.bounds = { x: 0, y: 0, width, height };
    screen.emit(change);
    expect(bounds, change).toEqual(display.bounds);
  }
});
