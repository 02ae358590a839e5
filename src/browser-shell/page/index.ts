export { startPage } from "./page.ts";
export { startPreload } from "./preload.ts";
