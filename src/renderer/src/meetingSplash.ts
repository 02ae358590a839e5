/*
 * Dresses the splash page: `fillSplash` sets the language, places the icons and answers the
 * version, which is shown once the pictures have their addresses.
 */
import "./meetingSplash.css";
import { fillSplash } from "./splash.ts";

const dark = "#4f8591";
const light = "#7fafb9";

const version = await fillSplash([
  ["pen", 64, 118, 42, dark],
  ["personCircle", 72, 250, 32, dark],
  ["share", 210, 286, 34, light],
  ["pagePreview", 292, 40, 28, dark],
  ["laptop", 500, 86, 36, light],
  ["pen", 508, 252, 32, light],
]);
// Resolved against this module's address, not the page's.
document
  .querySelector(".brand-icon")
  ?.setAttribute("src", new URL("../../../resources/orvanta.svg", import.meta.url).href);
document
  .querySelector("#wordmark")
  ?.setAttribute("src", new URL("../../../resources/orvanta-wordmark.svg", import.meta.url).href);
document.querySelector("#version")?.append(version);
