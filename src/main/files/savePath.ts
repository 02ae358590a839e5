import { basename } from "node:path";
import type { SaveTarget } from "../../shared/files.ts";
import { fittingName } from "./fittingName.ts";

export const isBoardFile = (path: string): boolean => /\.quillet$/i.test(path);
export const isPdfFile = (path: string): boolean => /\.pdf$/i.test(path);

/** What a name typed into the save dialog means: a PDF by its ending, anything else a board file. */
export function completeSavePath(chosen: string): SaveTarget {
  const name = basename(chosen);
  const [typed = ""] = /\.(pdf|quillet)$/i.exec(name) ?? [];
  const folder = chosen.slice(0, chosen.length - name.length);
  return {
    path: folder + fittingName(name.slice(0, name.length - typed.length), typed || ".quillet"),
    format: isPdfFile(chosen) ? "pdf" : "quillet",
  };
}
