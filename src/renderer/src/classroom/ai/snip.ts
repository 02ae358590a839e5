import type { AiCaptureRect } from "../../../../shared/ai.ts";
import type { Point } from "../../document/document.ts";
import { element } from "../../ui/element.ts";
import { holdEscape } from "../../ui/escape.ts";
import { swallowClick } from "../../ui/pressOutside.ts";
import { hidBoardOf } from "../../writingBoards/fittedSession.ts";
import { watchPointers } from "../input/pointers.ts";
import { boxBetween } from "./layout.ts";
import type { SnipChoice } from "./prompts.ts";
import "./snip.css";
import { createSnipMenu } from "./snipMenu.ts";

/** "confirm" offers a menu for the finished box, "now" asks about it at once. */
type SnipMode = "confirm" | "now";

interface SnipHost {
  /** The overlay shows when this has settled. */
  onBegin(): Promise<void>;
  /** Released without a box. */
  onTap(): void;
  onCapture(rect: AiCaptureRect, choice: SnipChoice): void;
  onCancel(): void;
}

export interface Snip {
  active(): boolean;
  /** Does nothing while one runs. */
  start(mode: SnipMode): void;
  cancel(): void;
  /** Ends it without telling the host. */
  dismiss(): void;
  /** After a change of the language or of the window's size. */
  apply(): void;
  /**
   * Whether what lands on the board now is for the snip. Any board may begin the box; from then on it belongs to that one
   * and to the hands at the screen, and people write on at all others.
   */
  takes(deviceIndex: number): boolean;
  /** A contact of a writing board, in window px. */
  feed(contactId: number, x: number, y: number, pressed: boolean): void;
  /** Gives up what the contact has begun, as it won't lift. */
  drop(contactId: number): void;
}

/** One snip from its start to its end. */
interface Run {
  mode: SnipMode;
  releaseEscape(): void;
  /** Where the box began, while it is being drawn. */
  origin?: Point | undefined;
  box?: AiCaptureRect | undefined;
  /** The board on which it was begun, unless that was at the screen. */
  board?: number | undefined;
  /** The board contact that draws, or with an action the one that is down on a button of the menu. */
  contact?: { id: number; action: (() => void) | undefined } | undefined;
  /** Contacts that came down meanwhile. Until they lift they begin no box, which would take the finished one away. */
  bystanders: Set<number>;
}

/** What a pointer on the overlay does: a button of the menu, or else a new box. */
interface Press {
  action: (() => void) | undefined;
  /** The box that was there before. */
  before: AiCaptureRect | undefined;
}

const placeOf = ({ clientX, clientY }: PointerEvent): Point => ({ x: clientX, y: clientY });

/** The overlay on which a box is drawn round what the AI is asked about. */
export function createSnip(host: SnipHost): Snip {
  const frame = element("div", { class: "ai-snip-box", hidden: true });
  const menu = createSnipMenu(choose, cancel);
  const overlay = element("div", { id: "ai-snip", hidden: true }, frame, menu.root);
  let run: Run | undefined;

  function show(shown: boolean): void {
    overlay.hidden = !shown;
    document.documentElement.classList.toggle("ai-snip", shown);
  }

  function setBox(box: AiCaptureRect | undefined): void {
    if (run) run.box = box;
    frame.hidden = !box;
    overlay.classList.toggle("has-box", box !== undefined);
    if (!box) return;
    Object.assign(frame.style, {
      left: `${box.x}px`,
      top: `${box.y}px`,
      width: `${box.w}px`,
      height: `${box.h}px`,
    });
  }

  /** Begins a box at that place, or without one gives up the box that was begun. */
  function restart(origin?: Point, board?: number): void {
    if (run) {
      run.origin = origin;
      run.board = board;
    }
    menu.hide();
    setBox(undefined);
  }

  function drawTo(place: Point): void {
    if (run?.origin) setBox(boxBetween(run.origin, place));
  }

  function release(place: Point): void {
    if (!run?.origin) return;
    drawTo(place);
    run.origin = undefined;
    if (run.mode === "now") {
      choose({ kind: "ask" });
    } else if (run.box) {
      menu.show(run.box);
    } else {
      finish();
      host.onTap();
    }
  }

  function choose(choice: SnipChoice): void {
    const box = run?.box;
    finish();
    if (box) host.onCapture(box, choice);
    else host.onCancel();
  }

  function finish(): void {
    run?.releaseEscape();
    run = undefined;
    pointers.clear();
    restart();
    show(false);
  }

  function cancel(): void {
    if (!run) return;
    finish();
    host.onCancel();
  }

  function takeBack({ before }: Press): void {
    restart();
    setBox(before);
    if (before) menu.show(before);
  }

  const pointers = watchPointers<Press>(overlay, {
    begin(event) {
      if (!run || run.origin || menu.root.contains(event.target as Node)) return undefined;
      event.preventDefault();
      const place = placeOf(event);
      // The menu may have come back under the pen, from a hand that had begun another box.
      const press = { before: run.box, action: menu.actionAt(place.x, place.y) };
      if (!press.action) restart(place);
      return press;
    },
    go({ action }, event) {
      if (!action) drawTo(placeOf(event));
    },
    end(press, last, lifted) {
      if (!lifted) takeBack(press);
      else if (press.action) press.action();
      else release(placeOf(last));
      // A finger's click would hit what the overlay has covered.
      if (!run) swallowClick(last);
    },
    takeBack,
    alone: () => true,
  });
  overlay.addEventListener(
    "click",
    (event) => {
      if (pointers.leans((event as PointerEvent).pointerId)) event.stopPropagation();
    },
    true,
  );
  overlay.addEventListener("pointerdown", ({ button }) => {
    if (button === 2 && !run?.contact) cancel();
  });
  overlay.addEventListener("contextmenu", (event) => {
    event.preventDefault();
    cancel();
  });
  document.body.append(overlay);

  return {
    active: () => run !== undefined,
    start(mode) {
      if (run) return;
      const started = { mode, releaseEscape: holdEscape("snip", cancel), bystanders: new Set<number>() };
      run = started;
      const armed = () => run === started && show(true);
      host.onBegin().then(armed, armed);
    },
    cancel,
    dismiss: finish,
    apply: menu.apply,

    takes(deviceIndex) {
      // Whoever writes until the overlay shows writes on.
      if (!run || overlay.hidden) return false;
      return run.board === deviceIndex || (!run.origin && !run.box);
    },

    // A board's contact is no pointer of the browser's, and so can't be captured or go the way of the drag.
    feed(id, x, y, pressed) {
      if (!run || overlay.hidden) return;
      const { contact, bystanders } = run;
      if (contact?.id === id && pressed) {
        if (!contact.action) drawTo({ x, y });
      } else if (contact?.id === id) {
        run.contact = undefined;
        if (contact.action) contact.action();
        else release({ x, y });
      } else if (!pressed) {
        bystanders.delete(id);
      } else if (contact || run.origin) {
        bystanders.add(id);
      } else if (!bystanders.has(id)) {
        run.contact = { id, action: menu.actionAt(x, y) };
        if (!run.contact.action) restart({ x, y }, hidBoardOf(id));
      }
    },
    drop(id) {
      run?.bystanders.delete(id);
      if (run?.contact?.id !== id) return;
      if (!run.contact.action) restart();
      run.contact = undefined;
    },
  };
}
