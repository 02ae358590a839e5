import { type WebContents, WebContentsView } from "electron";
import type { AiBarCopy, AiSendWarning } from "../../shared/ai.ts";
import { channels } from "../../shared/channels.ts";
import { pageAddress, preloadFile } from "../appFiles.ts";
import { push } from "../channels.ts";
import { keepPage } from "../pageWindows.ts";

/** The view under the chat page, with the button that takes its reply to the board. */
export function createBar() {
  const view = new WebContentsView({ webPreferences: { preload: preloadFile("board") } });
  const contents = view.webContents;
  let ready = false;
  let installing: Promise<void> | null = null;
  const isReady = () => ready && !contents.isDestroyed();

  keepPage(view);
  contents.on("render-process-gone", () => {
    ready = false;
    installing = null;
  });

  return {
    view,
    isSender: (sender: WebContents) => sender === contents,

    /** Loads the page once; after a failure the next call tries again. */
    install(): Promise<void> {
      installing ??= contents.loadURL(pageAddress("ai-bar")).then(
        () => {
          ready = true;
        },
        () => {
          installing = null;
        },
      );
      return installing;
    },

    apply(copy: AiBarCopy): void {
      if (isReady()) push(view, channels.onAiBarCopy, copy);
    },

    warn(warning: AiSendWarning): void {
      if (isReady()) push(view, channels.onAiSendWarning, warning);
    },

    close(): void {
      if (!contents.isDestroyed()) contents.close();
    },
  };
}
