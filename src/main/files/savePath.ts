import type { SaveTarget } from "../../shared/files.ts";

export const isBoardFile = (path: string): boolean => /\.quillet$/i.test(path);
export const isPdfFile = (path: string): boolean => /\.pdf$/i.test(path);

/** What a name typed into the save dialog means: a PDF by its ending, anything else a board file. */
export function completeSavePath(chosen: string): SaveTarget {
  if (isPdfFile(chosen)) return { path: chosen, format: "pdf" };
  return { path: isBoardFile(chosen) ? chosen : `${chosen}.quillet`, format: "quillet" };
}
