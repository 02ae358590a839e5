/** What a page's preload script gets to know. */
export interface PreloadSettings {
  /** Where the host listens for this page. */
  address: string;
  crossing: string;
  /** Set where the host wants to judge keys before the page gets them. */
  keysAddress?: string;
  versions: Record<string, string | undefined>;
  platform: string;
}

export type ToHost =
  ["send", channel: string, args: unknown[]] | ["invoke", id: number, channel: string, args: unknown[]];
export type ToPage =
  | ["event", channel: string, args: unknown[]]
  | ["result", id: number, value: unknown]
  | ["error", id: number, text: string];

/** Pages ask here whether they may capture a display; it looks like a file of theirs, so that their policy allows it. */
export const captureAddress = "file:///browser-shell/capture";
/** What to capture, or the name of the error. */
export type CaptureAnswer = "screen" | "page" | "NotSupportedError" | "AbortError";

/** Pages ask on this channel where a File lies, which they hold under the global name that they send. */
export const filePathChannel = "browser-shell:file-path";
