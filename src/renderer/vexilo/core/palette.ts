// The tool's colours, for what it paints on a canvas; the style sheets have them from ui/theme.css.

export const BLUE = "#1986c7";
export const RED = "#f0401e";
export const GREEN = "#5cc118";
export const ORANGE = "#fa8a12";
export const PAGE = "#f1f8fc";
export const LINE = "#c1d5e8";
