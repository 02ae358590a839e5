import { readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { framesOf, report, startService } from "../../../test/boards/frameService.ts";
import { seededNumbers } from "../../../test/support/seeded.ts";
import { formatHotKeyIni } from "./device/hotkeyIni.ts";
import type { DeviceService } from "./deviceService.ts";
import { createFrameModel } from "./simulator/model.ts";

type Ask = (service: DeviceService) => Promise<unknown>;
/** By group and sub-command: the reply from byte 3 on, or null for silence. */
type Replies = Record<string, string | null>;

/** A connected frame that answers as told, at once, and otherwise like the simulator. */
async function connected(replies: Replies = {}) {
  const model = createFrameModel();
  const frame = {
    sent: [] as Buffer[],
    answer(command: Buffer): Buffer | null {
      const told = replies[command.toString("hex", 1, 3)];
      if (told === undefined) return model.handleCommand(command);
      const head = Buffer.from([0xfd, command[1]!, command[2]! + 0x80]).toString("hex");
      return told === null ? null : report(`${head} ${told}`);
    },
  };
  const link = {
    isOpen: () => true,
    path: () => "frame",
    open: async () => true,
    close: async () => {},
    async transact(command: Buffer) {
      frame.sent.push(command);
      return frame.answer(command);
    },
  };
  const { service, file } = startService({ ...framesOf([]), createHidLink: () => link });
  const result = await service.connect("frame");
  return { service, file, frame, result, sentToConnect: frame.sent.splice(0) };
}

const hex = (reports: Buffer[]) => reports.map((each) => each.toString("hex"));
const commands = (texts: string[]) => hex(texts.map((text) => report(`fd ${text}`)));
const setup =
  (action: string, payload?: unknown): Ask =>
  (service) =>
    service.setupSet(action, payload);
const calib =
  (action: string, payload?: unknown): Ask =>
  (service) =>
    service.calibSet(action, payload);
const hotkey =
  (action: string, payload?: unknown): Ask =>
  (service) =>
    service.hotkeySet(action, payload);

const information = ["a300", "a301", "a500", "a810", "a308", "a813", "a815", "a404"];
const restart = "a800 @5 aa55";
const rectangle = { leftX: 0x201, leftY: 0x202, rightX: 0xe03, rightY: 0xe04 };
const sentRectangle = "a101 01 @6 0201 0202 0e03 0202 0e03 0e04 0201 0e04";
const pts = [
  { x: 0x102, y: 0x304 },
  { x: -1, y: 5.9 },
];
const series = { key: "s", coord: 1, dataKind: 2, dir: 2, lampNo: 56 };

const requests: [name: string, ask: Ask, sent: string[]][] = [
  [
    "prep",
    (s) => s.columnPrep({ showAll: true, touchEn: false }),
    ["a506 @5 01", ...information, "a801", "a30a", "a408"],
  ],
  [
    "a side in chunks",
    (s) => s.columnGetSignals([series]),
    ["a501 @5 11 0000 3700 01", "a501 @5 11 3700 0100 01"],
  ],
  [
    "one chunk, then touch and check",
    (s) =>
      s.columnGetSignals({
        requests: [{ ...series, dir: 3, lampNo: 300, ledStart: 275 }],
        touchEn: true,
        autoCheck: true,
        autoCheckMode: 2,
      }),
    ["a501 @5 0d 1301 1900 04", "a408 @5 01", "a602 @5 02"],
  ],
  ["lamp position", (s) => s.columnGetLedPos({ coord: 1, dir: 2, textNo: 258 }), ["a502 @5 01 0201 82"]],
  ["lamps on", (s) => s.columnSetLedOnOff(true), ["a808 @5 01"]],
  ["power", (s) => s.columnInitPower(), ["a209"]],
  [
    "setup",
    (s) => s.setupGet(),
    ["a702", "a704", "a404", "a417", "a419", "a309 @4 01", "a814", "a815", "a816", "a818"],
  ],
  ["rotation", setup("rotation", { mode: 3 }), ["a700 02 @5 03"]],
  ["mirror", setup("reverse", { reverse: true }), ["a705 @5 01"]],
  ["touch mode", setup("touchMode", { touchMode: 2, lockTouchMode: 4 }), ["a400 @5 02 01"]],
  ["serial mode", setup("uartMode", { mode: 6 }), ["a416 @5 06"]],
  ["widths", setup("touchWidth", { uartWidth: 6.5, usbWidth: 1 }), ["a41a @5 aa55 @8 0000d040 @13 0000803f"]],
  ["ids", setup("vidPid", { vid: 0x1ff7, pid: 1 }), ["a305 @5 f71f0000 01000000", restart]],
  ["net board", setup("internetBoard", { radio: 3 }), ["a309 @4 00 05", restart]],
  ["a switch on", setup("shape", { value: true }), ["a818 @5 01 01"]],
  ["a switch off", setup("blackTouch", { value: false }), ["a814 @5 01 00"]],
  ["calibration", (s) => s.calibGet(), ["a105", "a106 @5 01", "a103 01", "a500", "a107", "a109 @5 01"]],
  ["4-point mode", calib("mode", { modeKey: "4" }), ["a106 @5 03", "a103 03", "a500"]],
  ["reset", calib("reset", { modeKey: "9" }), ["a104", "a103 02", "a500"]],
  ["Win10", calib("win10", { value: true }), ["a107 @5 01 01"]],
  [
    "area",
    calib("setArea", { width: 1, height: 2, shiftX: "?", shiftY: -2 }),
    ["a109 @8 0000803f 00000040 00000000 000000c0"],
  ],
  ["2 points", calib("saveCal2", rectangle), [sentRectangle, "a102 01"]],
  ["4 points", calib("saveCalN", { pts }), ["a101 03 @6 0102 0304 ffff 0005", "a102 02"]],
  ["9 points", calib("sendCal9", { pts: Array(12).fill(pts[0]) }), [`a101 02 @6 ${"01020304".repeat(9)}`]],
  ["no such mode", calib("saveCalN", { modeKey: "2", pts }), []],
  ["trim", calib("trimAdjust", { dx1: 1, dy1: 2, dx2: 3, dy2: 4 }), ["a103 01", "a704", sentRectangle]],
  ["a pressure cell", calib("pressureSet", { value: 0x102, ix: 16, iy: 9 }), ["a817 @5 01 10 09 0201"]],
  ["no pressure cell", calib("pressureSet", { value: 7, ix: -1 }), ["a817"]],
  ["live pressure", calib("pressureLive"), ["a817 @5 03"]],
  ["key counts", hotkey("apply", { left: 1, right: 2, up: 4, down: 3 }), ["ab0b @5 01 01 02 03 04"]],
  [
    "combinations",
    hotkey("setCodes", {
      combos: [
        [],
        [
          { index: 1, code: 2 },
          { index: 17, code: 6 },
        ],
      ],
    }),
    ["ab09", "ab09 @5 01 @7 0102 1106", "ab03 @5 01"],
  ],
  [
    "key actions",
    hotkey("setActions", { actionIds: [3, -1] }),
    ["ab0c @6 03", "ab0c @5 01 ff", "ab03 @5 01"],
  ],
  ["key calibration", hotkey("setCal", { value: true }), ["ab04 @5 01"]],
  [
    "a key's place",
    hotkey("setInfo", {
      index: 9,
      key: { enable: 2, topLeftX: 1, topLeftY: 2, bottomRightX: 0x304, bottomRightY: 5 },
    }),
    ["ab00 @5 01 09 01 0100 0200 0403 0500"],
  ],
  ["dust", (s) => s.analysisGet("dust"), ["a902 02"]],
  ["no such action", setup("constructor"), []],
];

test.each(requests)("the bytes of a request: %s", async (_name, ask, sent) => {
  const { service, frame } = await connected();
  await ask(service);
  expect(hex(frame.sent)).toEqual(commands(sent));
});

test("a frame's information is read from its replies, in either byte order", async () => {
  const { result, sentToConnect } = await connected({
    a300: "@8 cdab @11 14 03 01 af 00 af @18 11011a00 9943 323032 @46 0616 3412 aa",
    a301: "c8 @5 5446 00 58 @57 aa55 02 4857",
    a500: "@6 0201 2400 @11 05 @14 06 07 363442 00 3332 00",
    a810: "@5 01 02 03 0a 05 06 07 08",
    a813: "02 @5 0aff33",
    a404: null,
  });
  // Firmware 4399 has no factory date, and its board list is written in characters.
  expect(hex(sentToConnect)).toEqual(commands(information.filter((name) => name !== "a308")));
  expect(result.device).toMatchObject({
    name: "TF",
    fw: "4399 | 1606 | HW",
    sum: "ABCD | 1234 | 12310 | 3",
    points: "20",
    vid: "1101 & 001A",
    build: "202",
    mcuId: "0AFF",
    boardX: "[X:64+32]",
    boardsY: [32],
    ...{ firmwareNum: 4399, xLampNo: 258, yLampNo: 36, minAdc: 5, errAdc: 6, obqErrAdc: 7 },
    ...{ usbWidth: true, autoRAgc: true, closeTouchEn: false, triEdge: true },
    magn: { xM: 2, yM: 10, xB: 5, xF: 6, yB: 7, yF: 8 },
  });
});

const usualWidths = "1.0 2.0 3.0 4.0 5.0 6.0 6.5 7.0 7.5 8.0 8.5 9.0 9.5 10.0".split(" ");
const readSetup: Ask = (service) => service.setupGet();
const readKeys: Ask = (service) => service.hotkeyGet();

test.each<[name: string, replies: Replies, ask: Ask, answer: object]>([
  [
    "the verdict is signed, its lamps high byte first",
    { a602: "@4 ff 01 02 0102 0304" },
    (s) => s.columnGetAutoCheck(),
    { result: { bError: -1, iDir: 1, iLedAtt: 2, iLedStart: 0x102, iLedEnd: 0x304 } },
  ],
  [
    "a lamp's position",
    { a502: "@5 0101 02 0301 04 05 06 0701 0801" },
    (s) => s.columnGetLedPos({ coord: 1 }),
    {
      iTPos: 257,
      iTBoard: 2,
      iRPos: 259,
      iRBoard: 4,
      iMode: 5,
      iSelectInfo: 6,
      iTIndex: 263,
      iRIndex: 264,
      iDir: 1,
    },
  ],
  [
    "flags and voltage",
    { a801: "@15 01 aa55", a30a: "@5 aa55 01 0000c03f" },
    (s) => s.columnPrep(),
    { avgValue: false, voltage: 1.5, voltageOk: true },
  ],
  [
    "a chunk is merged",
    { a501: "@8 03 070809" },
    (s) => s.columnGetSignals([{ ...series, ledStart: 1, previous: [1, 2, 3] }]),
    { series: { s: [1, 7, 8, 9] }, stats: { chunks: 1, requests: 1 } },
  ],
  ["a chunk of another kind is none", { a501: "@2 82" }, (s) => s.columnGetSignals([series]), { ok: false }],
  [
    "setup",
    {
      a704: "@2 83 @5 01",
      a404: "@5 02 03 aa55",
      a419: "@5 aa55 @8 00004841 @13 0000d040",
      a309: "@5 05",
      a815: "@6 01",
    },
    readSetup,
    {
      ...{
        reverse: false,
        touchMode: 2,
        lockTouchMode: 1,
        internetRadio: 3,
        inkSupported: false,
        inkEn: false,
      },
      uartWidthOptions: ["12.5", ...usualWidths, "11.0", "12.0"],
      usbWidthOptions: usualWidths,
    },
  ],
  [
    "a garbage width",
    { a419: "@5 aa55 @8 caf24971" },
    readSetup,
    { uartWidthOptions: expect.objectContaining({ length: 260 }) },
  ],
  [
    "the net board by its ids",
    { a300: "@18 11011b00", a309: null },
    readSetup,
    { internetRadio: 2, pid: "001B" },
  ],
  ["the net board falls back on ids", { a309: null }, setup("internetBoard", { radio: 1 }), { ok: true }],
  [
    "the net board is not stored",
    { a309: "@2 02", a305: null },
    setup("internetBoard", { radio: 1 }),
    { ok: false },
  ],
  [
    "nine points",
    { a105: "@5 02", a103: "@6 0102 000a @38 0fff 1000", a107: "@2 02 @5 01", a109: "" },
    (s) => s.calibGet(),
    {
      modeKey: "9",
      line1: "(102,A)(0,0)(0,0)(0,0)",
      line2: "(0,0)(0,0)(0,0)(0,0)(FFF,1000)",
      name: "64-36",
      win10: false,
      area: null,
    },
  ],
  [
    "a frame without the 4-point mode",
    { a106: "" },
    calib("mode", { modeKey: "4" }),
    { ok: false, error: "no-device" },
  ],
  ["a trim below zero", {}, calib("trimAdjust", { dx1: -513 }), { leftX: -1, hex: "FFFFFFFF-200-E00-E00" }],
  [
    "the raw point is low byte first",
    { a108: "@5 aa55 @8 0201 0403" },
    calib("getDeviceCoord"),
    { x: 0x102, y: 0x304 },
  ],
  ["points that didn't arrive", { a101: null }, calib("saveCal2", rectangle), { ok: false }],
  [
    "key counts",
    { ab0b: "@6 01 02 03 04" },
    readKeys,
    { left: 1, right: 2, down: 3, up: 4, countsRead: true },
  ],
  [
    "key counts are guessed",
    { ab0b: "" },
    readKeys,
    { left: 6, right: 6, enabledCount: 12, countsRead: false },
  ],
  ["no key at all", { ab0b: null, ab01: null }, readKeys, { left: 17, right: 17, actionIdSupported: false }],
  ["combinations that didn't arrive", { ab09: null }, hotkey("setCodes", { combos: [[]] }), { ok: false }],
  ["keys that weren't switched on", { ab03: null }, hotkey("setActions", { actionIds: [1] }), { ok: false }],
  [
    "a table that is too short",
    { af01: "@6 c700" },
    (s) => s.analysisSet("start"),
    { ok: false, error: "mismatch" },
  ],
  ["dust merely acknowledged", { a902: "@2 02 @5 03" }, (s) => s.analysisGet("dust"), { ok: false, dust: 0 }],
])("the reading of replies: %s", async (_name, replies, ask, answer) => {
  const { service } = await connected(replies);
  expect(await ask(service)).toMatchObject(answer);
});

test("a frame that answers no key doesn't replace a good file by zeros", async () => {
  const { service, file } = await connected({ ab01: null });
  writeFileSync(file("keys.ini"), "good");
  expect(await service.hotkeySet("export", { path: file("keys.ini") })).toEqual({ ok: false });
  expect(readFileSync(file("keys.ini"), "utf8")).toBe("good");
});

test("no reply, however wild, and no missing payload makes a request fail", async () => {
  const { service, frame, file } = await connected();
  const { below } = seededNumbers(1);
  const random = () => below(256);
  frame.answer = (command) => {
    if (random() < 40) return null;
    const reply = Buffer.from(Array.from({ length: 64 }, random));
    if (random() < 200) reply.set([0xfd, command[1]!, command[2]! + 0x80]);
    reply.set([0xaa, 0x55], [4, 5, 7, 56, 57][random() % 5]);
    return reply;
  };
  writeFileSync(
    file("keys.ini"),
    formatHotKeyIni({ counts: { left: 1, right: 2, down: 3, up: 4 }, keys: [] }),
  );
  const asks: Ask[] = [
    ...requests.map(([, ask]) => ask),
    ...["touchWidth", "vidPid", "internetBoard"].map((action) => setup(action, null)),
    ...["sendCal2", "sendCal4", "setArea", "trimSave", "getOrient", "pressureGrid"].map((action) =>
      calib(action),
    ),
    ...["setCodes", "setInfo", "reload", "export"].map((action) => hotkey(action)),
    hotkey("import", { path: file("keys.ini") }),
    (s) => s.analysisSet("start"),
  ];
  for (let round = 0; round < 20; round++) {
    for (const ask of asks) expect(await ask(service)).toHaveProperty("ok");
  }
});
