/*
 * Runs one long import of PDF slides against the started program, from a board with a single
 * stroke to a restart after an interrupted import. The steps share that one board, so each
 * expected counter follows from the page count that the step before left, and they can't be
 * reordered. Small helpers choose a file, answer the prompts and wait for the import to end, while
 * pixel counts of the slide canvas prove that something was really painted.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { PDFDocument, PDFString } from "pdf-lib";
import { expect, test } from "vitest";
import { text } from "../../src/renderer/src/language.ts";
import { type Hands, useHands } from "../support/hands.ts";
import { photoSlides } from "../support/photos.ts";
import { startProgram } from "../support/program.ts";
import { slideDeck } from "../support/slides.ts";

const fixture = (name: string) => join(import.meta.dirname, "slides", name);

/** Chinese in a font that the file doesn't hold on the left, a JPEG 2000 picture on the right: both need our assets. */
async function demandingSlide(): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  const { context } = pdf;
  const page = pdf.addPage([800, 600]);
  const face = { Type: "Font", BaseFont: "STSong-Light" };
  const glyphs = {
    ...face,
    Subtype: "CIDFontType0",
    CIDSystemInfo: { Registry: PDFString.of("Adobe"), Ordering: PDFString.of("GB1"), Supplement: 4 },
    FontDescriptor: { Type: "FontDescriptor", FontName: "STSong-Light", Flags: 6 },
  };
  const font = context.obj({ ...face, Subtype: "Type0", Encoding: "GBK-EUC-H", DescendantFonts: [glyphs] });
  const picture = context.stream(readFileSync(fixture("blue.jp2")), {
    Subtype: "Image",
    Width: 32,
    Height: 32,
    Filter: "JPXDecode",
  });
  const fontName = page.node.newFontDictionary("F", context.register(font));
  const pictureName = page.node.newXObject("P", context.register(picture));
  // The text is two double-byte codes at size 150, so it runs from about x 50 to 350. The matrix
  // then stretches the picture's unit square to 300 by 300 at (450, 150), clear of the text.
  const content = `BT ${fontName} 150 Tf 50 250 Td <D6D0CEC4> Tj ET 300 0 0 300 450 150 cm ${pictureName} Do`;
  page.node.addContentStream(context.register(context.stream(content)));
  return pdf.save();
}

/** How many pixels of the slide in view are black, and how many blue. */
const slideInk = ({ page }: Hands) =>
  page.locator("canvas#hl").evaluate((layer: HTMLCanvasElement) => {
    const { data } = layer.getContext("2d")!.getImageData(0, 0, layer.width, layer.height);
    const counts = { black: 0, blue: 0 };
    for (let at = 0; at < data.length; at += 4) {
      // A cleared pixel is 0, 0, 0, 0 and would pass as black by its colours alone, so alpha must
      // be full.
      if (data[at + 3] === 255 && data[at]! + data[at + 1]! + data[at + 2]! < 30) counts.black++;
      if (data[at]! < 60 && data[at + 2]! > 200) counts.blue++;
    }
    return counts;
  });

test("slides are appended, cancelled, refused, cut at a hundred pages, and replace the board", async () => {
  const program = await startProgram({ display: { width: 1280, height: 720 } });
  const hands = await useHands(await program.board());
  const { page } = hands;
  const warnings: string[] = [];
  page.on("console", (message) => warnings.push(message.text()));
  const written = (name: string, bytes: Uint8Array) => {
    writeFileSync(join(program.folders.documents, name), bytes);
    return join(program.folders.documents, name);
  };
  // The answers go to the prompts in the order in which they appear. Appending raises one, while
  // replacing also asks about saving and needs two.
  const open = async (file: string, ...answers: number[]) => {
    program.choose(file);
    await hands.press("menu");
    await hands.press("open");
    for (const answer of answers) await hands.answer(answer);
  };
  const progress = page.locator("#courseware-backdrop");
  // The counter is read again after the card has gone and the host has answered, so that a late
  // change to the pages fails here and not in a later step.
  const settledAt = async (counter: string) => {
    await expect.poll(hands.counter).toBe(counter);
    await progress.waitFor({ state: "detached" });
    await hands.hostAnswered();
    expect(await hands.counter()).toBe(counter);
  };
  const told = async () => {
    // The message may come only after up to a hundred slides have been imported, hence the long
    // timeout.
    const body = await page.locator("#prompt-backdrop p").innerText({ timeout: 90_000 });
    await hands.answer(0);
    return body;
  };
  const [append, replace, dontSave] = [0, 1, 1];

  await hands.pen([300, 300], [700, 300]);
  const own = await hands.picture();
  await open(fixture("lesson.pdf"), append);
  await settledAt("2 / 4");
  expect((await slideInk(hands)).black).toBeGreaterThan(3000);
  // One undo takes back all three slides together, and the first page must look exactly as it did
  // before.
  await hands.press("undo");
  expect([await hands.counter(), (await hands.picture()) === own]).toEqual(["1 / 1", true]);
  await hands.press("redo");

  const words: string[] = [];
  await page.exposeFunction("cardSays", (said: string) => words.push(said));
  // The observer has to be in place before the import starts, or the card's first words would be
  // missed. It reports repeats too, which the Set below removes.
  await page.evaluate(() => {
    new MutationObserver(() => {
      const count = document.querySelector(".courseware-count")?.textContent;
      if (count !== undefined) void Reflect.get(window, "cardSays")(count);
    }).observe(document.body, { childList: true, subtree: true });
  });
  await open(written("demanding.pdf", await demandingSlide()), append);
  await settledAt("5 / 5");
  expect([...new Set(words)]).toEqual([text("message.sharing"), "1 / 1"]);
  const { black, blue } = await slideInk(hands);
  expect(black).toBeGreaterThan(3000);
  // If the slide filled the window's height of 720, its 300 of 600 units would make a picture 360
  // px square, or 129,600 pixels. A mere fragment of it doesn't reach this bound.
  expect(blue).toBeGreaterThan(100_000);
  expect(warnings.filter((warning) => /worker/i.test(warning))).toEqual([]);

  const lesson = readFileSync(fixture("lesson.pdf"));
  // A file cut in half lacks its end, where a PDF keeps its cross-reference data. Both files are
  // opened to replace the board, so the unchanged counter shows that the old pages go only once an
  // import succeeds.
  for (const bad of [fixture("locked.pdf"), written("half.pdf", lesson.subarray(0, lesson.length / 2))]) {
    await open(bad, replace, dontSave);
    expect(await told()).toBe(text("message.courseware_import_fail"));
    expect(await hands.counter()).toBe("5 / 5");
  }

  const long = written("long.pdf", await slideDeck(120));
  await open(long, replace, dontSave);
  // Replacing leaves room for 100 of the 120 slides. The pattern takes 5 to 99 but not 100, so
  // Escape comes while the import is well under way and not yet complete.
  await progress.getByText(/^([5-9]|\d\d) \/ 100$/).waitFor();
  await page.keyboard.press("Escape");
  await settledAt("5 / 5");

  await open(long, append);
  // Five pages are there already, so 95 slides fit, and the view moves to the first of them, page
  // 6.
  expect(await told()).toBe(text("message.courseware_truncated", 100, 95));
  expect(await hands.counter()).toBe("6 / 100");
  await open(long, append);
  expect(await told()).toBe(text("message.max_pages_reached", 100));

  await open(fixture("lesson.pdf"), replace, dontSave);
  await settledAt("1 / 3");
  // Replacing the board is no step that undo can take back, unlike appending.
  await hands.press("undo");
  expect(await hands.counter()).toBe("1 / 3");

  await open(written("photos.pdf", await photoSlides()), append);
  await settledAt("4 / 4");

  // A program that ends in the middle of an import keeps none of its slides.
  await open(long, append);
  // With four pages on the board, 96 slides are wanted. Waiting for the count makes sure that the
  // program quits during the import.
  await progress.getByText(/^\d+ \/ 96$/).waitFor();
  await program.quit();
  // The quotes are escaped because the pages are JSON inside a JSON string. The pattern takes the
  // first ten characters of each stored picture, and exactly four matches mean that nothing of the
  // interrupted import was kept.
  const session = readFileSync(join(program.folders.userData, "classroom-session.json"), "utf8");
  // As PNGs, photographs would make a lesson too large to be stored.
  expect(session.match(/(?<=PngBase64\\":\\")[^;]{10}/g)).toEqual([
    ...Array(3).fill("iVBORw0KGg"),
    "data:image",
  ]);
  const again = await useHands(await (await program.startAgain()).board());
  // The slide is there as soon as the pages are.
  const opacityAtOnce = again.page.evaluate(
    () =>
      new Promise((resolve) => {
        // Resolves with the alpha of one pixel at the first change of the page label. Later calls
        // have no effect, as a promise settles once.
        const look = () => {
          const surface = document.querySelector<HTMLCanvasElement>("canvas#hl")!.getContext("2d")!;
          resolve(surface.getImageData(5, 5, 1, 1).data[3]);
        };
        const label = document.querySelector("#page-label")!;
        new MutationObserver(look).observe(label, { childList: true, characterData: true, subtree: true });
      }),
  );
  // The evaluation above is deliberately not awaited before this answer, because the answer is
  // what changes the label.
  await again.answer(0);
  expect([await opacityAtOnce, await again.counter()]).toEqual([255, "4 / 4"]);
}, 300_000);
