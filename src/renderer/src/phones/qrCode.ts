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
  const side = Math.round(shownSide * boardPixelRatio());
  canvas.width = canvas.height = side;
  canvas.style.width = canvas.style.height = `${shownSide}px`;
  const surface = canvas.getContext("2d")!;
  surface.fillStyle = "#ffffff";
  surface.fillRect(0, 0, side, side);

  // Whole pixels keep the edges sharp for the camera.
  const edge = (index: number) => Math.round((index * side) / size);
  surface.fillStyle = "#000000";
  for (const [row, modules] of data.entries()) {
    for (const [column, dark] of modules.entries()) {
      const [left, top] = [edge(column), edge(row)];
      if (dark) surface.fillRect(left, top, edge(column + 1) - left, edge(row + 1) - top);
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
