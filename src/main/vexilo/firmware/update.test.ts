import { writeFileSync } from "node:fs";
import { beforeEach, expect, test, vi } from "vitest";
import { firmwareImage } from "../../../../test/boards/firmware.ts";
import { framesOf, report, startService } from "../../../../test/boards/frameService.ts";
import type { Manner } from "../../../../test/boards/simulatedBoard.ts";
import { type FrameTraits, SimulatedFrame } from "../../../../test/boards/simulatedFrame.ts";
import type { FirmwareStatus } from "../../../shared/vexilo/firmware.ts";

beforeEach(() => void vi.useFakeTimers({ shouldAdvanceTime: true }));

async function until<Result>(look: () => Result): Promise<NonNullable<Result>> {
  for (;;) {
    const seen = look();
    if (seen) return seen;
    await vi.advanceTimersByTimeAsync(10);
  }
}
/** Long enough for two more steps of a detection that must have ended. */
const twoTicks = () => vi.advanceTimersByTimeAsync(450);

const { file: soundFile, payload } = firmwareImage();
const sent = ({ commands }: SimulatedFrame, beginning: string) =>
  commands.filter((command) => command.toString("hex").startsWith(beginning));

const isHome = (frame: SimulatedFrame) => frame.plugged && !frame.inBootloader;

async function prepare(
  traits: Partial<FrameTraits> = {},
  image: Buffer | null = soundFile,
  ...others: SimulatedFrame[]
) {
  const frame = new SimulatedFrame(traits);
  const { service, file } = startService(framesOf([...others, frame]));
  const path = file("firmware.bin");
  if (image) writeFileSync(path, image);
  await service.redetect();
  const reaches = (isMeant: (status: FirmwareStatus) => boolean) =>
    until(() => isMeant(service.firmStatus()) && service.firmStatus());
  const end = () =>
    reaches(
      ({ phase, rewriteTimes }) =>
        ["done", "match_err"].includes(phase) || (phase === "fail" && rewriteTimes === 0),
    );
  return { frame, service, path, reaches, end };
}

test("an update runs from the reset to its end, and leaves a bootloader that was there before alone", async () => {
  const other = new SimulatedFrame({ path: "other", stuck: true });
  const { frame, service, path, end } = await prepare({ mcuType: 7 }, soundFile, other);
  expect(await service.firmStart(path)).toMatchObject({
    phase: "detect",
    detectText: "detect_0",
    detecting: true,
  });
  expect(await end()).toMatchObject({
    ...{ phase: "done", progress: 100, bootVersion: 0x1606, bootMcu: 7, buttonsEnabled: true },
    ...{ detectText: "detect_done", bootText: "boot_ok", matchText: "match_ok", doneText: "complete" },
  });
  expect(frame.flashed).toEqual(payload);
  await until(() => frame.plugged && !frame.inBootloader);
  expect(other.commands).toEqual([]);

  const stored = (start: number, stop: number) => soundFile.toString("hex", start, stop);
  const [begin] = sent(frame, "fba001");
  expect(begin?.toString("latin1", 36)).toMatch(/^\d{4}\/\d\d\/\d\d \d\d:\d\d:\d\d\0{9}$/);
  expect(begin?.fill(0, 36)).toEqual(
    report(`fba001 @5 5a ${stored(66, 69)} ${stored(70, 90)} @31 01 aa ${stored(63, 66)}`),
  );
  expect(sent(frame, "fba002").at(-1)).toEqual(
    report(`fba002 @4 3500 38 @8 ${payload.toString("hex", 53 * 56)}`),
  );
  expect(sent(frame, "fba004")).toEqual([]);
});

const changed = (at: number, change = 1) => Buffer.from(soundFile).fill(soundFile[at]! ^ change, at, at + 1);
/** Of the newer form; the CRC of these nine digits is the standard's check value. */
const newer = (crc: string) =>
  Buffer.concat([report(`514c424c 0100 4000 09000000 ${crc}`), Buffer.from("123456789")]);

test.each<
  [
    name: string,
    traits: Partial<FrameTraits>,
    image: Buffer | null,
    status: Partial<FirmwareStatus>,
    resets: boolean,
  ]
>([
  ["a missing file", {}, null, { phase: "fail", detectText: "file_missing" }, false],
  ["the newer form", {}, newer("2639f4cb"), { matchText: "format_err" }, false],
  ["the newer form, damaged", {}, newer("2639f4cc"), { matchText: "corrupt" }, false],
  ["a changed byte", {}, changed(1000), { matchText: "corrupt", matchCode: 63 }, true],
  ["a payload longer than the file", {}, changed(65, 2), { matchText: "corrupt" }, true],
  [
    "another bootloader's length",
    { bootVersion: 0x1809 },
    soundFile,
    { matchText: "format_err", matchCode: 61 },
    true,
  ],
  [
    "an unknown bootloader",
    { bootVersion: 0x2311 },
    firmwareImage({ fileLength: 32_767 }).file,
    { matchText: "use_new_tool" },
    true,
  ],
  ["other hardware", { hardware: "XY" }, soundFile, { matchText: "mismatch", matchErr: true }, true],
])("nothing is written of %s", async (_name, traits, image, status, resets) => {
  const { frame, service, path, end } = await prepare(traits, image);
  await service.firmStart(path);
  expect(await end()).toMatchObject(status);
  expect([frame.flashed, sent(frame, "fba002"), frame.inBootloader]).toEqual([null, [], resets]);
  await until(() => isHome(frame));
  expect(service.firmStatus()).toMatchObject(status);
});

test("bootloaders have their own ways: a probe, a flag in the begin, packets taken in silence", async () => {
  const large = firmwareImage({ fileLength: 200_704, payloadLength: 118_535 }).file;
  const probed = await prepare({ bootVersion: 0x2006, hardware: "XY", stuck: true }, large);
  const silent = await prepare(
    { bootVersion: 0x2405, answersPackets: false, stuck: true },
    firmwareImage({ fileLength: 165_888, payloadLength: 100 }).file,
  );
  for (const { service, path } of [probed, silent]) await service.firmStart(path);
  await probed.end();
  const fields = `${large.toString("hex", 256 + 118_528, 256 + 118_535)} @18 5a ${large.toString("hex", 63, 66)}`;
  expect(probed.frame.commands[1]).toEqual(report(`fba004 @5 ${fields}`));
  expect(await silent.end()).toMatchObject({ phase: "done" });
  expect([sent(silent.frame, "fba001")[0]?.[31], sent(silent.frame, "fba002").length]).toEqual([0, 2]);
});

test("a frame pulled in mid-write is written again when it is back, and not another in its socket", async () => {
  const other = new SimulatedFrame();
  other.unplug();
  const { frame, service, path, reaches, end } = await prepare({}, soundFile, other);
  frame.pulledAtPacket = 20;
  await service.firmStart(path);
  expect(await reaches(({ rewriteTimes }) => rewriteTimes > 0)).toMatchObject({ doneText: "connect_error" });

  other.plug();
  expect(await service.redetect()).toMatchObject({ ok: true });
  await twoTicks();
  other.unplug();
  expect([sent(other, "fda800"), sent(other, "fb")]).toEqual([[], []]);
  frame.plug();
  expect(await end()).toMatchObject({ phase: "done", rewriteTimes: 0 });
  expect(frame.flashed).toEqual(payload);
});

test("a lost answer to a packet is made up for; six failed writes end the update", async () => {
  const { frame, service, path, end } = await prepare({ stuck: true });
  let losses = 2;
  frame.manner = (command) => {
    if (command[2] !== 0x02) return "answer";
    if (command[4] === 2) frame.failRead();
    return losses-- > 0 ? "silent" : "answer";
  };
  await service.firmStart(path);
  expect(await end()).toMatchObject({ phase: "fail", doneErr: true });
  expect(
    sent(frame, "fba002")
      .map((packet) => packet[4])
      .slice(0, 5),
  ).toEqual([0, 0, 0, 1, 2]);
  expect(sent(frame, "fba001")).toHaveLength(6);
});

const unreachable = { phase: "fail", doneText: "connect_error", doneErr: true, detecting: false };

test("of two bootloaders only the selected one is written", async () => {
  const other = new SimulatedFrame({ path: "other", stuck: true });
  const { frame, service, path, end } = await prepare({ stuck: true }, soundFile, other);
  await service.firmStart(path);
  expect(await end()).toMatchObject(unreachable);
  await service.connect(frame.traits.path);
  await service.firmStart(path);
  await end();
  expect([frame.flashed, other.commands]).toEqual([payload, []]);
});

test("while the frame is away after its reset, no start takes another's bootloader for it", async () => {
  const other = new SimulatedFrame({ path: "other", stuck: true });
  const { frame, service, path, end } = await prepare({}, soundFile, other);
  frame.manner = () => {
    frame.unplug();
    return "silent";
  };
  await service.firmStart(path);
  await until(() => !service.getState().connected);
  await service.firmStart(path);
  service.firmStop();
  await service.firmStart(path);
  expect(await end()).toMatchObject(unreachable);
  expect(other.commands).toEqual([]);

  await service.connect(other.traits.path);
  await service.firmStart(path);
  await end();
  expect(other.flashed).toEqual(payload);
});

test("a selected frame that doesn't answer leaves the others alone, and so does one that is done", async () => {
  const other = new SimulatedFrame({ path: "other", stuck: true });
  const { frame, service, path, end } = await prepare({}, soundFile, other);
  await service.firmStart(path);
  expect(await end()).toMatchObject({ phase: "done" });
  frame.manner = () => "silent";
  await service.redetect();
  await service.firmStart(path);
  expect(await end()).toMatchObject(unreachable);
  expect(other.commands).toEqual([]);
});

test("a start before the newly selected frame is connected isn't for the one before", async () => {
  const other = new SimulatedFrame({ path: "other" });
  const { frame, service, path, end } = await prepare({}, soundFile, other);
  await service.connect(frame.traits.path);
  const connecting = service.connect(other.traits.path);
  await service.firmStart(path);
  expect(await end()).toMatchObject(unreachable);
  await connecting;
  expect([sent(frame, "fda800"), sent(other, "fda800")]).toEqual([[], []]);
});

test.each([0, 20, 4000])(
  "%i ms after a refused image the right one is written to the same frame",
  async (ms) => {
    const other = new SimulatedFrame({ path: "other" });
    const { frame, service, path, end } = await prepare({}, changed(1000), other);
    await service.connect(frame.traits.path);
    await service.firmStart(path);
    expect(await end()).toMatchObject({ matchText: "corrupt" });
    const refusedAt = performance.now();
    await until(() => performance.now() - refusedAt >= ms);
    writeFileSync(path, soundFile);
    await service.firmStart(path);
    expect(await end()).toMatchObject({ phase: "done" });
    expect([frame.flashed, other.flashed]).toEqual([payload, null]);
  },
);

test.each([
  ["", {}],
  [", also if neither has an id", { mcuId: 0 }],
])("a frame that has come to the place of the one with the refused image isn't written%s", async (_, ids) => {
  const other = new SimulatedFrame({ path: "other", ...ids });
  const { frame, service, path, end } = await prepare(ids, changed(1000), other);
  await service.connect(frame.traits.path);
  await service.firmStart(path);
  await end();
  await until(() => !service.isUpdating());
  for (const each of [frame, other]) each.unplug();
  [frame.own.path, other.own.path] = [other.own.path, frame.own.path];
  for (const each of [frame, other]) each.plug();
  writeFileSync(path, soundFile);
  for (const _ of ["at once", "again"]) {
    await service.firmStart(path);
    expect(await end()).toMatchObject(unreachable);
  }
  expect([frame.flashed, sent(other, "fda800")]).toEqual([null, []]);
});

test.each(["nobody", "that one", "the frame before"])(
  "a bootloader that has got the path of the frame before, after somebody has picked %s",
  async (picked) => {
    const other = new SimulatedFrame({ path: "2", stuck: true });
    const { frame, service, path, end } = await prepare({ path: "1-boot" }, changed(1000), other);
    [frame.socket, other.socket] = ["1-1", "1-2"];
    await service.firmStart(path);
    await end();
    await until(() => !service.isUpdating());
    if (picked === "the frame before") await service.connect("1-boot");
    for (const each of [frame, other]) each.unplug();
    [frame.own.path, other.own.path] = ["2", "1"];
    for (const each of [frame, other]) each.plug();
    writeFileSync(path, soundFile);
    if (picked === "that one") await service.connect("1-boot");
    await service.firmStart(path);
    expect(await end()).toMatchObject({ phase: "done" });
    expect([frame.flashed, other.flashed]).toEqual(picked === "that one" ? [null, payload] : [payload, null]);
  },
);

test("every interface of a bootloader is tried", async () => {
  const { frame, service, path, end } = await prepare({ stuck: true });
  const entries = frame.entries.bind(frame);
  frame.entries = () =>
    entries().flatMap((entry) =>
      frame.inBootloader ? [{ ...entry, path: "deaf", interface: 1 }, entry] : entry,
    );
  await service.firmStart(path);
  expect(await end()).toMatchObject({ phase: "done" });
});

test("without the last command, which starts the application, no update is completed", async () => {
  const { frame, service, path, reaches, end } = await prepare();
  frame.manner = (command) => {
    if (command[2] === 0x02 && command[4] === 53) setTimeout(() => frame.unplug(), 50);
    return "answer";
  };
  await service.firmStart(path);
  await reaches(({ rewriteTimes }) => rewriteTimes > 0);
  frame.manner = () => "answer";
  frame.plug();
  expect(await end()).toMatchObject({ phase: "done" });
  expect(sent(frame, "fba001")).toHaveLength(2);
});

test.each(["firmStop", "shutdown"] as const)(
  "%s during detection sends no reset any more, and takes back one that was sent",
  async (stop) => {
    const { frame, service, path } = await prepare();
    // It waits behind another command.
    frame.manner = (command) => (command[1] === 0xa2 ? { afterMs: 300 } : "answer");
    void service.columnInitPower();
    await service.firmStart(path);
    await service[stop]();
    await twoTicks();
    expect(sent(frame, "fda800")).toEqual([]);
    expect(service.firmStatus()).toMatchObject({ phase: "idle", detectText: "", detecting: false });

    await service.redetect();
    await service.firmStart(path);
    await until(() => sent(frame, "fda800").length > 0);
    await service[stop]();
    expect(service.firmStatus()).toMatchObject({ phase: "idle", detectText: "", detecting: false });
    await until(() => frame.plugged && !frame.inBootloader && sent(frame, "fba003").length > 0);
    expect(sent(frame, "fba001")).toEqual([]);
  },
);

test("neither Stop, a second start nor a shutdown cuts a write short", async () => {
  const { frame, service, path, reaches } = await prepare();
  frame.manner = (command) => (command[0] === 0xfb ? { afterMs: 5 } : "answer");
  await service.firmStart(path);
  await reaches(({ writing }) => writing);
  expect([service.firmStop(), await service.firmStart("")]).toMatchObject([
    { phase: "sending" },
    { phase: "sending" },
  ]);
  await service.shutdown();
  expect([frame.flashed, frame.handles.size]).toEqual([payload, 0]);
});

test("a bootloader that never answers holds up neither the next frame nor the end of the tool", async () => {
  const other = new SimulatedFrame({ path: "other" });
  const { frame, service, path, end } = await prepare({}, soundFile, other);
  await service.connect(frame.traits.path);
  frame.manner = ([id]) => (id === 0xfb ? "silent" : "answer");
  await service.firmStart(path);
  await until(() => sent(frame, "fba000").length > 0);
  await service.connect(other.traits.path);
  await service.firmStart(path);
  expect(await end()).toMatchObject({ phase: "done" });
  expect(other.flashed).toEqual(payload);

  await service.connect(frame.traits.path);
  await service.firmStart(path);
  await until(() => sent(frame, "fba000").length > 10);
  let hasEnded = false;
  void service.shutdown().then(() => {
    hasEnded = true;
  });
  await until(() => hasEnded);
});

test.each(["a", "b"])(
  "while the chosen frame is out, no start is for the only one left, at %s",
  async (path) => {
    const chosen = new SimulatedFrame({ path: "a" });
    const left = new SimulatedFrame({ path });
    if (path === "a") left.unplug();
    const { service, file } = startService(framesOf([chosen, left]));
    const image = file("firmware.bin");
    writeFileSync(image, soundFile);
    await service.connect("a");
    chosen.pulledAtPacket = 20;
    await service.firmStart(image);
    await until(() => !chosen.plugged && chosen.flashed && !service.isFlashing());
    left.plug();
    for (let time = 0; time < 2; time++) {
      await service.firmStart(image);
      await until(() => !service.firmStatus().detecting);
      expect(service.firmStatus()).toMatchObject(unreachable);
    }
    expect([sent(left, "fda800"), service.getState().connected]).toEqual([[], false]);
  },
);

test("the only frame is written again without being connected anew", async () => {
  const { frame, service, path, end } = await prepare();
  for (let time = 0; time < 2; time++) {
    await service.firmStart(path);
    expect(await end()).toMatchObject({ phase: "done" });
  }
  expect(sent(frame, "fba001")).toHaveLength(2);
});

test("a stop while the file is still being read holds", async () => {
  const { frame, service, path } = await prepare();
  const starting = service.firmStart(path);
  service.firmStop();
  expect(await starting).toMatchObject({ phase: "idle", detecting: false });
  await twoTicks();
  expect(sent(frame, "fda800")).toEqual([]);
});

/** Its reply never comes, though it has done what it was told. */
const unanswered = { afterMs: 1e6 };

async function msOf(work: Promise<unknown>): Promise<number> {
  const start = performance.now();
  let end = 0;
  void work.then(() => {
    end = performance.now();
  });
  return (await until(() => end)) - start;
}

test("a rescued frame is the selected one, and is written again without being connected", async () => {
  const { frame, service, path, end } = await prepare({ stuck: true });
  await service.connect(frame.traits.path);
  for (let time = 0; time < 2; time++) {
    await service.firmStart(path);
    expect(await end()).toMatchObject({ phase: "done" });
  }
  expect(await service.redetect()).toMatchObject({ ok: true, device: { path: frame.own.path } });
});

test("a rescued frame takes no selection from one that was connected meanwhile", async () => {
  const other = new SimulatedFrame({ path: "other", vendorId: 0x0483 });
  const { frame, service, path, reaches, end } = await prepare({ stuck: true }, soundFile, other);
  await service.connect("other");
  await service.disconnect();
  await service.firmStart(path);
  await reaches(({ writing }) => writing);
  expect(await service.connect("other")).toMatchObject({ ok: true });
  expect(await end()).toMatchObject({ phase: "done" });
  await service.firmStart(path);
  expect(await end()).toMatchObject(unreachable);
  expect(sent(frame, "fda800")).toEqual([]);
});

test("a bootloader whose driver is still looked for is waited for", async () => {
  const { service, path, end } = await prepare({ restartMs: 25_000 });
  await service.firmStart(path);
  expect(await end()).toMatchObject({ phase: "done" });
});

test.each([
  ["after the tool has closed", 25_000, 2000],
  ["after the update was given up", 100_000, 90_000],
])("a bootloader that comes %s goes back to its application", async (_when, restartMs, closesAfterMs) => {
  const { frame, service, path } = await prepare({ restartMs });
  await service.firmStart(path);
  await until(() => !frame.plugged);
  await vi.advanceTimersByTimeAsync(closesAfterMs);
  expect(await msOf(service.shutdown())).toBeLessThan(3000);
  expect(frame.plugged).toBe(false);
  frame.own.restartMs = 30;
  await until(() => frame.plugged);
  await until(() => isHome(frame));
});

test.each<[string, Partial<FrameTraits>]>([
  ["late", { restartMs: 20_000 }],
  ["under an id that isn't known", { vendorId: 0x0483 }],
])("a complete write is told as one though the application comes %s", async (_how, traits) => {
  const { frame, service, path, reaches, end } = await prepare();
  frame.manner = ([id, , sub]) => (id === 0xfb && sub === 0x03 ? unanswered : "answer");
  await service.firmStart(path);
  await reaches(({ writing }) => writing);
  Object.assign(frame.own, traits);
  await until(() => sent(frame, "fba003").length > 0);
  expect(await msOf(end())).toBeLessThan(5000);
  expect(service.firmStatus()).toMatchObject({ phase: "done", doneText: "complete" });
});

test("an announced image that gets no answer is a failed write, and what has an application goes back to it", async () => {
  const { frame, service, path, end } = await prepare();
  let losses = 2;
  frame.manner = ([id, , sub]) => (id === 0xfb && sub === 0x01 && losses-- > 0 ? "silent" : "answer");
  await service.firmStart(path);
  expect(await end()).toMatchObject({ phase: "done", matchErr: false });

  losses = 100;
  frame.flashed = null;
  await service.firmStart(path);
  expect(await end()).toMatchObject({ ...unreachable, matchErr: false });
  expect(sent(frame, "fba001")).toHaveLength(3 + 6);
  await until(() => isHome(frame));
});

test.each<[string, Partial<FrameTraits>, (command: Buffer) => Manner]>([
  ["has no application", { stuck: true }, () => "answer"],
  ["has a slow application", { restartMs: 2000 }, () => "answer"],
  ["ignores its way home", {}, ([id, , sub]) => (id === 0xfb && sub === 0x03 ? "silent" : "answer")],
  ["has fallen silent", {}, () => "silent"],
])("after a refused image the tool closes in under 3 s when the frame %s", async (_what, traits, manner) => {
  const { frame, service, path, end } = await prepare(traits, changed(1000));
  await service.firmStart(path);
  expect(await end()).toMatchObject({ matchText: "corrupt" });
  frame.manner = manner;
  expect(await msOf(service.shutdown())).toBeLessThan(3000);
});

test("of several frames, a selected interface that stays silent ends the update with a word", async () => {
  const frames = ["a", "b"].map((path) => new SimulatedFrame({ path, stuck: true }));
  for (const frame of frames) {
    const entries = frame.entries.bind(frame);
    frame.entries = () =>
      entries().flatMap((entry) => [{ ...entry, path: `${entry.path}-deaf`, interface: 1 }, entry]);
  }
  const { service, file } = startService(framesOf(frames, "win32"));
  writeFileSync(file("firmware.bin"), soundFile);
  await service.connect("a-boot-deaf");
  await service.firmStart(file("firmware.bin"));
  await until(() => !service.firmStatus().detecting);
  expect(service.firmStatus()).toMatchObject(unreachable);
});

test("a tool that closes within moments of Start holds no frame", async () => {
  const { frame, service, path } = await prepare();
  frame.manner = () => ({ afterMs: 10 });
  for (let moment = 0; moment < 300; moment += 10) {
    await service.disconnect();
    await service.firmStart(path);
    await vi.advanceTimersByTimeAsync(moment);
    await service.shutdown();
    await until(() => isHome(frame));
    await vi.advanceTimersByTimeAsync(500);
    expect([moment, frame.handles.size]).toEqual([moment, 0]);
  }
});

/** A packet is lost once, or the frame's memory fails once. */
function failOnce(frame: SimulatedFrame): void {
  const { answersPackets } = frame.own;
  let losses = 1;
  frame.manner = ([id, , sub]) => {
    if (id !== 0xfb || sub !== (answersPackets ? 0x03 : 0x02) || losses-- <= 0) return "answer";
    frame.flashed?.fill(0);
    return answersPackets ? "answer" : "silent";
  };
}

test("a frame that has missed a packet is written again if it is back in its bootloader after a while", async () => {
  const { frame, service, path, reaches, end } = await prepare({ answersPackets: false });
  failOnce(frame);
  await service.firmStart(path);
  await reaches(({ writing }) => writing);
  frame.own.restartMs = 5000;
  await until(() => sent(frame, "fba001").length > 1);
  expect(await end()).toMatchObject({ phase: "done", doneText: "complete" });
  expect([frame.flashed, frame.inBootloader]).toEqual([payload, false]);
});

test.each([
  ["in silence", false, 30_000],
  ["with an answer to each", true, 5000],
])(
  "a frame that takes packets %s isn't written unasked if it is back in its bootloader when nobody waits for it",
  async (_how, answersPackets, restartMs) => {
    const { frame, service, path, reaches, end } = await prepare({ answersPackets });
    failOnce(frame);
    await service.firmStart(path);
    await reaches(({ writing }) => writing);
    frame.own.restartMs = restartMs;
    await reaches(({ writing }) => !writing);
    await until(() => !service.firmStatus().detecting);
    expect(service.firmStatus()).toMatchObject(unreachable);
    await vi.advanceTimersByTimeAsync(3000);
    expect([sent(frame, "fba001").length, frame.handles.size]).toEqual([1, 0]);

    await service.firmStart(path);
    expect(await end()).toMatchObject({ phase: "done" });
    expect(frame.flashed).toEqual(payload);
  },
);

test("firmware that nobody has confirmed isn't told as complete if the frame never reports back", async () => {
  const { frame, service, path, reaches, end } = await prepare({ answersPackets: false });
  await service.firmStart(path);
  await reaches(({ writing }) => writing);
  frame.own.vendorId = 0x0483;
  expect(await end()).toMatchObject(unreachable);
});

test.each(["before", "after"])(
  "a rescued frame is the selected one if the other row of its bootloader is chosen %s Start",
  async (when) => {
    const { frame, service, path, reaches, end } = await prepare({ stuck: true }, changed(1000));
    const entries = frame.entries.bind(frame);
    frame.entries = () =>
      entries().flatMap((entry) =>
        frame.inBootloader ? [entry, { ...entry, path: "other row", interface: 1 }] : entry,
      );
    await service.connect(frame.traits.path);
    await service.firmStart(path);
    expect(await end()).toMatchObject({ matchText: "corrupt" });
    writeFileSync(path, soundFile);
    if (when === "before") await service.connect("other row");
    await service.firmStart(path);
    await reaches(({ writing }) => writing);
    if (when === "after") await service.connect("other row");
    expect(await end()).toMatchObject({ phase: "done" });
    expect(await service.redetect()).toMatchObject({ ok: true });
  },
);
