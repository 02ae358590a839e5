import { readFileSync, writeFileSync } from "node:fs";
import { describe, expect, test, vi } from "vitest";
import { framesOf, report, startService } from "../../../test/boards/frameService.ts";
import { SimulatedFrame } from "../../../test/boards/simulatedFrame.ts";
import { emptyHotKey, formatHotKeyIni } from "./device/hotkeyIni.ts";

const until = (condition: () => unknown) => vi.waitUntil(condition, { interval: 1, timeout: 10_000 });

async function connected(...others: SimulatedFrame[]) {
  const frame = new SimulatedFrame();
  const { service, file } = startService(framesOf([frame, ...others]));
  await service.redetect();
  frame.commands.length = 0;
  return { frame, service, file };
}

describe("the connection", () => {
  test("follows the frame that was selected, also when it goes and comes back", async () => {
    const second = new SimulatedFrame({ path: "second", descriptor: "Second" });
    const { frame, service } = await connected(second, new SimulatedFrame({ path: "third", stuck: true }));
    const told: (string | undefined)[] = [];
    service.onChanged(({ device }) => told.push(device?.name));
    await service.connect("second");
    expect(frame.handles.size).toBe(0);
    second.unplug();
    expect(await service.calibGet()).toEqual({ ok: false, error: "not-connected" });
    expect(await service.redetect()).toMatchObject({ error: "gone" });
    second.plug();
    await service.redetect();
    expect(await service.connect("third-boot")).toMatchObject({ error: "bootloader" });
    expect(await service.connect("nowhere")).toMatchObject({ error: "open-failed" });
    frame.manner = () => "wrong";
    expect(await service.connect(frame.traits.path)).toMatchObject({ error: "info-failed" });
    expect(told).toEqual(["Second", undefined, undefined, "Second", undefined, undefined, undefined]);
    expect(frame.handles.size + second.handles.size).toBe(0);
  });

  test("tells keys and printed texts", async () => {
    const { frame, service } = await connected();
    const told: unknown[] = [];
    service.onReport((each) => told.push(each));
    frame.send(
      report("fd ab02 @5 02 07 @16 0201 0403"),
      report("fd ab02 @4 01 01 0201 0403"),
      report("fd ac00"),
    );
    frame.print("é!");
    expect(told).toEqual([
      { type: "hotkeyStatus", status: 2, index: 7, x: 0x102, y: 0x304 },
      { type: "hotkeyCalPoint", status: 1, index: 2, x: 0x102, y: 0x304 },
      { type: "usbPrintf", text: "é!", hex: "c3 a9 21" },
    ]);
  });

  test("leaves no frame open at a shutdown during a connect, nor for one that still waits its turn", async () => {
    const { frame, service } = await connected();
    await service.disconnect();
    frame.manner = () => ({ afterMs: 30 });
    const results = Promise.all([service.connect(frame.traits.path), service.connect(frame.traits.path)]);
    await until(() => frame.commands.length > 0);
    await service.shutdown();
    expect(frame.handles.size).toBe(0);
    expect(await results).toMatchObject([{ ok: false }, { ok: false }]);
  });

  test("gives the frame its touch back, even from under a request that would switch it off again", async () => {
    const { frame, service } = await connected();
    await service.columnSetTestTouchEn(false);
    frame.manner = (command) => (command[1] === 0xa5 ? { afterMs: 30 } : "answer");
    const requests = [{ key: "x", coord: 0, dataKind: 0, dir: 1, lampNo: 10 }];
    const reading = service.columnGetSignals({ requests, touchEn: false });
    await until(() => frame.commands.length > 1);
    await Promise.all([service.shutdown(), reading]);
    expect(frame.model.state.touchEn).toBe(1);
  });

  test.each(["the tool closes", "the frame is connected again"])(
    "remembers what a frame is owed after its link has failed, until %s",
    async (end) => {
      const { frame, service } = await connected();
      await service.columnSetTestTouchEn(false);
      await service.calibSet("sendCal4", { pts: [{ x: 1, y: 1 }] });
      frame.failRead();
      if (end !== "the tool closes") expect(await service.redetect()).toMatchObject({ ok: true });
      await service.shutdown();
      const { state, calibration } = frame.model;
      expect([state.touchEn, calibration.live.cal4[0]?.x, frame.handles.size]).toEqual([1, 128, 0]);
    },
  );

  test.each([
    ["goes back from points that were tried", "sendCal2", { leftX: 7 }, "", 512],
    ["goes back from points that it didn't save", "saveCal2", { leftX: 7 }, "a102", 512],
    ["keeps saved points", "saveCal2", { leftX: 7 }, "", 7],
    ["keeps nudged points", "trimAdjust", { dx1: 7 }, "", 519],
  ])("has a frame that %s when its calibration is closed from outside", async (...row) => {
    const [, action, payload, silent, leftX] = row;
    const { frame, service } = await connected();
    frame.manner = (command) => (command.toString("hex", 1, 3) === silent ? "silent" : "answer");
    await service.calibSet(action, payload);
    await service.endCalibration();
    expect(frame.model.calibration.live.cal2.leftX).toBe(leftX);
  });

  test.each([[[true]], [[true, false]]])("ends a calibration of the keys once, after %j", async (values) => {
    const { frame, service } = await connected();
    for (const value of values) await service.hotkeySet("setCal", { value });
    await service.shutdown();
    expect(frame.commands).toEqual([report("fd ab04 @5 01"), report("fd ab04")]);
  });
});

describe("hotkey files", () => {
  const counts = { left: 5, right: 4, up: 2, down: 1 };

  test("bring back what was exported", async () => {
    const { service, file } = await connected();
    const path = file("keys.ini");
    await service.hotkeySet("apply", counts);
    await service.hotkeySet("setCodes", {
      combos: [
        [
          { index: 1, code: 1 },
          { index: 17, code: 6 },
        ],
      ],
    });
    await service.hotkeySet("setActions", { actionIds: [9] });
    const exported = await service.hotkeyGet();
    expect(await service.hotkeySet("export", { path, ...counts })).toEqual({ ok: true });
    const text = readFileSync(path, "utf8");
    expect(text.slice(0, text.indexOf("TopLeftX", 100)).replaceAll("\n", " ")).toBe(
      "[LOCK] LOCK=0  [KEYNO] LeftNo=5 RightNo=4 UpNo=2 DownNo=1  [NO.00] Enable=1 TopLeftX=0 TopLeftY=0 " +
        "BottomRightX=180 BottomRightY=340 Key1_index=1 Key1_code=1 Key2_index=17 Key2_code=6 Key3_index=0 " +
        "Key3_code=0 Key4_index=0 Key4_code=0 ActionId=9  [NO.01] Enable=1 ",
    );
    expect(text).toMatch(/\[NO\.49\][^[]*ActionId=255\n$/);

    await service.hotkeySet("apply", { left: 0, right: 0 });
    await service.hotkeySet("apply", { left: 3, right: 30 });
    expect(await service.hotkeyGet()).not.toEqual(exported);
    writeFileSync(path, `\uFEFF; edited\r\n${text.replaceAll("\n", " \r\n").replace("=180", " = 180px")}`);
    expect(await service.hotkeySet("import", { path })).toEqual(exported);
  });

  const keys = Array.from({ length: 50 }, emptyHotKey);
  const whole = formatHotKeyIni({ counts, keys });

  test.each([
    ["of another program", "[LOCK]\nLOCK=1\n[no.03]\nEnable=1\n"],
    ["with nothing but counts", whole.slice(0, whole.indexOf("[NO.00]"))],
    ["with nothing but keys", whole.slice(whole.indexOf("[NO.00]"))],
    ["that ends early", whole.slice(0, whole.indexOf("Key1_code", whole.indexOf("[NO.49]")))],
    ["with a count below 0", whole.replace("LeftNo=5", "LeftNo=-3")],
    ["with a count above 50", whole.replace("LeftNo=5", "LeftNo=120")],
  ])("%s change nothing", async (_name, text) => {
    const { frame, service, file } = await connected();
    const path = file("keys.ini");
    writeFileSync(path, text);
    expect(await service.hotkeySet("import", { path })).toEqual({ ok: false, error: "bad-file" });
    const isRead = ([, , sub, , , way]: Buffer) => sub === 0x01 || (sub === 0x0b && way === 0);
    expect(frame.commands.every(isRead)).toBe(true);
  });

  test("that didn't all arrive are not reported as imported", async () => {
    const { frame, service, file } = await connected();
    const path = file("keys.ini");
    writeFileSync(path, whole);
    frame.manner = ([, , sub, , , , key]) => (sub === 0x00 && key === 3 ? "silent" : "answer");
    expect(await service.hotkeySet("import", { path })).toMatchObject({ ok: false });
  });

  test.each([
    ["get", undefined, 3 + 1],
    ["export", { path: "nowhere" }, 3],
    ["setActions", { actionIds: Array(50).fill(1) }, 3 + 1],
  ])("and keys hold up a silent frame only briefly: %s", async (action, payload, asked) => {
    const { frame, service } = await connected();
    frame.manner = () => "silent";
    await (action === "get" ? service.hotkeyGet() : service.hotkeySet(action, payload));
    // Each was sent twice.
    expect(frame.commands).toHaveLength(2 * asked);
  });

  test("are not replaced by the zeros of a frame that went away", async () => {
    const { frame, service, file } = await connected();
    const path = file("keys.ini");
    writeFileSync(path, "good");
    frame.manner = (command) => {
      if (command[5] === 3) frame.unplug();
      return "answer";
    };
    expect(await service.hotkeySet("export", { path, ...counts })).toMatchObject({ ok: false });
    expect(readFileSync(path, "utf8")).toBe("good");
  });
});

test("a capture is the frame's table and every packet until it stops, and outlasts the frame", async () => {
  const { frame, service, file } = await connected();
  const path = file("capture.dat");
  expect(await service.analysisSet("save", { path })).toEqual({ ok: false, error: "no-data" });
  frame.send(report("fd 04 ffff 99"));
  expect(await service.analysisSet("start")).toMatchObject({
    session: {
      active: true,
      frameTotal: 8,
      cfgLen: 512,
      fileName: expect.stringMatching(/^\d{8}_\d{6}_C\.dat$/),
    },
  });
  expect(frame.commands.slice(-2)).toEqual([report("fd af01 @5 01 ef01 11"), report("fd a812 @5 01")]);
  expect(await service.analysisSet("start")).toMatchObject({ error: "busy" });
  const packets = [report("fd 04 ff00 01"), report("fd 84 ffff 02")];
  frame.send(...packets);
  await service.analysisSet("stop");
  frame.send(...packets);
  frame.unplug();

  expect(await service.analysisSet("save", { path: file("") })).toMatchObject({ error: "write-fail" });
  expect(await service.analysisSet("save", { path })).toMatchObject({
    bytes: 512 + 64 * 10,
    session: { frameTotal: 9 },
  });
  const saved = readFileSync(path);
  expect(saved.toString("hex", 0, 6)).toBe("010040002400");
  expect(saved.subarray(512 + 64 * 7)).toEqual(Buffer.concat([report("fd 04 ffff 07"), ...packets]));
});
