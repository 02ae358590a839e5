import { openSourcePage } from "../test/support/page.ts";
import { photoSlides } from "../test/support/photos.ts";
import type { Figure } from "./document.ts";
import { strokes } from "./strokes.ts";

const [width, height] = [3840, 2160];
const count = 5;

/** A lesson of photographs at 3840 x 2160 pixels: opened from a PDF, and saved as one with ink on it. */
export async function photographFigures(): Promise<Figure[]> {
  const pdf = await photoSlides(count, width, height);
  const { page, close } = await openSourcePage({ width, height });
  try {
    const times = await page.evaluate(
      async ({ file, ink, size }) => {
        const { openPdf } = await load<typeof import("../src/renderer/src/classroom/courseware/pdfPages.ts")>(
          "/src/classroom/courseware/pdfPages.ts",
        );
        const { addSlides } = await load<
          typeof import("../src/renderer/src/classroom/courseware/slideImport.ts")
        >("/src/classroom/courseware/slideImport.ts");
        const { createDocument } =
          await load<typeof import("../src/renderer/src/document/pages.ts")>("/src/document/pages.ts");
        const { pagesToPdf } =
          await load<typeof import("../src/renderer/src/export/pdf.ts")>("/src/export/pdf.ts");
        const nothing = () => {};
        const times = { open: Infinity, save: Infinity };
        for (let round = 0; round < 3; round++) {
          const doc = createDocument();
          const host = {
            doc,
            history: { pause: () => nothing, keep: nothing },
            finishWork: nothing,
            documentChanged: nothing,
            contentChanged: nothing,
            report: nothing,
            cancel: new AbortController().signal,
          };
          const plan = { replace: false, keepWritingPage: false, size, boardColor: "#000000" };
          const began = performance.now();
          const opening = openPdf(Uint8Array.fromBase64(file));
          const added = await addSlides(host, opening, plan);
          const opened = performance.now();
          await (await opening).close();
          const pages = doc.pages.slice(1).map((slide) => ({ ...slide, strokes: ink }));
          const saving = performance.now();
          await pagesToPdf({ pageIndex: 0, pages }, "#000000", "none", size.width, size.height);
          times.open = Math.min(times.open, (opened - began) / added);
          times.save = Math.min(times.save, (performance.now() - saving) / added);
        }
        return times;
      },
      { file: Buffer.from(pdf).toString("base64"), ink: strokes(50), size: { width, height } },
    );
    return [
      { name: "from a PDF into a slide", value: times.open, unit: "ms", atMost: 600 },
      { name: "with 50 strokes on it into a PDF", value: times.save, unit: "ms", atMost: 600 },
    ];
  } finally {
    await close();
  }
}
