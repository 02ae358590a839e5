import { expect, test } from "vitest";
import type { PluggedIn } from "../device/listing.ts";
import {
  announced,
  chosenFrame,
  connectedFrame,
  type Frame,
  type InBootloader,
  restarting,
  returning,
  seen,
} from "./frame.ts";

/** From "app a", "boot b", "boot b/1" for another interface, "boot 7b" for release 7, "boot b @2" with its socket. */
function bus(...frames: string[]): PluggedIn[] {
  return frames.map((text) => {
    const [kind, path = "", socket] = text.split(" ");
    const role = path.split("/")[1] ?? "0";
    return {
      path,
      kind: kind === "app" ? "app" : "bootloader",
      release: Number.parseInt(path, 10) || 0,
      role,
      socket: socket ?? null,
    };
  });
}

/** Its place, and the paths at which it can be reached there: "bootloader b b/1". */
const told = (frame: Frame | null) =>
  frame &&
  [frame.at, ...("interfaces" in frame ? frame.interfaces.map(({ path }) => path) : [])].join(" ").trim();

const inBootloader = (path: string) => chosenFrame(bus(`boot ${path}`), "") as InBootloader;

test.each([
  ["the only one", "", ["boot b"], "bootloader b"],
  ["all interfaces of the only one", "", ["boot b", "boot b/1"], "bootloader b b/1"],
  ["all interfaces of the selected one", "b", ["app a", "boot b", "boot b/1"], "bootloader b b/1"],
  ["the selected one of two", "c", ["boot b", "boot c"], "bootloader c"],
  [
    "all interfaces of the selected socket",
    "c",
    ["boot b @1", "boot c @2", "boot c/1 @2"],
    "bootloader c c/1",
  ],
  ["none of two", "", ["boot b", "boot c"], null],
  ["none of two of different kinds", "", ["boot 7b", "boot 8c/1"], null],
  ["none beside a frame that is selected and not connected", "a", ["app a", "boot b"], null],
  ["none where nothing is", "a", [], null],
  ["the only one that isn't connected", "", ["app a", "app a/1"], "ready a a/1"],
  ["not the only one if another was selected", "b", ["app a"], null],
])("without a connected frame Start means %s", (_name, selected, plugged, meant) => {
  expect(told(chosenFrame(bus(...plugged), selected))).toBe(meant);
});

test.each<[name: string, former: Frame, selected: string, plugged: string[]]>([
  ["has lost its application, a running one", announced(inBootloader("a-boot"), true), "a", ["app a"]],
  ["is on its way, the only other", returning(inBootloader("b"), [], true, 0), "b", ["boot c"]],
])("while a frame %s is not meant", (_name, former, selected, plugged) => {
  expect(chosenFrame(bus(...plugged), selected, former)).toBeNull();
});

const second = 1000;

test.each([
  ["still there", ["app a"], ["app a"], 1, "restarting"],
  ["deaf to the reset", ["app a"], ["app a"], 4, "lost"],
  ["what wasn't there", ["app a", "boot x"], ["boot x", "boot b"], 2, "bootloader b"],
  ["what comes once its driver is found", ["app a"], ["boot b"], 50, "bootloader b"],
  ["not one of two that came at once", ["app a"], ["boot b", "boot c"], 2, "restarting"],
  ["not another frame that has an application", ["app a"], ["app b"], 2, "restarting"],
  ["what is in its socket", ["app a @1"], ["boot b @2", "boot c @1"], 2, "bootloader c"],
  ["what comes to its socket at any time", ["app a @1"], ["boot c @1"], 300, "bootloader c"],
  ["not what is in another socket", ["app a @1"], ["boot b @2"], 300, "restarting"],
  ["what has taken another's path", ["app a @1", "boot b @2"], ["boot b @1"], 2, "bootloader b"],
  ["overdue after a while", ["app a"], [], 70, "overdue"],
  ["lost in the end", ["app a @1"], [], 700, "lost"],
])("after its reset a frame is known as %s", (_name, before, after, seconds, known) => {
  const link = { isOpen: () => false, path: () => "a", transact: async () => null };
  const frame = restarting(connectedFrame(link), bus(...before), 0);
  expect(told(seen(frame, bus(...after), seconds * second))).toBe(known);
});

test("while a bootloader hasn't answered, its interfaces may come one by one and go for a moment", () => {
  const link = { isOpen: () => false, path: () => "a", transact: async () => null };
  let frame: Frame = restarting(connectedFrame(link), bus("app a"), 0);
  const steps = [["boot b"], ["boot b", "boot b/1"], [], ["boot b"], ["boot b", "boot c"]].map(
    (plugged, at) => {
      frame = seen(frame, bus(...plugged), at * second);
      return told(frame);
    },
  );
  expect(steps).toEqual(["bootloader b", "bootloader b b/1", "restarting", "bootloader b", "bootloader b"]);
});

test("a frame that is pulled is lost, unless it may have been erased", () => {
  const kept = inBootloader("b");
  const places = [kept, announced(kept, false), announced(kept, true)].map((frame) => seen(frame, [], 0).at);
  expect(places).toEqual(["lost", "bootloader", "bootloader"]);
});

test.each<
  [name: string, hasAnswered: boolean, seenAt: [second: number, ...plugged: string[]][], where: string]
>([
  ["back with its application", true, [[1, "app b"]], "ready b"],
  ["not back with another frame's", true, [[1, "boot b", "app c"]], "returning"],
  ["without one when it stays", true, [[4, "boot b", "app c"]], "bootloader b, application none"],
  ["without one when it comes back as it was", false, [[1], [2, "boot b"]], "bootloader b, application none"],
  ["where it was if it hasn't heard", false, [[4, "boot b"]], "bootloader b, application kept"],
  ["lost with an application that isn't known as a frame's", true, [[1], [30]], "lost"],
])("a frame that was told to start its application is %s", (_name, hasAnswered, steps, where) => {
  let frame: Frame = returning(inBootloader("b"), bus("boot b"), hasAnswered, 0);
  for (const [at, ...plugged] of steps) frame = seen(frame, bus(...plugged), at * second);
  const application = frame.at === "bootloader" ? `, application ${frame.application}` : "";
  expect(told(frame) + application).toBe(where);
});
