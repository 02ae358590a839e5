// The places and sizes, in px, by which the style sheets and `place` lay the controls out.

import { DESIGN_W, type Scale } from "./designGrid.ts";

/**
 * Keys are bare names until `group` turns them into whole custom properties such as `--col-opt-w`;
 * the values stay plain numbers until `applyUiScale` appends "px".
 */
type Lengths = Record<string, number>;

const half = (length: number) => Math.floor(length / 2);

/** A list stands for the names that end in 0, 1, 2 and so on. */
function group(prefix: string, lengths: Record<string, number | number[]>): Lengths {
  // With the prefix "pen-", a list under `x` becomes `--pen-x0`, `--pen-x1` and so on, while a
  // single number keeps its name. Of two equal names the later one wins.
  return Object.fromEntries(
    Object.entries(lengths).flatMap(([name, length]) =>
      Array.isArray(length)
        ? length.map((each, index) => [`--${prefix}${name}${index}`, each])
        : [[`--${prefix}${name}`, length]],
    ),
  );
}

/** Names that are given in design units and only need scaling. */
const scaled = (by: (n: number) => number, design: Lengths): Lengths =>
  Object.fromEntries(Object.entries(design).map(([name, n]) => [name, by(n)]));

function general({ sx, sy, fontH }: Scale): Lengths {
  // A font height of 12 gives 40 here, and the button falls back on its least width of 120 and gap
  // of 8. A font height of 30 gives 48, and the width follows as floor(48 * 152 / 52) = 140.
  const overlayH = Math.max(40, fontH + 18);
  // Each text interval is the larger of a scaled distance and one reckoned from the font, so a
  // font that is large for the window pushes the texts apart.
  return group("", {
    "font-h": fontH,
    "dot-h": Math.max(1, Math.min(sx(14), sy(14))),
    "text-interval-x": Math.max(sx(100), 8 * fontH),
    "text-interval-y": Math.max(sy(22), fontH + sy(10)),
    "ui-btn-w": sx(100),
    "ui-btn-h": sy(34),
    "overlay-btn-h": overlayH,
    "overlay-btn-w": Math.max(120, Math.floor((overlayH * 152) / 52)),
    "overlay-btn-gap": Math.max(8, Math.floor(overlayH / 6)),
    "multi-gap": sx(4),
  });
}

/** Two radios and seven checks are centred in the room above the buttons. */
function signalTab({ sx, sy }: Scale): Lengths {
  const panelW = Math.max(1, sx(100) + sx(20) - sx(2));
  const [itemH, itemStep, buttonsTop] = [sy(22), sy(26), sy(300)];
  // A column takes one item's height and a step for each further item. Where `sy(n)` is n, that is
  // 22 + 26 = 48 for the radios and 22 + 6 * 26 = 178 for the checks.
  const [radiosH, checksH] = [itemH + itemStep, itemH + 6 * itemStep];
  const checksEnd = buttonsTop - sy(10);
  // Half of the free room goes to the radios and half to the checks. With the same numbers
  // `checksEnd` is 290, so 64 are free and the radios' share ends at half(290 + 48 - 178) = 80.
  // `radioTop` is then 16 and `checkTop` 96, which leaves 16 below the checks.
  const radiosEnd = Math.max(half(checksEnd + radiosH - checksH), radiosH + sy(8));
  const radioTop = Math.max(sy(4), half(radiosEnd - radiosH));
  // The floor of `sy(4)` keeps a gap where no room is free: the checks then move down rather than
  // over the radios.
  const checkTop = radiosEnd + Math.max(sy(4), half(checksEnd - radiosEnd - checksH));
  return {
    ...group("col-", {
      ...scaled(sx, { "opt-w": 88, "div-pad": 5 }),
      ...scaled(sy, { "btn-top": 300, "btn-step": 45, "opt-h": 22, "item-step": 26 }),
      "panel-w": panelW,
      "btn-l": Math.max(0, half(panelW - sx(100))),
      "opt-l": Math.max(0, half(panelW - sx(88))),
      "radio-top": radioTop,
      "check-top": checkTop,
      "div-x": Math.max(0, panelW - sx(3)),
      "div-y1": half(radioTop + radiosH + checkTop),
      "div-y2": half(checkTop + checksH + buttonsTop),
    }),
    ...group("zoom-", { right: sx(8), top: sy(30), "side-gap": sx(12), "btn-gap": sy(45) - sy(34) }),
  };
}

function hotkeyTab({ sx, sy }: Scale): Lengths {
  // A width that is the difference of two scaled edges ends on the very pixel of the further edge:
  // `e-left-x` plus `edit-w` is `sx(48)`, however `sx` rounds. Scaling 36 by itself could miss it
  // by a pixel.
  return group("hk-", {
    ...scaled(sx, { split: 210, "btn-w": 100, "btn-x": 55, "radio-x": 12, "radio-w": 202, "hdiv-r": 200 }),
    ...scaled(sy, { "btn-h": 34, "apply-y": 184, "cal-y": 230, "import-y": 320, "export-y": 374 }),
    ...scaled(sy, { "combo-y": 464, "func-y": 518, "radio-y0": 88, "radio-step": 28 }),
    ...scaled(sy, { "hdiv-1": 292, "hdiv-2": 436 }),
    ...scaled(sx, { "e-left-x": 12, "e-right-x": 108, "e-up-x": 12, "e-down-x": 108 }),
    ...scaled(sy, { "e-left-y": 14, "e-right-y": 14, "e-up-y": 48, "e-down-y": 48 }),
    ...scaled(sx, { "l-left-x": 52, "l-right-x": 148, "l-up-x": 52, "l-down-x": 148 }),
    "edit-w": sx(48) - sx(12),
    "edit-h": sy(36) - sy(14),
    "lab-w": sx(98) - sx(52),
    "radio-h": sy(112) - sy(88),
  });
}

function advancedRail({ sx, sy }: Scale): Lengths {
  return group("adv-", {
    ...scaled(sx, { "rail-w": 175, "body-l": 178, "btn-l": 8, "btn-w": 168 }),
    ...scaled(sy, { "btn-t": 27, "btn-h": 54 }),
  });
}

function firmwarePage({ sx, sy }: Scale): Lengths {
  // `map` also hands over the index, so `sy` must heed its first argument alone. The steps leave
  // out 250 units, where the progress bar stands.
  return group("fw-", {
    ...scaled(sx, { "title-x": 28, "name-x": 145, vdiv: 635, "step-x": 24, "line-x": 20, "line-r": 615 }),
    ...scaled(sx, { "prog-x": 28, "btn-x": 670, "side-hl": 650, "side-hr": 815 }),
    ...scaled(sy, { "title-y": 38, "name-y": 32, h0: 90, "step-h": 28, "prog-y": 250 }),
    ...scaled(sy, { "browse-y": 30, "start-y": 120, "side-h1": 400 }),
    "name-w": sx(640) - sx(145),
    "name-h": sy(60) - sy(32),
    "step-w": sx(578) - sx(24),
    "step-y": [110, 145, 180, 215, 285].map(sy),
    "line-": [140, 175, 210, 245, 280, 315].map(sy),
    "prog-w": sx(615) - sx(28),
    "prog-h": sy(275) - sy(250),
    "stop-y": sy(120) + sy(34) + sy(16),
  });
}

function calibrationPage({ sx, sy }: Scale): Lengths {
  return group("cal-", {
    ...scaled(sx, { "deco-hx": 180, "deco-vx": 190, "sep-x": 10, "tab-x": 80, "tab-w": 168, "title-x": 30 }),
    ...scaled(sx, { "val-x": 200, "win-x": 100, "win-w": 100, "area-x": 10, "go-x": 230, "reset-x": 456 }),
    ...scaled(sx, { "press-x": 230, "press-ex-x": 456 }),
    ...scaled(sy, { "header-h": 82, "deco-hy": 140, "deco-vy": 100, "sep-y": 450, "tab-y": 28 }),
    ...scaled(sy, { "title-y": 110, "press-title-y": 500, "val-h": 28, "win-y": 224, "win-h": 28 }),
    ...scaled(sy, { "val0-y": 108, "val1-y": 145, "val2-y": 178, "row-y": 320, "press-y": 495 }),
    "deco-hw": sx(450) - sx(180),
    "deco-vh": sy(190) - sy(100),
    "tab-h": sy(82) - sy(28),
    "val-w": sx(550) - sx(200),
    "val2-w": sx(600) - sx(200),
  });
}

function setupPage({ sx, sy, fontH }: Scale): Lengths {
  const interval = sy(60);
  // Made of scaled pieces, so that each column begins exactly `sx(2)` behind an option of width
  // `opt-w`; unscaled, they start at 135, 265, 395, 525 and 655.
  const column = (k: number) => sx(135) + k * (sx(128) + sx(2));
  // Centres a button of 34 units in the sixth interval: unscaled, 300 + 13 = 313.
  const firstAction = 5 * interval + half(interval - sy(34));
  const widthLabel = Math.max(sx(80), 5 * fontH);
  return group("su-", {
    ...scaled(sx, { "lab-x": 20, "opt-w": 128, "edit-w": 60, "drive-x": 595, "combo-w": 60, "1to1-w": 60 }),
    ...scaled(sx, { "uart-lab-x": 135, "usb-lab-x": 350, "black-x": 135, "black-w": 18, "black-tip-x": 160 }),
    ...scaled(sy, { interval: 60, "opt-h": 25 }),
    c: [0, 1, 2, 3, 4].map(column),
    y: [0, 1, 2, 3, 4, 5, 6, 7].map((k) => sy(18) + k * interval),
    "div-w": Math.max(sx(40), sx(DESIGN_W) - sx(190)),
    "vid-edit-x": column(0) + sx(30),
    "pid-lab-x": column(1),
    "pid-edit-x": column(1) + sx(30),
    "act1-y": firstAction,
    "act2-y": firstAction + interval,
    "act-w": sx(100) + sx(10),
    "vid-ok-x": column(2),
    "uart-edit-x": sx(135) + widthLabel,
    "usb-edit-x": sx(350) + widthLabel,
  });
}

function analysisPage({ sx, sy }: Scale): Lengths {
  // `x0` and `x2` are single names and no list, so there is no `--an-x1`.
  return group("an-", {
    ...scaled(sx, { "meta-x": 170, "meta-w": 500 }),
    ...scaled(sy, { "btn-h": 34, "y-read": 50, "y-save": 120, "y-usb": 210, "y-show": 400 }),
    "bottom-w": sx(100) + sx(20),
    ...scaled(sx, { x0: 50, x2: 450 }),
  });
}

function penTab({ sx, sy }: Scale): Lengths {
  // `img` stays 200 px at every scale.
  return group("pen-", { img: 200, x: [50, 285, 520, 750].map(sx), y: [50, 350].map(sy), "div-y": sy(300) });
}

function dialogs({ sx, sy }: Scale): Lengths {
  // The icon and the text are placed from the cap's lower edge, hence the 40 units taken off.
  return {
    ...group("dlg-about-", {
      ...scaled(sx, { w: 400, pad: 12, "icon-x": 18, "text-x": 60, "ok-x": 300, "ok-w": 75 }),
      ...scaled(sy, { h: 250, cap: 40, gap: 14, "ok-y": 200, "ok-h": 34 }),
      "icon-y": sy(72) - sy(40),
      "text-y": sy(68) - sy(40),
    }),
    ...group("dlg-dev-", {
      ...scaled(sx, { w: 650, "list-x": 5, "ok-x": 550, "ok-w": 75 }),
      ...scaled(sy, { h: 430, "list-y": 50, "ok-y": 385, "ok-h": 30 }),
      "list-w": sx(645) - sx(5),
      "list-h": sy(360) - sy(50),
    }),
  };
}

/**
 * A group that isn't listed here publishes nothing. A new one needs its own prefix, since a later
 * group overwrites an equal name.
 */
const groups = [
  general,
  signalTab,
  hotkeyTab,
  advancedRail,
  firmwarePage,
  calibrationPage,
  setupPage,
  analysisPage,
  penTab,
  dialogs,
];

export const layoutVariables = (scale: Scale): Lengths =>
  Object.assign({}, ...groups.map((lengthsOf) => lengthsOf(scale)));
