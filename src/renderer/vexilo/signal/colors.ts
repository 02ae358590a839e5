export const RGB_VALUE = "#1986c7";
export const RGB_RED = "#f0401e";
export const RGB_POWER = "#5cc118";
export const RGB_STANDARD = "#fa8a12";
export const RGB_FLUCT = "#a349a4";
export const RGB_BLACK = "#212121";
export const RGB_WHITE = "#f1f8fc";
export const RGB_PASS = "#0b6412";
export const RGB_NG = "#f0401e";
export const RGB_NG_MARK = "#f00606";
/** A caption that tells no voltage, and every caption between tests. */
export const RGB_CAPTION = "#fa8a12";
