import type { BoardDocument, BoardPage } from "../../document/document.ts";
import { copyPage, samePage } from "../../document/pages.ts";
import { applyTexts, text } from "../../language.ts";
import { iconButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { holdEscape } from "../../ui/escape.ts";
import "./pagePreview.css";

interface PagePreviewHost {
  doc: BoardDocument;
  /** The panel ends above it. */
  toolbar: HTMLElement;
  /** Paints the thumbnail of a page. */
  paint(canvas: HTMLCanvasElement, index: number): void;
  openPage(index: number): void;
  /** Asks first. */
  deletePage(index: number): void;
  /** Whether the writing boards write on that page. */
  writingPage(index: number): boolean;
  /** The user presses or scrolls in the panel. */
  onUse?(): void;
  onClose?(): void;
}

/**
 * What a refresh does to the list: "reveal" scrolls the current page into view; "center" puts it in the middle;
 * "keep" leaves the list where it is, and paints all thumbnails anew, since more than pages may have changed.
 */
type RefreshMode = "reveal" | "center" | "keep";

/** A column with a thumbnail of every page. */
export interface PagePreview {
  toggle(): void;
  open(): void;
  close(): void;
  isOpen(): boolean;
  refresh(mode?: RefreshMode): void;
  /** After the window or the toolbar changed. */
  layout(): void;
  /** Fills its texts anew. */
  apply(): void;
  /** Puts the panel on the other side, where the mirrored toolbar has its page buttons. */
  setSide(mirrored: boolean): void;
  /** Keeps the place of a thumbnail free for the picture that flies there. */
  armLanding(index: number): void;
  clearLanding(): void;
  /** Where on the screen the free place is; none while the list scrolls to it. */
  landingBox(): DOMRect | undefined;
  /** Laid out but invisible, until `show`. */
  hold(): void;
  show(): void;
}

interface Card {
  root: HTMLElement;
  thumb: HTMLElement;
  canvas: HTMLCanvasElement;
  caption: HTMLElement;
  /** The page as its thumbnail shows it. */
  painted?: BoardPage | undefined;
}

/** The panel's distance in px from the top of the window, and from the toolbar. */
const top = 100;
const gap = 20;
const padding = 16;

/** Time in ms that thumbnails may take of one frame; a single one is painted in any case. */
const paintMs = 6;

export function createPagePreview(host: PagePreviewHost): PagePreview {
  const { doc } = host;
  const list = element("div", { class: "page-list" });
  const panel = element("div", { id: "page-preview", hidden: true }, list);
  const cards: Card[] = [];
  const near = new Set<Element>();
  const watcher = new IntersectionObserver(noteNear, { root: list, rootMargin: "150px 0px" });
  let landing = -1;
  let paintsSoon = false;
  let releaseEscape = () => {};

  const isOpen = () => !panel.hidden;

  function createCard(index: number): Card {
    const canvas = element("canvas");
    const thumb = element("button", { type: "button", class: "page-thumb" }, canvas);
    thumb.addEventListener("click", () => host.openPage(index));
    const remove = iconButton("delete", "dialog.delete_page_title", () => host.deletePage(index));
    remove.className = "page-delete";
    const caption = element("div", { class: "page-caption" });
    const root = element(
      "div",
      { class: "page-card" },
      element("div", { class: "page-frame" }, thumb, remove),
      element("div", { class: "page-note", "data-text": "page.hid_writing" }),
      caption,
    );
    applyTexts(root);
    return { root, thumb, canvas, caption };
  }

  /** Only what differs is written: a hundred cards would take a frame to lay out. */
  function syncCards(): void {
    for (const { root } of cards.splice(doc.pages.length)) {
      watcher.unobserve(root);
      near.delete(root);
      root.remove();
    }
    while (cards.length < doc.pages.length) {
      const card = createCard(cards.length);
      cards.push(card);
      list.append(card.root);
      watcher.observe(card.root);
    }
    for (const [index, { root, thumb, caption }] of cards.entries()) {
      const label = text("page.nth", index + 1);
      if (caption.textContent !== label) {
        caption.textContent = label;
        thumb.ariaLabel = label;
      }
      root.classList.toggle("current", index === doc.pageIndex);
      root.classList.toggle("writing", host.writingPage(index));
    }
    markLanding();
  }

  function markLanding(): void {
    for (const [index, { canvas }] of cards.entries()) canvas.classList.toggle("landing", index === landing);
  }

  function noteNear(entries: readonly IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of entries) {
      if (isIntersecting) near.add(target);
      else near.delete(target);
    }
    paintSoon();
  }

  /** Thumbnails are painted when they come into view or next to it, some in each frame. */
  function paintSoon(): void {
    if (paintsSoon) return;
    paintsSoon = true;
    // The next frame already has the turned page to paint on the board.
    requestAnimationFrame(() => requestAnimationFrame(paintSome));
  }

  function paintSome(): void {
    paintsSoon = false;
    if (!isOpen()) return;
    const end = performance.now() + paintMs;
    for (const [index, card] of cards.entries()) {
      const page = doc.pages[index];
      if (!page || !near.has(card.root)) continue;
      if (card.painted && samePage(card.painted, page)) continue;
      if (performance.now() > end) {
        paintSoon();
        return;
      }
      host.paint(card.canvas, index);
      card.painted = copyPage(page);
    }
  }

  function scrollToCurrent(mode: RefreshMode): void {
    const card = cards[doc.pageIndex]?.root;
    if (!card || mode === "keep") return;
    if (mode === "center") list.scrollTop = card.offsetTop - (list.clientHeight - card.offsetHeight) / 2;
    else reveal(card, 0);
  }

  /** Scrolls no further than needed; tells whether it had to. */
  function reveal(card: HTMLElement, tolerance: number): boolean {
    const above = list.scrollTop - card.offsetTop;
    const below = card.offsetTop + card.offsetHeight - list.scrollTop - list.clientHeight;
    if (above <= tolerance && below <= tolerance) return false;
    list.scrollTop += above > tolerance ? -above : below;
    return true;
  }

  function layout(): void {
    if (!isOpen()) return;
    const height = Math.max(120, host.toolbar.getBoundingClientRect().top - gap - top);
    panel.style.maxHeight = `${height}px`;
    list.style.maxHeight = `${Math.max(80, height - padding)}px`;
    paintSoon();
  }

  function refresh(mode: RefreshMode = "reveal"): void {
    if (mode === "keep") for (const card of cards) card.painted = undefined;
    if (!isOpen()) return;
    syncCards();
    layout();
    // A page that flies to its place must find it where it was.
    scrollToCurrent(landing >= 0 && mode === "reveal" ? "keep" : mode);
  }

  function open(): void {
    const mode = isOpen() ? "keep" : "center";
    if (!isOpen()) releaseEscape = holdEscape("panel", close);
    panel.hidden = false;
    refresh(mode);
  }

  function close(): void {
    if (!isOpen()) return;
    panel.hidden = true;
    releaseEscape();
    show();
    host.onClose?.();
  }

  function setLanding(index: number): void {
    landing = index;
    markLanding();
  }

  function show(): void {
    panel.classList.remove("held");
  }

  panel.addEventListener("pointerdown", () => host.onUse?.());
  list.addEventListener("wheel", () => host.onUse?.(), { passive: true });
  document.body.append(panel);

  return {
    toggle: () => (isOpen() ? close() : open()),
    open,
    close,
    isOpen,
    refresh,
    layout,
    apply() {
      applyTexts(panel);
      refresh("keep");
    },
    setSide: (mirrored) => panel.classList.toggle("mirrored", mirrored),
    armLanding: setLanding,
    clearLanding: () => setLanding(-1),
    landingBox() {
      const card = cards[landing];
      if (!card || !isOpen() || reveal(card.root, 1)) return undefined;
      const box = card.canvas.getBoundingClientRect();
      return box.width < 2 || box.height < 2 ? undefined : box;
    },
    hold: () => panel.classList.add("held"),
    show,
  };
}
