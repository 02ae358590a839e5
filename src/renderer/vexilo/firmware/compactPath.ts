import { clamp } from "../../../shared/clamp.ts";

const PATH_ELLIPSIS = "…";

type Fits = (text: string) => boolean;

/** As much of the beginning as fits before the ellipsis and the tail; null when even none is too much. */
function longestBefore(head: string, tail: string, fits: Fits): string | null {
  const characters = [...head];
  let best: string | null = null;
  for (let low = 0, high = characters.length; low <= high; ) {
    const middle = Math.floor((low + high) / 2);
    const text = characters.slice(0, middle).join("") + PATH_ELLIPSIS + tail;
    if (fits(text)) [best, low] = [text, middle + 1];
    else high = middle - 1;
  }
  return best;
}

/** Shortens a path in its middle, and keeps the file's name whole for as long as there is room for that. */
export function compactPathText(path: string, fits: Fits): string {
  if (fits(path)) return path;
  const cut = Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\"));
  const withName = cut >= 0 && longestBefore(path.slice(0, cut), path.slice(cut), fits);
  if (withName) return withName;
  const name = [...(path.slice(cut + 1) || path)];
  return longestBefore(path, name.slice(-clamp(name.length, 4, 16)).join(""), fits) ?? PATH_ELLIPSIS;
}
