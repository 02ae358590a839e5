import { ClipboardItem, clipboard, nativeImage } from "electron";
import { before, pause } from "../waits.ts";
import type { ChatPage } from "./chatPage.ts";

const imageDelayMs = 800;
const leastMs = 500;

/** Null when one of them is no picture. Done before the paste, since a page waits only so long for its draft. */
export function decodePictures(base64: string[]): Buffer[] | null {
  const pngs: Buffer[] = [];
  for (const text of base64) {
    const bytes = Buffer.from(text, "base64");
    const image = nativeImage.createFromBuffer(bytes);
    if (image.isEmpty()) return null;
    pngs.push(bytes.toString("latin1", 1, 4) === "PNG" ? bytes : image.toPNG());
  }
  return pngs;
}

/** Empty without a text, where the clipboard may also refuse. Windows may give line ends of its own. */
const copiedText = () =>
  clipboard.readText().then(
    (text) => text.replaceAll("\r\n", "\n"),
    () => "",
  );

/**
 * Gives the page time to take in what was pasted, and tells whether it can have got nothing else. It reads the clipboard
 * only when it comes to the paste: a busy page has to answer first, and another program may have copied a text meanwhile.
 */
export async function takenIn(page: ChatPage, text: string, ms: number, here: AbortSignal): Promise<boolean> {
  await pause(leastMs, here);
  await before(here, page.runPatiently({ text: "true" }));
  await pause(ms - leastMs, here);
  return (await before(here, copiedText())) === text;
}

/** In the place of whatever the input held, if that has the focus. */
export async function pastePrompt(
  page: ChatPage,
  prompt: string,
  focused: boolean,
  here: AbortSignal,
): Promise<void> {
  async function paste(): Promise<boolean> {
    if (focused) page.selectAll();
    await before(here, clipboard.writeText(prompt));
    page.paste();
    return takenIn(page, prompt, imageDelayMs, here);
  }
  if (!(await paste()) && focused) await paste();
}

/** Tells whether all but the last can be nothing else; that one is still on its way. */
export async function pastePictures(page: ChatPage, pngs: Buffer[], here: AbortSignal): Promise<boolean> {
  let ours = true;
  for (const [index, png] of pngs.entries()) {
    if (index > 0) ours = (await takenIn(page, "", imageDelayMs, here)) && ours;
    const picture = new Blob([new Uint8Array(png)], { type: "image/png" });
    await before(here, clipboard.write([new ClipboardItem({ "image/png": picture })]));
    page.pastePicture();
  }
  return ours;
}
