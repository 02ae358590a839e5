/*
 * Drives a real link, through the real access layer, against a simulated board that takes the
 * library's place. The clock is faked, so a test sets the board's manner, starts commands without
 * awaiting them, lets an exact time pass and then looks at what has been settled. Covered are the
 * order and time-outs of commands, the gate for touch input, and what becomes of waiting callers
 * when the link fails, closes or never opens.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { touchReports } from "../../../test/boards/reports.ts";
import { SimulatedBoard } from "../../../test/boards/simulatedBoard.ts";
import { SimulatedHid } from "../../../test/boards/simulatedHid.ts";
import { blankCommand } from "./commands.ts";
import { createHidAccess } from "./library.ts";
import { createHidLink } from "./link.ts";

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function setUp() {
  const board = new SimulatedBoard();
  const hid = new SimulatedHid(board);
  const events = { frame: vi.fn(), shortcut: vi.fn(), outline: vi.fn(), gone: vi.fn() };
  const link = createHidLink(
    createHidAccess(async () => hid),
    board.traits.path,
    events,
  );
  return { board, events, link };
}

/**
 * The asynchronous variant lets promise callbacks run between the timers; with 0 it only settles
 * what is already due.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
/**
 * The two differ in their group, so the board's manner and the replies can tell them apart.
 */
const first = blankCommand(0xa3, 0x01);
const second = blankCommand(0xa9, 0x00);

/** What a promise has come to so far. */
function watch<T>(promise: Promise<T>) {
  // It stays empty while the promise is pending, so `{}` tells waiting from an answer of null.
  const seen: { value?: T } = {};
  void promise.then((value) => {
    seen.value = value;
  });
  return seen;
}

test("commands go out one after another, each after the reply or the time-out of the one before", async () => {
  const { board, link } = setUp();
  await link.open();
  board.manner = (command) => (command[1] === 0xa3 ? "silent" : { afterMs: 50 });
  const silent = watch(link.transact(first));
  const answered = watch(link.transact(second));
  // Without a time of its own a command waits 1200 ms: at 1199 the second one is still held back,
  // at 1200 it goes out.
  await pass(1199);
  expect(board.commands).toEqual([first]);
  expect(silent).toEqual({});
  await pass(1);
  expect(silent.value).toBeNull();
  expect(board.commands).toEqual([first, second]);
  await pass(50);
  // The reply repeats the group, and has 0x80 where the command had 0x00.
  expect(answered.value?.subarray(0, 3)).toEqual(Buffer.from([0xfd, 0xa9, 0x80]));
});

test("only the command's own reply or a general acknowledgement settles it", async () => {
  const { board, link } = setUp();
  await link.open();
  board.manner = () => "wrong";
  const wrong = watch(link.transact(first, 300));
  await pass(299);
  expect(wrong).toEqual({});
  await pass(1);
  expect(wrong.value).toBeNull();

  board.manner = () => ({ afterMs: 400 });
  const late = watch(link.transact(first, 300));
  const next = watch(link.transact(second, 90));
  // The second time-out runs only from when its command is sent: 300 + 90 = 390. Both replies take
  // 400 ms and come too late.
  await pass(390);
  expect([late.value, next.value]).toEqual([null, null]);

  board.manner = () => "acknowledge";
  const acknowledged = watch(link.transact(second));
  await pass(0);
  expect(acknowledged.value?.subarray(0, 3)).toEqual(Buffer.from([0xfd, 0xfe, 0x81]));
});

test("input passes only while it is accepted, and never half a frame from before", async () => {
  const { board, events, link } = setUp();
  // Accepting input before the link is open must not last: the touch and the key press after the
  // opening are still expected to be dropped.
  link.setAcceptInput(true);
  await link.open();
  // Eight contacts don't fit into one report, so this frame comes in two halves, and input is
  // accepted between them.
  const [begun, rest] = touchReports(Array.from({ length: 8 }, (_, id) => ({ id, x: 0, y: 0 })));
  board.touch([{ id: 1, x: 0, y: 0 }]);
  board.press(3);
  board.send(begun!);
  link.setAcceptInput(true);
  board.send(rest!);
  expect(events.frame).not.toHaveBeenCalled();
  expect(events.shortcut).not.toHaveBeenCalled();
  board.touch([{ id: 1, x: 0, y: 0 }]);
  board.press(3);
  board.endOutline(1);
  expect(events.frame).toHaveBeenCalledOnce();
  expect(events.shortcut.mock.calls).toEqual([[3]]);
  expect(events.outline).toHaveBeenCalledOnce();
});

test("a receiver that throws does not stop the reading", async () => {
  const { board, events, link } = setUp();
  await link.open();
  link.setAcceptInput(true);
  events.frame.mockImplementationOnce(() => {
    throw new Error("no window");
  });
  board.touch([{ id: 1, x: 0, y: 0 }]);
  board.touch([{ id: 1, x: 0, y: 0 }]);
  // The count includes the call that threw, so the second frame got through.
  expect(events.frame).toHaveBeenCalledTimes(2);
  expect(link.isOpen()).toBe(true);
});

test("a failing read loses the link once and answers whoever waits", async () => {
  const { board, events, link } = setUp();
  await link.open();
  board.manner = () => "silent";
  const waiting = watch(link.transact(first));
  const queued = watch(link.transact(second));
  // Far less than the time-out of 1200 ms, so the nulls below can only come from the failure.
  await pass(10);
  board.failRead();
  await pass(0);
  expect([waiting.value, queued.value]).toEqual([null, null]);
  // The queued command is answered without ever being sent.
  expect(board.commands).toEqual([first]);
  expect(link.isOpen()).toBe(false);
  expect(events.gone).toHaveBeenCalledOnce();
  expect(console.warn).toHaveBeenCalledOnce();
});

test("a closed link answers its waiters and reports no loss", async () => {
  const { board, events, link } = setUp();
  await link.open();
  board.manner = () => "silent";
  const waiting = watch(link.transact(first));
  const queued = watch(link.transact(second));
  await pass(10);
  // Not awaited yet, so that the read fails while the link is still closing; that must not count
  // as a loss.
  const closing = link.close();
  board.failRead();
  await closing;
  await pass(0);
  expect([waiting.value, queued.value]).toEqual([null, null]);
  expect(events.gone).not.toHaveBeenCalled();
});

test("a link closed while its device still opens releases the device", async () => {
  const { board, link } = setUp();
  board.openMs = 200;
  const opened = watch(link.open());
  // Closing has to wait for the opening to finish, since there is no device to release before 200
  // ms have passed.
  const closed = watch(link.close().then(() => board.handles.size));
  await pass(199);
  expect(closed).toEqual({});
  await pass(1);
  expect(opened.value).toBe(false);
  expect(closed.value).toBe(0);
});

test("a board that cannot be opened takes no commands", async () => {
  const { board, link } = setUp();
  board.refusesOpen = true;
  expect(await link.open()).toBe(false);
  // No time passes here, so the answer must come at once and not from a time-out.
  expect(await link.transact(first)).toBeNull();
  expect(board.commands).toEqual([]);
});
