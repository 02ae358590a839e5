// Collects the glyphs that the pages use from the Fluent icon set into one module.
// To add one, name it here and run: node scripts/glyphs.mjs
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./setup.mjs";

/** Our key, mostly the command it stands for, and the name in the set. */
const glyphs = {
  ai: "sparkle",
  aiModel: "sparkle",
  autofitWidth: "auto_fit_width",
  boardSettings: "whiteboard",
  book: "book_open",
  bringToFront: "position_to_front",
  calculator: "calculator",
  check: "checkmark",
  chevronDoubleLeft: "chevron_double_left",
  chevronDoubleRight: "chevron_double_right",
  chevronDown: "chevron_down",
  chevronRight: "chevron_right",
  color: "color",
  colorDot: "circle_20_filled",
  copy: "copy",
  curtain: "panel_top_expand",
  delete: "delete",
  desktop: "desktop",
  dismiss: "dismiss",
  eraser: "eraser",
  exit: "sign_out",
  fullscreen: "full_screen_maximize",
  highlighter: "highlight",
  image: "image",
  info: "info",
  laptop: "laptop",
  laser: "laser_tool",
  lockClosed: "lock_closed",
  magnifier: "zoom_in",
  menu: "navigation",
  mirror: "arrow_swap",
  more: "more_horizontal",
  move: "arrow_move",
  newPage: "slide_add",
  nextPage: "chevron_right",
  open: "folder_open",
  pagePreview: "slide_multiple",
  pause: "pause",
  pen: "pen",
  personCircle: "person_circle",
  pin: "pin",
  play: "play",
  prevPage: "chevron_left",
  record: "record",
  redo: "arrow_redo",
  reset: "arrow_counterclockwise",
  rotateClockwise: "arrow_clockwise",
  ruler: "ruler",
  save: "save",
  select: "lasso",
  shapes: "shapes",
  share: "share",
  signature: "signature",
  softwareSettings: "settings",
  spotlight: "flashlight",
  subBoard: "panel_separate_window",
  sync: "arrow_sync",
  tabletLaptop: "tablet_laptop",
  text: "text_t",
  timer: "timer",
  translate: "translate",
  trash: "delete",
  undo: "arrow_undo",
  upload: "arrow_upload",
  warning: "warning",
  windowMultiple: "window_multiple",
  zoomIn: "zoom_in",
};

const folder = join(root, "node_modules/@fluentui/svg-icons/icons");

function pathOf(name) {
  const file = name.includes("_20_") ? name : `${name}_20_regular`;
  const paths = readFileSync(join(folder, `${file}.svg`), "utf8").match(/(?<= d=")[^"]+/g);
  // The starting point keeps a relative first move of a later path where it was.
  return paths.join("M0 0");
}

const lines = Object.entries(glyphs).map(([key, name]) => `  ${key}: "${pathOf(name)}",\n`);
writeFileSync(
  join(root, "src/renderer/src/ui/glyphs.ts"),
  `// Written by scripts/glyphs.mjs; the drawings are Fluent UI System Icons (MIT).

/** Path data of each glyph in a box of 20 by 20. */
export const glyphs = {
${lines.join("")}};
`,
);
