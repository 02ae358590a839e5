import { type ContactKind, createPensAndHands } from "../../ink/pensAndHands.ts";
import { samplesOf } from "../../ink/pointerSamples.ts";
import { contactSizeAvailable, screenContactKind, screenContactSize } from "../contactSize.ts";

interface PointersHost<Work> {
  /**
   * While ink is in use, how large a hand is that wipes. It and the pens show by their way which is which. For other work
   * every finger is as good as a pen, and begins at its press.
   */
  handPx?(): number | undefined;
  /** Whether all that touches goes to work, the palm beside the fingertips too. */
  wholeHand?(): boolean;
  /** Before the place of a pointer is asked for. */
  catchUp?(): void;
  /** One has shown what it is, and is about to go to work. */
  land?(press: PointerEvent): void;
  /** Answers what it does from now on, if anything. */
  begin(event: PointerEvent, wipes: boolean): Work | undefined;
  go(work: Work, event: PointerEvent): void;
  /** It has `lifted` there, or is gone and was seen there last. */
  end(work: Work, last: PointerEvent, lifted: boolean): void;
  /** It turns out to belong to a hand, perhaps while it was only a `draft` and had hardly begun. */
  takeBack(work: Work, last: PointerEvent, draft: boolean): void;
  /** Whether nobody else can do the same meanwhile. */
  alone(work: Work): boolean;
  /** One moves that isn't down. */
  hover?(event: PointerEvent): void;
}

interface Pointer<Work> {
  kind: ContactKind;
  handPx: number | undefined;
  work: Work | undefined;
  /** Goes to work again with its next move. */
  paused: boolean;
  press: PointerEvent;
  /** Whether it has ever gone farther from there than a hand that leans. */
  far: boolean;
  /** Where it lies, if it is a hand that leans. */
  settled: PointerEvent;
  /** A cancelled pointer reports no place; it ends where it was last seen. */
  last: PointerEvent;
}

/** A hand that leans only slides into its place, and goes less far, in px. */
const leanPx = 40;
/** By then it lies there. */
const settleMs = 400;
/** It still sways, by less than this in px or, if it is broad, than this share of its breadth. */
const swayPx = 12;
const swayShare = 1 / 4;
/** Whoever means to drag something has begun by then. */
const leanMs = 1000;
/** At a large board a finger is finer, but broad beside a pen. */
const palmPx = 30;
/** From a pen to the fingers of the hand that holds it, at most. */
const reachPx = 300;

const apart = (one: PointerEvent, other: PointerEvent) =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);

/** Whether the one is the hand beside the other. Where a size isn't reported nobody can tell. */
function dwarfs(one: PointerEvent, other: PointerEvent): boolean {
  const size = screenContactSize(other);
  return size > 0 && screenContactSize(one) > 2 * size;
}

/** Whether a touch only leans there, seen from what is pressed next. */
function onlyLeans({ press, far, settled, last }: Pointer<unknown>, next: PointerEvent): boolean {
  if (far || last.pointerType !== "touch") return false;
  if (next.pointerType === "pen") return true;
  // Whoever has moved on from there is placing something finely.
  if (apart(settled, last) >= Math.max(swayPx, swayShare * screenContactSize(last))) return false;
  const near = apart(last, next) <= reachPx;
  if (dwarfs(last, next) && (near || screenContactSize(last) >= palmPx)) return true;
  // The fingertips of a hand are as fine as others, and show it by the time.
  return !dwarfs(next, last) && next.timeStamp - press.timeStamp >= leanMs;
}

/** Mouse, touch and screen pens on a part of the page: who works there, and who only leans. */
interface Pointers<Work> {
  /** Whether anything is down. */
  any(): boolean;
  works(): Work[];
  /** Whether it belongs to the hand that holds a pen. */
  leans(pointerId: number): boolean;
  /** Ends that work where it is. */
  stop(work: Work): void;
  /** Ends all of it. Those for whose work it answers true begin anew with their next move. */
  pause(goesOn: (work: Work) => boolean): void;
  /** Forgets what they do. */
  clear(): void;
}

export function watchPointers<Work>(area: HTMLElement, host: PointersHost<Work>): Pointers<Work> {
  const down = new Map<number, Pointer<Work>>();
  const hands = createPensAndHands<PointerEvent>({
    // A px of the screen is taken for a mm.
    print(event) {
      const { clientX: x, clientY: y, pointerType, type, width, height } = event;
      // What lands without a size is as fine as a pen. Later it is as large as it was.
      const lands = type === "pointerdown" && pointerType === "touch" && contactSizeAvailable();
      // Without sizes nothing is taken for the hand beside something finer.
      const known = !host.wholeHand?.() && (pointerType === "pen" || lands || screenContactSize(event) > 0);
      return { x, y, width: known ? width : 0, height: known ? height : 0 };
    },
    sizeOf: (thickness, event) => screenContactKind(thickness, event, down.get(event.pointerId)?.handPx),
    become,
  });

  function forget(pointerId: number): void {
    hands.forget(String(pointerId));
    down.delete(pointerId);
  }

  /** It has shown what it is, and does so from its press on. */
  function become(key: string, kind: ContactKind, way: readonly PointerEvent[]): void {
    const pointerId = Number(key);
    const pointer = down.get(pointerId);
    if (!pointer) return;
    const { kind: before, handPx, work, far, last } = pointer;
    pointer.kind = kind;
    // What the draft has done stays.
    if (before === "draft" && kind === "pen") return;
    Object.assign(pointer, { work: undefined, paused: false });
    if (work) host.takeBack(work, last, before === "draft" || (handPx === undefined && !far));
    if (kind === "undecided" || kind === "resting") return;
    const [first, ...more] = way as [PointerEvent, ...PointerEvent[]];
    host.land?.(first);
    pointer.work = host.begin(first, kind === "eraser");
    if (!pointer.work) return;
    // The browser itself leaves every finger to what it has pressed.
    if (first.pointerType !== "touch") area.setPointerCapture(pointerId);
    for (const event of more) host.go(pointer.work, event);
  }

  /** A hand that leans anywhere has begun something as it landed, and would keep everybody else out. */
  function makeWay(next: PointerEvent): void {
    for (const [pointerId, pointer] of down) {
      if (!pointer.work || !host.alone(pointer.work) || !onlyLeans(pointer, next)) continue;
      hands.rest(String(pointerId));
      become(String(pointerId), "resting", []);
    }
  }

  function press(event: PointerEvent): void {
    const { pointerId, pointerType, button } = event;
    if (pointerType === "mouse" && button !== 0) return;
    makeWay(event);
    const key = String(pointerId);
    const handPx = host.handPx?.();
    down.set(pointerId, {
      kind: "undecided",
      handPx,
      work: undefined,
      paused: false,
      press: event,
      far: false,
      settled: event,
      last: event,
    });
    hands.forget(key);
    hands.follow(key, 0, event);
  }

  function move(event: PointerEvent): void {
    const pointer = down.get(event.pointerId);
    if (!pointer) {
      host.hover?.(event);
      return;
    }
    const { work, paused, press } = pointer;
    pointer.last = event;
    pointer.far ||= samplesOf(event).some((sample) => apart(sample, press) >= leanPx);
    if (event.timeStamp - press.timeStamp < settleMs) pointer.settled = event;
    hands.follow(String(event.pointerId), 0, event);
    if (paused && pointer.paused) {
      pointer.paused = false;
      pointer.work = host.begin(event, pointer.kind === "eraser");
    }
    // What has just begun has gone its whole way.
    if (work && pointer.work === work) host.go(work, event);
  }

  function release(event: PointerEvent): void {
    const { pointerId } = event;
    const lifted = event.type === "pointerup";
    if (down.has(pointerId) && lifted) hands.lift(String(pointerId));
    const pointer = down.get(pointerId);
    forget(pointerId);
    if (!pointer?.work) return;
    const { work, handPx, far, last } = pointer;
    // The system takes the fingers away as a screen pen comes near, since they lean there.
    if (event.type === "pointercancel" && handPx === undefined) host.takeBack(work, last, !far);
    else host.end(work, lifted ? event : last, lifted);
  }

  function stop(pointer: Pointer<Work>, goesOn: boolean): void {
    const { work, last } = pointer;
    Object.assign(pointer, { work: undefined, paused: goesOn });
    if (work) host.end(work, last, false);
  }

  const listen = (
    type: "pointerdown" | "pointermove" | "pointerup" | "pointercancel" | "lostpointercapture",
    act: typeof press,
  ) =>
    area.addEventListener(type, (event) => {
      host.catchUp?.();
      act(event);
    });
  listen("pointerdown", press);
  listen("pointermove", move);
  listen("pointerup", release);
  listen("pointercancel", release);
  listen("lostpointercapture", release);
  // Who has begun nothing may lift elsewhere, as on the text that he has opened.
  for (const type of ["pointerup", "pointercancel"] as const) window.addEventListener(type, release);

  return {
    any: () => down.size > 0,
    works: () => [...down.values()].flatMap(({ work }) => work ?? []),
    leans: (pointerId) => down.get(pointerId)?.kind === "resting",
    stop(work) {
      for (const pointer of down.values()) if (pointer.work === work) stop(pointer, false);
    },
    pause(goesOn) {
      for (const [pointerId, pointer] of down) {
        hands.restart(String(pointerId));
        if (pointer.work) stop(pointer, goesOn(pointer.work));
      }
    },
    clear: () => down.clear(),
  };
}
