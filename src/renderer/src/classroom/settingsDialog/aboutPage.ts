/*
 * Shows the app's icon and name with its version and build date. The elements are built once
 * without their texts, so apply has to run before the page shows and again after a change of
 * language.
 */
import { appVersion } from "../../appVersion.ts";
import { applyTexts, buildStamp, formatBuildDate, text } from "../../language.ts";
import { appIcon } from "../../ui/appIcon.ts";
import { element } from "../../ui/element.ts";
import "./aboutPage.css";
import type { SettingsPage } from "./settingsPage.ts";

export function createAboutPage(): SettingsPage {
  const icon = element("img", { src: appIcon });
  const version = element("p");
  const build = element("p");
  const root = element(
    "div",
    { class: "about-page" },
    icon,
    element("h3", { "data-text": "settings.about_app_name" }),
    version,
    build,
    element("p", { class: "settings-hint", "data-text": "settings.about_copyright" }),
  );

  return {
    root,
    apply() {
      applyTexts(root);
      icon.alt = text("settings.about_app_name");
      version.textContent = text("settings.about_version", appVersion());
      build.textContent = formatBuildDate(buildStamp);
      // An empty build date hides its paragraph, which would otherwise leave a gap.
      build.hidden = build.textContent === "";
    },
  };
}
