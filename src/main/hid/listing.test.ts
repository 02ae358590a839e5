/*
 * Checks how board paths are filtered, read and ordered, on Windows through a simulated HID system
 * and elsewhere through a fixed device list. The Windows tests share one mutable state object, so
 * a test can change what the system answers between two calls on the same listing. That makes the
 * remembered identities, the fallback and the retries visible from outside. The enumerated tests
 * pass device records in and compare only the paths or products that come out.
 */
import type { Device } from "node-hid";
import { describe, expect, test } from "vitest";
import { createEnumeratedListing, createWindowsListing, isTargetPath } from "./listing.ts";
import type { WindowsHid } from "./windowsHid.ts";

// The collection must fit the vendor: 1101 needs col03 and 1102 needs col01, in either letter
// case. The last path has the right collection but product FFFF, so the bootloader check turns it
// down first.
test.each([
  ["\\\\?\\HID#VID_1101&PID_0021&MI_00&Col03#7", true],
  ["\\\\?\\hid#vid_1101&pid_0021&mi_00&col02#7", false],
  ["\\\\?\\hid#vid_1102&pid_0021&col01#7", true],
  ["\\\\?\\hid#vid_1102&pid_0021&col03#7", false],
  ["\\\\?\\hid#vid_046d&pid_0021&col01#7", false],
  ["\\\\?\\hid#VID_1101&PID_FFFF&Col03#7", false],
])("%s is a board's own interface: %s", (path, expected) => {
  expect(isTargetPath(path)).toBe(expected);
});

describe("on Windows", () => {
  const wall = "\\\\?\\hid#vid_1101&pid_0021&mi_00&col03#7";
  const desk = "\\\\?\\hid#vid_1102&pid_00a2&col01#1";
  const second = "\\\\?\\hid#vid_1101&pid_0021&mi_01&col03#7";

  /** A system with these paths; each can be told to refuse. */
  function system(paths: string[]) {
    // The opened array records each attempt, refused ones included, while held counts handles
    // opened and not yet closed. A held of 0 at the end shows that no path through readOnce leaks
    // a handle.
    const state = { paths, refused: new Set<string>(), vendorId: 0x1101, opened: [] as string[], held: 0 };
    const windows: WindowsHid = {
      listLength: () => ({ code: 0, length: `${state.paths.join("\0")}\0\0`.length }),
      list: () => ({ code: 0, paths: `${state.paths.join("\0")}\0\0` }),
      open(path) {
        state.opened.push(path);
        if (state.refused.has(path)) return null;
        state.held++;
        return 1;
      },
      attributes: () => ({ vendorId: state.vendorId, productId: 0x0021, release: 0x0102 }),
      productName: () => " Wall board ",
      close() {
        state.held--;
      },
    };
    // The listing keeps this same windows object, so a test that replaces one of its methods later
    // changes what the next call sees.
    return { state, windows, listing: createWindowsListing(async () => windows) };
  }

  // The path in second carries mi_01, and only interface 0 or an unnumbered one is kept, so it is
  // neither listed nor opened.
  test("each board is opened once for its name, and again after it was gone", async () => {
    const { state, listing } = system([second, wall]);
    const identity = {
      path: wall,
      vendorId: 0x1101,
      productId: 0x0021,
      product: "Wall board",
      release: 0x0102,
    };
    expect(await listing.listBoards()).toEqual([identity]);
    expect(await listing.listBoards()).toEqual([identity]);
    expect(state.opened).toEqual([wall]);
    listing.forgetBoard(wall);
    await listing.listBoards();
    expect(state).toMatchObject({ opened: [wall, wall], held: 0 });
  });

  test("a board that cannot be read is listed by its path and tried again", async () => {
    const { state, listing } = system([desk]);
    const fallback = [{ path: desk, vendorId: 0x1102, productId: 0x00a2, product: "", release: 0 }];
    state.refused.add(desk);
    expect(await listing.listBoards()).toEqual(fallback);
    state.refused.clear();
    // Now the board opens but reports a foreign vendor. The answer is the fallback again, nothing
    // is remembered, and the handle still has to be closed.
    state.vendorId = 0x046d;
    expect(await listing.listBoards()).toEqual(fallback);
    state.vendorId = 0x1102;
    expect(await listing.listBoards()).toMatchObject([{ product: "Wall board" }]);
    expect(state.held).toBe(0);
  });

  test("a list that grows between its two calls is asked for again; other refusals fail", async () => {
    const { windows, listing } = system([wall, desk]);
    const whole = windows.list;
    let calls = 0;
    // The first two calls answer 0x1a and the third gives the real list, which is within the five
    // attempts. Code 5 below ends the loop at once instead of being retried.
    windows.list = (length) => (++calls < 3 ? { code: 0x1a, paths: "" } : whole(length));
    expect(await listing.presentPaths()).toEqual([wall, desk]);
    windows.list = () => ({ code: 5, paths: "" });
    await expect(listing.presentPaths()).rejects.toThrow("hid path list");
    // A length of 1 has room for a terminator only, so the result is empty before list is called,
    // which would still refuse here.
    windows.listLength = () => ({ code: 0, length: 1 });
    expect(await listing.presentPaths()).toEqual([]);
    windows.listLength = () => ({ code: 5, length: 0 });
    await expect(listing.presentPaths()).rejects.toThrow("hid path size");
  });
});

describe("on systems that enumerate devices", () => {
  const device = (path: string, own: Partial<Device> = {}): Device => ({
    path,
    vendorId: 0x1101,
    productId: 0x0021,
    release: 0x0102,
    interface: 0,
    ...own,
  });
  const paths = (devices: Device[]) =>
    createEnumeratedListing({
      list: async () => devices,
      // The rejection would fail the test if listing ever opened a device.
      open: () => Promise.reject(new Error("nothing is opened")),
    }).presentPaths();

  // In the bootloader case the bootloader has interface 0 and the other board -1. Bootloaders must
  // be removed before looking for an interface 0, otherwise the unnumbered board would be dropped
  // as well.
  test.each<[string, Device[], string[]]>([
    [
      "boards by path, others never",
      [device("b"), device("a"), device("c", { vendorId: 0x046d })],
      ["a", "b"],
    ],
    ["no bootloaders", [device("a", { productId: 0xffff }), device("b", { interface: -1 })], ["b"]],
    ["only interface 0 where one has it", [device("a"), device("b", { interface: 1 })], ["a"]],
    ["unnumbered interfaces", [device("a", { interface: -1 }), device("b", { interface: -1 })], ["a", "b"]],
    ["none when only others are numbered", [device("a", { interface: 1 })], []],
  ])("%s", async (_, devices, expected) => {
    expect(await paths(devices)).toEqual(expected);
  });

  // For vendor 1101 the third entry under a path is chosen, hence "three"; for 1102 it is the
  // first, with its product name trimmed.
  test("a board listed once for each collection gives one entry, the one of its reports", async () => {
    const named = ["one", "two", "three"].map((product) => device("a", { product }));
    const listing = createEnumeratedListing({
      list: async () => [...named, device("b", { vendorId: 0x1102, product: " only " })],
      open: () => Promise.reject(new Error("nothing is opened")),
    });
    expect((await listing.listBoards()).map((board) => board.product)).toEqual(["three", "only"]);
  });
});
