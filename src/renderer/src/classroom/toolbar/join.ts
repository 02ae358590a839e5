/*
 * Connects the toolbar and the floating menu to the classroom page and keeps the user's choice
 * between them. Both read the same tool and shape state, and the floating menu runs its commands
 * through the toolbar. Repaints follow the same path: a tool change paints the toolbar, whose
 * `onPainted` is the floating menu's `paint`.
 */
import { applyTexts } from "../../language.ts";
import type { ClassroomPage } from "../feature.ts";
import type { Menus } from "../menus/join.ts";
import { createBloom } from "./bloom.ts";
import { createDock } from "./dock.ts";
import { applyToolbarMirror, bindToolbar } from "./toolbar.ts";

const part = (id: string) => document.getElementById(id)!;

/** The toolbar and the floating tool menu, of which one shows. */
export function joinToolbar(page: ClassroomPage, { penMenu, eraserMenu }: Menus): void {
  const { settings, doc, panels, tool } = page;
  const root = part("toolbar");
  const toggles = [part("bloom-left"), part("bloom-right")];
  const shaping = () => page.takers.shape?.active() ?? false;

  // Commits the text being edited and closes unpinned panels before the layout changes around
  // them.
  function makeRoom() {
    page.surface.texts.commit();
    panels.closeUnpinned();
  }
  function mirror() {
    applyToolbarMirror(root, settings.toolbarMirrored);
    page.tell("onMirror", settings.toolbarMirrored);
  }

  const bloom = createBloom({
    tool,
    shaping,
    // `toolbar` is declared further down and needs `bloom` itself, so it is looked up at the time
    // of the call; reading it here directly would throw.
    activate: (name, anchor) => toolbar.activate(name, anchor),
    dismissFlyouts: panels.closeToolMenus,
  });
  const toolbar = bindToolbar(root, {
    board: page.surface.canvas,
    run: page.run,
    tool,
    shaping,
    penMenu,
    eraserMenu,
    panels,
    onMirror() {
      makeRoom();
      settings.toolbarMirrored = !settings.toolbarMirrored;
      mirror();
      page.persist({ toolbarMirrored: settings.toolbarMirrored });
    },
    onNudge: bloom.nudge,
    onPainted: bloom.paint,
  });
  for (const toggle of toggles) {
    toggle.addEventListener("click", () => {
      makeRoom();
      bloom.setOpen(!bloom.isOpen(), true);
      // Read after `setOpen`, so the setting names what is now showing, and the next start brings
      // back the same one.
      settings.bloomStartup = bloom.isOpen() ? "bloom" : "classic";
      page.persist({ bloomStartup: settings.bloomStartup });
    });
  }

  page.add({
    onStarted: () => bloom.setOpen(settings.bloomStartup === "bloom", false),
    onLanguage() {
      // The toggles and the floating menu lie beside the toolbar.
      applyTexts(document);
      mirror();
      bloom.paint();
    },
    beforeResize: createDock([root, ...toggles]),
    onToolChanged: toolbar.paint,
    onPagesChanged() {
      // `pageIndex` counts from zero: index 0 of 3 pages reads "1 / 3".
      part("page-label").textContent = `${doc.pageIndex + 1} / ${doc.pages.length}`;
    },
  });
}
