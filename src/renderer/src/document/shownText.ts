import { writingDirection } from "../language.ts";
import type { PageText, Point } from "./document.ts";

/*
 * A page that is fitted to a board of other proportions stretches what lies on it. Letters aren't stretched: a text is
 * shown smaller or larger as a whole, as far as there is room, with the lines that it was written in.
 */

/** The text in the size that it was written in, which its lines are laid out for; its centre stays. */
export function writtenSize(item: PageText): PageText {
  const { scale, ...text } = item;
  if (!scale) return item;
  return {
    ...text,
    width: text.width / scale,
    height: text.height / scale,
    fontSize: text.fontSize / scale,
  };
}

/** The other way round. */
export function shownSize(written: PageText, scale: number | undefined): PageText {
  if (!scale) return written;
  return {
    ...written,
    width: written.width * scale,
    height: written.height * scale,
    fontSize: written.fontSize * scale,
    scale,
  };
}

/** The resized text on a board that is larger by that scale: its lines begin where they began. */
function placed(text: PageText, resized: PageText, { x, y }: Point): PageText {
  // The sides of a turned text lie across the board's.
  const upright = text.angleDegrees === 0 ? 0.5 : 0;
  const start = writingDirection() === "rtl" ? upright : -upright;
  return {
    ...resized,
    centerX: (text.centerX + start * text.width) * x - start * resized.width,
    centerY: (text.centerY - upright * text.height) * y + upright * resized.height,
  };
}

/** The text on a board that is larger by that scale than the one that it was written on. */
export const shownText = (written: PageText, scale: Point): PageText =>
  placed(written, shownSize(written, Math.min(scale.x, scale.y)), scale);

/** The text as it is kept; the scale leads back to the board that its page was written on. */
export const writtenText = (shown: PageText, scale: Point): PageText =>
  placed(shown, writtenSize(shown), scale);
