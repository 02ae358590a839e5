/*
 * Runs whole signal tests against a simulated frame on a fake clock. setUp builds a column and a
 * link whose preparation and readings each take answerMs; run starts a test and moves the clock on
 * past the preparation and a number of passes. The tests then look at the orders the frame got,
 * the commands it was told and what the column holds. The frame's level, verdict and willingness
 * to answer can be changed between steps.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DeviceInfo } from "../../../shared/vexilo/device.ts";
import type { SignalOrder } from "../../../shared/vexilo/signals.ts";
import { type ColumnState, createColumnState, NO_VERDICT } from "../core/columnState.ts";
import { createSignalTest, type SignalTestSetting } from "./signalTest.ts";

const answerMs = 10;
/**
 * The async form also lets promises settle between timers, without which the next pass would never
 * be asked for.
 */
const passes = (count: number) => vi.advanceTimersByTimeAsync(count * answerMs);

/** A frame that takes its time over every answer. */
function setUp(settings: Partial<ColumnState> = {}, traits: Partial<DeviceInfo> = {}) {
  const device = {
    ...{ path: "a", model: "ABC", firmwareV: "4700", firmwareNum: 4700, checkSum: "1A2B", minAdc: 30 },
    ...{ xLampNo: 22, yLampNo: 8, boardsX: [10, 12], boardsY: [8], autoRAgc: true, ...traits },
  } as DeviceInfo;
  const frame = { level: 100, bError: 0, answers: true, told: [] as string[], orders: [] as SignalOrder[] };
  const later = () => new Promise((resolve) => setTimeout(resolve, answerMs));
  // Notes the command with its argument, such as "touch true", and answers at once.
  const obey = (name: string) => async (on?: boolean) => {
    frame.told.push(on === undefined ? name : `${name} ${on}`);
    return { ok: true } as const;
  };
  const link: SignalTestSetting["link"] = {
    async prep(options) {
      frame.told.push(options?.showAll ? "prep all" : "prep");
      await later();
      return { ok: true, device, avgValue: false, voltage: 0, voltageOk: false };
    },
    async getSignals(asked) {
      const order = asked as SignalOrder;
      // Noted before the wait, so the list also holds an order whose answer is still on its way.
      frame.orders.push(order);
      await later();
      // Looked at after the wait, so a change to frame.answers hits the order already under way.
      if (!frame.answers) throw new Error("gone");
      const series = order.requests!.map(({ key, lampNo }) => [key, Array(lampNo).fill(frame.level)]);
      const verdict = order.autoCheck && { autoCheck: { ...NO_VERDICT, bError: frame.bError } };
      return {
        ok: true,
        series: Object.fromEntries(series),
        ms: 0,
        stats: { chunks: 0, requests: 0 },
        ...verdict,
      };
    },
    initPower: obey("power"),
    setTestTouchEn: obey("touch"),
    setLedOnOff: obey("lamps"),
  };
  const state = { column: { ...createColumnState(), ...settings }, connected: true, device };
  const signal = createSignalTest({ state, link, onRunning() {}, onPass() {} });
  async function run(count: number): Promise<void> {
    // The start isn't awaited: its preparation ends only when the clock moves, which the next line
    // does.
    void signal.startColumnTest();
    await passes(1 + count);
  }
  return { signal, frame, column: state.column, run };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("two passes of seventeen read the power and switch the touch output again", async () => {
  const { frame, column, run } = setUp({ touch: false });
  await run(35);
  const withPower = frame.orders.flatMap(({ requests, touchEn }, pass) =>
    requests!.some(({ key }) => key === "powerX") ? [[pass, touchEn]] : [],
  );
  // Counting from 0, the power passes are 15 and 16 of each cycle, so 15 + 17 = 32 and 33 in the
  // second. Other passes carry no touchEn.
  expect(withPower).toEqual([15, 16, 32, 33].map((pass) => [pass, false]));
  expect(column.caption).toBe("ABC|4700|1A2B    [X:10+12·Y:8]");
});

test("standard values go round in chunks, also past a pass that has nothing to ask", async () => {
  const { frame, run } = setUp({ value: false, power: false, standard: true }, { xLampNo: 110, yLampNo: 55 });
  await run(4);
  const chunks = frame.orders.map(({ requests }) => requests!.map(({ key, ledStart }) => key + ledStart));
  // The Y side ends at 55, so the second chunk asks for X alone. The third would start at 110,
  // past both sides; it sends no order, and the round begins again at 0.
  const round = [["standardX0", "standardY0"], ["standardX55"]];
  expect(chunks).toEqual([...round, ...round]);
});

// Below 4205 no automatic check is ordered, so the verdict stays at -1. From 4700 on a passed
// verdict can still become 2: with minAdc at 30, level 34 counts as weak, but 35 and a dark 0
// don't.
test.each([
  { firmwareNum: 4204, level: 100, shown: -1 },
  { firmwareNum: 4205, level: 10, shown: 0 },
  { firmwareNum: 4700, level: 34, shown: 2 },
  { firmwareNum: 4700, level: 35, shown: 0 },
  { firmwareNum: 4700, level: 0, shown: 0 },
])("firmware $firmwareNum passes lamps at $level: verdict $shown", async ({ firmwareNum, level, shown }) => {
  const { frame, column, run } = setUp({ auto: true }, { firmwareNum });
  frame.level = level;
  await run(1);
  expect(column.error.bError).toBe(shown);
});

test("the 41st lamp fault in a row initialises the power", async () => {
  const { frame, run } = setUp({ auto: true });
  frame.bError = 1;
  await run(40);
  expect(frame.told).toEqual(["prep"]);
  // That makes at most 81 faults. The 41st clears the count, so a second "power" would need an
  // 82nd.
  await passes(41);
  expect(frame.told).toEqual(["prep", "power"]);
});

test("a stop wins over a start that is under way, and over a restart", async () => {
  const { signal, frame, column, run } = setUp({ touch: false });
  // Without a test to stop, the frame is told nothing: the list below begins with "prep".
  await signal.stopColumnTest();
  const started = signal.startColumnTest();
  await signal.stopColumnTest();
  await passes(3);
  // The overtaken start answers false, and the stop turns touch on although the column's own
  // setting is off.
  expect([await started, column.running, frame.told]).toEqual([
    false,
    false,
    ["prep", "touch true", "lamps true"],
  ]);

  await run(1);
  column.showAll = true;
  void signal.restartForShowAll();
  // These 520 ms are enough for a restart to come through, as the next line shows.
  await passes(52);
  expect([column.running, frame.told.at(-1)]).toEqual([true, "prep all"]);
  void signal.restartForShowAll();
  await passes(10);
  await signal.stopColumnTest();
  // Longer than the first restart needed, so a second one that outlived the stop would show up as
  // running.
  await passes(60);
  expect([column.running, column.series.valueX]).toEqual([false, []]);
});

test("a failed read ends the test", async () => {
  const { frame, column, run } = setUp();
  await run(1);
  frame.answers = false;
  // One pass is enough, because the order already sent when answers changed is the one that fails.
  await passes(1);
  expect([column.running, column.series.valueX, frame.told.at(-1)]).toEqual([false, [], "lamps true"]);
});
