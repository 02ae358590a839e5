import { clamp } from "../../../shared/clamp.ts";
import { decodeBeside } from "./decodeBeside.ts";
import type { BoardDocument, BoardPage, PageImage, Point, RotatedBox } from "./document.ts";
import { createImageCache } from "./imageCache.ts";
import { currentPage } from "./pages.ts";
import { isVisibleBox, radians, scaleBox } from "./rotatedBox.ts";
import type { Surface } from "./zoom.ts";

/** The smallest side that scaling leaves a picture, in dip. */
export const minSide = 24;
/** Bounds of one scaling gesture. */
export const minScale = 0.05;
export const maxScale = 50;

const cache = createImageCache<ImageBitmap>({
  decode: decodeBeside,
  maxBytes: 256 * 2 ** 20,
  mostBytes: 2 * 2 ** 30,
  now: () => performance.now(),
});

/** Calls the listener whenever a picture is ready that an earlier paint had to leave out. */
export const whenPageImagesReady = cache.subscribe;

function picturesOf(page: BoardPage): string[] {
  const images = page.images.filter(isVisibleBox).map(({ pngBase64 }) => pngBase64);
  return [...images, page.backgroundImage ?? ""].filter((data) => data !== "");
}

let releaseView = () => {};

/** The pictures of the page in view stay decoded; the ones of the page before may go. */
export function keepPagePictures(page: BoardPage): void {
  const release = cache.hold(picturesOf(page));
  releaseView();
  releaseView = release;
}

/** Gets the slides ready that a turn from this page may show: the ones beside it, and small copies of all others. */
export function expectTurns({ pages, pageIndex }: BoardDocument): void {
  const slides = (some: readonly (BoardPage | undefined)[]) =>
    some.flatMap((page) => page?.backgroundImage || []);
  const nearestFirst = [...pages.slice(pageIndex), ...pages.slice(0, pageIndex).reverse()];
  cache.expect(slides([pages[pageIndex + 1], pages[pageIndex - 1]]), slides(nearestFirst));
}

/** Waits for the page's pictures and keeps them while the work runs. */
export async function withPagePictures<Result>(page: BoardPage, work: () => Result): Promise<Result> {
  const pictures = picturesOf(page);
  const release = cache.hold(pictures);
  try {
    await cache.load(pictures);
    return work();
  } finally {
    release();
  }
}

/** Before another document is shown: until its slide is decoded the board would look empty. */
export function decodeView(document: BoardDocument): Promise<void> {
  return withPagePictures(currentPage(document), () => {});
}

/** The page's background picture in full; none while it is being decoded. */
export function pageBackground(page: BoardPage): ImageBitmap | undefined {
  return page.backgroundImage ? cache.get(page.backgroundImage, Infinity) : undefined;
}

/** Takes over a background picture that is decoded already, so that its first paint need not wait. */
export function rememberPageBackground(picture: string, decoded: ImageBitmap): void {
  cache.remember(picture, decoded);
}

/** Stretches a picture over the box; one that is being decoded is left out. */
function drawPicture(
  surface: Surface,
  data: string,
  x: number,
  y: number,
  width: number,
  height: number,
): void {
  const { a, b } = surface.getTransform();
  const picture = cache.get(data, Math.max(width, height) * Math.hypot(a, b));
  if (picture) surface.drawImage(picture, x, y, width, height);
}

export function drawPageBackground(
  surface: Surface,
  picture: string | undefined,
  width: number,
  height: number,
): void {
  if (picture && width >= 1 && height >= 1) drawPicture(surface, picture, 0, 0, width, height);
}

/** Draws the pictures from the lowest to the highest. */
export function drawPageImages(surface: Surface, images: readonly PageImage[]): void {
  const shown = images.filter((image) => isVisibleBox(image) && image.pngBase64 !== "");
  for (const image of shown.sort((a, b) => a.zIndex - b.zIndex)) {
    const { width, height } = image;
    surface.save();
    surface.translate(image.centerX, image.centerY);
    surface.rotate(radians(image.angleDegrees));
    drawPicture(surface, image.pngBase64, -width / 2, -height / 2, width, height);
    surface.restore();
  }
}

/** The pictures anew, scaled about the anchor from what they were when the gesture began. */
export function scaleImages(start: readonly PageImage[], scale: number, anchor: Point): PageImage[] {
  const least = start.reduce(
    (floor, { width, height }) =>
      Math.max(floor, minSide / Math.max(0.01, width), minSide / Math.max(0.01, height)),
    minScale,
  );
  const factor = clamp(scale, least, maxScale);
  return start.map((image) => scaleBox(image, factor, anchor));
}

/** A picture for about this place. Its corner lies on a whole pixel, since small print is blurred between two. */
export function newImage(
  pngBase64: string,
  { centerX, centerY, width, height }: Omit<RotatedBox, "angleDegrees">,
  zIndex: number,
): PageImage {
  return {
    id: crypto.randomUUID(),
    pngBase64,
    centerX: Math.round(centerX - width / 2) + width / 2,
    centerY: Math.round(centerY - height / 2) + height / 2,
    width,
    height,
    angleDegrees: 0,
    zIndex,
    aboveInk: false,
  };
}

export function clonePageImage(image: PageImage, dx = 0, dy = 0): PageImage {
  return { ...image, id: crypto.randomUUID(), centerX: image.centerX + dx, centerY: image.centerY + dy };
}
