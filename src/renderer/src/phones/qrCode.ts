import { encode } from "uqr";
import { boardPixelRatio } from "../document/zoom.ts";
import { appIcon } from "../ui/appIcon.ts";

const shownSide = 168;
/** Level Q mends a quarter of a code, which is far more than the icon covers. */
const iconShare = 0.22;

/** Draws the link as a QR code with the icon in its middle; plain when the icon doesn't load. */
export async function paintQr(canvas: HTMLCanvasElement, url: string, icon = appIcon): Promise<void> {
  const { data, size } = encode(url, { ecc: "Q", border: 2 });
  const picture = await loadPicture(icon);
  // Readers count the modules by the width of the corner marks, and miscount where they are rounded to unequal widths.
  const unit = Math.ceil((shownSide * boardPixelRatio()) / size);
  const side = unit * size;
  canvas.width = canvas.height = side;
  canvas.style.width = canvas.style.height = `${shownSide}px`;
  // In main memory, where it outlasts a reset of the graphics card.
  const surface = canvas.getContext("2d", { willReadFrequently: true })!;
  surface.fillStyle = "#ffffff";
  surface.fillRect(0, 0, side, side);

  surface.fillStyle = "#000000";
  for (const [row, modules] of data.entries()) {
    for (const [column, dark] of modules.entries()) {
      if (dark) surface.fillRect(column * unit, row * unit, unit, unit);
    }
  }
  if (!picture) return;

  const iconSide = iconShare * side;
  const plate = iconSide + 2 * Math.max(2, 0.1 * iconSide);
  surface.fillStyle = "#ffffff";
  surface.beginPath();
  surface.roundRect((side - plate) / 2, (side - plate) / 2, plate, plate, 4);
  surface.fill();
  surface.imageSmoothingQuality = "high";
  surface.drawImage(picture, (side - iconSide) / 2, (side - iconSide) / 2, iconSide, iconSide);
}

function loadPicture(address: string): Promise<HTMLImageElement | null> {
  const picture = new Image();
  return new Promise((resolve) => {
    picture.onload = () => resolve(picture);
    picture.onerror = () => resolve(null);
    picture.src = address;
  });
}
