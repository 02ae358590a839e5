import type { Size } from "../../../../shared/size.ts";
import type { BoardPage } from "../../document/document.ts";
import { createPage } from "../../document/pages.ts";
import { sheetsToPdf } from "../../export/pdf.ts";
import { paintSharePage } from "../../export/thumbnails.ts";
import { text } from "../../language.ts";
import { hasInk, meetingPaper } from "../paper.ts";
import { measureSignBand, signersOf } from "../signatures/band.ts";
import { drawSignatureRule } from "../signatures/rule.ts";

const unmeasured: Size = { width: 1920, height: 1080 };

/**
 * The pages with ink as they are now, each as large as the window: an empty strip where the toolbar is, then the
 * canvas. Null when no page has ink.
 */
export function meetingPagesToPdf(
  pages: readonly BoardPage[],
  canvas: Size,
  topInset: number,
  reserveCorner: boolean,
): Promise<Uint8Array | null> {
  const measured = canvas.width > 1 && canvas.height > 1;
  const { width, height } = measured ? canvas : unmeasured;
  const inset = measured ? topInset : 0;
  return sheetsToPdf(
    pages.filter(hasInk).map(({ strokes }) => {
      const ink = { ...createPage(), strokes: [...strokes] };
      const signers = signersOf(ink).length;
      const band = signers > 0 && measureSignBand(width, height, signers, reserveCorner);
      return {
        width,
        height: inset + height,
        paint(surface) {
          surface.fillStyle = meetingPaper;
          surface.fillRect(0, 0, width, inset + height);
          surface.translate(0, inset);
          surface.beginPath();
          surface.rect(0, 0, width, height);
          surface.clip();
          paintSharePage(surface, ink, width, height, meetingPaper, "none");
          if (band) drawSignatureRule(surface, band, text("sign.band"));
        },
      };
    }),
  );
}
