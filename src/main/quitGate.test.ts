/*
 * Checks when the gate lets the program quit, on a clock that the tests move by hand. gateWith
 * puts made-up services into a real hook list and gives the gate a page that can be asked but
 * doesn't answer by itself. A test then either reports the page as done, to time the services
 * alone, or makes a request, to time the page. Most expectations come in pairs: nothing a
 * millisecond before, the quit on the millisecond.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { createHookList } from "../shared/hooks.ts";
import { createQuitGate } from "./quitGate.ts";
import type { HostHooks } from "./service.ts";

const after = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));

function gateWith(...services: Partial<HostHooks>[]) {
  const hooks = createHookList<HostHooks>();
  for (const service of services) hooks.add(service);
  const quit = vi.fn();
  const askPage = vi.fn(() => true);
  const mayTakeLonger = vi.fn(() => false);
  const gate = createQuitGate({ askPage, mayTakeLonger, tell: hooks.call, quit });
  return { quit, askPage, mayTakeLonger, gate };
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockImplementation(() => {});
});

// Each service runs beside one that takes 1000 ms to stop. Closing starts after that, hence 1000 +
// 500; a stop that never ends is given up at 3000, while finish gets its full 90,000.
it.each<{ name: string; service: Partial<HostHooks>; ms: number }>([
  { name: "the slowest service", service: { stop: () => after(2000) }, ms: 2000 },
  { name: "no service for ever", service: { stop: () => new Promise(() => {}) }, ms: 3000 },
  { name: "no service that fails", service: { stop: () => Promise.reject(new Error("busy")) }, ms: 1000 },
  { name: "what closes after all have stopped", service: { close: () => after(500) }, ms: 1500 },
  { name: "work that must be finished", service: { finish: () => after(90_000) }, ms: 90_000 },
])("waits for $name, and quits once", async ({ service, ms }) => {
  const { gate, quit } = gateWith({ stop: () => after(1000) }, service);
  gate.pageDone();
  await vi.advanceTimersByTimeAsync(ms - 1);
  // Said again while the services are stopping, this must neither start them anew nor bring the
  // quit forward.
  gate.pageDone();
  expect(gate.request()).toBe(false);
  expect(quit).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  // Now the gate is open, and this request must not lead to a second quit.
  expect(gate.request()).toBe(true);
  await vi.runAllTimersAsync();
  expect(quit).toHaveBeenCalledOnce();
});

it("ends without a page that is silent, but never under its question", async () => {
  const { gate, quit } = gateWith();
  gate.request();
  gate.hold(true);
  gate.request();
  await vi.advanceTimersByTimeAsync(600_000);
  // The end of the question doesn't revive the requests made before it: ten more minutes pass
  // without a quit, and only a new request starts the 30 seconds for a silent page.
  gate.hold(false);
  await vi.advanceTimersByTimeAsync(600_000);
  expect(quit).not.toHaveBeenCalled();
  gate.request();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(quit).toHaveBeenCalledOnce();
});

it("gives a page more time that has good reason to take it", async () => {
  const { gate, quit, mayTakeLonger } = gateWith();
  // Only the first time it is asked: one more span of 30 seconds is granted, so the end comes at
  // 60,000 ms.
  mayTakeLonger.mockReturnValueOnce(true);
  gate.request();
  await vi.advanceTimersByTimeAsync(59_999);
  expect(quit).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(quit).toHaveBeenCalledOnce();
});

it("waits for the other services when one throws at once", async () => {
  // Throws during the call instead of returning a promise that rejects, so it could break off the
  // round of calls before the second service is reached.
  function fail(): never {
    throw new Error("destroyed");
  }
  const { gate, quit } = gateWith({ finish: fail, stop: fail }, { finish: () => after(90_000) });
  gate.pageDone();
  await vi.advanceTimersByTimeAsync(89_999);
  expect(quit).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(quit).toHaveBeenCalledOnce();
});

it.each(["was still starting", "crashes"])("ends soon when the page %s", async (what) => {
  const { gate, quit, askPage } = gateWith();
  // The page can be asked here but stays silent, as pageDone isn't called.
  gate.request();
  if (what === "crashes") gate.hold(false);
  // From now on a starting page answers as soon as it is asked, so the gate must ask again to be
  // done within two seconds. A crashed one can't be asked at all.
  askPage.mockImplementation(() => {
    if (what !== "crashes") setTimeout(gate.pageDone);
    return what !== "crashes";
  });
  await vi.advanceTimersByTimeAsync(2000);
  expect(quit).toHaveBeenCalledOnce();
});
