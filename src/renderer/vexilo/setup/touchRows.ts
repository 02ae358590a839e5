// The rows that change how the frame reports touches. Each change is written at once.

import { UNREAD_WIDTH } from "../../../shared/vexilo/setup.ts";
import { type TextKey, t } from "../core/texts.ts";
import type { IsEntered } from "../device/reading.ts";
import { label, option, setCaption } from "../ui/controls.ts";
import { element } from "../ui/dom.ts";
import { confirmBox } from "../ui/layers.ts";
import { oneAtATime } from "../ui/oneAtATime.ts";
import {
  type Choice,
  checkSetting,
  inColumns,
  inRow,
  radioSetting,
  radios,
  type Settled,
  type SetupRow,
  write,
} from "./row.ts";
import { createSetting } from "./setting.ts";

/**
 * Mirroring and rotation are two settings with writes of their own, so a refusal of one doesn't
 * set back the other.
 */
export function rotationRow(): SetupRow {
  const mirror = checkSetting("setup-mirror", "vexilo.adv.mirror", (reverse) =>
    write("vexilo.adv.mirror_fail", "reverse", { reverse }),
  );
  // Mode 3 gives the key "3", the device value 3 and the caption "270°".
  const turns = [0, 1, 2, 3].map((mode): Choice => [String(mode), mode, { fixed: `${mode * 90}°` }]);
  const rotation = radioSetting("rotation", turns, (mode) =>
    write("vexilo.setup.rotate_fail", "rotation", { mode }),
  );
  return {
    title: "vexilo.setup.rotate_lab",
    controls: inColumns([mirror.root, ...rotation.roots]),
    apply(setup) {
      mirror.take(setup.reverse);
      rotation.take(setup.rotation);
    },
  };
}

const TOUCH_VAL = { mouse: 1, s: 2, m: 3, off: 4 };
const touchModes: Choice[] = [
  ["mouse", TOUCH_VAL.mouse, "vexilo.adv.mouse"],
  ["s", TOUCH_VAL.s, "vexilo.adv.touch_single"],
  ["m", TOUCH_VAL.m, "vexilo.adv.touch_multi"],
  ["off", TOUCH_VAL.off, "vexilo.adv.touch_close"],
];
/**
 * Its keys double as the list of known modes: `apply` looks up here what it has read.
 */
const lockHints: Record<number, TextKey> = {
  [TOUCH_VAL.mouse]: "vexilo.setup.tip_mouse",
  [TOUCH_VAL.s]: "vexilo.setup.tip_single",
  [TOUCH_VAL.m]: "vexilo.setup.tip_multi",
  [TOUCH_VAL.off]: "vexilo.setup.tip_off",
};

/**
 * Mode and lock form one setting, because they are sent in one write. When the frame refuses it,
 * both controls go back together.
 */
export function touchModeRow(settled: Settled): SetupRow {
  // A newly chosen mode is sent with the lock off. `change` is declared below, which works because
  // this arrow runs only on a choice.
  const modes = radios("touch", touchModes, (touchMode) => change(touchMode, false, "vexilo.adv.mode_fail"));
  const lock = option("checkbox", "vexilo.adv.lock_mode", { id: "setup-lock" });
  const setting = createSetting({ touchMode: TOUCH_VAL.m, lockTouchMode: false }, (shown) => {
    modes.show(shown.touchMode);
    lock.input.checked = shown.lockTouchMode;
  });
  const change = (touchMode: number, lockTouchMode: boolean, failure: TextKey): Promise<void> =>
    setting.change({ touchMode, lockTouchMode }, (value) => write(failure, "touchMode", value));

  // Question and payload both come from `setting.shown()`, so it waits until the page shows what
  // the frame has. With mode 2 unlocked it asks with "tip_single" and, once confirmed, sends mode
  // 2 with the lock on.
  const switchLock = oneAtATime()(async () => {
    await settled();
    const { touchMode, lockTouchMode: locked } = setting.shown();
    const hint = locked ? "vexilo.adv.auto_detect_hint" : lockHints[touchMode]!;
    if (await confirmBox(t(hint), t("vexilo.adv.lock_mode")))
      await change(touchMode, !locked, "vexilo.adv.lock_fail");
  });
  lock.input.addEventListener("change", () => {
    // The browser has already flipped the box. It is put back so that it shows the lock as it
    // stands while the question is open, and nothing needs undoing if the person declines.
    lock.input.checked = setting.shown().lockTouchMode;
    void switchLock();
  });

  return {
    title: "vexilo.adv.touch_mode",
    controls: [...inColumns(modes.roots), inRow(lock.root, "--su-c4", "--su-last-w")],
    apply({ touchMode, lockTouchMode, closeTouchEn, enableLock }) {
      // An unknown mode such as 7 is shown as 3. Otherwise no radio would be selected and
      // `switchLock` would find no hint for it.
      setting.take({
        touchMode: touchMode in lockHints ? touchMode : TOUCH_VAL.m,
        lockTouchMode: Boolean(lockTouchMode),
      });
      // This takes the last radio to be "off", so that entry must stay at the end of `touchModes`.
      modes.options.at(-1)!.input.disabled = !closeTouchEn;
      lock.input.disabled = !enableLock;
    },
  };
}

export function advancedTouchRow(): SetupRow {
  const captions = [
    ["ink", "vexilo.setup.ink"],
    ["rejection", "vexilo.adv.anti_mis"],
    ["shape", "vexilo.adv.object_id"],
  ] as const;
  const checks = captions.map(([name, caption]) => {
    const check = checkSetting(`setup-${name}`, caption, (value) =>
      write("vexilo.adv.high_fail", name, { value }),
    );
    // Stays disabled until a reading tells that the frame supports it.
    check.input.disabled = true;
    return { name, ...check };
  });
  return {
    title: "vexilo.adv.high_touch",
    controls: inColumns(checks.map(({ root }) => root)),
    apply(setup) {
      for (const { name, input, take } of checks) {
        // The name "ink" leads to `inkSupported` and `inkEn` and is also the action that is
        // written, so the names in `captions` must match all three.
        input.disabled = !setup[`${name}Supported`];
        take(setup[`${name}En`]);
      }
    },
  };
}

/** Frames also know the modes 5 and 6, which are not offered: with those no radio is selected. */
const uartModes: Choice[] = [
  ["off", 0, "vexilo.adv.serial_close"],
  ["43", 1, "vexilo.setup.bytes43"],
  ["67", 2, "vexilo.setup.bytes67"],
  ["native", 4, { fixed: "Native" }],
  ["fct", 3, { fixed: "FCT" }],
];
/**
 * A mode up to this one is kept as read, even if no radio stands for it; 7 and above are taken as
 * 0, "off".
 */
const lastUartMode = 6;

export function uartRow(): SetupRow {
  const modes = radioSetting("uart", uartModes, (mode) =>
    write("vexilo.setup.uart_fail", "uartMode", { mode }),
  );
  return {
    title: "vexilo.setup.uart_lab",
    controls: inColumns(modes.roots),
    apply: ({ uartMode }) => modes.take(uartMode > lastUartMode ? 0 : uartMode),
  };
}

function widthList(port: "uart" | "usb", onChange: () => unknown) {
  const list = element("select", { id: `${port}-width`, class: "field" });
  // The label ends 0.3em before the list begins.
  const labelWidth = `calc(var(--su-${port}-edit-x) - var(--su-${port}-lab-x) - 0.3em)`;
  let width = 6;
  list.addEventListener("change", onChange);
  return {
    controls: [
      inRow(label(`vexilo.setup.${port}_w`), `--su-${port}-lab-x`, labelWidth),
      inRow(list, `--su-${port}-edit-x`, "--su-combo-w"),
    ],
    /** A list without options keeps what the frame told. */
    width: () => (list.value ? Number(list.value) : width),
    fill(told: number, options: string[], enabled: boolean, isEntered: IsEntered): void {
      width = told;
      // Must run before `replaceChildren`, which takes the old options away and `list.value` with
      // them. A choice that `isEntered` reports is kept as long as it is still offered. Otherwise
      // the told width is looked up with one decimal, 6 as "6.0", and the options must be written
      // the same way to match.
      const shown = isEntered(list) && options.includes(list.value) ? list.value : told.toFixed(1);
      list.replaceChildren(...options.map((text) => new Option(text, text)));
      // A width that isn't among the options selects the first one. With `UNREAD_WIDTH` the
      // selection is left to the browser.
      if (told !== UNREAD_WIDTH) list.selectedIndex = Math.max(0, options.indexOf(shown));
      list.disabled = !enabled || options.length === 0;
    },
  };
}

export function widthRow(settled: Settled): SetupRow {
  async function send(): Promise<void> {
    // Both widths go out in one write, so changing one list also sends the other. They are read
    // after the wait, when the other list shows what the frame has.
    await settled();
    await write("vexilo.adv.width_fail", "touchWidth", { uartWidth: uart.width(), usbWidth: usb.width() });
  }
  const uart = widthList("uart", send);
  const usb = widthList("usb", send);
  return {
    title: "vexilo.adv.touch_width",
    controls: [...uart.controls, ...usb.controls],
    apply(setup, isEntered) {
      uart.fill(setup.uartWidth, setup.uartWidthOptions, true, isEntered);
      usb.fill(setup.usbWidth, setup.usbWidthOptions, setup.usbWidthEn, isEntered);
    },
  };
}

export function blackBorderRow(): SetupRow {
  // Must exist before the check is made, because the check's setting shows its first value at once
  // and that already sets this caption.
  const hint = label({ fixed: "" }, { id: "black-touch-tip" });
  const check = checkSetting(
    "black-touch",
    { fixed: "" },
    (value) => write("vexilo.adv.black_fail", "blackTouch", { value }),
    // It names what the next click does.
    (on) => setCaption(hint, on ? "vexilo.adv.black_off" : "vexilo.adv.black_on"),
  );
  setCaption(hint, "vexilo.adv.black_off");
  // The check's own caption is empty, so its accessible name comes from the hint beside it.
  check.input.setAttribute("aria-labelledby", hint.id);
  return {
    title: "vexilo.adv.black_edge",
    controls: [inRow(check.root, "--su-black-x", "--su-black-w"), inRow(hint, "--su-black-tip-x", 400)],
    isOffered: (setup) => setup.blackTouchSupported,
    apply: (setup) => check.take(setup.blackTouchEn),
  };
}
