import type { CalPoint } from "../../../shared/vexilo/calibration.ts";
import { pointsOf } from "../device/calibrationPoints.ts";

type Touch = CalPoint & { valid: boolean };

const pointText = ({ x, y }: CalPoint) => `(${x},${y})`;

function sentPoints(command: Buffer): string {
  const mode = command[3];
  const points = pointsOf(command, mode === 2 ? 9 : 4).map(pointText);
  if (mode === 1) return `SendCalData2 LU=${points[0]} RD=${points[2]}`;
  return mode === 2 || mode === 3
    ? `SendCalData${points.length} ${points.join(" ")}`
    : `SendCal mode=${mode}`;
}

function calibration(command: Buffer, touch: Touch): string {
  const sub = command.readUInt8(2);
  const texts: Record<number, string> = {
    1: sentPoints(command),
    2: `SaveCal persist modeByte=${command[3]}`,
    3: `GetCalData mode=${command[3]}`,
    4: "ResetCalData",
    5: "GetCalMode",
    6: `SetCalMode=${command[5]}`,
    7: `Win10 ${command[5] === 0 ? "get" : "set"}`,
    8: `GetDeviceCoord touch=${pointText(touch)} valid=${touch.valid}`,
    9: `CalArea ${command[5] === 1 ? "get" : "set"}`,
  };
  return texts[sub] ?? `Cal sub=0x${sub.toString(16)}`;
}

function hotkey(command: Buffer): string {
  const sub = command.readUInt8(2);
  const [first, left, right, down, up] = command.subarray(5);
  const texts: Record<number, string> = {
    0: `SetHotKeyInfo ix=${command[6]}`,
    1: `GetHotKeyInfo ix=${first}`,
    3: "SetHotKeyEnable",
    4: "SetHotKeyCal",
    6: "SetHotKeyLock",
    7: "GetHotKeyLock",
    9: `SetHotKeyCode ix=${first}`,
    11: first === 1 ? `HotKeyNO set L=${left} R=${right} D=${down} U=${up}` : "HotKeyNO get",
    12: `SetHotKeyActionId ix=${first}`,
  };
  return texts[sub] ?? `HotKey sub=0x${sub.toString(16)}`;
}

/** A command of calibration or of the hotkeys in words, for the log; empty for the others. */
export function decodeCommand(command: Buffer, touch: Touch): string {
  if (command[1] === 0xa1) return calibration(command, touch);
  return command[1] === 0xab ? hotkey(command) : "";
}
