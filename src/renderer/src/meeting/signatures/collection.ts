import type { BoardApi } from "../../../../shared/channels.ts";
import type { ShareMode } from "../../../../shared/config.ts";
import type { BoardDocument, BoardPage } from "../../document/document.ts";
import { currentPage } from "../../document/pages.ts";
import { currentLanguage } from "../../language.ts";
import { signPageCopy } from "../../phones/pageCopies.ts";

interface CollectionHost {
  api: Pick<BoardApi, "shareProbe" | "signStart" | "signStop" | "lanAddress">;
  doc: BoardDocument;
  mode(): ShareMode;
  showWait(mode: ShareMode, cancel: () => void): void;
  hideWait(): void;
  paintLink(url: string, mode: ShareMode): Promise<void>;
  failed(mode: ShareMode): void;
  /** The sign page or what is due on it is another. */
  changed(): void;
}

/** The link by which phones sign, from its start to its end. It belongs to the page that was in view when it came. */
interface SignCollection {
  /** Does nothing while one starts or runs. */
  start(): Promise<void>;
  /** Settles when no more signatures come. */
  stop(): Promise<void>;
  signPage(): BoardPage | undefined;
  /** Where signatures go. The last ones may come after the end, and their phones have been told that they are there. */
  inkPage(): BoardPage | undefined;
  /** The sign page is in view, and the code is known to lead here. */
  codeIsDue(): boolean;
  /** After the pages were turned or changed. */
  followPages(): void;
}

interface Link {
  page: BoardPage;
  mode: ShareMode;
  url: string;
  /** This computer may get another address on the network while the code is out of sight. */
  code: "painting" | "good" | "doubtful" | "checking";
}

const hostName = (url: string) => URL.parse(url)?.hostname ?? "";

export function createSignCollection(host: CollectionHost): SignCollection {
  const { api, doc } = host;
  /** Rises with every start and stop, which makes the start before void. */
  let run = 0;
  let starting = false;
  let link: Link | undefined;
  let inkPage: BoardPage | undefined;

  const inView = () => link?.page === currentPage(doc);

  function stop(): Promise<void> {
    run++;
    starting = false;
    link = undefined;
    host.hideWait();
    host.changed();
    return api.signStop().catch(() => {});
  }

  /** A void start leaves the host alone: it has been told to stop, and may serve a newer link by now. */
  async function open(mode: ShareMode, isVoid: () => boolean): Promise<boolean> {
    // The local network answers at once, so nothing flashes up before its refusal.
    if ((mode === "lan" && (await api.shareProbe(mode)) === "offline") || isVoid()) return false;
    host.showWait(mode, stop);
    const answer = await api.signStart(mode, currentLanguage(), signPageCopy());
    if (isVoid() || !answer.ok) return false;
    const made: Link = { page: currentPage(doc), mode, url: answer.url, code: "painting" };
    link = made;
    inkPage = made.page;
    await host.paintLink(made.url, mode);
    made.code = "good";
    return true;
  }

  async function start(): Promise<void> {
    if (starting || link) return;
    const own = ++run;
    const isVoid = () => run !== own;
    const mode = host.mode();
    starting = true;
    const opened = await open(mode, isVoid).catch((error) => void console.error("[sign]", error));
    if (isVoid()) return;
    if (opened) {
      starting = false;
      host.hideWait();
      host.changed();
    } else {
      stop();
      host.failed(mode);
    }
  }

  async function confirmAddress(checked: Link): Promise<void> {
    checked.code = "checking";
    const address = await api.lanAddress().catch(() => null);
    checked.code = "doubtful";
    if (link !== checked || !inView()) return;
    if (address?.toLowerCase() === hostName(checked.url)) {
      checked.code = "good";
      host.changed();
    } else {
      stop();
      await start();
    }
  }

  return {
    start,
    stop,
    signPage: () => link?.page,
    inkPage: () => inkPage,
    codeIsDue: () => inView() && link?.code === "good",
    followPages() {
      if (!link) return;
      if (!doc.pages.includes(link.page)) stop();
      else if (link.mode === "lan" && link.code === "good" && !inView()) link.code = "doubtful";
      else if (link.code === "doubtful" && inView()) void confirmAddress(link);
    },
  };
}
