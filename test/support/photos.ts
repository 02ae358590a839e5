import jpeg from "jpeg-js";
import { PDFDocument } from "pdf-lib";
import { seededNumbers } from "./seeded.ts";

/** Soft light with a camera's noise, which a PNG can't pack. */
function photo(width: number, height: number): Buffer {
  const { noise } = seededNumbers(1);
  const data = Buffer.alloc(width * height * 4, 255);
  for (let at = 0; at < data.length; at += 4) {
    const [x, y, grain] = [(at >> 2) % width, Math.floor(at / 4 / width), 30 * noise()];
    for (let channel = 0; channel < 3; channel++) {
      data[at + channel] = 128 + 80 * Math.sin(x / 97 + channel) * Math.cos(y / 71) + grain;
    }
  }
  return jpeg.encode({ data, width, height }, 80).data;
}

/** A PDF of so many wide slides that a photograph of so many pixels covers. */
export async function photoSlides(count = 1, width = 1600, height = 900): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  const file = photo(width, height);
  for (let slide = 0; slide < count; slide++) {
    pdf.addPage([960, 540]).drawImage(await pdf.embedJpg(file), { width: 960, height: 540 });
  }
  return pdf.save();
}
