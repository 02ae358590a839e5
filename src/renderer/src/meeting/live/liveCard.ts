/*
 * Builds the floating card with the QR code of the viewers' link, their number and the buttons to
 * copy the link or stop the view. `setLink` fills it and forgets its position; `show` then
 * translates it, reveals it and places it, in the middle if it has no position yet. Dragging and
 * resizing the window both go through `put`, which keeps the card within the window and records
 * where it stands.
 */
import type { ShareMode } from "../../../../shared/config.ts";
import { applyTexts, text } from "../../language.ts";
import { paintQr } from "../../phones/qrCode.ts";
import { iconButton, textButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { holdEscape } from "../../ui/escape.ts";
import { keepWithin } from "../../ui/place.ts";
import { pointerDrag } from "../../ui/pointerDrag.ts";
import "./live.css";

/** The viewers' link and their number. Closing it leaves the view running, and it comes back where it was. */
interface LiveCard {
  /** Also sends the card back to the middle of the window. */
  setLink(url: string, mode: ShareMode): Promise<void>;
  setViewers(count: number): void;
  show(): void;
  hide(): void;
}

function viewersLine(count: number): string {
  if (count < 1) return text("meeting.live.viewers_none");
  return text(count === 1 ? "meeting.live.viewers_one" : "meeting.live.viewers_many", count);
}

export function createLiveCard(actions: { copy(): void; stop(): void }): LiveCard {
  const title = element("h2", { id: "live-title" });
  const code = element("canvas", { id: "live-qr-code" });
  const viewers = element("p", { id: "live-count", role: "status" });
  const withId = (id: string, button: HTMLButtonElement) => Object.assign(button, { id });
  const card = element(
    "section",
    { id: "live-card", "aria-labelledby": title.id, hidden: true },
    element("header", {}, title, withId("live-close", iconButton("dismiss", "dialog.close", hide))),
    code,
    element(
      "div",
      {},
      viewers,
      element("p", { id: "live-hint", "data-text": "meeting.live.hint" }),
      element(
        "footer",
        {},
        withId("live-copy", textButton("meeting.live.copy", actions.copy)),
        withId("live-stop", textButton("meeting.live.close", actions.stop, "primary")),
      ),
    ),
  );
  /** Where its corner stands; none until it is first shown. */
  let place: { x: number; y: number } | undefined;
  // The card's corner when the drag began. Moves add their whole distance to it: from 100, a `dx`
  // of 30 and then 50 gives 130 and then 150, and holding the card at an edge doesn't shift the
  // sum.
  let from = { x: 0, y: 0 };
  let releaseEscape = () => {};

  function put(x: number, y: number): void {
    place = {
      x: Math.round(keepWithin(x, card.offsetWidth, window.innerWidth)),
      y: Math.round(keepWithin(y, card.offsetHeight, window.innerHeight)),
    };
    card.style.left = `${place.x}px`;
    card.style.top = `${place.y}px`;
  }

  function keepInWindow(): void {
    // A hidden card measures 0 by 0, so placing it now would go wrong; `show` catches up on any
    // resize it slept through.
    if (card.hidden) return;
    if (place) put(place.x, place.y);
    else put((window.innerWidth - card.offsetWidth) / 2, (window.innerHeight - card.offsetHeight) / 2);
  }

  function hide(): void {
    drag.stop();
    releaseEscape();
    card.hidden = true;
  }

  const drag = pointerDrag(card, {
    start(event) {
      from = place ?? from;
      // A press on a button must stay a click and not become a drag.
      return !(event.target as Element).closest("button");
    },
    move: ({ dx, dy }) => put(from.x + dx, from.y + dy),
  });

  window.addEventListener("resize", keepInWindow);
  document.body.append(card);
  return {
    async setLink(url, mode) {
      await paintQr(code, url);
      // Only the key is set here; `applyTexts` in `show` turns it into words, so a new link needs
      // `show` after it.
      title.dataset.text = mode === "lan" ? "meeting.live.title_lan" : "meeting.live.title_internet";
      place = undefined;
    },
    setViewers(count) {
      viewers.textContent = viewersLine(count);
      viewers.classList.toggle("watched", count > 0);
    },
    show() {
      // The card may be open already, and overwriting the release function would leave the earlier
      // hold on Escape with nobody to end it.
      releaseEscape();
      releaseEscape = holdEscape("panel", hide);
      applyTexts(card);
      card.hidden = false;
      keepInWindow();
    },
    hide,
  };
}
