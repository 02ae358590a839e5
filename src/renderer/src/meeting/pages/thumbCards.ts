/*
 * Keeps one card for each page of the document and paints their pictures bit by bit. `refresh`
 * sizes the pictures and, when asked to repaint, matches cards, order and captions to the pages,
 * then requests a frame. `paintNext` paints the first visible picture that is out of date and
 * requests another frame, until it finds none; scrolling starts it again. Cards belong to page
 * objects rather than to indexes, so they survive when pages are added or deleted.
 */
import type { Size } from "../../../../shared/size.ts";
import type { BoardDocument, BoardPage } from "../../document/document.ts";
import { copyPage, samePage } from "../../document/pages.ts";
import { boardPixelRatio } from "../../document/zoom.ts";
import { paintPageThumb } from "../../export/thumbnails.ts";
import { applyTexts, text } from "../../language.ts";
import { iconButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { livePage, meetingPaper } from "../paper.ts";

interface ThumbCardsHost {
  doc: BoardDocument;
  size(): Size;
  goTo(index: number): void;
  remove(index: number): void;
}

/**
 * The list with a card for each page. A picture is painted only while it shows and when its page has changed, and
 * only one in a frame, so that the number of pages never holds up a page turn.
 */
interface ThumbCards {
  list: HTMLElement;
  /** Sizes the pictures for a panel of this width, and with `repaint` brings them up to date. */
  refresh(panelWidth: number, repaint: boolean): void;
  picture(index: number): HTMLElement | undefined;
  scrollCurrent(): void;
}

interface Card {
  root: HTMLElement;
  picture: HTMLElement;
  canvas: HTMLCanvasElement;
  caption: HTMLElement;
  trash: HTMLElement;
  /** What its picture shows, and in which sizes. */
  painted?: { page: BoardPage; sizes: string };
}

/** The part of the panel's width that is not picture, in dip. */
const thumbChrome = 70;
const scrollMargin = 8;

export function createThumbCards({ doc, size, goTo, remove }: ThumbCardsHost): ThumbCards {
  const list = element("div", { id: "thumbs-list" });
  let cards = new Map<BoardPage, Card>();
  let box: Size = { width: 0, height: 0 };
  let frame = 0;

  const cardAt = (index: number) => cards.get(doc.pages[index]!);

  function createCard(page: BoardPage): Card {
    const canvas = element("canvas", { width: 1, height: 1 });
    const caption = element("span", { class: "thumb-caption" });
    const trash = iconButton("trash", "meeting.page.delete_title", (event) => {
      // Otherwise the click would go on to the card's root and turn to the page as well.
      event.stopPropagation();
      // The index is looked up at the click, as deleting an earlier page shifts it.
      remove(doc.pages.indexOf(page));
    });
    trash.classList.add("thumb-delete");
    const picture = element("button", { type: "button", class: "thumb-pic" }, canvas);
    const root = element(
      "article",
      { class: "thumb-card" },
      picture,
      element("footer", { class: "thumb-foot" }, caption, trash),
    );
    root.addEventListener("click", () => goTo(doc.pages.indexOf(page)));
    applyTexts(root);
    return { root, picture, canvas, caption, trash };
  }

  function paintNext() {
    // Cleared first, or `paintSoon` would take this frame for a pending one and request no other.
    frame = 0;
    const { width, height } = size();
    // Whatever changes the picture's pixels without changing the page; a difference in any of
    // these makes it out of date.
    const sizes = [width, height, box.width, boardPixelRatio()].join();
    const { scrollTop, clientHeight } = list;
    for (const [page, card] of cards) {
      const { offsetTop, offsetHeight } = card.root;
      // With the list scrolled to 300 and 600 high, a card from 100 to 300 is skipped, and so is
      // one that begins at 900.
      if (offsetTop + offsetHeight <= scrollTop || offsetTop >= scrollTop + clientHeight) continue;
      if (card.painted?.sizes === sizes && samePage(card.painted.page, page)) continue;
      paintPageThumb(card.canvas, page, meetingPaper, "none", width, height, box.width, box.height);
      // A copy, because the page itself goes on changing and would always equal itself.
      card.painted = { page: copyPage(page), sizes };
      return paintSoon();
    }
  }

  function paintSoon(): void {
    if (!frame) frame = requestAnimationFrame(paintNext);
  }

  function resize(panelWidth: number): void {
    // Rounds to whole device pixels. At a ratio of 1.5 and a 1920 by 1080 canvas, a panel of 250
    // gives a width of 180 and a height of 101.25, which becomes 152 / 1.5, about 101.33.
    const snap = (length: number) => Math.round(length * boardPixelRatio()) / boardPixelRatio();
    const width = snap(Math.max(120, panelWidth - thumbChrome));
    // Until the canvas has a real size, 16:9 stands in for its shape and avoids a division by
    // zero.
    const measured = Math.min(size().width, size().height) > 1;
    const height = snap(Math.max(1, width * (measured ? size().height / size().width : 9 / 16)));
    if (width === box.width && height === box.height) return;
    box = { width, height };
    // The same pages stay in sight.
    const share = list.scrollTop / Math.max(1, list.scrollHeight);
    list.style.setProperty("--thumb-width", `${width}px`);
    list.style.setProperty("--thumb-height", `${height}px`);
    // `scrollHeight` is read anew after the sizes are set: 300 of 1200 is a share of 0.25, which
    // in a list now 2000 high means 500.
    list.scrollTop = share * list.scrollHeight;
  }

  list.addEventListener("scroll", paintSoon);

  return {
    list,

    refresh(panelWidth, repaint) {
      resize(panelWidth);
      if (!repaint) return;
      // Known pages keep their card and its painted picture; cards of deleted pages drop out of
      // the map.
      cards = new Map(doc.pages.map((page) => [page, cards.get(page) ?? createCard(page)]));
      doc.pages.forEach((page, index) => {
        const { root, picture, caption, trash } = cards.get(page)!;
        const [live, current] = [page === livePage(doc), index === doc.pageIndex];
        // Moves a card only if another stands in its place, which pushes the leftovers to the end,
        // where the loop below removes them.
        if (list.children[index] !== root) list.insertBefore(root, list.children[index] ?? null);
        root.dataset.index = String(index);
        root.classList.toggle("current", current);
        // Only a history page that is in view can be deleted, never the live one.
        trash.hidden = live || !current;
        const label = live ? [element("span", { class: "thumb-live" }, text("meeting.page.live"))] : [];
        picture.ariaLabel = text("page.nth", index + 1);
        caption.replaceChildren(...label, String(index + 1));
      });
      while (list.children.length > doc.pages.length) list.lastElementChild?.remove();
      paintSoon();
    },

    picture: (index) => cardAt(index)?.canvas,

    scrollCurrent() {
      const card = cardAt(doc.pageIndex)?.root;
      if (!card) return;
      const lowest = card.offsetTop + card.offsetHeight + scrollMargin - list.clientHeight;
      // Scrolls no further than needed. In a list 600 high, a card at 900 that is 150 high gives a
      // `lowest` of 458: from 0 the list goes to 458, from 1000 back to 892. If the card is taller
      // than the list, its top wins.
      list.scrollTop = Math.min(card.offsetTop - scrollMargin, Math.max(list.scrollTop, lowest));
    },
  };
}
