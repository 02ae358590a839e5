import { describe, expect, test } from "vitest";
import { scaleOf } from "../ui/designGrid.ts";
import { layoutHotkeyConfig, layoutKeyCodeDlg } from "./dialogLayouts.ts";
import { buildHotkeyCalPlan, buildSingleKeyPlan, type HotkeyCalPlan } from "./guidePlan.ts";
import { withinFrame } from "./keyOrder.ts";

const counts = (left: number, up: number, right: number, down: number) => ({ left, up, right, down });

test("keys beyond the fiftieth are cut off in the frame's order", () => {
  expect(withinFrame(counts(30, 15, 30, 4))).toEqual(counts(30, 15, 5, 0));
  expect(withinFrame(counts(17, 0, 17, 16))).toEqual(counts(17, 0, 17, 16));
});

describe("the dialogs", () => {
  test.each([
    {
      keys: counts(17, 0, 17, 0),
      slots: { 0: "1 80,50", 16: "17 80,450", 17: "1 80,504", 23: "7 80,654", 24: "8 361,54" },
      labels: ["left 20,50", "right 20,502"],
    },
    {
      keys: counts(20, 6, 10, 5),
      slots: { 20: "1 80,579", 24: "5 361,50", 26: "1 361,129", 36: "1 361,404", 40: "5 361,504" },
      labels: ["left 20,50", "up 20,577", "right 301,127", "down 301,402"],
    },
    {
      keys: counts(0, 4, 3, 0),
      slots: { 0: "1 80,54", 4: "1 80,179" },
      labels: ["up 20,50", "right 20,177"],
    },
    { keys: counts(30, 0, 0, 0), slots: { 29: "30 80,775" }, labels: ["left 20,50"] },
    { keys: counts(0, 0, 0, 0), slots: {}, labels: [] },
  ])("slots and labels of $keys", ({ keys, slots, labels }) => {
    const layout = layoutHotkeyConfig(keys, scaleOf(1024, 696));
    const placed = layout.slots.map(({ displayNo, x, y }) => `${displayNo} ${x},${y}`);
    expect({ ...placed }).toMatchObject(slots);
    expect(layout.labels.map(({ side, x, y }) => `${side} ${x},${y}`)).toEqual(labels);
  });

  test("scale with the window", () => {
    const layout = layoutHotkeyConfig(counts(17, 0, 17, 0), scaleOf(1920, 1080));
    expect(layout).toMatchObject({ dlg: { w: 1331, h: 1071 }, ok: { x: 1125, y: 962, w: 141, h: 47 } });
    expect([layout.slots[1], layout.slots[24]]).toMatchObject([
      { x: 150, y: 117, w: 375, h: 33 },
      { x: 677, y: 84, w: 412 },
    ]);
    const picker = layoutKeyCodeDlg(scaleOf(1024, 696));
    expect(picker.edits[2]).toMatchObject({ edit: { y: 180, h: 25 }, plus: { x: 94, y: 210 } });
    expect(picker.ok).toMatchObject({ x: 60, y: 410 });
  });
});

describe("the guide at 1920 by 1080", () => {
  const tips = ({ steps }: HotkeyCalPlan) =>
    steps.map(({ tip, number }) => `${tip.split(".").at(-1)} ${number}`);

  test("equal spaces take three points a side, the upright sides first", () => {
    const { steps } = buildHotkeyCalPlan(counts(17, 5, 17, 5), "equal-space", 1920, 1080);
    expect(steps.map(({ x, y }) => `${x},${y}`).join(" ")).toBe(
      "90,80 50,104.5 90,993 1830,80 1870,104.5 1830,993 110,106 278,71 1810,106 110,974 278,1009 1810,974",
    );
    expect(buildHotkeyCalPlan(counts(0, 1, 0, 0), "equal-space", 1920, 1080).keys).toMatchObject([
      { left: 40, right: 1880 },
    ]);
  });

  test.each([
    { keys: counts(1, 0, 0, 0), last: { left: 94, right: 207, top: 84, bottom: 996 } },
    { keys: counts(0, 0, 2, 0), last: { left: 1713, right: 1826, top: 574, bottom: 996 } },
    { keys: counts(10, 0, 0, 0), last: { top: 84 + 9 * 92, bottom: 84 + 9 * 92 + 78 } },
    { keys: counts(0, 0, 0, 10), last: { left: 357 + 9 * 124, right: 357 + 9 * 124 + 83, top: 883 } },
  ])("gaps give way to the keys: $keys", ({ keys, last }) => {
    expect(buildHotkeyCalPlan(keys, "silk", 1920, 1080).keys.at(-1)).toMatchObject(last);
  });

  test("printed keys each need their corner, keys of one size only a side's first", () => {
    const plan = (mode: "silk" | "equal-size") =>
      tips(buildHotkeyCalPlan(counts(2, 1, 0, 0), mode, 1920, 1080));
    expect(plan("equal-size")).toEqual(["left_tr 1", "left_c 1", "left_c 2", "up_bl 1", "up_c 1"]);
    expect(plan("silk")).toEqual(["left_tr 1", "left_c 1", "left_tr 2", "left_c 2", "up_bl 1", "up_c 1"]);
    expect(tips(buildSingleKeyPlan(counts(17, 2, 17, 0), 20, 1920, 1080))).toEqual([
      "right_tl 2",
      "right_c 2",
    ]);
  });
});
