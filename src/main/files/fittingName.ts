const longest = 255;
/** Windows counts letters, other systems bytes: of Chinese ones a name holds 85 there. */
const lengthOf = (name: string) => (process.platform === "win32" ? name.length : Buffer.byteLength(name));

/** A file's name of stem and ending, with as much of the stem as the system takes. */
export function fittingName(stem: string, ending: string): string {
  if (lengthOf(stem + ending) <= longest) return stem + ending;
  const letters = Array.from(stem).slice(0, longest);
  while (letters.length > 0 && lengthOf(letters.join("") + ending) > longest) letters.pop();
  // Windows drops dots and blanks at the end of a name.
  return letters.join("").replace(/[.\s]+$/, "") + ending;
}
