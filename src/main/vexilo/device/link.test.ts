/*
 * Runs the HID link and the device listing against simulated frames, checking which reports settle
 * a command, when a command is resent, and what happens to waiting commands and handles when a
 * frame is lost or closed. Most link tests start from openLink, whose frame stays silent, so a
 * reply comes only when the test sends one.
 */
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { framesOf, report } from "../../../../test/boards/frameService.ts";
import { SimulatedFrame } from "../../../../test/boards/simulatedFrame.ts";

for (const level of ["log", "warn"] as const) vi.spyOn(console, level).mockImplementation(() => {});

async function openLink() {
  const frame = new SimulatedFrame();
  frame.manner = () => "silent";
  const events = { onGone: vi.fn(), onUnsolicited: vi.fn() };
  const link = framesOf([frame]).createHidLink(frame.traits.path, events);
  await link.open();
  onTestFinished(link.close);
  const written = (count: number) => vi.waitUntil(() => frame.commands.length >= count, { interval: 1 });
  return { frame, link, events, written };
}

describe("a link", () => {
  test.each([
    ["the regular reply", report("fd ab81"), true],
    ["one behind a zero byte", Buffer.concat([Buffer.alloc(1), report("fd ab81")]), true],
    ["an echo", report("fd ab01"), true],
    ["a report that names the command", report("fd fe81 @5 ab01"), true],
    ["a hotkey event, which looks like an acknowledgement", report("fd ab02"), false],
    ["a bootloader's report", report("fb ab81"), false],
    ["another command's reply", report("fd ab89"), false],
    ["a short report", report("fd ab81").subarray(0, 63), false],
  ])("waiting for its reply, meets %s", async (_name, sent, isReply) => {
    const { frame, link, written } = await openLink();
    const reply = link.transact(report("fd ab01"), 60_000);
    // A report that arrives before the command is written finds nothing pending and is dropped, so
    // the test waits first.
    await written(1);
    // The second report is a sure reply with 1 in byte 63. Reading 0 there means that the first
    // report settled the command, and 1 that it was passed over.
    frame.send(sent, report("fd ab81 @63 01"));
    expect((await reply)?.[63]).toBe(isReply ? 0 : 1);
  });

  test("sends an application's command again after silence, a bootloader's never, and one at a time", async () => {
    const { frame, link } = await openLink();
    await Promise.all([
      link.transact(report("fd a300"), 5),
      link.transact(report("fb a000"), 5),
      link.transact(report("fd a301"), 5, { retry: false }),
      link.transact(report("fd a305").subarray(0, 63), 5),
    ]);
    // The resend of a300 comes before a000, which shows that an exchange includes its resend. The
    // command of 63 bytes is refused before writing, so a305 is missing.
    expect(frame.commands.map((command) => command.toString("hex", 1, 3))).toEqual([
      "a300",
      "a300",
      "a000",
      "a301",
    ]);
  });

  test("that loses its frame fails what waits at once, and tells it once", async () => {
    const { frame, link, events, written } = await openLink();
    // Only the first command is written; the second still queues when the frame goes, and is then
    // answered null without being sent.
    const replies = [link.transact(report("fd a209"), 60_000), link.transact(report("fd a300"), 60_000)];
    await written(1);
    frame.unplug();
    expect(await Promise.all(replies)).toEqual([null, null]);
    expect(events.onGone).toHaveBeenCalledTimes(1);
    expect(frame.commands).toHaveLength(1);
  });

  test("that is closed while it opens leaves no handle", async () => {
    const frame = new SimulatedFrame();
    frame.openMs = 5;
    const link = framesOf([frame]).createHidLink(frame.traits.path);
    const opened = link.open();
    // Closing raises the link's count of closes while the open is pending, so the handle that
    // arrives later is released at once and the open answers false.
    await link.close();
    expect([await opened, frame.handles.size]).toEqual([false, 0]);
  });
});

test("the list holds each frame that answers once, and asks neither a bootloader nor the open frame", async () => {
  const frames = [
    new SimulatedFrame({ path: "a&Col03" }),
    new SimulatedFrame({ path: "b&Col01" }),
    new SimulatedFrame({ path: "c&col03", descriptor: "", product: " " }),
    new SimulatedFrame({ path: "d", stuck: true }),
    new SimulatedFrame({ path: "e&col03" }),
    new SimulatedFrame({ path: "f&col03" }),
    new SimulatedFrame({ path: "g&col03", vendorId: 0x1234 }),
  ];
  frames[5]!.manner = () => "silent";
  // On Windows "b" fails for its channel and "g" for its vendor. The blank product of "c" falls
  // back to "Touch", and "e" takes the name given here.
  const listed = await framesOf(frames, "win32").listHidDevices({ path: "e&col03", name: "Open" });
  expect(listed.map(({ no, name, kind }) => `${no} ${name} ${kind}`)).toEqual([
    "1 TF-86 app",
    "2 Touch app",
    "3 BootLoader bootloader",
    "4 Open app",
  ]);
  // The silent "f" counts two, the command and its resend, and is left out of the list.
  expect(frames.map(({ commands }) => commands.length)).toEqual([1, 0, 1, 0, 0, 2, 0]);
  expect(frames.some(({ handles }) => handles.size > 0)).toBe(false);
});
