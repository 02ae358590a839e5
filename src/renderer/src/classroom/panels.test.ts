/*
 * Checks which panels close when another opens or when room is needed. `openAll` registers panels
 * whose open state lives in one set; closing deletes from it, and `left` lists the rest in the
 * order of `names`.
 */
import { expect, it } from "vitest";
import { createPanels, type PanelName } from "./panels.ts";

const names = ["boardMenu", "penMenu", "shapePicker", "pagePreview", "timer", "background"] as const;

function openAll(pinned: PanelName[] = []) {
  const open = new Set<PanelName>(names);
  const panels = createPanels();
  for (const name of names) {
    panels.add(name, {
      isOpen: () => open.has(name),
      isPinned: () => pinned.includes(name),
      close: () => open.delete(name),
    });
  }
  return { panels, left: () => [...open] };
}

it("closes everything that would be in the way of the panel that opens, pinned or not", () => {
  const menu = openAll(["penMenu"]);
  menu.panels.makeRoomFor("boardMenu");
  // Pins don't count here: "penMenu" goes although pinned, while the other two are listed as
  // staying beside "boardMenu".
  expect(menu.left()).toEqual(["boardMenu", "pagePreview", "timer"]);
  const shapes = openAll();
  shapes.panels.makeRoomFor("shapePicker");
  expect(shapes.left()).toEqual(["shapePicker"]);
});

it("leaves pinned panels, dialogs and the timer alone unless everything must go", () => {
  const { panels, left } = openAll(["penMenu"]);
  panels.closeUnpinned();
  expect(left()).toEqual(["penMenu", "timer", "background"]);
  panels.closeAll();
  // The second call starts from what the first one left, and takes the pinned menu and the dialog
  // too.
  expect(left()).toEqual(["timer"]);
});
