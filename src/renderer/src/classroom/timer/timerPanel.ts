/*
 * Places the timer on the screen and switches it between its card, a compact strip and a
 * full-window view. User actions go through the face to the session; the session's events come
 * back to the subscriber, which corrects the size, closes the full view if it is no longer
 * allowed, restarts the compact delay and repaints. `position` is the last place given to the
 * panel and outlives closing, so the timer reopens where it was.
 */
import type { Point } from "../../document/document.ts";
import { holdEscape } from "../../ui/escape.ts";
import { keepWithin, moveTo, windowSize } from "../../ui/place.ts";
import { pointerDrag } from "../../ui/pointerDrag.ts";
import { swallowClick } from "../../ui/pressOutside.ts";
import type { Panel } from "../panels.ts";
import { createTimerFace } from "./timerFace.ts";
import { createTimerSession } from "./timerSession.ts";

interface TimerPanel extends Panel {
  open(): void;
  /** Refills the texts in the current language. */
  apply(): void;
}

const fullWidth = 580;
const fullHeight = 400;
const compactHeight = 126;
const compactTapSlop = 4;
const compactDelayMs = 5000;

/** The floating timer. Left alone while it runs, it shrinks to its digits; closing it stops it. */
export function createTimerPanel(): TimerPanel {
  const timer = createTimerSession();
  const face = createTimerFace(timer, { close, fullscreen: openFull });
  const { panel, full } = face;
  let position: Point | undefined;
  let compact = false;
  let compactTimeout: ReturnType<typeof setTimeout> | undefined;
  let held = { x: 0, y: 0, moved: false };
  let releaseEscape = () => {};
  let releaseFullEscape = () => {};

  const isOpen = () => !panel.hidden;

  // Writes the place as given, without checking the window's edges; callers that need the panel
  // inside go through `putInWindow`.
  function put(place: Point): void {
    position = place;
    moveTo(panel, place);
    panel.style.width = `${fullWidth}px`;
    panel.style.height = `${compact ? compactHeight : fullHeight}px`;
  }

  function putInWindow({ x, y }: Point): void {
    const { w, h } = windowSize();
    put({ x: keepWithin(x, fullWidth, w), y: keepWithin(y, compact ? compactHeight : fullHeight, h) });
  }

  /** The digits stay where they are on the screen. */
  function setCompact(on: boolean): void {
    // Without a position the panel has never been opened, so there is nothing to measure or move.
    if (on === compact || !position) return;
    // The drag began at a place that the panel no longer has.
    drag.stop();
    const before = face.digitsTop();
    compact = on;
    panel.classList.toggle("compact", on);
    put(position);
    // The digits sit at another height inside the other layout, and the panel moves by the
    // difference. If they were at 300 and after the switch are at 240, a panel at y 200 goes to
    // 260 and the digits are back at 300.
    const place = { x: position.x, y: position.y + before - face.digitsTop() };
    // Growing from 126 to 400 px can push the panel over an edge, so here staying in the window
    // wins over keeping the digits in place.
    if (on) put(place);
    else putInWindow(place);
  }

  function armCompact(): void {
    // Clearing comes before the checks, so a call while the timer is paused, compact or in full
    // view also cancels a pending shrink.
    clearTimeout(compactTimeout);
    if (timer.runState !== "running" || compact || !full.hidden) return;
    // A drag that is still going on when the delay ends gets a new delay, since shrinking would
    // stop it.
    compactTimeout = setTimeout(() => (drag.isActive() ? armCompact() : setCompact(true)), compactDelayMs);
  }

  function openFull(): void {
    if (!timer.canFullscreen || !full.hidden) return;
    full.hidden = false;
    setCompact(false);
    armCompact();
    releaseFullEscape = holdEscape("panel", closeFull);
  }

  function closeFull(): void {
    if (full.hidden) return;
    releaseFullEscape();
    full.hidden = true;
    armCompact();
  }

  const drag = pointerDrag(panel, {
    start({ target }) {
      armCompact();
      // A press on a button or label belongs to that control and starts no drag.
      if (!position || (target instanceof Element && target.closest("button, label"))) return false;
      held = { ...position, moved: false };
      return true;
    },
    move({ dx, dy }) {
      // On the compact panel a shift of 3 px still counts as a tap and 4 px as a drag. Once
      // `moved` is set it stays, even if the pointer returns to where it began.
      held.moved ||= !compact || Math.max(Math.abs(dx), Math.abs(dy)) >= compactTapSlop;
      if (held.moved) putInWindow({ x: held.x + dx, y: held.y + dy });
    },
    end(event) {
      if (held.moved || !compact) return;
      // A finger's click would press the button that has just come to lie under it.
      swallowClick(event);
      setCompact(false);
      armCompact();
    },
  });

  function open(): void {
    if (!isOpen()) {
      const { w, h } = windowSize();
      panel.hidden = false;
      // The first opening centres the card: in a window of 1280 by 720 it lies at 350, 160. Later
      // ones fit the old place to the present window.
      putInWindow(position ?? { x: (w - fullWidth) / 2, y: (h - fullHeight) / 2 });
      releaseEscape = holdEscape("panel", close);
    }
    panel.focus({ preventScroll: true });
  }

  function close(): void {
    if (!isOpen()) return;
    drag.stop();
    // Sends a "state" event while the panel is still shown; the subscriber then unfolds a compact
    // panel, which needs the digits measurable, and closes the full view, because an idle session
    // doesn't allow it.
    timer.stopAndClear();
    releaseEscape();
    panel.hidden = true;
  }

  timer.subscribe((event) => {
    if (event === "state") {
      if (timer.runState !== "running") setCompact(false);
      if (!timer.canFullscreen) closeFull();
      armCompact();
    }
    face.paint();
  });
  // Moving the pointer over the panel counts as use and starts the delay anew.
  panel.addEventListener("pointermove", armCompact);
  full.addEventListener("click", closeFull);
  window.addEventListener("resize", () => {
    if (isOpen() && position) putInWindow(position);
  });
  face.paint();
  document.body.append(panel, full);
  return { open, close, isOpen, apply: face.apply };
}
