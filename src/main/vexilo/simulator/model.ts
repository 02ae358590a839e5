import { ascii, command, type Fields, f32, isMarked, le16, MARK } from "../device/fields.ts";
import { BOOT_REPORT, replySub } from "../device/reports.ts";
import { createBootloaderModel } from "./bootloaderModel.ts";
import { createCalibrationModel } from "./calibrationModel.ts";
import { createHotkeyModel } from "./hotkeyModel.ts";

const xLampNo = 64;
const yLampNo = 36;
const chunkBytes = 55;
const pressureGrid = { columns: 17, rows: 10 };

/** A frame's firmware, as far as the tool can tell it from outside. */
export function createFrameModel() {
  const bootloader = createBootloaderModel();
  const calibration = createCalibrationModel();
  const hotkeys = createHotkeyModel();
  const state = {
    reverse: 0,
    rotation: 0,
    touchMode: 3,
    lockTouchMode: 0,
    touchEn: 1,
    ledOn: 1,
    showAll: 0,
    signalSeed: 40,
    uartMode: 0,
    uartWidth: 6,
    usbWidth: 6,
    blackTouch: 0,
    inkTouch: 0,
    rejection: 0,
    objectShape: 0,
    internetBoard: 0,
    bulkMode: 0,
    dustStatus: 0,
  };
  const pressure = new Uint16Array(pressureGrid.columns * pressureGrid.rows);
  const tableCfg = Buffer.alloc(512);
  tableCfg.set([1, 0, ...le16(xLampNo), ...le16(yLampNo)]);

  function signals(asked: Buffer): Fields {
    const type = asked.readUInt8(5);
    const base = state.signalSeed + ((7 * type + 3 * asked.readUInt8(10)) % 32);
    const values = Array.from({ length: Math.min(asked.readUInt16LE(8), chunkBytes) }, (_, index) => {
      const lamp = asked.readUInt16LE(6) + index;
      const hump = Math.max(0, 80 - 2 * Math.abs((lamp % 64) - 32));
      return Math.min(255, base + hump + ((13 * lamp + 17 * type) % 16));
    });
    return { 8: values.length, 9: values };
  }

  function pressureCommand(asked: Buffer): Fields {
    const [operation, column = 0, row = 0] = asked.subarray(5);
    const exists = column < pressureGrid.columns && row < pressureGrid.rows;
    const cell = column * pressureGrid.rows + row;
    if (operation === 0) pressure.fill(0);
    if (operation === 1 && exists) pressure[cell] = asked.readUInt16LE(8);
    if (operation === 2) return { 4: MARK, 6: le16(exists ? pressure[cell] : 0) };
    return operation === 3 ? { 4: MARK, 6: le16(100) } : {};
  }

  function table(asked: Buffer): Fields {
    if (asked[5] === 0) return { 6: le16(tableCfg.length) };
    const start = asked.readUInt16LE(6);
    const chunk = tableCfg.subarray(start, start + Math.min(asked.readUInt8(8), chunkBytes));
    return asked[5] === 1 ? { 8: chunk.length, 9: chunk } : {};
  }

  function application(asked: Buffer): Fields {
    const take = (name: keyof typeof state, at = 5): Fields => {
      state[name] = asked.readUInt8(at);
      return {};
    };
    const feature = (name: keyof typeof state): Fields => {
      if (asked[5] === 1) take(name, 6);
      return { 4: MARK, 6: state[name] };
    };
    switch (asked.readUInt16BE(1)) {
      case 0xa209:
        state.signalSeed = (state.signalSeed + 5) % 128;
        return {};
      case 0xa300:
        return {
          8: le16(0x1234),
          11: 10,
          12: 1,
          18: [0x11, 0x01, 0x00, 0x01],
          22: le16(0x4510),
          24: ascii("2026-12-05 sim     "),
        };
      case 0xa301:
        return { 3: 12, 5: ascii("SimTouch-HID"), 57: MARK, 59: 3, 60: ascii("SIM") };
      case 0xa308:
        return { 5: ascii("20260101") };
      case 0xa309:
        if (asked[4] === 0) take("internetBoard");
        return { 5: state.internetBoard };
      case 0xa30a:
        return { 5: MARK, 7: 1, 8: f32(3.3) };
      case 0xa400:
        take("touchMode");
        return take("lockTouchMode", 6);
      case 0xa404:
        return { 5: state.touchMode, 6: state.lockTouchMode, 7: MARK };
      case 0xa408:
        return take("touchEn");
      case 0xa416:
        return take("uartMode");
      case 0xa417:
        return { 5: state.uartMode };
      case 0xa419:
        return { 5: MARK, 8: f32(state.uartWidth), 13: f32(state.usbWidth) };
      case 0xa41a:
        if (isMarked(asked, 5))
          Object.assign(state, { uartWidth: asked.readFloatLE(8), usbWidth: asked.readFloatLE(13) });
        return {};
      case 0xa500:
        return {
          6: le16(xLampNo),
          8: le16(yLampNo),
          10: 200,
          11: 20,
          14: 30,
          15: 25,
          16: [xLampNo, 0, yLampNo, 0],
          56: MARK,
        };
      case 0xa501:
        return signals(asked);
      case 0xa502: {
        const lamp = le16(Math.min(asked.readUInt16LE(6), xLampNo - 1));
        return { 5: lamp, 8: lamp, 13: lamp, 15: lamp };
      }
      case 0xa506:
        return take("showAll");
      case 0xa700:
        return take("rotation");
      case 0xa702:
        return { 5: state.rotation };
      case 0xa704:
        return { 5: state.reverse };
      case 0xa705:
        return take("reverse");
      case 0xa800:
        if (isMarked(asked, 10)) bootloader.enter();
        else if (isMarked(asked, 5)) bootloader.leave();
        return {};
      case 0xa808:
        return take("ledOn");
      case 0xa809:
        return { 5: state.ledOn };
      case 0xa810:
        return { 5: 1, 6: 1 };
      case 0xa812:
        return take("bulkMode");
      case 0xa813:
        return { 5: ascii("SIMMCU01") };
      case 0xa814:
        return feature("blackTouch");
      case 0xa815:
        return asked.readUInt8(5) > 1 ? {} : feature("inkTouch");
      case 0xa816:
        return feature("rejection");
      case 0xa817:
        return pressureCommand(asked);
      case 0xa818:
        return feature("objectShape");
      case 0xa902:
        return { 5: state.dustStatus };
      case 0xaf01:
        return table(asked);
      default:
        return asked[1] === 0xa1 ? calibration.obey(asked) : {};
    }
  }

  function replyFields(asked: Buffer): Fields | null {
    if (asked[1] === 0xab) return hotkeys.obey(asked);
    if (asked[0] !== BOOT_REPORT) return application(asked);
    const fields = bootloader.obey(asked);
    return fields && { 0: BOOT_REPORT, ...fields };
  }

  return {
    state,
    calibration: calibration.state,
    bootloader,
    /** Every command of the application is answered, the unknown ones too. */
    handleCommand(asked: Buffer): Buffer | null {
      const fields = replyFields(asked);
      return fields && command(asked.readUInt8(1), replySub(asked.readUInt8(2)), fields);
    },
  };
}
