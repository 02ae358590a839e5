import { join } from "node:path";

// The host's bundle lies in out/main.
const root = join(import.meta.dirname, "../..");

export const pageFolder = join(root, "out/renderer");
export const pageFile = (page: string): string => join(pageFolder, `${page}.html`);
export const preloadFile = (name: string): string => join(root, "out/preload", `${name}.cjs`);
export const resourceFile = (name: string): string => join(root, "resources", name);
