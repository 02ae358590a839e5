/*
 * The panels of the classroom board and which of them make room for which.
 *   panels.add("penMenu", penMenu);
 *   panels.makeRoomFor("moreMenu");   // before a panel opens
 *   panels.closeUnpinned();           // before work that leaves pinned panels alone
 */

export interface Panel {
  /** Closes it whatever its state: pinned flyouts too, and a dialog takes back what it previewed. */
  close(): void;
  isOpen(): boolean;
  /** Missing where there is no pin. */
  isPinned?(): boolean;
}

export type PanelName =
  | "boardMenu"
  | "moreMenu"
  | "penMenu"
  | "eraserMenu"
  | "pagePreview"
  | "shapePicker"
  | "instrumentPicker"
  | "timer"
  | "settings"
  | "background"
  | "touchThreshold";

/** What may stay open beside the panel that opens; everything else closes. */
const staysBeside: Partial<Record<PanelName, readonly PanelName[]>> = {
  boardMenu: ["timer", "pagePreview"],
  moreMenu: ["timer"],
  pagePreview: ["timer"],
  settings: ["timer", "pagePreview"],
  background: ["timer", "pagePreview"],
  touchThreshold: ["timer", "pagePreview"],
};

export interface Panels {
  add(name: PanelName, panel: Panel): void;
  makeRoomFor(opening: PanelName): void;
  /** Everything but a running timer, before file work, the desktop and quitting. */
  closeAll(): void;
  /** The same, but pinned panels stay. */
  closeUnpinned(): void;
}

export function createPanels(): Panels {
  const panels = new Map<PanelName, Panel>();

  function close(stays: (name: PanelName, panel: Panel) => boolean): void {
    for (const [name, panel] of panels) {
      if (panel.isOpen() && !stays(name, panel)) panel.close();
    }
  }

  return {
    add: (name, panel) => panels.set(name, panel),
    makeRoomFor: (opening) =>
      close((name) => name === opening || (staysBeside[opening]?.includes(name) ?? false)),
    closeAll: () => close((name) => name === "timer"),
    closeUnpinned: () => close((name, panel) => name === "timer" || (panel.isPinned?.() ?? false)),
  };
}
