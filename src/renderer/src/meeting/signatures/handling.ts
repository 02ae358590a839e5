/*
 * Lets the mouse move and delete signatures through a layer on the stage. A press on a signature
 * is held until it either travels past the slop, and becomes a drag passed to the host step by
 * step, or ends as a click that shows the Delete button. The strokes stay with the host: they are
 * asked for afresh at each hit test and each placing of the button.
 */
import type { Size } from "../../../../shared/size.ts";
import type { Point, Stroke } from "../../document/document.ts";
import { at, minus, zero } from "../../document/vector.ts";
import { textButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { keepWithin } from "../../ui/place.ts";
import { pointerDrag } from "../../ui/pointerDrag.ts";
import { onPressOutside } from "../../ui/pressOutside.ts";
import { hitClient, signatureBoxes } from "./placing.ts";

interface HandlingHost {
  stage: HTMLElement;
  size(): Size;
  /** Those of the page in view. */
  strokes(): readonly Stroke[];
  move(signer: string, step: Point): void;
  /** The signature that was moved has been let go. */
  dropped(): void;
  remove(signer: string): void;
}

/** The mouse drags a signature, or clicks it for a Delete button. Pens and fingers are the boards' and do neither. */
interface SignHandling {
  moving(): boolean;
  /** The button goes with its signature. */
  placeMenu(): void;
  hideMenu(): void;
  /** Ends a drag where it is, and hides the button. */
  release(): void;
}

const slop = 8;
const menuGap = 8;
const menuMs = 10_000;

export function createSignHandling(host: HandlingHost): SignHandling {
  const hit = element("div", { id: "sign-hit" });
  const menu = Object.assign(textButton("selection.menu.delete", choose), {
    id: "sign-delete",
    hidden: true,
  });
  // Hiding the button leaves this as it is, so `choose` can hide first and still know whom to
  // remove.
  let menuFor = "";
  let menuTimer: ReturnType<typeof setTimeout> | undefined;
  /** `followed` is the pointer's travel that the signature has been given, once it is past the slop. */
  let held: { signer: string; followed?: Point } | undefined;

  function signerAt(event: PointerEvent): string | undefined {
    if (event.pointerType !== "mouse") return undefined;
    const { left, top } = hit.getBoundingClientRect();
    return hitClient(host.strokes(), at(event.clientX - left, event.clientY - top));
  }

  function hover(event: PointerEvent): void {
    // During a drag the cursor class stays as it was, even where the pointer runs ahead of a
    // signature stopped at the band's edge.
    if (!held) hit.classList.toggle("over-sign", signerAt(event) !== undefined);
  }

  function hideMenu(): void {
    clearTimeout(menuTimer);
    menu.hidden = true;
  }

  function placeMenu() {
    // A signer who has gone from the strokes has no box, which hides the button too.
    const box = menu.hidden ? undefined : signatureBoxes(host.strokes()).get(menuFor);
    if (!box) return hideMenu();
    const { offsetWidth: w, offsetHeight: h } = menu;
    const above = box.y - h - menuGap;
    // Below the signature when there is no room above: with a box at y 30, 40 high, and a button
    // 32 high, above is -10, so top becomes 78.
    const top = above < menuGap ? box.y + box.h + menuGap : above;
    menu.style.left = `${Math.round(keepWithin(box.x + box.w - w, w, host.size().width, menuGap))}px`;
    menu.style.top = `${Math.round(keepWithin(top, h, host.size().height, menuGap))}px`;
  }

  function showMenu(signer: string): void {
    hideMenu();
    menuFor = signer;
    // Must come before placing, which hides a hidden button again and needs its measured size.
    menu.hidden = false;
    menuTimer = setTimeout(hideMenu, menuMs);
    placeMenu();
  }

  function choose(): void {
    hideMenu();
    host.remove(menuFor);
  }

  function letGo(): void {
    const moved = held?.followed;
    // Cleared before the host is told, so that a call back from there finds no signature held.
    held = undefined;
    document.documentElement.classList.remove("sign-dragging");
    if (moved) host.dropped();
  }

  const drag = pointerDrag(hit, {
    start(event) {
      const signer = signerAt(event);
      if (!signer) return false;
      held = { signer };
      document.documentElement.classList.add("sign-dragging");
      return true;
    },
    move({ dx, dy, event }) {
      // No button is down any more, so the release went unnoticed and the drag must not go on.
      if (event.buttons === 0) return drag.stop();
      if (!held || (!held.followed && Math.hypot(dx, dy) <= slop)) return;
      // dx and dy count from the press, while the host wants steps. Travel of 6 gives nothing, 10
      // then gives a step of 10, and 13 a step of 3, so the signature catches up with the slop.
      const step = minus(at(dx, dy), held.followed ?? zero);
      held.followed = at(dx, dy);
      host.move(held.signer, step);
    },
    end(event) {
      if (held && !held.followed) showMenu(held.signer);
      letGo();
      // Only after letting go, since hovering is ignored while a signature is held.
      hover(event);
    },
    cancel: letGo,
  });

  hit.addEventListener("pointermove", hover);
  hit.addEventListener("pointerleave", () => hit.classList.remove("over-sign"));
  menu.addEventListener("pointerdown", (event) => event.stopPropagation());
  onPressOutside([menu], "", hideMenu, "first");
  host.stage.append(hit, menu);

  return {
    moving: drag.isActive,
    placeMenu,
    hideMenu,
    release() {
      drag.stop();
      hideMenu();
    },
  };
}
