/*
 * Builds the content of the about sheet: icon, product name, version and build date, each worked
 * out when the function is called. It holds no state and only returns the description that a sheet
 * frame shows.
 */
import { appVersion } from "../../appVersion.ts";
import { buildStamp, formatBuildDate, text } from "../../language.ts";
import { appIcon } from "../../ui/appIcon.ts";
import { textButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import type { SheetContent } from "./sheet.ts";

export function aboutSheet(): SheetContent {
  return {
    title: "meeting.edge.about",
    kind: "about",
    body: [
      element("img", { src: appIcon, alt: "" }),
      element("strong", {}, "Orvanta"),
      element("p", {}, text("settings.about_version", appVersion())),
      element("p", {}, formatBuildDate(buildStamp)),
      // There is no update service to ask.
      textButton("settings.about_update_check", () => {}),
    ],
  };
}
