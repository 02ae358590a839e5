import jpeg from "jpeg-js";
import { PDFDocument } from "pdf-lib";
import { seededNumbers } from "./seeded.ts";

const [width, height] = [1600, 900];

/** Soft light with a camera's noise, which a PNG can't pack. */
function photo(): Buffer {
  const { noise } = seededNumbers(1);
  const data = Buffer.alloc(width * height * 4, 255);
  for (let at = 0; at < data.length; at++) {
    const [x, y, channel] = [(at >> 2) % width, Math.floor(at / 4 / width), at % 4];
    if (channel < 3) data[at] = 128 + 80 * Math.sin(x / 97 + channel) * Math.cos(y / 71) + 30 * noise();
  }
  return jpeg.encode({ data, width, height }, 80).data;
}

/** A PDF of one slide that a photograph covers. */
export async function photoSlide(): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  pdf.addPage([960, 540]).drawImage(await pdf.embedJpg(photo()), { width: 960, height: 540 });
  return pdf.save();
}
