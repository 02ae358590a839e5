import { clamp } from "../../../../shared/clamp.ts";
import type { Point } from "../../document/document.ts";
import { element } from "../../ui/element.ts";
import { fluentIcon, setIcon } from "../../ui/icons.ts";
import { pointerDrag } from "../../ui/pointerDrag.ts";
import { isReady, type Tool } from "../commands.ts";
import "./bloom.css";

/** The commands around the core with their distances from its centre in px, along a spiral that opens clockwise. */
const petals = [
  ["desktop", "toolbar.desktop", -68.4, -1.8],
  ["undo", "toolbar.undo", -40.3, -51.7],
  ["redo", "toolbar.redo", 10.2, -80.1],
  ["ai", "toolbar.answer", 68.1, -74.5],
  ["select", "toolbar.select", 114, -38.8],
  ["pen", "toolbar.pen", 130.5, 16.8],
  ["eraser", "toolbar.eraser", 111.1, 71.6],
] as const;

interface BloomHost {
  tool(): Tool;
  /** Whether the next drag on the board draws a shape. */
  shaping(): boolean;
  activate(name: string, anchor: Element): void;
  /** Closes the tools' menus; tells whether one was open. */
  dismissFlyouts(): boolean;
}

export interface Bloom {
  /** Shows it in the toolbar's place, or the toolbar again. */
  setOpen(next: boolean, animate: boolean): void;
  isOpen(): boolean;
  /** After the tool changed. */
  paint(): void;
  /** Moves a panel aside that covers the core. */
  nudge(panel: HTMLElement): void;
}

/** The floating tool menu: a round core that can be dragged anywhere, with a command on each petal around it. */
export function createBloom(host: BloomHost): Bloom {
  const core = element("button", { type: "button", class: "core", "data-name": "menu" });
  const buttons = petals.map(([name, label, x, y], order) => {
    const petal = element(
      "button",
      {
        type: "button",
        class: "petal",
        "data-command": name,
        "data-name": label,
        disabled: !isReady(name),
      },
      fluentIcon(name),
    );
    petal.style.cssText = `--dx: ${x}px; --dy: ${y}px; --order: ${order}`;
    petal.addEventListener("click", () => host.activate(name, petal));
    return petal;
  });
  const layer = element("div", { id: "bloom", hidden: true }, core, ...buttons);
  const toolbar = document.getElementById("toolbar")!;
  const [toLeft, toRight] = [document.getElementById("bloom-left")!, document.getElementById("bloom-right")!];
  const keepCore = (center: Point) => keepClear(center, 28, [[0, 0]]);
  const keepPetals = (center: Point) =>
    keepClear(
      center,
      23,
      petals.map(([, , dx, dy]) => [dx, dy]),
    );

  /** Where the user put the core; with its petals out it moves away from the window's edges. */
  let home = keepCore({ x: window.innerWidth / 2, y: window.innerHeight - 120 });
  let dragFrom = home;
  /** The press on the core was a drag or closed a menu, and so its click does nothing. */
  let spent = false;

  /** The nearest centre around which discs lie inside the window and off the side toggles, the way back to the toolbar. */
  function keepClear(
    { x, y }: Point,
    radius: number,
    offsets: readonly (readonly [number, number])[],
  ): Point {
    const room = radius + 8;
    const [xs, ys] = [offsets.map(([dx]) => dx), offsets.map(([, dy]) => dy)];
    const left = clamp(x, room - Math.min(...xs), window.innerWidth - room - Math.max(...xs));
    const top = clamp(y, room - Math.min(...ys), window.innerHeight - room - Math.max(...ys));
    const covers = [toLeft, toRight].flatMap((toggle) => {
      const box = toggle.getBoundingClientRect();
      return offsets
        .filter(([dx]) => left + dx + radius > box.left && left + dx - radius < box.right)
        .map(([, dy]) => top + dy + room - box.top);
    });
    return { x: left, y: top - Math.max(0, ...covers) };
  }

  const isOpen = () => !layer.hidden;

  function place(animate: boolean): void {
    const away = drag.isActive() ? home : keepPetals(home);
    layer.classList.toggle("still", !animate);
    layer.style.cssText = `--home-x: ${home.x}px; --home-y: ${home.y}px; --x: ${away.x}px; --y: ${away.y}px`;
  }

  function paint(): void {
    const tool = host.tool();
    setIcon(core, tool);
    for (const petal of buttons) {
      petal.classList.toggle("selected", petal.dataset.command === tool && !host.shaping());
    }
    for (const toggle of [toLeft, toRight]) toggle.ariaPressed = String(isOpen());
    setIcon(toLeft, isOpen() ? "chevronDoubleRight" : "chevronDoubleLeft");
    setIcon(toRight, isOpen() ? "chevronDoubleLeft" : "chevronDoubleRight");
  }

  const drag = pointerDrag(core, {
    slop: 8,
    start() {
      spent = host.dismissFlyouts();
      dragFrom = home;
      return true;
    },
    move({ dx, dy }) {
      spent = true;
      home = keepCore({ x: dragFrom.x + dx, y: dragFrom.y + dy });
      place(false);
    },
    end: () => place(true),
    cancel: () => place(true),
  });
  core.addEventListener("click", () => {
    if (!spent) {
      layer.classList.toggle("unfolded");
      place(true);
    }
    spent = false;
  });

  document.body.append(layer);
  window.addEventListener("resize", () => {
    home = keepCore(home);
    place(false);
  });
  place(false);

  return {
    setOpen(next, animate) {
      toolbar.classList.toggle("still", !animate);
      toolbar.inert = next;
      layer.hidden = !next;
      if (next) layer.classList.add("unfolded");
      place(animate);
      paint();
    },
    isOpen,
    paint,
    nudge(panel) {
      const [box, middle] = [panel.getBoundingClientRect(), core.getBoundingClientRect()];
      const [before, after] = [middle.left - 8, middle.right + 8];
      const beside =
        box.right < before || box.left > after || box.bottom < middle.top - 8 || box.top > middle.bottom + 8;
      if (!isOpen() || beside) return;
      const fits = after + box.width + 8 <= window.innerWidth;
      panel.style.left = `${fits ? after : Math.max(8, before - box.width)}px`;
    },
  };
}
