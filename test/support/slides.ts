import { PDFDocument, rgb, StandardFonts } from "pdf-lib";

/** A PDF of so many wide slides, each with a heading, some lines and a figure. */
export async function slideDeck(count: number): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  const font = await pdf.embedFont(StandardFonts.Helvetica);
  for (let number = 1; number <= count; number++) {
    const page = pdf.addPage([960, 540]);
    page.drawText(`Slide ${number}`, { x: 60, y: 450, size: 48, font });
    page.drawText("Plants turn light into sugar.\n".repeat(8), {
      x: 60,
      y: 380,
      size: 24,
      lineHeight: 40,
      font,
    });
    page.drawCircle({ x: 700, y: 250, size: 60 + number, color: rgb(0.9, 0.5, 0.1) });
  }
  return pdf.save();
}
