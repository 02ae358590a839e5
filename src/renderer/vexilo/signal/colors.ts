import { BLUE, GREEN, ORANGE, PAGE, RED } from "../core/palette.ts";

export const RGB_VALUE = BLUE;
export const RGB_RED = RED;
export const RGB_POWER = GREEN;
export const RGB_STANDARD = ORANGE;
export const RGB_FLUCT = "#a349a4";
export const RGB_BLACK = "#212121";
export const RGB_WHITE = PAGE;
export const RGB_PASS = "#0b6412";
export const RGB_NG = RED;
export const RGB_NG_MARK = "#f00606";
/** A caption that tells no voltage, and every caption between tests. */
export const RGB_CAPTION = ORANGE;
