/*
 * Puts signature ink from phones on the page that collects it and keeps signatures inside the band
 * when the layout changes. The collection decides which page collects and whether the code is due,
 * and the handling reports moves and removals by hand. All of these change strokes through the
 * page, then repaint and settle only where something came out different. The layout hook brings
 * card, signatures and menu into line with that state.
 */
import type { SignInk } from "../../../../shared/phone.ts";
import type { BoardPage } from "../../document/document.ts";
import { currentPage, sameValue } from "../../document/pages.ts";
import { createQrCard, modeTitle, placeAcrossThumbs } from "../../phones/qrCard.ts";
import { element } from "../../ui/element.ts";
import { createFailure } from "../../ui/notice.ts";
import { createWaitCard } from "../../ui/waitCard.ts";
import type { MeetingFeature, MeetingPage } from "../feature.ts";
import { isSignature, type StrokesChange } from "../paper.ts";
import { createSignCollection } from "./collection.ts";
import { createSignHandling } from "./handling.ts";
import {
  addSignature,
  holdsSigner,
  moveSignature,
  pullIntoBand,
  removeSignature,
  type SignRoom,
} from "./placing.ts";
import "./signatures.css";

const toastMs = 4000;
const cardGap = 12;

/** The share card while it shows; it has the same corner. */
function shareCard(): { atHome: boolean; height: number } | undefined {
  const card = document.querySelector<HTMLElement>("#share-qr:not([hidden])");
  return card ? { atHome: card.dataset.userPlaced !== "1", height: card.offsetHeight } : undefined;
}

/** Collects signatures from phones into the band at the foot of a page. */
export function createMeetingSign(page: MeetingPage): MeetingFeature {
  const { api, doc, stage } = page;
  const wait = createWaitCard("sign-wait");
  const card = createQrCard({
    name: "sign",
    caption: "sign.qr_caption",
    place(home) {
      // A share card 200 high in its home corner lifts this one by 212. One that is hidden or was
      // dragged away lifts it by nothing.
      const below = shareCard();
      placeAcrossThumbs(home, below?.atHome ? below.height + cardGap : 0);
    },
    close: () => collection.stop(),
    moved: page.layout,
  });
  const failure = createFailure();
  const toast = element("p", {
    id: "sign-toast",
    role: "status",
    "data-text": "sign.toast_received",
    hidden: true,
  });
  let toastTimer: ReturnType<typeof setTimeout> | undefined;

  const collection = createSignCollection({
    api,
    doc,
    mode: page.shareMode,
    showWait: (mode, cancel) => wait.show(modeTitle(mode), cancel),
    hideWait: wait.hide,
    paintLink: card.setLink,
    failed: (mode) =>
      void failure.tell("message.start_fail", { title: modeTitle(mode), mark: "error", button: "dialog.ok" }),
    // Once no page collects, toast and menu have nothing to refer to. The layout then shows or
    // hides the card by what is due.
    changed() {
      if (!collection.signPage()) {
        toast.hidden = true;
        handling.hideMenu();
      }
      page.layout();
    },
  });

  const handling = createSignHandling({
    stage,
    size: page.size,
    strokes: () => currentPage(doc).strokes,
    // Paints at each step that changed something, but settles only when the signature is dropped.
    move(signer, step) {
      if (change(currentPage(doc), moveSignature(signer, step, room()))) page.paint();
    },
    dropped: page.settled,
    remove: (signer) => rewrite(() => removeSignature(signer, room())),
  });

  const room = (): SignRoom => ({ ...page.size(), reserveCorner: page.reserveCorner() });

  /** Answers whether the page looks different for it. */
  function change(changed: BoardPage, how: StrokesChange): boolean {
    // Keeps the old list for the comparison. A change that edited the list in place would always
    // seem to have done nothing.
    const before = changed.strokes;
    page.changeStrokes(changed, how);
    return !sameValue(before, changed.strokes);
  }

  // A change on any page needs a paint, as that refreshes the thumbnails too. Settling concerns
  // only the page on the stage.
  function show(changed: readonly BoardPage[]): void {
    if (changed.length > 0) page.paint();
    if (changed.includes(currentPage(doc))) page.settled();
  }

  /** Every page gets its change: one that doesn't hold the signer may still do so in an undo step. */
  function rewrite(changeOf: (each: BoardPage) => StrokesChange): void {
    // The filter is run for its effect as well: it changes each page and keeps those that look
    // different. Stopping at the first match would leave the others unchanged.
    show(doc.pages.filter((each) => change(each, changeOf(each))));
    page.layout();
  }

  function showToast(): void {
    // A new signature restarts the time: with arrivals at 0 and 3 seconds, the toast goes at 7.
    clearTimeout(toastTimer);
    toast.hidden = false;
    toastTimer = setTimeout(() => {
      toast.hidden = true;
    }, toastMs);
  }

  function receive({ clientId: signer, revoke, strokes }: SignInk): void {
    const inkPage = collection.inkPage();
    if (!inkPage || !signer) return;
    // Asked before the rewrite, which may add the signer. Someone who sends new ink while already
    // on a page gets no second toast.
    const known = doc.pages.some((each) => holdsSigner(each.strokes, signer));
    // Ink goes to the collecting page alone and the signer is taken off the others, so nobody
    // signs on two pages. A revoke takes the signer off all of them.
    rewrite((each) =>
      each === inkPage && !revoke ? addSignature(signer, strokes, room()) : removeSignature(signer, room()),
    );
    if (!known && holdsSigner(inkPage.strokes, signer)) showToast();
  }

  /** On all pages, since thumbnails and the PDF show them too. */
  function pullSignatures(): void {
    const pull = pullIntoBand(room());
    show(doc.pages.filter((each) => each.strokes.some(isSignature) && change(each, pull)));
  }

  stage.append(toast);
  api.onSignInk(receive);
  api.onSignEnded(() => {
    if (collection.signPage()) collection.stop();
  });
  window.addEventListener("meeting-qr", page.layout);

  return {
    commands: {
      sign() {
        failure.forget();
        void collection.start();
      },
    },
    signPage: collection.signPage,
    // From what is due and not from what shows: the band is laid out before the card follows.
    reserveCorner() {
      // Undefined stands for a card that isn't there. With no card the corner stays reserved, and
      // one card at home is enough to keep it. Only when the cards present have all been moved
      // away is it given up.
      const atHome = [shareCard()?.atHome, collection.codeIsDue() ? !card.isPlaced() : undefined];
      return atHome.includes(true) || !atHome.includes(false);
    },
    layout() {
      collection.followPages();
      if (collection.codeIsDue()) card.show();
      else if (card.isShown()) card.hide();
      // Waits while a signature is being moved. The pull ends in show and not in rewrite, because
      // rewrite asks for a layout and would lead straight back here.
      if (!handling.moving()) pullSignatures();
      handling.placeMenu();
    },
    beforeExit: collection.stop,
    editingBegan: handling.release,
    // The share card under ours may have grown by a line.
    apply: card.layout,
  };
}
