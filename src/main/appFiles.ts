import { isAbsolute, join, relative } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";

// The host's bundle lies in out/main.
const root = join(import.meta.dirname, "../..");

const pageFolder = join(root, "out/renderer");
export const preloadFile = (name: string): string => join(root, "out/preload", `${name}.cjs`);
export const devFlagsFile = join(root, "out/vexilo-dev-flags.json");
export const resourceFile = (name: string): string => join(root, "resources", name);

export function pageAddress(page: string, query: Record<string, string> = {}): string {
  const address = pathToFileURL(join(pageFolder, `${page}.html`));
  address.search = new URLSearchParams(query).toString();
  return address.href;
}

export function isOwnPage(address: string): boolean {
  try {
    // Chromium may write the letter of a Windows drive in another case, which this overlooks.
    const inside = relative(pageFolder, fileURLToPath(address));
    return !inside.startsWith("..") && !isAbsolute(inside);
  } catch {
    return false;
  }
}
