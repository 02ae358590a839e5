import { isAbsolute, join, relative } from "node:path";
import { fileURLToPath } from "node:url";

// The host's bundle lies in out/main.
const root = join(import.meta.dirname, "../..");

const pageFolder = join(root, "out/renderer");
export const pageFile = (page: string): string => join(pageFolder, `${page}.html`);
export const preloadFile = (name: string): string => join(root, "out/preload", `${name}.cjs`);
export const resourceFile = (name: string): string => join(root, "resources", name);

export function isOwnPage(address: string): boolean {
  try {
    // Chromium may write the letter of a Windows drive in another case, which this overlooks.
    const inside = relative(pageFolder, fileURLToPath(address));
    return !inside.startsWith("..") && !isAbsolute(inside);
  } catch {
    return false;
  }
}
