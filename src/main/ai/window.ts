import type { BrowserWindow } from "electron";
import type { AiBarCopy } from "../../shared/ai.ts";
import type { AiPortal } from "../config/aiPortal.ts";
import { before } from "../waits.ts";
import type { ChatPage } from "./chatPage.ts";
import { createFrame, type Frame } from "./frame.ts";
import { createHolds } from "./holds.ts";
import { createTitle } from "./title.ts";

interface AiWindowHost {
  board(): BrowserWindow | null;
  icon: string;
  /** The stored selection, and the address that belongs to it now. */
  portal(): AiPortal;
  portalUrl(): Promise<string>;
  running(): boolean;
}

/** The chat view, and the address of the chosen model that it was sent to. */
export interface OpenChat {
  page: ChatPage;
  portal: string;
  loaded: boolean;
}

export type AiWindow = ReturnType<typeof createAiWindow>;

/** When the AI window exists, when it is seen, and which chat page it holds. What may build it fails while quitting. */
export function createAiWindow({ board, icon, portal, portalUrl, running }: AiWindowHost) {
  let built: Frame | null = null;
  const frame = () => (built?.exists() ? built : null);
  const title = createTitle(portal);
  const isShown = () => frame()?.isShown() ?? false;
  const holds = createHolds({ isShown, hide: () => frame()?.hide(), showAgain: () => frame()?.showAgain() });

  function ensure(): Frame {
    if (!running()) throw new Error("The program is ending");
    built = frame() ?? createFrame({ board, onDesktop: holds.onDesktop, icon, title: title.text() });
    return built;
  }

  /** A page may take long to come. Who no longer wants it doesn't keep others waiting. */
  async function open(address: string, job: AbortSignal): Promise<OpenChat> {
    const page = await ensure().usableChat();
    const loaded = await before(job, page.load(address)).catch(() => false);
    return { page, portal: address, loaded };
  }

  /** Title and bar get their texts; a warning that was read goes. Done when they can be read. */
  async function label(copy: AiBarCopy | null): Promise<void> {
    const { bar, setTitle } = ensure();
    if (copy) title.note(copy.title);
    setTitle(title.text());
    await bar.install();
    if (copy) bar.apply(copy);
  }

  return {
    holds,
    isShown,
    hide() {
      holds.forget();
      frame()?.hide();
    },
    /** The chosen model's page, whether the window is seen or not. */
    openSelected: async (job: AbortSignal) => open(await portalUrl(), job),
    bar: () => frame()?.bar ?? null,
    chat: () => frame()?.chat() ?? null,
    /** With a new page, in which nothing was asked; it loads before somebody asks again. */
    startAnew: (address: string) => void frame()?.renewChat().load(address),
    park: () => frame()?.park(),
    unpark: () => frame()?.unpark(),

    /** Shows the window at once where it last stood, whatever its chat page is doing; done when its bar is ready. */
    async show(copy: AiBarCopy | null): Promise<void> {
      ensure();
      if (holds.mayShow()) frame()?.show();
      await label(copy);
    },

    /** For signing in from the meeting board, whose own sheet must not cover the page. */
    async showPage(address: string, job: AbortSignal): Promise<boolean> {
      const { bar, showRaised } = ensure();
      showRaised();
      await Promise.all([open(address, job), bar.install()]);
      if (isShown()) frame()?.bringToFront();
      return frame() !== null;
    },

    /** Has the page ready, unseen, before anybody asks. */
    async warm(job: AbortSignal): Promise<void> {
      await Promise.all([ensure().bar.install(), open(await portalUrl(), job)]);
    },

    close: () => frame()?.destroy(),
  };
}
