// What a hotkey can do: one of the board's actions, or a combination of keyboard keys.

import { NO_ACTION } from "../../../shared/vexilo/hotkeys.ts";
import type { TextKey } from "../core/texts.ts";

interface ActionRow {
  /** As the frame stores it. */
  id: number;
  key: TextKey;
  /** Shown when the table of texts lacks the key. */
  fallback: string;
}

const actionNames =
  "全屏分屏切换 清除 桌面 保存 白笔 红笔 蓝笔 上一页 下一页 AI答题 分享 录屏 全屏 分屏 锁板 AI唤醒".split(
    " ",
  );

export const ACTIONS: readonly ActionRow[] = [
  ...actionNames.map((fallback, id) => ({ id, key: `vexilo.hk.action.${id}` as TextKey, fallback })),
  { id: NO_ACTION, key: "vexilo.hk.action_none", fallback: "未指定" },
];

interface KeyRow {
  /** Its place in the table; frames and their files store it, so the order is fixed. */
  index: number;
  /** A bit of a HID keyboard's modifier byte, or a usage of the HID keyboard page. */
  code: number;
  name: string;
}

const from = (first: number, names: readonly string[]) => names.map((name, i) => ({ code: first + i, name }));
const functionKeys = Array.from({ length: 12 }, (_, i) => `F${i + 1}`);

export const KEY_TABLE: readonly KeyRow[] = [
  { code: 0, name: "" },
  ...["Ctrl", "Shift", "Alt", "Win"].map((name, bit) => ({ code: 1 << bit, name })),
  ...from(0x1e, [..."1234567890"]),
  ...from(0x04, [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"]),
  ...from(0x3a, functionKeys),
  ...from(0x28, ["Enter", "Esc", "BackSpace", "Tab", "Space"]),
  ...from(0x2d, ["_ and -", "+ and =", "[ and {", "] and }", "\\ and |"]),
  ...from(0x33, ["; and :", `' and "`, "` and ~", ", and <", ". and >", "/ and ?", "Caps Lock"]),
  ...from(0x46, ["PrtSc SysRq", "Scroll Lock", "Pause Break"]),
  ...from(0x49, ["Insert", "Home", "PageUp", "Delete", "End", "PageDown", "Right", "Left", "Down", "Up"]),
  { code: 0x53, name: "Rbtn" },
].map((row, index) => ({ index, ...row }));
