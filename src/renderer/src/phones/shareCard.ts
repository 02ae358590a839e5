import type { GridKind, ShareMode } from "../../../shared/config.ts";
import type { LinkFailure } from "../../../shared/phone.ts";
import type { BoardDocument } from "../document/document.ts";
import { pagesToPdf, shareFileName } from "../export/pdf.ts";
import type { MessageKey } from "../language.ts";
import { nextFrames } from "../ui/frames.ts";
import { createFailure, type Failure } from "../ui/notice.ts";
import { createWaitCard } from "../ui/waitCard.ts";
import { createQrCard, placeAboveToolbar } from "./qrCard.ts";

interface ShareHost {
  doc: BoardDocument;
  color(): string;
  grid(): GridKind;
  mode(): ShareMode;
  /** Finishes what is being edited, so that it is in the PDF. */
  commit(): void;
  beforePdf?(): Promise<unknown>;
  /** The page's own PDF, as the meeting has one; the service is then probed before it is made. */
  pdf?(): Promise<Uint8Array | null>;
  /** Title of the notice that there is nothing to share. */
  emptyTitle?: MessageKey;
  icon?: string;
  /** Sets the card's home; above the toolbar when not given. */
  place?(card: HTMLElement): void;
}

export interface ShareCard {
  start(): Promise<void>;
  close(): void;
  /** The card's height while it stands at its home, else 0. */
  autoHeight(): number;
  /** After the toolbar has moved. */
  layout(): void;
  /** After a change of language. */
  apply(): void;
}

const failures: Record<Exclude<LinkFailure, "empty">, MessageKey> = {
  offline: "message.start_fail",
  unreachable: "message.share_server_unreachable",
  lan: "message.share_lan_fail",
  upload: "message.share_upload_fail",
};

function explain(
  { tell }: Failure,
  reason: LinkFailure,
  emptyTitle: MessageKey = "message.export_fail",
): Promise<void> {
  const button = "dialog.ok";
  return reason === "empty"
    ? tell("message.export_no_content", { title: emptyTitle, mark: "warning", button })
    : tell(failures[reason], { title: "message.share_fail", mark: "error", button });
}

/** Why a link of this mode can't be made now; null when it can. */
async function probeMode(mode: ShareMode): Promise<LinkFailure | null> {
  try {
    return (await window.api?.shareProbe(mode)) ?? null;
  } catch {
    return mode === "lan" ? "offline" : "unreachable";
  }
}

const stopService = () => void window.api?.shareStop().catch(() => {});
/** Other cards make room by these. */
const tell = (event: "classroom-qr" | "meeting-qr") => void window.dispatchEvent(new Event(event));

interface Start {
  dropped: boolean;
  /** The host has been given the PDF, which ends the share before. */
  asked: boolean;
}

/** Hands the board to phones as a PDF. */
export function createShare(host: ShareHost): ShareCard {
  const wait = createWaitCard("share-wait");
  const card = createQrCard({
    name: "share",
    caption: "share.qr_caption",
    icon: host.icon,
    place: host.place ?? ((element) => placeAboveToolbar(element)),
    close,
    moved: () => tell("meeting-qr"),
  });
  const notice = createFailure();
  let running: Start | undefined;

  function tellChange(): void {
    tell("meeting-qr");
    tell("classroom-qr");
  }

  function hideCard(): void {
    card.hide();
    card.forgetPlace();
    tellChange();
  }

  function drop(): void {
    wait.hide();
    if (!running) return;
    running.dropped = true;
    // An upload to the relay could go on for a minute, and no new share could start until then.
    if (running.asked) stopService();
  }

  const makePdf = () =>
    host.pdf?.() ?? pagesToPdf(host.doc, host.color(), host.grid(), window.innerWidth, window.innerHeight);

  /** Settles with what went wrong; with null when the card shows or the start was dropped. */
  async function share(start: Start): Promise<LinkFailure | null> {
    host.commit();
    const mode = host.mode();
    const lan = mode === "lan";
    // The local network answers at once, so nothing flashes up before its refusal.
    const offline = host.pdf && lan ? await probeMode(mode) : null;
    if (offline || start.dropped) return offline;

    wait.show(lan ? "share.title_lan" : "share.title_internet", drop, { byEscape: host.pdf !== undefined });
    await Promise.all([nextFrames(), host.beforePdf?.()]);
    if (start.dropped) return null;
    const unreachable = host.pdf && !lan ? await probeMode(mode) : null;
    if (unreachable || start.dropped) return unreachable;

    const bytes = await makePdf();
    if (start.dropped) return null;
    if (!bytes?.length) return "empty";
    if (!window.api) return "upload";

    start.asked = true;
    if (card.isShown()) hideCard();
    const link = await window.api.shareStart(bytes, shareFileName(), mode);
    if (!link.ok) return link.reason;
    await card.setLink(link.url, mode);
    if (start.dropped) {
      stopService();
      return null;
    }
    card.show();
    tellChange();
    return null;
  }

  function close(): void {
    drop();
    hideCard();
    stopService();
  }

  return {
    async start() {
      if (running || (host.pdf && card.isShown())) return;
      const start = { dropped: false, asked: false };
      running = start;
      notice.forget();
      const failure = await share(start).catch((error): LinkFailure => {
        console.error("[share]", error);
        hideCard();
        stopService();
        return "upload";
      });
      wait.hide();
      running = undefined;
      if (failure && !start.dropped) await explain(notice, failure, host.emptyTitle);
    },
    close,
    autoHeight: () => (card.isShown() && !card.isPlaced() ? card.element.offsetHeight : 0),
    layout: card.layout,
    apply: card.apply,
  };
}
