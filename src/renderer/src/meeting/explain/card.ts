/*
 * Builds the explanation card, which stacks one article per question and keeps them while it is
 * hidden. A turn starts with its picture and a loading text, then finish or fail settles it.
 * Starting another turn or hiding the card fails the one still waiting, so at most one is pending.
 * The place function fits the card between the toolbar and the edit bar, and pinTurn then holds
 * the newest turn at the top until a wheel, a pointer press or a dragging board finger scrolls;
 * show pins it again.
 */
import type { Point } from "../../document/document.ts";
import { at, distance } from "../../document/vector.ts";
import { applyTexts } from "../../language.ts";
import { iconButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { placeBox, windowSize } from "../../ui/place.ts";
import "./explain.css";
import { cardBounds } from "./geometry.ts";

/** One question in the card. It ends once: what comes after its answer or its failure changes nothing. */
export interface ExplainTurn {
  pending(): boolean;
  /** Fails when neither words nor pictures came. */
  finish(text: string | null | undefined, images: readonly string[]): void;
  fail(): void;
}

interface ExplainCard {
  show(): void;
  /** A turn that still waits fails. */
  hide(): void;
  /** Adds a turn under the earlier ones, with the cut-out as a data address. */
  beginTurn(crop: string): ExplainTurn;
  /** A finger anywhere on a board scrolls. */
  feed(id: string, x: number, y: number, pressed: boolean): void;
  drop(id: string): void;
}

/** In px. */
const slop = 36;
/**
 * A finger that moves down by 10 px scrolls the content back by 30.
 */
const scrollGain = 3;

/** The card that keeps all explanations of the meeting. */
export function createExplainCard(onClose: () => void): ExplainCard {
  const title = element("h2", { id: "explain-title", "data-text": "meeting.explain.title" });
  const close = iconButton("dismiss", "dialog.close", onClose);
  close.classList.add("sheet-close");
  // Blank room below the last turn. Without it a short turn could not be scrolled up to the top.
  const spacer = element("div");
  const scroll = element("div", { class: "explain-scroll" }, spacer);
  const card = element(
    "section",
    { id: "explain-card", role: "dialog", "aria-labelledby": title.id, tabindex: -1, hidden: true },
    element("header", { class: "explain-bar" }, title, close),
    scroll,
  );
  let current: { root: HTMLElement; rule: HTMLElement; turn: ExplainTurn } | undefined;
  /** The newest turn stays at the top while it grows, until somebody scrolls. */
  let keepPinned = true;
  let finger: { id: string; start: Point; lastY: number; dragged: boolean } | undefined;
  // Places the card anew when the edit bar changes size, which includes being shown or hidden.
  const editBarWatch = new ResizeObserver(place);

  function pinTurn(): void {
    if (card.hidden || !current) return;
    const viewport = scroll.clientHeight;
    // In a viewport of 600 px a turn of 200 gets 400 of room below it, just enough to reach the
    // top; one of 500 gets the minimum of 300.
    spacer.style.height = `${Math.max(viewport - current.root.offsetHeight, viewport / 2)}px`;
    if (keepPinned) scroll.scrollTop = current.root.offsetTop;
  }

  function unpin(): void {
    keepPinned = false;
  }

  function place(): void {
    if (card.hidden) return;
    const toolbar = document.querySelector("#chrome")?.getBoundingClientRect();
    // With no visible edit bar, cardBounds receives undefined for its top.
    const editBar = document.querySelector("#post-edit:not([hidden])")?.getBoundingClientRect();
    placeBox(card, cardBounds(windowSize(), toolbar?.bottom ?? 0, editBar?.top));
    pinTurn();
  }

  function picture(src: string, attributes = {}): HTMLElement {
    const image = element("img", { src, alt: "", draggable: "false", ...attributes });
    // The picture's height counts only once it has loaded, so the room and the scroll position are
    // worked out again.
    image.addEventListener("load", pinTurn);
    return image;
  }

  function beginTurn(crop: string): ExplainTurn {
    const status = element("p", { class: "explain-status", "data-text": "meeting.explain.loading" });
    const body = element("p", { class: "explain-body", dir: "auto" });
    const pictures = element("div", { class: "explain-pictures" });
    const rule = element("hr", { class: "explain-rule", hidden: true });
    const root = element(
      "article",
      { class: "explain-turn", "aria-busy": "true" },
      picture(crop, { class: "explain-crop" }),
      status,
      body,
      pictures,
      rule,
    );
    // The aria-busy attribute doubles as the turn's state, so there is no second flag to keep in
    // step.
    const pending = () => root.ariaBusy === "true";

    function finish(text: string | null | undefined, images: readonly string[]): void {
      if (!pending()) return;
      root.ariaBusy = "false";
      body.textContent = text?.trim() ?? "";
      // Sources that are not image data addresses are dropped, and if no words came either, the
      // turn shows as failed.
      pictures.append(...images.filter((src) => src.startsWith("data:image/")).map((src) => picture(src)));
      // Setting an empty text creates no child node, so blank or missing words leave the status in
      // view.
      status.hidden = body.hasChildNodes() || pictures.hasChildNodes();
      status.dataset.text = "meeting.explain.fail";
      applyTexts(root);
      pinTurn();
    }

    // Must come before current is replaced. For a turn that has already ended this does nothing.
    current?.turn.fail();
    if (current) current.rule.hidden = false;
    current = { root, rule, turn: { pending, finish, fail: () => finish(null, []) } };
    spacer.before(root);
    return current.turn;
  }

  scroll.addEventListener("wheel", unpin, { passive: true });
  scroll.addEventListener("pointerdown", unpin);
  window.addEventListener("resize", place);
  document.body.append(card);

  return {
    show() {
      keepPinned = true;
      applyTexts(card);
      card.hidden = false;
      // Has to follow the unhiding, because place returns at once for a hidden card.
      place();
      card.focus({ preventScroll: true });
      // It has a size only while it shows.
      const editBar = document.querySelector("#post-edit");
      if (editBar) editBarWatch.observe(editBar);
    },
    hide() {
      card.hidden = true;
      finger = undefined;
      current?.turn.fail();
    },
    beginTurn,
    feed(id, x, y, pressed) {
      if (finger?.id !== id) {
        // A press under another id takes the scrolling over, while a release under another id
        // changes nothing.
        if (pressed) finger = { id, start: at(x, y), lastY: y, dragged: false };
      } else if (pressed) {
        // Measured from where the finger came down: 30 px away scrolls nothing, 40 px does. Once
        // dragged, it goes on scrolling even back near the start.
        finger.dragged ||= distance(finger.start, at(x, y)) > slop;
        if (finger.dragged) {
          unpin();
          scroll.scrollTop -= scrollGain * (y - finger.lastY);
        }
        // Kept up to date below the slop too, so the content does not jump by the distance already
        // covered when dragging begins.
        finger.lastY = y;
      } else {
        finger = undefined;
      }
    },
    drop(id) {
      if (finger?.id === id) finger = undefined;
    },
  };
}
