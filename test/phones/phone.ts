// Plays the phones in the room.
//
//   const phones = await startPhones();
//   const phone = await phones.open(await scan(board.locator("#sign-qr canvas")));   // upright, with touch
//   await phone.sign([[40, 40], [40, 200]]);      // on the pad as the signer sees it
//   await phone.drawing();                        // what a viewer shows
//   await phones.close();

import jsQR from "jsqr";
import type { Locator } from "playwright-core";
import { launchBrowser } from "../support/browser.ts";
import { along, type Place, useHands } from "../support/hands.ts";
import { onLoopback } from "./wire.ts";

export const upright = { width: 390, height: 760 };
export const sideways = { width: 760, height: 390 };

/** The link that a camera reads from the QR code on a canvas. */
export async function scan(code: Locator): Promise<string> {
  await code.waitFor();
  const { pixels, side } = await code.evaluate((canvas: HTMLCanvasElement) => ({
    side: canvas.width,
    pixels: [...canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height).data],
  }));
  const read = jsQR(Uint8ClampedArray.from(pixels), side, side);
  if (!read) throw new Error("The code can't be read");
  return read.data;
}

export type Phones = Awaited<ReturnType<typeof startPhones>>;
export type Phone = Awaited<ReturnType<Phones["open"]>>;

export async function startPhones() {
  const browser = await launchBrowser();

  /** Each has a storage of its own. */
  async function open(link: string, viewport = upright) {
    const page = await browser.newPage({ viewport, hasTouch: true, isMobile: true, deviceScaleFactor: 2 });
    const errors: string[] = [];
    page.on("pageerror", (error) => errors.push(error.message));
    await page.goto(onLoopback(link));
    const hands = await useHands(page);

    return {
      page,
      /** What the page's script has thrown. */
      errors,
      text: (id: string) => page.locator(`#${id}`).innerText(),
      shows: (id: string) => page.locator(`#${id}`).isVisible(),
      tap: (id: string) => page.locator(`#${id}`).tap(),
      drawing: () => page.locator("#ink").evaluate((canvas: HTMLCanvasElement) => canvas.toDataURL()),

      /** Places are counted from the pad's top left corner as it is read, however the phone is held. */
      async sign(...strokes: Place[][]): Promise<void> {
        const pad = (await page.locator("#pad").boundingBox())!;
        const onScreen = ([x, y]: Place): Place =>
          pad.height > pad.width ? [pad.x + pad.width - y, pad.y + x] : [pad.x + x, pad.y + y];
        for (const stroke of strokes) await hands.touch(along(stroke, 40).map(onScreen));
      },

      /** Taps "album", "camera" or "files" on the upload page and picks the files. */
      async choose(
        button: string,
        ...files: { name: string; mimeType: string; buffer: Buffer }[]
      ): Promise<void> {
        const [chooser] = await Promise.all([
          page.waitForEvent("filechooser"),
          page.locator(`#${button}`).tap(),
        ]);
        await chooser.setFiles(files);
      },
    };
  }

  return { open, close: () => browser.close() };
}
