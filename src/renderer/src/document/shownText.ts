import { writingDirection } from "../language.ts";
import type { PageText, Point, RotatedBox } from "./document.ts";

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

/** The text in a wider box than it needs: where its lines begin, and in the middle of the height. */
const within = <Box extends RotatedBox>(text: Box, boxWidth: number): Box => {
  const spare = (boxWidth - text.width) / 2;
  return { ...text, centerX: text.centerX + (writingDirection() === "rtl" ? spare : -spare) };
};

/** The part of its box that the text fills. */
export function textArea(item: PageText): RotatedBox {
  if (!item.stretch) return item;
  const { width, height } = writtenSize(item);
  const scale = textScale(item);
  return within({ ...item, width: width * scale, height: height * scale }, item.width);
}

const placed = (text: PageText, { x, y }: Point): PageText => ({
  ...text,
  centerX: text.centerX * x,
  centerY: text.centerY * y,
});

/** The text on a board that is larger by that scale than the one that it was written on. */
export function shownText(written: PageText, scale: Point): PageText {
  const least = Math.min(scale.x, scale.y);
  // The sides of a turned text lie across the board's, so its box stays in proportion.
  const stretch = written.angleDegrees === 0 ? { x: scale.x, y: scale.y } : { x: least, y: least };
  return shownSize(placed(written, scale), stretch);
}

/** The text as it is kept; the scale leads back to the board that its page was written on. */
export function writtenText(shown: PageText, scale: Point): PageText {
  const written = writtenSize(placed(shown, scale));
  return shown.angleDegrees === 0 ? within(written, shown.width * scale.x) : written;
}
