/*
 * Connects the zoom, the input, the chrome and the shortcuts of the boards to one classroom page.
 * All four work on the same roster, and the parts reach each other through callbacks: input passes
 * its writing to the zoom, the zoom refreshes the chrome, and the keys act on the zoom, the input
 * and the chrome. The page's own events are then passed on to these parts. Only arming and
 * disarming of the detection is handed back to the caller.
 */
import type { ClassroomPage } from "../feature.ts";
import { createHidChrome } from "./hidChrome.ts";
import { createHidHost, type HidHost } from "./hidHost.ts";
import { createHidShortcuts, type HidShortcutsHost } from "./hidShortcuts.ts";
import { createHidZoom } from "./hidZoom.ts";

export type BoardDetection = Pick<HidHost, "armDetect" | "disarmDetect">;

/** The boards on the wall: what is written and erased on them, their status, their zoom and their keys. */
export function joinWritingBoards(
  page: ClassroomPage,
  collected: HidShortcutsHost["collected"],
): BoardDetection {
  const { surface, roster, settings, takers } = page;
  const { doc, history, canvas, ink, view, selection } = surface;
  const { showWritingPage } = page.pages;
  const { leaveDesktop } = page.api;
  const place = { roster, canvas, settings };
  const updateLabel = () => void page.tell("onPagesChanged");

  const zoom = createHidZoom({
    ...place,
    viewInUse: page.viewInUse,
    letGo: surface.letGo,
    // The chrome is created further down, so it has to be looked up at the call; naming
    // chrome.refresh directly here would throw.
    changed: () => chrome.refresh(),
    repaint: surface.repaint,
  });
  const input = createHidHost({
    ...place,
    ink,
    doc,
    history,
    view: {
      ...view,
      // A hand at the screen may hold some of the strokes.
      paintDry(shown) {
        view.paintDry(selection.still(shown));
        selection.refresh();
      },
    },
    // Read at each use, so a colour set by a key applies without telling the input.
    penColor: () => settings.penColor,
    penSize: () => settings.penSize,
    catchUp: surface.catchUp,
    writingPage: () => doc.pageIndex === 0,
    showWritingPage,
    followZoom: zoom.follow,
    spares: selection.carries,
    aiSnip: {
      // The taker is looked up at every call, as it may come or go; without one the answer is
      // false.
      takes: (deviceIndex) => takers.aiSnip?.takes(deviceIndex) ?? false,
      feed: (...contact) => takers.aiSnip?.feed(...contact),
      drop: (contactId) => takers.aiSnip?.drop(contactId),
    },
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
  let leaving = false;
  createHidShortcuts({
    ...place,
    ink,
    doc,
    history,
    run: page.run,
    isAway: page.isAway,
    resting: () => leaving,
    setPen(penColor) {
      surface.laser.clear();
      Object.assign(settings, { inkTool: "pen", penColor });
      page.offerPen();
      page.tell("onInkChanged");
      page.persist({ inkTool: "pen", penColor });
    },
    refreshed() {
      surface.paint();
      selection.refresh();
      updateLabel();
    },
    collected,
    warnMaxPages: page.warnMaxPages,
    leaveDesktop,
    showWritingPage,
    aiShortcut: () => void page.tell("onAiKey"),
    zoomTo: zoom.zoomTo,
    toggleZoom: zoom.toggle,
    // Away from page 0, a zoom waiting for the return to it is kept.
    clearZoom: () => zoom.clear(doc.pageIndex === 0),
    toggleLock() {
      locked = !locked;
      if (locked) leaveDesktop();
      input.setLocked(locked);
      chrome.setLocked(locked);
    },
  });

  page.add({
    onStarted() {
      roster.refresh().catch((error) => console.error("[classroom] no board list", error));
    },
    onLanguage: chrome.apply,
    onLeaving(on) {
      leaving = on;
      // The end of leaving must not unlock boards that were locked by key. The reverse can't
      // occur, since keys rest while leaving is true.
      input.setLocked(locked || leaving);
    },
    beforeResize: zoom.apply,
    onRescale: input.rescale,
    onSlidesAdded: () => zoom.clear(doc.pageIndex === 0),
    // Does nothing unless the page index has changed since the last paint.
    beforePaint: () => zoom.sync(doc.pageIndex),
    onPagesChanged: chrome.refresh,
  });
  return { armDetect: input.armDetect, disarmDetect: input.disarmDetect };
}
