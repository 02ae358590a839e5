/*
 * Drives the desktop mode against a fake window and host under fake timers. The fake window
 * changes its state at once but reports it to the mode 5 ms later, so the tests can act in the gap
 * between a call and its event. Most figures in the tests follow from the mode's own waits: 400 ms
 * to settle on the desktop, 1500 ms for stray minimises, and checks every 32 ms with a least wait
 * and a cap.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createDesktopMode } from "./desktopMode.ts";

const display = { x: 0, y: 0, width: 1920, height: 1080 };

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** A board window in front of its display; its events follow their cause a little later, as real ones do. */
function start(platform: NodeJS.Platform) {
  let minimized = false;
  let fullScreen = true;
  let bounds = display;
  // Tests steer the surroundings here: quitting takes the window from the host, and without grows
  // full screen stays 80 pixels short of the display's height.
  const state = { quitting: false, grows: true, opacity: 1, away: false, display };
  const later = (event: () => void) => setTimeout(event, 5);
  const setFullScreen = (on: boolean) => {
    // A call that changes nothing raises no event.
    if (fullScreen === on) return;
    fullScreen = on;
    bounds = on && state.grows ? display : { ...display, height: 1000 };
    if (!on) later(mode.leftFullScreen);
  };
  const window = {
    isMinimized: () => minimized,
    minimize: vi.fn(() => {
      minimized = true;
      later(mode.minimized);
    }),
    restore: vi.fn(() => {
      minimized = false;
      later(mode.restored);
    }),
    focus: vi.fn(),
    isFullScreen: () => fullScreen,
    setFullScreen,
    // Both kinds of full screen share one flag, so the tests needn't know which of them a platform
    // uses.
    isSimpleFullScreen: () => fullScreen,
    setSimpleFullScreen: setFullScreen,
    setMinimumSize: vi.fn(),
    getBounds: () => bounds,
    setBounds: (next: Partial<typeof display>) => {
      bounds = { ...bounds, ...next };
    },
    setOpacity: (opacity: number) => {
      state.opacity = opacity;
    },
  };
  const host = {
    platform,
    window: () => (state.quitting ? null : window),
    displayBounds: () => state.display,
    applyDockIcon: vi.fn(),
    hideAi: vi.fn(),
    resumeAi: vi.fn(),
    onAway(away: boolean) {
      state.away = away;
    },
    onReturned: vi.fn(),
  };
  // Window and mode need each other. The window's functions look up mode only when they are
  // called, so none of them may run before this line.
  const mode = createDesktopMode(host);
  return { mode, window, host, state };
}

test.each(["linux", "win32", "darwin"] as const)(
  "%s: to the desktop and back by the same call",
  (platform) => {
    const { mode, window, host, state } = start(platform);
    mode.showDesktop();
    expect(host.hideAi).toHaveBeenCalledOnce();
    // The minimise is reported after 5 ms and settles 400 ms later, at 405. The call at 300 ms
    // therefore does nothing, and by 500 ms the window counts as being on the desktop.
    vi.advanceTimersByTime(300);
    mode.showDesktop();
    vi.advanceTimersByTime(200);
    expect(window.isMinimized()).toBe(true);
    expect(window.isFullScreen()).toBe(false);

    mode.showDesktop();
    // The restore is reported after 5 ms, and the first check past the least wait of 280 ms is the
    // ninth, at 9 × 32 = 288. So at 280 ms Linux is still transparent and no platform has reported
    // the return.
    vi.advanceTimersByTime(280);
    expect(window.isFullScreen()).toBe(true);
    expect(state.opacity).toBe(platform === "linux" ? 0 : 1);
    expect(host.onReturned).not.toHaveBeenCalled();
    vi.advanceTimersByTime(1000);
    expect(state.opacity).toBe(1);
    expect(host.resumeAi).toHaveBeenCalledOnce();
    expect(host.onReturned).toHaveBeenCalledOnce();
  },
);

test.each(["linux", "win32"] as const)("%s: a wish to leave ends even a half-done step aside", (platform) => {
  const { mode, window, host } = start(platform);
  // The board is already in front, so the wish moves nothing but still gets its answer.
  mode.requestLeaveDesktop();
  vi.advanceTimersByTime(2000);
  expect(host.onReturned).toHaveBeenCalledOnce();
  host.onReturned.mockClear();

  mode.showDesktop();
  mode.requestLeaveDesktop();
  vi.advanceTimersByTime(20);
  // A late minimise by the window manager is undone.
  window.minimize();
  vi.advanceTimersByTime(2000);
  expect(window.isMinimized()).toBe(false);
  expect(window.isFullScreen()).toBe(true);
  // Several restores follow one another here, but each new check replaces the last, so one report
  // is left.
  expect(host.onReturned).toHaveBeenCalledOnce();
});

test.each(["linux", "win32"] as const)("%s: the board is away before its window is down", (platform) => {
  const { mode, window, state } = start(platform);
  // The first call only starts the way down; the window is minimised 300 ms later, after it has
  // been called back.
  window.minimize.mockImplementationOnce(() => setTimeout(window.minimize, 300));
  mode.showDesktop();
  expect(state.away).toBe(true);

  // Called back on its way, the window goes down and up again by itself.
  mode.requestLeaveDesktop();
  // The late minimise is reported at 305 ms, within the 1500 ms in which it counts as stray, so
  // the window is restored and the board is never reported away in between.
  for (let ms = 0; ms < 2000; ms += 1) {
    expect(state.away, `after ${ms} ms`).toBe(false);
    vi.advanceTimersByTime(1);
  }

  // The 1500 ms are over by now, so a minimise is taken as the system's own and the board counts
  // as away.
  for (const [bySystem, away] of [
    [window.minimize, true],
    [window.restore, false],
  ] as const) {
    bySystem();
    vi.advanceTimersByTime(10);
    expect(state.away).toBe(away);
  }
});

test("a restore that comes while the window still goes down is undone, except on Linux", () => {
  for (const platform of ["win32", "linux"] as const) {
    const { mode, window } = start(platform);
    mode.showDesktop();
    // At 100 ms the window hasn't settled yet, which it does at 405.
    vi.advanceTimersByTime(100);
    window.restore();
    vi.advanceTimersByTime(1000);
    expect(window.isMinimized()).toBe(platform === "win32");
  }
});

test("the return is reported in the end also for a window that never covers its display", () => {
  const { mode, window, host, state } = start("linux");
  mode.showDesktop();
  vi.advanceTimersByTime(500);
  state.grows = false;
  window.restore();
  // Both waits run to their caps, one after the other: the window is shown at the check after 704
  // ms, and the return is reported 1216 ms later.
  vi.advanceTimersByTime(3000);
  expect(state.opacity).toBe(1);
  expect(host.onReturned).toHaveBeenCalledOnce();
});

test.each(["win32", "darwin"] as const)(
  "%s: the board covers a larger display in the old one's place",
  (platform) => {
    const { mode, window, state } = start(platform);
    // The fake's full screen knows only the first display, so the new size can come only through
    // setBounds.
    state.display = { x: 0, y: 0, width: 3840, height: 2160 };
    mode.cover();
    expect(window.getBounds()).toEqual(state.display);
  },
);

test("the board covers its display again when something takes it out of full screen, until the program quits", () => {
  const { mode, window, state } = start("linux");
  window.setFullScreen(false);
  vi.advanceTimersByTime(10);
  expect(window.isFullScreen()).toBe(true);

  // The host has no window from here on, so the event and both calls must end without touching it.
  state.quitting = true;
  window.setFullScreen(false);
  mode.cover();
  mode.showDesktop();
  vi.advanceTimersByTime(2000);
  expect(window.isFullScreen()).toBe(false);
  expect(window.minimize).not.toHaveBeenCalled();
});
