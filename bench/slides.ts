/*
 * Measures the import of a PDF deck in the running program: a cancelled import, the bare rendering
 * of the same slides, a full import, and the memory of the decoded bitmaps left at the end.
 * Imports are driven through the menu, while an observer in the page takes the times from the
 * dialog's count. The hook that gathers bitmaps has to be set before the first import.
 */
import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { maxPages } from "../src/renderer/src/document/pages.ts";
import { useHands } from "../test/support/hands.ts";
import { startProgram } from "../test/support/program.ts";
import { slideDeck } from "../test/support/slides.ts";
import type { Figure } from "./document.ts";

/** Beside the page that an empty board has. */
const count = maxPages - 1;

/** Importing slides costs little more than painting them, and no more memory than pictures may take. */
export async function slideFigures(): Promise<Figure[]> {
  const deck = await slideDeck(count);
  const program = await startProgram({
    prepare: ({ documents }) => writeFileSync(join(documents, "deck.pdf"), deck),
  });
  try {
    const { page, press } = await useHands(await program.board());
    page.setDefaultTimeout(300_000);
    // The build settles the rest of this file's name, so it is looked up for the script that
    // imports it in the page below.
    const chunk = readdirSync(join(import.meta.dirname, "../out/renderer/assets")).find((name) =>
      name.startsWith("pdfPages"),
    );

    // Wraps createImageBitmap so that bitmaps made from here on stay reachable through this
    // handle. A closed bitmap reports a width and height of 0, so the sum at the end counts just
    // those still open.
    const bitmaps = await page.evaluateHandle(() => {
      const all: ImageBitmap[] = [];
      const create = window.createImageBitmap;
      window.createImageBitmap = async (...args: unknown[]) => {
        all.push(await Reflect.apply(create, window, args));
        return all.at(-1)!;
      };
      return all;
    });

    /** The time in ms from the count that `from` matches until the dialog closes. */
    async function timeImport(from: string, cancel: boolean): Promise<number> {
      // Not awaited yet: the observer must be watching before the menu opens the file, or the
      // first counts could pass unseen.
      const timing = page.evaluate(
        ({ from, cancel }) =>
          new Promise<number>((resolve) => {
            let began = 0;
            const watcher = new MutationObserver(() => {
              const shown = document.querySelector(".courseware-count")?.textContent;
              if (!began && shown?.startsWith(from)) {
                began = performance.now();
                // Clicked right after the clock starts, so the time covers just the answer to
                // Cancel.
                if (cancel) document.querySelector<HTMLElement>("#courseware-backdrop button")!.click();
              } else if (began && shown === undefined) {
                // Without the count's element `shown` is undefined. This means "closed" only once
                // the clock runs, since the element is also absent before the dialog opens.
                watcher.disconnect();
                resolve(performance.now() - began);
              }
            });
            watcher.observe(document.body, { childList: true, subtree: true });
          }),
        { from, cancel },
      );
      program.choose(join(program.folders.documents, "deck.pdf"));
      await press("menu");
      await press("open");
      return timing;
    }

    const cancelling = await timeImport("10 /", true);
    // As a text, since the loader of this file would rewrite an import.
    const alone = await page.evaluate<number>(`(async () => {
      const { openPdf } = await import("./assets/${chunk}");
      const slides = await openPdf(Uint8Array.fromBase64("${Buffer.from(deck).toString("base64")}"));
      const began = performance.now();
      for (let number = 1; number <= slides.count; number++) {
        await slides.render(number, { width: innerWidth, height: innerHeight }, "#000000");
      }
      const took = performance.now() - began;
      await slides.close();
      return took;
    })()`);
    const importing = await timeImport("1 /", false);
    // Four bytes a pixel: an open bitmap of 1920 x 1080 adds 8,294,400 bytes, about 7.9 MiB.
    const bytes = await bitmaps.evaluate((all) =>
      all.reduce((sum, one) => sum + one.width * one.height * 4, 0),
    );
    // Cancelling is given in units of one slide's average import time. If 50 slides took 10 s, one
    // would take 200 ms, and Cancel would have 100 ms to close the dialog.
    return [
      { name: `importing ${count} slides`, value: importing / 1000, unit: "s", atMost: 60 },
      { name: "that by rendering and encoding them alone", value: importing / alone, unit: "", atMost: 1.5 },
      {
        name: "Cancel answers after so many slides' time",
        value: cancelling / (importing / count),
        unit: "",
        atMost: 0.5,
      },
      { name: "decoded slides afterwards", value: bytes / 2 ** 20, unit: "MiB", atMost: 256 },
    ];
  } finally {
    await program.stop();
  }
}
