import { mountToolbarIcons } from "../../ui/icons.ts";
import { swallowClick } from "../../ui/pressOutside.ts";
import type { Tool } from "../commands.ts";
import type { Panels } from "../panels.ts";
import "../tool.css";
import "./toolbar.css";

const menuOrder = ["menu", "desktop", "share", "upload"];
const pageOrder = ["newPage", "prevPage", "pagePreview", "nextPage"];
const pageMirrored = ["prevPage", "pagePreview", "nextPage", "newPage"];

/** How far in px a finger or pen may slide on a button and still tap it. */
const tapSlide = 18;

interface ToolMenu {
  toggle(anchor: Element): void;
}

interface ToolbarHost {
  /** The layer that takes the presses on the board. */
  board: HTMLElement;
  run(name: string): void;
  tool(): Tool;
  /** Whether the next drag on the board draws a shape; its kind was chosen under "more". */
  shaping(): boolean;
  penMenu: ToolMenu;
  eraserMenu: ToolMenu;
  panels: Pick<Panels, "closeToolMenus">;
  onMirror(): void;
  /** A tool's menu has opened. */
  onNudge(menu: HTMLElement): void;
  onPainted(): void;
}

interface Toolbar {
  /** After the tool changed. */
  paint(): void;
  /** What a press on the button of that name does; the anchor is where its menu opens. */
  activate(name: string, anchor: Element): void;
}

export function bindToolbar(toolbar: HTMLElement, host: ToolbarHost): Toolbar {
  const presses = new Map<number, { button: HTMLElement; x: number; y: number }>();

  function paint(): void {
    const shaping = host.shaping();
    const used = shaping ? "more" : host.tool();
    for (const button of toolbar.querySelectorAll<HTMLElement>(".tool")) {
      button.classList.toggle("selected", button.dataset.command === used);
    }
    host.board.style.cursor = shaping ? "crosshair" : "default";
    host.onPainted();
  }

  /** The button of the tool in use opens the tool's menu. */
  function activate(name: string, anchor: Element): void {
    if (name === "mirror") {
      host.onMirror();
      return;
    }
    const again = name === host.tool() && !host.shaping();
    host.run(name);
    if (again && name === "pen") toggleMenu("penMenu", "pen-menu", anchor);
    else if (again && name === "eraser") toggleMenu("eraserMenu", "eraser-menu", anchor);
    else host.panels.closeToolMenus();
  }

  function toggleMenu(menu: "penMenu" | "eraserMenu", id: string, anchor: Element): void {
    host.panels.closeToolMenus(menu);
    host[menu].toggle(anchor);
    const opened = document.querySelector<HTMLElement>(`#${id}:not([hidden], .pinned)`);
    if (opened) host.onNudge(opened);
  }

  function buttonAt(target: Element | null): HTMLElement | null {
    const button = target?.closest<HTMLElement>("[data-command]") ?? null;
    return toolbar.contains(button) ? button : null;
  }

  /** The event's target may be whatever holds the pointer. */
  const buttonUnder = ({ clientX, clientY }: PointerEvent) =>
    buttonAt(document.elementFromPoint(clientX, clientY));

  function press(event: PointerEvent): void {
    if (event.pointerType === "mouse") return;
    const button = buttonUnder(event);
    if (!button) return;
    presses.set(event.pointerId, { button, x: event.clientX, y: event.clientY });
    // The board would write under the toolbar.
    if (event.target === host.board) event.stopPropagation();
  }

  /** A pen or finger that slid a little gets no click from the browser, so its tap counts when it lifts. */
  function release(event: PointerEvent): void {
    const pressed = presses.get(event.pointerId);
    presses.delete(event.pointerId);
    if (!pressed || buttonUnder(event) !== pressed.button) return;
    if (Math.hypot(event.clientX - pressed.x, event.clientY - pressed.y) > tapSlide) return;
    swallowClick();
    activate(pressed.button.dataset.command ?? "", pressed.button);
  }

  mountToolbarIcons(toolbar);
  window.addEventListener("pointerdown", press, true);
  window.addEventListener("pointerup", release, true);
  window.addEventListener("pointercancel", ({ pointerId }) => presses.delete(pointerId), true);
  toolbar.addEventListener("click", ({ target }) => {
    const button = target instanceof Element && buttonAt(target);
    if (button) activate(button.dataset.command ?? "", button);
  });
  paint();

  return { paint, activate };
}

/** Puts the page buttons on the left and the menu on the right, or back. */
export function applyToolbarMirror(toolbar: HTMLElement, mirrored: boolean): void {
  const [left, right] = mirrored ? [pageMirrored, menuOrder.toReversed()] : [menuOrder, pageOrder];
  toolbar.querySelector(".left")?.append(...left.map((name) => buttonOf(toolbar, name)));
  toolbar.querySelector(".right")?.append(...right.map((name) => buttonOf(toolbar, name)));
}

const buttonOf = (toolbar: HTMLElement, name: string) =>
  toolbar.querySelector<HTMLElement>(`[data-command="${name}"]`)!;
