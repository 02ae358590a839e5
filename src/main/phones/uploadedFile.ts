import { open } from "node:fs/promises";
import { extname, join } from "node:path";
import { fittingName } from "../files/fittingName.ts";
import { ensureFolder } from "../files/folders.ts";
import { removeWhenFree } from "../files/whenFree.ts";

/** Windows takes these for devices, whatever follows the first dot. */
const deviceName = /^(con|prn|aux|nul|com\d|lpt\d) *(\.|$)/i;

/** They turn letters around on the screen: behind one "fdp.exe" reads as "exe.pdf". */
const directionMarks = /\p{Bidi_Control}/gu;

function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** What follows the last dot of a longer text is no extension. */
const maxExtension = 32;

/** The name that a phone gave, as one that every system takes for a plain file of the folder. */
export function sanitizeFileName(given: string): string {
  const path = percentDecoded(given.trim()).replace(directionMarks, "");
  const last = path.split(/[/\\]/).findLast(Boolean) ?? "";
  const letters = Array.from(last, (letter) => (letter < " " || '<>:|?*"'.includes(letter) ? "_" : letter));
  const name = letters.slice(0, letters.findLastIndex((letter) => !/[.\s]/.test(letter)) + 1).join("");
  if (!name) return "file.bin";
  return deviceName.test(name) ? `_${name}` : name;
}

/** Saves under the name, or under "name (1)" and so on where that is taken, and answers which it was. */
export async function saveBeside(folder: string, name: string, bytes: Uint8Array): Promise<string> {
  await ensureFolder(folder);
  const extension = extname(name).length > maxExtension ? "" : extname(name);
  const stem = name.slice(0, name.length - extension.length);
  for (let number = 0; ; number++) {
    const free = fittingName(stem, (number === 0 ? "" : ` (${number})`) + extension);
    const path = join(folder, free);
    // Looking and creating are one step, so that two phones with the same name don't get the same file.
    const file = await open(path, "wx").catch((error: NodeJS.ErrnoException) => {
      if (error.code !== "EEXIST" && error.code !== "EISDIR") throw error;
    });
    if (!file) continue;
    try {
      await file.writeFile(bytes).finally(() => file.close());
      return free;
    } catch (error) {
      await removeWhenFree(path).catch(() => {});
      throw error;
    }
  }
}
