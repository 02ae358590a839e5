import { writeFileSync } from "node:fs";
import { setTimeout as pause } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { firmwareImage } from "../../../../test/boards/firmware.ts";
import { framesOf, report, startService } from "../../../../test/boards/frameService.ts";
import { type FrameTraits, SimulatedFrame } from "../../../../test/boards/simulatedFrame.ts";
import type { FirmwareStatus } from "../../../shared/vexilo/firmware.ts";

vi.setConfig({ testTimeout: 40_000 });
const until = <Result>(look: () => Result) => vi.waitUntil(look, { interval: 2, timeout: 30_000 });
/** Long enough for two more steps of a detection that must have ended. */
const twoTicks = () => pause(450);

const { file: soundFile, payload } = firmwareImage();
const sent = ({ commands }: SimulatedFrame, beginning: string) =>
  commands.filter((command) => command.toString("hex").startsWith(beginning));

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
  await until(() => !resets || frame.handles.size === 0);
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

test("a frame pulled in mid-write is reported, and written again from its bootloader when it is back", async () => {
  const other = new SimulatedFrame({ path: "other" });
  other.unplug();
  const { frame, service, path, reaches, end } = await prepare({}, soundFile, other);
  frame.pulledAtPacket = 20;
  await service.firmStart(path);
  expect(await reaches(({ rewriteTimes }) => rewriteTimes > 0)).toMatchObject({
    phase: "fail",
    doneText: "connect_error",
  });

  // The restart is for that frame, not for whichever is connected meanwhile.
  other.plug();
  await service.connect("other");
  await twoTicks();
  frame.plug();
  expect(await end()).toMatchObject({ phase: "done", rewriteTimes: 0 });
  expect(frame.flashed).toEqual(payload);
  expect(sent(other, "fda800")).toEqual([]);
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

test("of two bootloaders only the selected one is written", async () => {
  const other = new SimulatedFrame({ path: "other", stuck: true });
  const { frame, service, path, reaches, end } = await prepare({ stuck: true }, soundFile, other);
  await service.firmStart(path);
  await reaches(({ detectText }) => detectText === "detect_2");
  await service.connect(frame.traits.path);
  await end();
  expect([frame.flashed, other.commands]).toEqual([payload, []]);
});

test("a second start while the frame is away after its reset takes no other frame's bootloader for it", async () => {
  const other = new SimulatedFrame({ path: "other", stuck: true });
  const { frame, service, path, reaches, end } = await prepare({}, soundFile, other);
  frame.manner = () => {
    frame.unplug();
    return "silent";
  };
  await service.firmStart(path);
  await until(() => !service.getState().connected);
  await service.firmStart(path);
  service.firmStop();
  await service.firmStart(path);
  await reaches(({ detectText }) => detectText === "detect_2" || detectText === "detect_done");
  expect(other.commands).toEqual([]);

  await service.connect(other.traits.path);
  await end();
  expect(other.flashed).toEqual(payload);
});

test.each(["firmStop", "shutdown"] as const)(
  "after %s during detection no reset is ever sent",
  async (stop) => {
    const { frame, service, path, reaches } = await prepare();
    await service.disconnect();
    await service.firmStart(path);
    await reaches(({ detectText }) => detectText === "detect_2");
    await service[stop]();
    await service.redetect();
    await twoTicks();
    expect(sent(frame, "fda800")).toEqual([]);

    // Nor one that waits behind another command.
    frame.manner = (command) => (command[1] === 0xa2 ? { afterMs: 300 } : "answer");
    void service.columnInitPower();
    await service.firmStart(path);
    await service[stop]();
    await twoTicks();
    expect(sent(frame, "fda800")).toEqual([]);
    expect(service.firmStatus()).toMatchObject({ phase: "idle", detectText: "", detecting: false });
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
