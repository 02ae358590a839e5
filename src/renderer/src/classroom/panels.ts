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
  /** The outline under a hand, which gives way like a pinned panel. */
  | "shapeDrag"
  | "instrumentPicker"
  | "timer"
  | "ai"
  | "settings"
  | "background"
  | "touchThreshold";

/** They belong to a tool, and close with the next press on any other button of the toolbar. */
const toolMenus: readonly PanelName[] = ["penMenu", "eraserMenu"];

/** They hold what somebody has not confirmed yet, and a board's key may come at any time. */
const dialogs: readonly PanelName[] = ["settings", "background", "touchThreshold"];

/** What may stay open beside the panel that opens; everything else closes. */
const staysBeside: Partial<Record<PanelName, readonly PanelName[]>> = {
  boardMenu: ["timer", "pagePreview"],
  moreMenu: ["timer", "shapeDrag"],
  shapePicker: ["shapeDrag"],
  pagePreview: ["timer"],
  settings: ["timer", "pagePreview"],
  background: ["timer", "pagePreview"],
  touchThreshold: ["timer", "pagePreview"],
};

export interface Panels {
  add(name: PanelName, panel: Panel): void;
  makeRoomFor(opening: PanelName): void;
  /** Tells whether it was open. */
  close(name: PanelName): boolean;
  /** Everything but a running timer, before the desktop; before file work and quitting another one may stay too. */
  closeAll(stays?: PanelName): void;
  /** The same, but pinned panels and dialogs stay. */
  closeUnpinned(): void;
  /** The menus of pen and eraser but for a pinned one and the one that opens; tells whether any was open. */
  closeToolMenus(opening?: PanelName): boolean;
}

export function createPanels(): Panels {
  const panels = new Map<PanelName, Panel>();

  function close(stays: (name: PanelName, panel: Panel) => boolean): boolean {
    const closing = [...panels].filter(([name, panel]) => panel.isOpen() && !stays(name, panel));
    for (const [, panel] of closing) panel.close();
    return closing.length > 0;
  }

  const isPinned = (panel: Panel) => panel.isPinned?.() ?? false;

  return {
    add: (name, panel) => panels.set(name, panel),
    makeRoomFor(opening) {
      close((name) => name === opening || (staysBeside[opening]?.includes(name) ?? false));
    },
    close: (closing) => close((name) => name !== closing),
    closeAll(stays) {
      close((name) => name === "timer" || name === stays);
    },
    closeUnpinned() {
      close((name, panel) => name === "timer" || dialogs.includes(name) || isPinned(panel));
    },
    closeToolMenus: (opening) =>
      close((name, panel) => !toolMenus.includes(name) || name === opening || isPinned(panel)),
  };
}
