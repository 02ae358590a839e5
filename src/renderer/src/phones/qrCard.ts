/*
 * A small card with a link as a QR code. It stands at its home until the person drags it elsewhere.
 *   const card = createQrCard({ name: "sign", caption: "sign.qr_caption", place, close: stop });
 *   await card.setLink(url, mode);   // which also sends it home
 *   card.show();   card.hide();
 * Its element has the id "sign-qr", and "data-user-placed" once it was dragged.
 */
import type { ShareMode } from "../../../shared/config.ts";
import { applyTexts, type MessageKey, writingDirection } from "../language.ts";
import { iconButton } from "../ui/controls.ts";
import { element } from "../ui/element.ts";
import { keepWithin } from "../ui/place.ts";
import { pointerDrag } from "../ui/pointerDrag.ts";
import "./qrCard.css";
import { paintQr } from "./qrCode.ts";

interface QrCardOptions {
  name: string;
  caption: MessageKey;
  /** The picture in the code's middle; the classroom's icon when not given. */
  icon?: string | undefined;
  /** Sets the right and bottom offsets of the card's home. */
  place(card: HTMLElement): void;
  /** The close button was pressed; hiding is up to the owner. */
  close(): void;
  /** A drag has taken the card from where it was, or has let it go. */
  moved?(): void;
}

interface QrCard {
  element: HTMLElement;
  setLink(url: string, mode: ShareMode): Promise<void>;
  show(): void;
  /** The card remembers where it was dragged to. */
  hide(): void;
  isShown(): boolean;
  isPlaced(): boolean;
  forgetPlace(): void;
  /** A card that shows goes home, or stays within the window where it was dragged to. */
  layout(): void;
  /** After a change of language. */
  apply(): void;
}

/** Distance of a card's home from the window's edge. */
const cardEdge = 28;
const slop = 4;

export const modeTitle = (mode: ShareMode): MessageKey =>
  mode === "lan" ? "sign.title_lan" : "sign.title_internet";

function placeCard(card: HTMLElement, right: number, bottom: number): void {
  card.style.right = `${Math.round(right)}px`;
  card.style.bottom = `${Math.round(bottom)}px`;
}

/** The home of the meeting's cards, across from the thumbnails, which stand where reading begins. */
export function placeAcrossThumbs(card: HTMLElement, lift = 0): void {
  const right = writingDirection() === "rtl" ? window.innerWidth - card.offsetWidth - cardEdge : cardEdge;
  placeCard(card, right, cardEdge + lift);
}

/** The home of the classroom's cards. */
export function placeAboveToolbar(card: HTMLElement, lift = 0): void {
  const toolbar = document.getElementById("toolbar")?.getBoundingClientRect();
  const bottom = toolbar && toolbar.height > 1 ? window.innerHeight - toolbar.top + 8 : 68;
  placeCard(card, cardEdge, bottom + lift);
}

export function createQrCard(options: QrCardOptions): QrCard {
  const { name } = options;
  const label = element("span", { id: `${name}-mode` });
  const closeButton = iconButton("dismiss", "dialog.close", () => options.close());
  closeButton.id = `${name}-close`;
  const code = element("canvas", { id: `${name}-qr-code` });
  const card = element(
    "section",
    { id: `${name}-qr`, class: "qr-card", hidden: true },
    element("header", { id: `${name}-qr-head` }, label, closeButton),
    code,
    element("p", { id: `${name}-caption`, "data-text": options.caption }),
  );

  const isPlaced = () => card.dataset.userPlaced === "1";
  const forgetPlace = () => void delete card.dataset.userPlaced;
  const offsets = () => ({
    right: Number.parseFloat(card.style.right) || 0,
    bottom: Number.parseFloat(card.style.bottom) || 0,
  });

  function moveTo(right: number, bottom: number): void {
    placeCard(
      card,
      keepWithin(right, card.offsetWidth, window.innerWidth),
      keepWithin(bottom, card.offsetHeight, window.innerHeight),
    );
  }

  function layout(): void {
    if (card.hidden) return;
    const { right, bottom } = offsets();
    if (isPlaced()) moveTo(right, bottom);
    else options.place(card);
  }

  const isGrip = (event: Event) => !closeButton.contains(event.target as Node);
  // Boards report a touch as the mouse too, at times before the touch itself: a pen or a finger takes the drag over.
  card.addEventListener("pointerdown", (event) => {
    if (event.pointerType !== "mouse" && isGrip(event)) drag.stop();
  });
  let from = { ...offsets(), left: false };
  const drag = pointerDrag(card, {
    start(event) {
      from = { ...offsets(), left: false };
      return isGrip(event);
    },
    move({ dx, dy }) {
      const first = !from.left;
      if (first && Math.abs(dx) < slop && Math.abs(dy) < slop) return;
      from.left = true;
      card.dataset.userPlaced = "1";
      moveTo(from.right - dx, from.bottom - dy);
      if (first) options.moved?.();
    },
    end: () => options.moved?.(),
    cancel: () => options.moved?.(),
  });

  window.addEventListener("resize", layout);
  document.body.append(card);
  return {
    element: card,
    async setLink(url, mode) {
      await paintQr(code, url, options.icon);
      label.dataset.text = modeTitle(mode);
      forgetPlace();
    },
    show() {
      applyTexts(card);
      card.hidden = false;
      layout();
    },
    hide() {
      drag.stop();
      card.hidden = true;
    },
    isShown: () => !card.hidden,
    isPlaced,
    forgetPlace,
    layout,
    apply() {
      applyTexts(card);
      layout();
    },
  };
}
