import type { Point } from "../../document/document.ts";
import { stretching } from "../../document/vector.ts";
import { element } from "../../ui/element.ts";
import { type PointerDrag, pointerDrag } from "../../ui/pointerDrag.ts";
import type { Gesture, Pose } from "./pose.ts";

/** Of each family one instrument is dragged at a time. The name is also the class of its root. */
export type Family = "straight-ruler" | "set-square" | "protractor" | "compass";

/** What all instruments on the board share. */
export interface InstrumentLayer {
  root: HTMLElement;
  boardPoint(event: PointerEvent): Point;
  nextZ(): number;
  /** The latest drag of each family. */
  drags: Map<Family, PointerDrag>;
  /** One of each instrument: the board has another size, by these factors. */
  rescalers: Set<(scale: Point) => void>;
}

interface FrameOptions<State> {
  family: Family;
  state: State;
  /** Placed in the instrument's own frame, which is moved, turned and magnified as a whole. */
  parts: Element[];
  /** Shows the state, at first and after every change. */
  layout(state: State): void;
  /** What a second hand on the family does to a running drag. */
  secondHand: "takes over" | "is ignored";
  onClose?(): void;
}

interface DragHooks {
  start?(): void;
  moved?(): void;
  /** However it ends, also when the instrument is closed under the hand. */
  end?(): void;
}

/** What every instrument does alike: it lies somewhere, is dragged by its parts, comes to the top and is closed. */
export interface Frame<State> {
  state(): State;
  change(change: Partial<State>): void;
  z(): number;
  raise(): void;
  close(): void;
  /** A press on the part raises the instrument and goes no further. */
  holds(part: HTMLElement | SVGElement): void;
  /** The same, and it begins the gesture. */
  drags(part: HTMLElement | SVGElement, gesture: Gesture<State>, hooks?: DragHooks): void;
}

export function createFrame<State extends Pose>(
  layer: InstrumentLayer,
  options: FrameOptions<State>,
): Frame<State> {
  const { family, layout } = options;
  const root = element("div", { class: `instrument ${family}` }, ...options.parts);
  const ownDrags: PointerDrag[] = [];
  let { state } = options;
  let z = 0;

  function change(next: Partial<State>): void {
    state = { ...state, ...next };
    const { x, y, angle, scale } = state;
    root.style.transform = `translate(${x}px, ${y}px) rotate(${angle}deg) scale(${scale})`;
    layout(state);
  }

  /** Not by its place among the elements: one that is moved there loses the pointers that hold it. */
  function raise(): void {
    z = layer.nextZ();
    root.style.zIndex = String(z);
  }

  function onPress(part: HTMLElement | SVGElement, pressed: (event: PointerEvent) => void): void {
    (part as HTMLElement).addEventListener("pointerdown", (event) => {
      if (event.button === 0) pressed(event);
    });
  }

  function holds(part: HTMLElement | SVGElement): void {
    onPress(part, (event) => {
      event.stopPropagation();
      raise();
    });
  }

  function drags(part: HTMLElement | SVGElement, gesture: Gesture<State>, hooks: DragHooks = {}): void {
    let follow: ReturnType<Gesture<State>>;
    function released(): void {
      root.classList.remove("held");
      hooks.end?.();
    }
    holds(part);
    // Before the drag hears of the press, which it would pass over while the first hand is on the same part.
    if (options.secondHand === "takes over") onPress(part, () => layer.drags.get(family)?.stop());
    const drag = pointerDrag(part, {
      start(event) {
        if (layer.drags.get(family)?.isActive()) return false;
        layer.drags.set(family, drag);
        root.classList.add("held");
        hooks.start?.();
        follow = gesture(state, layer.boardPoint(event));
        return true;
      },
      move({ event }) {
        change(follow(layer.boardPoint(event)));
        hooks.moved?.();
      },
      end: released,
      cancel: released,
    });
    ownDrags.push(drag);
  }

  function letGo(): void {
    for (const drag of ownDrags) drag.stop();
  }

  /** It stays beside the same ink. */
  function rescale(scale: Point): void {
    letGo();
    change(stretching(scale)(state));
  }

  raise();
  change({});
  layer.root.append(root);
  layer.rescalers.add(rescale);

  return {
    state: () => state,
    change,
    z: () => z,
    raise,
    close() {
      letGo();
      layer.rescalers.delete(rescale);
      root.remove();
      options.onClose?.();
    },
    holds,
    drags,
  };
}
