/*
 * Runs the roster and the positions against simulated boards on a fake clock. A test changes a
 * simulated board, lets time pass and then reads what the roster sent to the pages or what the
 * board received. Time moves only through pass, so a call that waits on a timer has to be started
 * first, then given its time, and awaited last; awaiting it at once would hang.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { type BoardTraits, SimulatedBoard } from "../../../test/boards/simulatedBoard.ts";
import { SimulatedHid } from "../../../test/boards/simulatedHid.ts";
import type { BoardFrame, BoardRosterSnapshot, BoardShortcut, EraserHull } from "../../shared/boards.ts";
import { createHidAccess } from "./library.ts";
import { createEnumeratedListing } from "./listing.ts";
import { createPositions } from "./positions.ts";
import { createRosterService } from "./roster.ts";

// The fake clock has to be there before setUp, because startBoardWatch sets its interval at once.
// The roster has no way to end that interval; it falls silent when the real timers return.
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * The async form lets promises settle between timers, which the roster needs: one answered query
 * leads to the next, with a new timer of its own.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const a = "/dev/hidraw1";
const b = "/dev/hidraw2";

/**
 * Takes one set of traits for each board. The returned boards keep the order of the arguments,
 * which need not be that of their device numbers. The tests count on a board without traits lying
 * at path a with position 1.
 */
function setUp(...traits: Partial<BoardTraits>[]) {
  const boards = traits.map((own) => new SimulatedBoard(own));
  const library = new SimulatedHid(...boards);
  const hid = createHidAccess(async () => library);
  const roster = createRosterService(createEnumeratedListing(hid), hid);
  const positions = createPositions(roster);
  const lists: BoardRosterSnapshot[] = [];
  const frames: BoardFrame[] = [];
  const hulls: EraserHull[] = [];
  const shortcuts: BoardShortcut[] = [];
  // Until these are set the roster drops what it would send, so they come before the first
  // refresh.
  roster.startFrames((frame) => frames.push(frame));
  roster.startHulls((hull) => hulls.push(hull));
  roster.startShortcuts((shortcut) => shortcuts.push(shortcut));
  roster.startBoardWatch((snapshot) => lists.push(snapshot));
  // The snapshot is only returned, not added to lists. The 5000 ms also reach the first tick of
  // the watch, so the ticks fall on multiples of 5 s from setUp on.
  const refresh = async () => {
    const snapshot = roster.refreshBoards();
    await pass(5000);
    return snapshot;
  };
  return { boards, library, roster, positions, lists, frames, hulls, shortcuts, refresh };
}

/** The lists as the pages read them: each board's number, path and state. */
const briefly = (snapshot?: BoardRosterSnapshot) =>
  snapshot?.boards.map((card) => {
    // A paused card and a failed one are both unconnected; openFailed alone tells "off" from
    // "failed". A board without descriptor text has ready null and reads "not ready".
    const state = card.connected ? (card.ready ? "ready" : "not ready") : card.openFailed ? "failed" : "off";
    return `${card.deviceIndex} ${card.path} ${state}`;
  });

const touch = { id: 4, x: 0.5, y: 0.25 };

test("boards are numbered by path and their reports reach the pages under that number", async () => {
  // The boards are given in reverse, so boards[0] is number 2. Numbers are handed out in the order
  // of the listing before a board is asked anything, so a slow answer cannot change them.
  const { boards, refresh, frames, hulls, shortcuts } = setUp({ path: b, position: 2 }, { path: a });
  const list = await refresh();
  expect(list).toMatchObject({ found: 2, boards: [{ deviceIndex: 1, path: a }, { deviceIndex: 2 }] });
  expect(list.boards[1]).toEqual({
    deviceIndex: 2,
    path: b,
    name: "Wall board",
    connected: true,
    idLine: "0102&BEEF | 1101&0021",
    ready: true,
    interactive: true,
    position: 2,
    widthMm: 1600,
    heightMm: 900,
    openFailed: false,
    answered: true,
  });
  boards[0]!.touch([touch]);
  boards[0]!.press(6);
  boards[1]!.outline(4, [touch, touch, touch]);
  expect(frames).toMatchObject([{ deviceIndex: 2, points: [{ contactId: 4 }] }]);
  expect(shortcuts).toEqual([{ deviceIndex: 2, action: 6 }]);
  expect(hulls).toMatchObject([{ deviceIndex: 1, contactId: 4, pressed: true }]);
  // Nobody placed these boards: the inspection itself asks for outlines when a board is ready,
  // interactive and has a position other than 0.
  expect(boards.map((board) => board.sendsOutlines)).toEqual([true, true]);
});

describe("what a board tells of itself", () => {
  // A missing descriptor gives ready null, not false. The information query is separate, so
  // position 1 is still read and answered stays true.
  test.each([
    ["no descriptor text", { descriptor: "" }, { ready: null, answered: true, position: 1 }],
    ["no release", { release: 0 }, { idLine: "BEEF | 1101&0021" }],
    ["not interactive", { interactive: false }, { interactive: false, ready: true }],
  ])("%s", async (_, traits, card) => {
    const { refresh } = setUp(traits);
    expect((await refresh()).boards).toMatchObject([card]);
  });

  test("a silent or merely acknowledged information query leaves the size to the active area", async () => {
    const { boards, refresh } = setUp({});
    for (const manner of ["silent", "acknowledge"] as const) {
      // Only the information query fails here. Without it the position counts as 0 and interactive
      // as null, while the width of 1600 comes from the active area query instead.
      boards[0]!.manner = (command) => (command[1] === 0xa9 ? manner : "answer");
      const card = {
        answered: false,
        interactive: null,
        position: 0,
        widthMm: 1600,
        idLine: "0102&1101&0021",
      };
      expect((await refresh()).boards).toMatchObject([card]);
    }
  });
});

test("a board that does not introduce itself gives no input and is asked again until it does", async () => {
  const { boards, refresh, frames, lists } = setUp({ descriptor: "" }, { path: b, position: 2 });
  await refresh();
  boards[0]!.touch([touch]);
  expect(frames).toEqual([]);
  const asked = boards[1]!.commands.length;
  await pass(5000);
  boards[0]!.traits.descriptor = "WB-86";
  await pass(5000);
  expect(briefly(lists.at(-1))).toEqual([`1 ${a} ready`, `2 ${b} ready`]);
  boards[0]!.touch([touch]);
  expect(frames).toHaveLength(1);
  // The retry inspects only boards whose card is incomplete; the working one keeps its card and
  // gets no further command.
  expect(boards[1]!.commands).toHaveLength(asked);
  const told = lists.length;
  // Four ticks pass, but with the same paths and no card left to retry the watch returns before it
  // publishes.
  await pass(20_000);
  expect(lists).toHaveLength(told);
});

test("a board writes on where it is, even if it answers nothing while another one comes or goes", async () => {
  const { boards, refresh, frames, lists } = setUp({ position: 1 }, { path: b, position: 2 });
  await refresh();
  boards[0]!.manner = () => "silent";
  for (const change of ["unplug", "plug"] as const) {
    boards[1]![change]();
    await pass(12_000);
    // Emptied in place, since the callback keeps pushing into this same array.
    frames.length = 0;
    boards[0]!.touch([touch]);
    expect(frames).toHaveLength(1);
    expect(lists.at(-1)?.boards[0]).toMatchObject({ path: a, position: 1, ready: true });
  }
  expect(briefly(lists.at(-1))).toHaveLength(2);
});

test("a pulled board leaves the list at once and writes again within 6 s of coming back", async () => {
  const { boards, refresh, frames, lists } = setUp({}, { path: b, position: 2 });
  await refresh();
  boards[0]!.unplug();
  expect(briefly(lists.at(-1))).toEqual([`2 ${b} ready`]);
  await pass(100);
  // By now the queued listing has confirmed the loss and deleted the slot. That is why the board
  // comes back as number 3: 1 and 2 are used up.
  expect(briefly(lists.at(-1))).toEqual([`2 ${b} ready`]);
  boards[0]!.plug();
  // At worst 5000 ms until the next tick and 600 ms of settling, which leaves 400 ms for opening
  // and inspecting.
  await pass(6000);
  expect(briefly(lists.at(-1))).toEqual([`3 ${a} ready`, `2 ${b} ready`]);
  boards[0]!.touch([touch]);
  expect(frames).toMatchObject([{ deviceIndex: 3 }]);
});

test("a failing read of a board still plugged in opens it again; a second one soon after waits", async () => {
  const { boards, refresh, lists } = setUp({});
  await refresh();
  lists.length = 0;
  boards[0]!.failRead();
  await pass(100);
  // The first failure removes the card and reopens the board right away. It keeps number 1,
  // because its path never left the listing.
  expect(lists.map(briefly)).toEqual([[], [`1 ${a} ready`]]);
  boards[0]!.failRead();
  await pass(100);
  // The second failure falls within 5000 ms of the first, so it only shows a failed card and
  // leaves the reopening to the watch. Without this pause a board that fails at each read would be
  // reopened in a tight loop.
  expect(lists.slice(2).map(briefly)).toEqual([[`1 ${a} failed`]]);
  await pass(6000);
  expect(briefly(lists.at(-1))).toEqual([`1 ${a} ready`]);
});

test("boards come back after a listing that failed, although nothing was plugged in since", async () => {
  const { library, refresh, lists } = setUp({});
  await refresh();
  library.listingFails = true;
  expect((await refresh()).boards).toEqual([]);
  library.listingFails = false;
  // No card is shown, so none asks for a retry. The failed listing cleared the known paths, which
  // makes the next tick see a change; the slot outlived it, hence still number 1.
  await pass(6000);
  expect(briefly(lists.at(-1))).toEqual([`1 ${a} ready`]);
});

test("the device test gets the boards for itself and gives them back", async () => {
  const { boards, roster, positions, refresh, lists, frames } = setUp({});
  await refresh();
  // Nothing has to be in lists yet, as a refresh does not publish; the count then starts from 0.
  const { seq } = lists.at(-1) ?? { seq: 0 };
  await roster.pauseBoardsForDeviceTest();
  expect(boards[0]!.handles.size).toBe(0);
  expect(lists.at(-1)).toMatchObject({ boards: [{ position: 1, widthMm: 1600, answered: false }] });
  expect(briefly(lists.at(-1))).toEqual([`1 ${a} off`]);
  expect(briefly(await refresh())).toEqual([`1 ${a} off`]);
  // While paused, revive gives no link, so this ends without a command and without the clock.
  expect(await positions.setBoardPosition(a, 2)).toBe(false);
  expect(boards[0]!.handles.size).toBe(0);

  const resumed = roster.resumeBoardsAfterDeviceTest();
  await pass(100);
  expect(briefly(await resumed)).toEqual([`1 ${a} ready`]);
  expect((await resumed).seq).toBeGreaterThan(seq);
  boards[0]!.touch([touch]);
  expect(frames).toHaveLength(1);
});

test("at the end every board is released at once, also a silent or an opening one, and stays so", async () => {
  const { boards, roster } = setUp({}, { path: b });
  // One board is still being inspected and the other still opening when the end comes. The slot
  // holds its link before the opening is done, so closing reaches that one too.
  boards[0]!.manner = () => "silent";
  boards[1]!.openMs = 200;
  void roster.refreshBoards();
  await pass(100);
  const closed = vi.fn();
  void roster.closeBoards().then(closed);
  // Brings the clock to 200 ms, just when the slow opening ends. Closing does not wait in the job
  // queue, where the silent board's inspection would hold it up.
  await pass(100);
  expect(closed).toHaveBeenCalled();
  expect(boards.map((board) => board.handles.size)).toEqual([0, 0]);
  // Resuming lifts the pause but not the closing, so the scan it queues opens nothing.
  void roster.resumeBoardsAfterDeviceTest();
  await pass(20_000);
  expect(boards.map((board) => board.handles.size)).toEqual([0, 0]);
});

describe("positions", () => {
  test("a new position holds while another board keeps failing to answer", async () => {
    const { boards, positions, refresh, lists } = setUp({}, { path: b, position: 2 });
    await refresh();
    boards[1]!.manner = () => "silent";
    boards[1]!.failRead();
    // Time for the watch to start on the silent board again. Such a job may have taken the other
    // board's card with position 1 before the write; the new 6 has to be laid over it when the job
    // ends.
    await pass(6500);
    lists.length = 0;
    const placed = positions.setBoardPosition(a, 6);
    await pass(10);
    expect(await placed).toBe(true);
    await pass(20_000);
    expect(lists.length).toBeGreaterThan(2);
    // A single list with the old position, or without the board, would add a second value to the
    // set.
    expect(new Set(lists.map((list) => list.boards.find(({ path }) => path === a)?.position))).toEqual(
      new Set([6]),
    );
  });

  test("outline reports are asked for once a board is placed, once for each link", async () => {
    const { boards, positions, refresh } = setUp({ position: 0 });
    await refresh();
    const asked = () => boards[0]!.commands.filter((command) => command[1] === 0xa8).length;
    // Position 0 asks for nothing, 3 asks once, and 4 finds the link already asked. A reopened
    // board has a new link and would be asked again.
    for (const [position, times] of [
      [0, 0],
      [3, 1],
      [4, 1],
    ] as const) {
      const placed = positions.setBoardPosition(a, position);
      await pass(10);
      expect([await placed, asked()]).toEqual([true, times]);
    }
    expect(boards[0]!.traits.position).toBe(4);
  });

  test("no board, or one that stays silent, answers false", async () => {
    const { boards, positions, refresh } = setUp({});
    await refresh();
    boards[0]!.manner = () => "silent";
    const silent = positions.clearBoardPosition(a);
    // Exactly the time a position command waits for its answer. The call for path b needs none, as
    // no slot exists there.
    await pass(3000);
    expect([await silent, await positions.setBoardPosition(b, 1)]).toEqual([false, false]);
  });
});

test("the boards' lamps follow the meeting pen, also on boards that join later", async () => {
  const { boards, positions, refresh } = setUp({}, { path: b, position: 2 });
  const lamps = () => boards.map((board) => board.lamp);
  const written = () => boards[0]!.commands.filter((command) => command[2] === 0x0c).length;
  boards[1]!.plugged = false;
  await refresh();
  // Above the range, not whole and below the range: each is ignored before a write or the
  // keep-alive starts.
  for (const lamp of [8, 2.5, -1]) positions.setMeetingPenLamp(lamp);
  await pass(5000);
  expect(lamps()).toEqual([null, null]);

  positions.setMeetingPenLamp(4);
  await pass(1);
  expect(lamps()).toEqual([4, null]);
  boards[1]!.plug();
  await pass(10_000);
  expect(lamps()).toEqual([4, 4]);
  // One write at once and one at each of the two keep-alive ticks within the 10 s make three.
  expect(written()).toBeGreaterThan(2);

  positions.pulseShortcutLed(1);
  // No board has number 9, so this one does nothing. The flash value 255 lies outside the 0 to 7
  // of the pen and goes straight to the one board.
  positions.pulseShortcutLed(9);
  await pass(1);
  expect(lamps()).toEqual([255, 4]);

  positions.setMeetingPenLamp(null);
  const before = written();
  // Inspects both boards again, which would write a followed lamp. With the 10 s after it, three
  // keep-alive ticks would also fall due.
  await refresh();
  await pass(10_000);
  expect(written()).toBe(before);
});
