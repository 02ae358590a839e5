/*
 * Builds the settings dialog from a row of tabs and one page for each tab, of which one shows at a
 * time. A click on a tab goes through `select`, which swaps the pages and tells the chosen one
 * that it shows. Accepting collects the patch of the general page and hands it to the host to
 * persist, while the layout and devices pages get the host and the roster themselves. The layout
 * page is stopped by accepting and by dismissing alike.
 */
import type { AppConfig } from "../../../../shared/config.ts";
import type { MessageKey } from "../../language.ts";
import { createChoice } from "../../ui/controls.ts";
import { createDialog } from "../../ui/dialog.ts";
import type { BoardRoster } from "../../writingBoards/roster.ts";
import type { Panel } from "../panels.ts";
import type { BoardSettings } from "../settings.ts";
import type { HidHost } from "../writingBoards/hidHost.ts";
import { createAboutPage } from "./aboutPage.ts";
import { createDevicesPage } from "./devicesPage.ts";
import { createGeneralPage } from "./generalPage.ts";
import { createLayoutPage } from "./layoutPage.ts";
import type { SettingsPage } from "./settingsPage.ts";
import "./settingsPanel.css";

interface SettingsPanelHost extends Pick<HidHost, "armDetect" | "disarmDetect"> {
  settings: BoardSettings;
  roster: BoardRoster;
  persist(patch: Partial<AppConfig>): void;
  /** The language may be another one. */
  onLanguage(): void;
  /** The two sides of the screen have changed places. */
  onLayout2CrossProject(): void;
}

export interface SettingsPanel extends Panel {
  open(): void;
  apply(): void;
}

const tabs = [
  ["general", "settings.tab_general"],
  ["layout", "settings.tab_interconnect_layout"],
  ["devices", "settings.tab_device_info"],
  ["about", "settings.tab_about"],
] as const satisfies readonly (readonly [string, MessageKey])[];

type Tab = (typeof tabs)[number][0];

/** The software settings. What is general takes effect by OK; the boards follow their pages at once. */
export function createSettingsPanel(host: SettingsPanelHost): SettingsPanel {
  const general = createGeneralPage(host.settings);
  const layout = createLayoutPage(host);
  // The record is keyed by `Tab`, so a new entry in `tabs` does not compile until it has a page
  // here.
  const pages: Record<Tab, SettingsPage> = {
    general,
    layout,
    devices: createDevicesPage(host.roster),
    about: createAboutPage(),
  };

  function select(chosen: Tab): void {
    for (const [tab] of tabs) pages[tab].root.hidden = tab !== chosen;
    pages[chosen].show?.();
  }

  // Refills hidden pages too, so changing tabs needs no refill. It can name `dialog` ahead of its
  // declaration because it first runs after the panel has been returned.
  function apply(): void {
    dialog.apply();
    for (const [tab] of tabs) pages[tab].apply();
  }

  const dialog = createDialog({
    id: "settings-backdrop",
    title: "menu.software_settings",
    width: 876,
    height: 624,
    accept() {
      layout.stop();
      host.persist(general.commit());
      host.onLanguage();
    },
    dismiss: layout.stop,
  });
  const tabRow = createChoice(tabs);
  // Unlike "change", this also comes for the tab that shows already, which then looks for boards anew.
  tabRow.root.addEventListener("click", ({ target }) => {
    // A click on a label arrives once for the label and again for its input. Only the second
    // passes, and by then the value is the new one.
    if (target instanceof HTMLInputElement) select(tabRow.value);
  });
  dialog.box.id = "settings-panel";
  dialog.body.classList.add("settings-body");
  dialog.body.append(tabRow.root, ...tabs.map(([tab]) => pages[tab].root));
  for (const [tab] of tabs) {
    pages[tab].root.classList.add("settings-page");
    // Set directly and not through `select`, which would call `show` while the panel is still
    // being built.
    pages[tab].root.hidden = tab !== tabRow.value;
  }

  return {
    open() {
      // Values that were changed but not accepted last time are replaced here.
      general.apply();
      dialog.open();
    },
    close: dialog.dismiss,
    isOpen: dialog.isOpen,
    apply,
  };
}
