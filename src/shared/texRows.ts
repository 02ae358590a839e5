/**
 * What may follow the two backslashes that end a row of TeX: how far below them the next one begins. Any other bracket is
 * the next row's own, like an interval or a concentration.
 */
export const rowDistance = String.raw`(?:\*?\s*\[\s*(?:[-+]\s*)?(?:\d+(?:\.\d*)?|\.\d+)\s*(?:em|ex|mu|p[tcx]|bp|[cm]m|in)\s*\])?`;

/** Without the marks at which rows align. Where only they part two words, a blank does. */
export const unaligned = (rows: string): string =>
  rows.replace(/(?<=[\w}])&(?=\\*\w)/g, " ").replace(/(?<!\\)&/g, "");
