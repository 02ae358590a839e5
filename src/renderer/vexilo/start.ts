// The test window.

import { joinAdvanced } from "./advanced/join.ts";
import { joinAnalysis } from "./analysis/join.ts";
import { joinCalibration } from "./calibration/join.ts";
import { api } from "./core/api.ts";
import { hooks } from "./core/hooks.ts";
import { state } from "./core/state.ts";
import { applyTexts, onLanguageApplied } from "./core/texts.ts";
import { applyConnection } from "./device/connection.ts";
import { chooseFirstDevice } from "./device/picker.ts";
import { startDeviceSession } from "./device/session.ts";
import { openAbout } from "./dialogs/about.ts";
import { openDust } from "./dialogs/dust.ts";
import { openUsb } from "./dialogs/usbLog.ts";
import { joinDraw } from "./draw/join.ts";
import { joinFirmware } from "./firmware/join.ts";
import { joinHome } from "./home/join.ts";
import { joinHotkeys } from "./hotkeys/join.ts";
import { joinPen } from "./pen/join.ts";
import { joinSetup } from "./setup/join.ts";
import { createChrome } from "./shell/chrome.ts";
import type { Feature } from "./shell/feature.ts";
import { showTab } from "./shell/navigation.ts";
import { installShortcuts } from "./shell/shortcuts.ts";
import { joinSignal } from "./signal/join.ts";
import { joinMulti } from "./signal/multi.ts";
import { element } from "./ui/dom.ts";
import { startPage } from "./ui/startPage.ts";

await startPage();

const features: Feature[] = [
  // One line for each; they hear the hooks in this order.
  joinHome(),
  joinSignal(),
  joinHotkeys(),
  ...joinAdvanced(joinFirmware(), joinCalibration(), joinSetup(), joinAnalysis()),
  joinPen(),
  joinMulti(),
  joinDraw(),
  { openAbout, openDust, openUsb },
];

const main = element("main", { id: "main" });
for (const feature of features) {
  hooks.add(feature);
  const { tab } = feature;
  if (tab) main.append(element("section", { id: `page-${tab.name}`, class: "page" }, ...tab.content));
}
document.body.prepend(createChrome(), main);
applyTexts();
hooks.call("onStart");
showTab(state.tab);

window.addEventListener("resize", () => hooks.call("onResize"));
onLanguageApplied(() => {
  hooks.call("onLanguage");
  applyConnection();
});
api.onDrawClosed(() => hooks.call("onDrawClosed"));
installShortcuts(features);
startDeviceSession();
void chooseFirstDevice(new URLSearchParams(location.search));
