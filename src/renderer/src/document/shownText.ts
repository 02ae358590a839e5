import { writingDirection } from "../language.ts";
import type { PageText, Point, RotatedBox } from "./document.ts";
import { boxCorners, sizeFromAnchor } from "./rotatedBox.ts";

/*
 * A page that is fitted to a board of other proportions stretches what lies on it. Letters aren't stretched: a text is
 * shown smaller or larger as a whole, as far as its box has room, with the lines that it was written in.
 */

/** By how much the text is shown larger than it was written. */
export const textScale = ({ stretch }: { stretch?: Point | undefined }): number =>
  stretch ? Math.min(stretch.x, stretch.y) : 1;

/** The text in the size that it was written in, which its lines are laid out for; its centre stays. */
export function writtenSize(item: PageText): PageText {
  const { stretch, ...text } = item;
  if (!stretch) return item;
  return {
    ...text,
    width: text.width / stretch.x,
    height: text.height / stretch.y,
    fontSize: text.fontSize / textScale(item),
  };
}

/** The other way round. */
export function shownSize(written: PageText, stretch: Point | undefined): PageText {
  if (!stretch) return written;
  return {
    ...written,
    width: written.width * stretch.x,
    height: written.height * stretch.y,
    fontSize: written.fontSize * textScale({ stretch }),
    stretch,
  };
}

/** The sides of a turned text lie across the board's, so its box stays in proportion. */
export function stretchOf({ angleDegrees }: PageText, { x, y }: Point): Point {
  const least = Math.min(x, y);
  return angleDegrees === 0 ? { x, y } : { x: least, y: least };
}

/** The part of its box that the text fills: it begins where its lines begin. */
export function textArea(item: PageText): RotatedBox {
  if (!item.stretch) return item;
  const { width, height } = writtenSize(item);
  const scale = textScale(item);
  const [topLeft, topRight] = boxCorners(item);
  return writingDirection() === "rtl"
    ? sizeFromAnchor(item, "bl", topRight, width * scale, height * scale)
    : sizeFromAnchor(item, "br", topLeft, width * scale, height * scale);
}
