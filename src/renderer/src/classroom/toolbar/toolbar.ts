import { mountToolbarIcons } from "../../ui/icons.ts";
import type { Tool } from "../commands.ts";
import type { Panels } from "../panels.ts";
import "../tool.css";
import "./toolbar.css";

const menuOrder = ["menu", "desktop", "share", "upload"];
const pageOrder = ["newPage", "prevPage", "pagePreview", "nextPage"];
const pageMirrored = ["prevPage", "pagePreview", "nextPage", "newPage"];

interface ToolMenu {
  toggle(anchor: Element): void;
}

interface ToolbarHost {
  /** Shows the tool in use by its cursor. */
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

  mountToolbarIcons(toolbar);
  toolbar.addEventListener("click", ({ target }) => {
    const button = target instanceof Element && target.closest<HTMLElement>("[data-command]");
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
