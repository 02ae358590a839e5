import type { BoardApi } from "../../../../shared/channels.ts";
import type { LinkFailure } from "../../../../shared/phone.ts";
import { wait } from "../../../../shared/wait.ts";
import { viewArea } from "../../document/zoom.ts";
import { uploadCopy } from "../../phones/pageCopies.ts";
import { createQrCard, placeAboveToolbar } from "../../phones/qrCard.ts";
import { createFailure } from "../../ui/notice.ts";
import { type ArrivalsHost, createArrivals } from "./arrivals.ts";
import { createFileNews } from "./fileNews.ts";

interface UploadCardHost extends ArrivalsHost {
  api: Pick<BoardApi, "uploadStart" | "uploadStop" | "uploadOpenFolder" | "onUpload">;
  /** The height of the share card while it stands at its home, else 0. */
  shareLift(): number;
}

interface UploadCard {
  start(): Promise<void>;
  /** Ends the link; settles when what has arrived by it is on the page, or some seconds have passed. */
  close(): Promise<void>;
  /** After the toolbar has moved. */
  layout(): void;
  /** After a change of language. */
  apply(): void;
}

const stackGap = 12;
/** At the exit a long queue of photos must not use up the time in which the work is stored. */
const placingMs = 5000;

export function createUpload(host: UploadCardHost): UploadCard {
  const { api } = host;
  const arrivals = createArrivals(host);
  const files = createFileNews((folder) => void api.uploadOpenFolder(folder).catch(() => {}));
  const card = createQrCard({
    name: "upload",
    caption: "upload.qr_caption",
    place(element) {
      const lift = host.shareLift();
      placeAboveToolbar(element, lift > 1 ? lift + stackGap : 0);
    },
    close: () => void close(),
  });
  const notice = createFailure();
  const imageParts: string[] = [];
  let starting = false;

  async function close(): Promise<void> {
    card.hide();
    await api.uploadStop().catch(() => {});
    await Promise.race([arrivals.placed(), wait(placingMs)]);
  }

  async function open(): Promise<LinkFailure | null> {
    const link = await api.uploadStart(uploadCopy());
    if (!link.ok) return link.reason;
    await card.setLink(link.url, "lan");
    arrivals.startOver();
    card.show();
    window.dispatchEvent(new Event("classroom-qr"));
    return null;
  }

  api.onUpload((item) => {
    if (item.kind === "closed") card.hide();
    else if (item.kind === "text") arrivals.text(item.text);
    else if (item.kind === "image-part") imageParts.push(item.base64);
    else if (item.kind === "image") arrivals.image([...imageParts.splice(0), item.base64].join(""));
    else if (item.kind === "file") files.saved(item.name, item.folder);
    else void files.failed();
  });
  window.addEventListener("classroom-qr", card.layout);

  return {
    async start() {
      if (starting || card.isShown()) return;
      const words = { title: "upload.title", button: "dialog.ok" } as const;
      notice.forget();
      if (!viewArea(host.board))
        return notice.tell("upload.unavailable_canvas", { ...words, mark: "warning" });
      starting = true;
      const failure = await open().catch((): LinkFailure => "lan");
      starting = false;
      if (!failure) return;
      const body = failure === "offline" ? "message.start_fail" : "message.upload_lan_fail";
      await notice.tell(body, { ...words, mark: "error" });
    },
    close,
    layout: card.layout,
    apply: card.apply,
  };
}
