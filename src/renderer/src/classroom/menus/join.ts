/*
 * Creates the toolbar's menus and ties them to the page. A choice in a menu has already changed
 * the shared settings when it is reported here; this code then saves the changed field, restyles
 * the laser and keeps the other menus in step. Page events for language, ink, background and
 * mirroring go the other way, into the menus.
 */
import type { CommandName } from "../commands.ts";
import type { ClassroomPage } from "../feature.ts";
import { inkFields } from "../settings.ts";
import { createBoardMenu } from "./boardMenu.ts";
import { createEraserMenu } from "./eraserMenu.ts";
import { createMoreMenu } from "./moreMenu.ts";
import { createPenMenu } from "./penMenu.ts";

export type Menus = ReturnType<typeof joinMenus>;

const toolbarButton = (name: CommandName) => document.querySelector(`#toolbar [data-command="${name}"]`)!;

/** The four menus that open from the toolbar. */
export function joinMenus(page: ClassroomPage) {
  const { api, settings, persist, run, panels } = page;
  const { laser } = page.surface;
  const styleLaser = () => laser.setStyle(settings.laserColor, settings.laserSize);

  const penMenu = createPenMenu(settings, (kind) => {
    page.takeUp();
    // A tool change also wipes what the laser has drawn; a new size or colour leaves it standing.
    if (kind === "tool") {
      laser.clear();
      persist({ inkTool: settings.inkTool });
    } else {
      // Size and colour are kept per ink, so the name of the field to save depends on the ink in
      // use.
      const field = inkFields(settings)[kind];
      persist({ [field]: settings[field] });
    }
    styleLaser();
  });
  const boardMenu = createBoardMenu({
    run,
    boardColor: () => settings.boardColor,
    settings,
    // The pen menu shows or hides its slots by the dual pen setting, so it repaints after each
    // change made here.
    persist(patch) {
      persist(patch);
      penMenu.sync();
    },
    ai: { catalog: api.aiCatalog, select: api.aiSelect, openCustom: () => run("aiModel") },
  });
  const moreMenu = createMoreMenu(run);
  const eraserMenu = createEraserMenu(() => run("clearPage"));

  // Gives the laser its stored style at the start, before any choice is made.
  styleLaser();
  page.add({
    commands: {
      menu() {
        panels.makeRoomFor("boardMenu");
        boardMenu.toggle(toolbarButton("menu"));
      },
      more() {
        // While the shapes are on offer the button stands for them.
        if (panels.close("shapePicker")) {
          panels.close("shapeDrag");
          return;
        }
        panels.makeRoomFor("moreMenu");
        moreMenu.toggle(toolbarButton("more"));
      },
    },
    panels: { boardMenu, moreMenu, penMenu, eraserMenu },
    onLanguage() {
      boardMenu.apply();
      moreMenu.apply();
    },
    onInkChanged: penMenu.sync,
    onBackground() {
      boardMenu.apply();
      penMenu.sync();
    },
    onMirror: boardMenu.setMirrored,
  });
  return { penMenu, eraserMenu, moreMenu };
}
