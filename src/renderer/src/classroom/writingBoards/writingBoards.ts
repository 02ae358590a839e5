import type { BoardRoster } from "../../writingBoards/roster.ts";
import { noAiSnip } from "../laterTools.ts";
import type { BoardSettings } from "../settings.ts";
import type { Surface } from "../surface.ts";
import { createHidChrome, type HidChrome } from "./hidChrome.ts";
import { createHidHost, type HidHost } from "./hidHost.ts";
import { createHidShortcuts, type HidShortcutsHost } from "./hidShortcuts.ts";
import { createHidZoom, type HidZoom } from "./hidZoom.ts";

type Keys = Pick<
  HidShortcutsHost,
  "run" | "setPen" | "collected" | "warnMaxPages" | "leaveDesktop" | "aiShortcut" | "showWritingPage"
>;

export interface WritingBoardsHost extends Keys {
  surface: Surface;
  roster: BoardRoster;
  settings: BoardSettings;
  updateLabel(): void;
}

/** The boards on the wall: what is written and erased on them, their status, their zoom and their keys. */
export interface WritingBoards extends Pick<HidHost, "armDetect" | "disarmDetect"> {
  chrome: HidChrome;
  zoom: HidZoom;
}

export function createWritingBoards(host: WritingBoardsHost): WritingBoards {
  const { surface, roster, settings, updateLabel, showWritingPage } = host;
  const { doc, history, canvas, ink, view, selection } = surface;
  const place = { roster, canvas, settings };

  const zoom = createHidZoom({ ...place, changed: () => chrome.refresh(), repaint: surface.repaint });
  const input = createHidHost({
    ...place,
    ink,
    doc,
    history,
    view: {
      ...view,
      // A hand at the screen may hold some of the strokes.
      paintDry(page) {
        view.paintDry(selection.still(page));
        selection.refresh();
      },
    },
    penColor: () => settings.penColor,
    penSize: () => settings.penSize,
    writingPage: () => doc.pageIndex === 0,
    showWritingPage,
    followZoom: zoom.follow,
    aiSnip: noAiSnip,
  });
  // After the input: a board that leaves finishes its stroke before the page is noted as the boards left it.
  const chrome = createHidChrome({
    roster,
    doc,
    history,
    paint: surface.paint,
    updateLabel,
    zoomed: zoom.zoomed,
  });

  let locked = false;
  createHidShortcuts({
    ...host,
    ...place,
    ink,
    doc,
    history,
    refreshed() {
      surface.paint();
      selection.refresh();
      updateLabel();
    },
    zoomTo: zoom.zoomTo,
    toggleZoom: zoom.toggle,
    clearZoom: () => zoom.clear(doc.pageIndex === 0),
    toggleLock() {
      locked = !locked;
      if (locked) host.leaveDesktop();
      input.setLocked(locked);
      chrome.setLocked(locked);
    },
  });

  return { chrome, zoom, armDetect: input.armDetect, disarmDetect: input.disarmDetect };
}
