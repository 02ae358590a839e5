/*
 * Runs the link over which phones send texts, pictures and files, and shows its QR code. `start`
 * opens the link and reports a failure as a notice. What arrives then comes through
 * `api.onUpload`: texts and pictures go to the arrivals queue, and `settle` reports for each
 * whether it was placed, while files are only announced. Closing, from here or from the other
 * side, hides the card and drops what is still waiting.
 */
import type { BoardApi } from "../../../../shared/channels.ts";
import type { LinkFailure } from "../../../../shared/phone.ts";
import { viewArea } from "../../document/zoom.ts";
import { uploadCopy } from "../../phones/pageCopies.ts";
import { createQrCard, placeAboveToolbar } from "../../phones/qrCard.ts";
import { createFailure } from "../../ui/notice.ts";
import { type ArrivalsHost, createArrivals } from "./arrivals.ts";
import { createFileNews } from "./fileNews.ts";

interface UploadCardHost extends ArrivalsHost {
  api: Pick<BoardApi, "uploadStart" | "uploadStop" | "uploadOpenFolder" | "onUpload" | "uploadSettled">;
  /** The height of the share card while it stands at its home, else 0. */
  shareLift(): number;
}

interface UploadCard {
  start(): Promise<void>;
  /** Ends the link, and what phones have not been told as uploaded is dropped. */
  close(): Promise<void>;
  /** While the lesson makes way for another, phones wait. */
  hold(leaving: boolean): void;
  /** After the toolbar has moved. */
  layout(): void;
  /** After a change of language. */
  apply(): void;
}

const stackGap = 12;

export function createUpload(host: UploadCardHost): UploadCard {
  const { api } = host;
  const arrivals = createArrivals(host);
  const files = createFileNews((folder) => void api.uploadOpenFolder(folder).catch(() => {}));
  const card = createQrCard({
    name: "upload",
    caption: "upload.qr_caption",
    place(element) {
      const lift = host.shareLift();
      // With a share card 200 high at its home, this card is lifted by 212; without one it gets no
      // lift.
      placeAboveToolbar(element, lift > 1 ? lift + stackGap : 0);
    },
    close: () => void close(),
  });
  const notice = createFailure();
  // Pieces of the picture being received. They carry no id here, so the pieces of one picture must
  // all come before its closing "image" item, which joins and empties the list.
  const imageParts: string[] = [];
  let starting = false;

  function dropRest(): void {
    arrivals.drop();
    imageParts.length = 0;
  }

  async function close(): Promise<void> {
    card.hide();
    // A failed stop is swallowed so that the rest is still dropped. Dropping comes last, which
    // also catches what arrives while the link is being stopped.
    await api.uploadStop().catch(() => {});
    dropRest();
  }

  async function settle(id: string, placing: Promise<boolean>): Promise<void> {
    // An error while placing counts as not placed, so the sender's item is settled either way.
    const placed = await placing.catch((error) => {
      console.error("[upload]", error);
      return false;
    });
    api.uploadSettled(id, placed);
  }

  async function open(): Promise<LinkFailure | null> {
    const link = await api.uploadStart(uploadCopy());
    if (!link.ok) return link.reason;
    // The code is set before the card shows. The event afterwards lets listeners lay themselves
    // out again, this card among them.
    await card.setLink(link.url, "lan");
    arrivals.startOver();
    card.show();
    window.dispatchEvent(new Event("classroom-qr"));
    return null;
  }

  api.onUpload((item) => {
    if (item.kind === "closed") {
      card.hide();
      dropRest();
    } else if (item.kind === "text") void settle(item.id, arrivals.text(item.text));
    else if (item.kind === "image-part") imageParts.push(item.base64);
    else if (item.kind === "image")
      void settle(item.id, arrivals.image([...imageParts.splice(0), item.base64].join("")));
    else if (item.kind === "file") files.saved(item.name, item.folder);
    else void files.failed();
  });
  window.addEventListener("classroom-qr", card.layout);

  return {
    async start() {
      // `starting` covers the time before the card is shown, when a second press would otherwise
      // open another link.
      if (starting || card.isShown()) return;
      const words = { title: "upload.title", button: "dialog.ok" } as const;
      notice.forget();
      if (!viewArea(host.board))
        return notice.tell("upload.unavailable_canvas", { ...words, mark: "warning" });
      starting = true;
      // A thrown error is treated like the "lan" failure and gets the same message.
      const failure = await open().catch((): LinkFailure => "lan");
      starting = false;
      if (!failure) return;
      const body = failure === "offline" ? "message.start_fail" : "message.upload_lan_fail";
      await notice.tell(body, { ...words, mark: "error" });
    },
    close,
    hold: arrivals.hold,
    layout: card.layout,
    apply: card.apply,
  };
}
