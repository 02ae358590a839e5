import { expect, test } from "vitest";
import type { PluggedIn } from "../device/listing.ts";
import {
  connectedTarget,
  leaving,
  seen,
  waitingTarget,
  wasReset,
  whereabouts,
  withinReach,
} from "./target.ts";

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
const paths = (interfaces: PluggedIn[] | undefined) => interfaces?.map(({ path }) => path);

test.each([
  ["the only one", "", ["boot b"], ["b"]],
  ["all interfaces of the only one", "", ["boot b", "boot b/1"], ["b", "b/1"]],
  ["all interfaces of the selected one", "b", ["app a", "boot b", "boot b/1"], ["b", "b/1"]],
  ["the selected one of two", "c", ["boot b", "boot c"], ["c"]],
  ["none of two", "", ["boot b", "boot c"], undefined],
  ["none of two of different kinds", "", ["boot 7b", "boot 8c/1"], undefined],
  ["none beside a frame that is selected and not connected", "a", ["app a", "boot b"], undefined],
  ["none where nothing is", "a", [], undefined],
])("without a connected frame Start means %s", (_name, selected, plugged, meant) => {
  expect(paths(waitingTarget(bus(...plugged), selected)?.interfaces)).toEqual(meant);
});

const second = 1000;

test.each([
  ["what wasn't there", ["app a", "boot x"], ["boot x", "boot b"], 2, ["b"]],
  ["not one of two that came at once", ["app a"], ["boot b", "boot c"], 2, []],
  ["not another frame that has an application", ["app a"], ["app b"], 2, []],
  ["what is in its socket", ["app a @1"], ["boot b @2", "boot c @1"], 2, ["c"]],
  ["not what is in another socket", ["app a @1"], ["boot b @2"], 2, []],
  ["what has taken another's path", ["app a @1", "boot b @2"], ["boot b @1"], 2, ["b"]],
  ["nothing that comes after a long while", ["app a"], ["boot b"], 9, null],
])("after its reset a frame is known as %s", (_name, before, after, seconds, known) => {
  let isOpen = true;
  const link = { isOpen: () => isOpen, path: () => "a", transact: async () => null };
  const target = wasReset(connectedTarget(link), bus(...before), 0);
  expect(seen(target, bus(...before), second)).toBe(target);
  isOpen = false;
  const now = seen(target, bus(...after), seconds * second);
  expect(now && now.at !== "application" && paths(withinReach(now, bus(...after)))).toEqual(known);
});

test("a bootloader that has come in time and doesn't answer yet is still waited for", () => {
  const link = { isOpen: () => false, path: () => "a", transact: async () => null };
  const left = seen(wasReset(connectedTarget(link), bus("app a"), 0), bus("boot b"), second);
  const later = left && seen(left, bus("boot b", "boot c"), 60 * second);
  expect(later && later.at !== "application" && paths(withinReach(later, bus("boot b", "boot c")))).toEqual([
    "b",
  ]);
});

test("a frame that leaves before its reset is lost", () => {
  const link = { isOpen: () => false, path: () => "a", transact: async () => null };
  expect(seen(connectedTarget(link), bus("app a"), 0)).toBeNull();
});

test.each([
  ["back with its application", ["app b"], 1, "back"],
  ["not back with another frame's", ["boot b", "app c"], 1, "away"],
  ["lost if it stays in its bootloader", ["boot b", "app c"], 9, "lost"],
  ["back with an application that isn't known as a frame's", [], 9, "back"],
])("a frame that was told to start its application is %s", (_name, plugged, seconds, where) => {
  const before = bus("boot b");
  const frame = leaving({ at: "erased", interfaces: before }, before, true, 0);
  expect(whereabouts(frame, bus(...plugged), seconds * second)).toBe(where);
});
