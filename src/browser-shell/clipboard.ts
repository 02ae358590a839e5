import type * as electron from "electron";
import { BrowserWindow } from "./browserWindow.ts";
import { heldText, holdForPaste } from "./pageInput.ts";
import type { Part } from "./part.ts";

export class ClipboardItem {
  readonly types: string[];
  readonly #items: Record<string, string | Blob>;

  constructor(items: Record<string, string | Blob>) {
    this.types = Object.keys(items);
    this.#items = items;
  }

  async getType(type: string): Promise<Blob> {
    const item = this.#items[type];
    if (item === undefined) throw new Error(`The item has no ${type}`);
    return new Blob([item], { type });
  }
}

/** Chromium's clipboard is the desktop's; only pages reach it. Without a desktop each Chromium has its own. */
export const clipboard = {
  async writeText(text: string): Promise<void> {
    holdForPaste({ "text/plain": Buffer.from(text) });
    const [window] = BrowserWindow.getAllWindows();
    // The host needs no permission, so it goes past a refusal that the page got.
    const code = `Clipboard.prototype.writeText.call(navigator.clipboard, ${JSON.stringify(text)})`;
    await window?.webContents.executeJavaScript(code, true);
  },

  /**
   * What other programs have copied since doesn't count, as pages don't get that either. Electron models this on the
   * web's own, which fails where there is no text; and Windows has line ends of its own.
   */
  async readText(): Promise<string> {
    const text = heldText();
    if (text === undefined) throw new Error("The clipboard holds no text");
    return text.replaceAll("\n", "\r\n");
  },

  /** Reaches the desktop with the next paste. */
  async write(items: electron.ClipboardItem[]): Promise<void> {
    const content: Record<string, Buffer> = {};
    for (const item of items) {
      for (const type of item.types) {
        content[type] = Buffer.from(await ((await item.getType(type)) as Blob).arrayBuffer());
      }
    }
    holdForPaste(content);
  },
} satisfies Part<electron.Clipboard>;
