/*
 * Fills the classroom splash with faint blue icons and puts the app's icon and version on it.
 */
import "./classroomSplash.css";
import { text } from "./language.ts";
import { fillSplash } from "./splash.ts";
import { appIcon } from "./ui/appIcon.ts";

const blue = (opacity: number) => `rgb(0 103 192 / ${opacity})`;

/**
 * fillSplash also answers the version, so the brand icon and the version text wait until it is
 * done.
 */
const version = await fillSplash([
  ["pen", 97, 114, 42, blue(0.28)],
  ["eraser", 518, 92, 36, blue(0.21)],
  ["image", 306, 64, 28, blue(0.24)],
  ["pagePreview", 520, 268, 32, blue(0.19)],
  ["shapes", 88, 254, 30, blue(0.21)],
  ["chevronDown", 228, 284, 38, blue(0.31)],
]);
document.querySelector(".brand-icon")?.setAttribute("src", appIcon);
document.querySelector(".version")?.append(text("settings.about_version", version));
