/*
 * Builds the timer's elements once and afterwards only updates them: `paint` copies the session's
 * state onto the card and the full-window view, while clicks go to the session or to the caller's
 * `actions`. The click handlers don't repaint; timerPanel.ts calls `paint` on each event the
 * session sends. Both views show the same time and so are painted together. `apply` is separate
 * because the texts depend on the language and not on the session.
 */
import { applyTexts } from "../../language.ts";
import { createChoice, iconButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { setIcon } from "../../ui/icons.ts";
import { toolButton } from "../toolbar/toolButton.ts";
import "./timer.css";
import type { TimerMode, TimerSession, TimerUnit } from "./timerSession.ts";
import { primeTimerAudio } from "./timerSounds.ts";

/** The timer's card and its full-window view, showing a session and acting on it. */
interface TimerFace {
  panel: HTMLElement;
  full: HTMLElement;
  /** How far down the window the digits are. */
  digitsTop(): number;
  paint(): void;
  apply(): void;
}

/** Each with the column of its tens in the grid of digits. */
const units = [
  ["hour", 1],
  ["minute", 4],
  ["second", 7],
] as const satisfies readonly (readonly [TimerUnit, number])[];

/**
 * Pads 7 to "07". The remainder keeps the result at two characters even when a stopwatch passes 99
 * hours: 100 shows as "00".
 */
const twoDigits = (value: number) => String(value % 100).padStart(2, "0");

function inCell<Cell extends HTMLElement>(cell: Cell, row: number, column: number, span = 1): Cell {
  cell.style.gridArea = `${row} / ${column} / span 1 / span ${span}`;
  return cell;
}

const finishedText = () => element("p", { class: "timer-finished", "data-text": "timer.countdown.finished" });

export function createTimerFace(
  timer: TimerSession,
  actions: { close(): void; fullscreen(): void },
): TimerFace {
  const grid = element("div", { class: "timer-grid", dir: "ltr" });
  const digits: HTMLElement[] = [];
  const steps: HTMLButtonElement[] = [];
  // With tens in columns 1, 4 and 7, ones land in 2, 5 and 8, which leaves columns 3 and 6 for the
  // two colons. Row 1 holds the plus buttons, row 2 the digits, row 3 the minus buttons and row 4
  // the unit names.
  for (const [unit, tens] of units) {
    for (const [place, column] of [[`${unit}10`, tens] as const, [`${unit}1`, tens + 1] as const]) {
      const step = (sign: string, delta: 1 | -1) => {
        const button = element("button", { type: "button", class: "timer-step", "data-place": place }, sign);
        button.addEventListener("click", () => timer.adjust(place, delta));
        return button;
      };
      steps.push(inCell(step("+", 1), 1, column), inCell(step("-", -1), 3, column));
      // The order of the pushes is hour, minute, second with tens before ones; `paint` relies on
      // it when it fills the digits by index.
      digits.push(inCell(element("span", { class: "timer-digit" }), 2, column));
    }
    grid.append(inCell(element("span", { class: "timer-unit", "data-text": `timer.${unit}` }), 4, tens, 2));
    if (unit !== "second") grid.append(inCell(element("span", { class: "timer-colon" }), 2, tens + 2));
  }
  grid.append(...digits, ...steps);

  const modes = createChoice<TimerMode>(
    [
      ["countdown", "timer.countdown"],
      ["stopwatch", "timer.stopwatch"],
    ],
    timer.setMode,
  );
  const start = element("button", {
    type: "button",
    class: "timer-start",
    "data-action": "start",
    "data-name": "vexilo.common.start",
  });
  start.addEventListener("click", () => {
    // Audio is primed inside the click, before the session starts, because the countdown's tones
    // come later from an interval, where no user gesture is at hand.
    primeTimerAudio();
    timer.toggle();
  });
  const fullscreen = toolButton("fullscreen", "fullscreen", "timer.fullscreen", actions.fullscreen);
  const card = element(
    "div",
    { class: "timer-card" },
    element(
      "header",
      {},
      element("h2", { "data-text": "toolbar.timer" }),
      iconButton("dismiss", "dialog.close", actions.close),
    ),
    modes.root,
    element("div", { class: "timer-time" }, grid, finishedText()),
    element("footer", {}, fullscreen, start, toolButton("reset", "reset", "timer.reset", timer.reset)),
  );
  const panel = element("section", { id: "timer-flyout", tabindex: -1, hidden: true }, card);
  const fullTime = element("p", { class: "timer-large", dir: "ltr" });
  const full = element("div", { id: "timer-full", role: "button", hidden: true }, fullTime, finishedText());

  return {
    panel,
    full,
    // Measured from the top of the window, so the panel can compare the value before and after it
    // changes size.
    digitsTop: () => digits[0]!.getBoundingClientRect().top,

    paint() {
      const parts = [timer.hours, timer.minutes, timer.seconds].map(twoDigits);
      // 1 h 5 min 9 s gives "01", "05", "09", joined to "010509": six characters for the six digit
      // elements.
      for (const [index, digit] of [...parts.join("")].entries()) digits[index]!.textContent = digit;
      fullTime.textContent = parts.join(":");
      for (const view of [panel, full]) {
        view.classList.toggle("urgent", timer.urgent);
        view.classList.toggle("finished", timer.finished);
      }
      panel.classList.toggle("stopwatch", timer.mode === "stopwatch");
      modes.value = timer.mode;
      setIcon(start, timer.runState === "running" ? "pause" : "play");
      start.ariaPressed = String(timer.runState === "running");
      // The session ignores `toggle` once finished, so the button is disabled until a reset, an
      // adjustment or a change of mode clears that state.
      start.disabled = timer.finished;
      fullscreen.disabled = !timer.canFullscreen;
      for (const step of steps) step.disabled = !timer.canAdjust;
    },

    apply() {
      applyTexts(panel);
      applyTexts(full);
    },
  };
}
