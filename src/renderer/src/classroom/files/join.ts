/*
 * Connects opening, saving, session keeping and exit to the page's commands and events. `files`
 * and `keeper` need each other: the keeper takes `files.writes` as it is built, so `files` comes
 * first and reaches the keeper only through a callback. Both share `leaving`, which stops work on
 * the board while it is about to go.
 */
import { maxPages, replaceDocument } from "../../document/pages.ts";
import { createKeeper, titleOfLoss } from "../../storage/keeper.ts";
import { veilPage } from "../../ui/veil.ts";
import { importSlidesInto } from "../courseware/join.ts";
import type { ClassroomPage } from "../feature.ts";
import { createFileActions } from "./fileActions.ts";
import { offerSession } from "./sessionOffer.ts";

/** Opening and saving, the work from one start to the next, and the exit. */
export function joinFiles(page: ClassroomPage): void {
  const { api, doc, settings, closeChrome } = page;
  const { canvas } = page.surface;

  function leaving(on: boolean): void {
    if (on) {
      closeChrome();
      page.finishWork();
    }
    veilPage(on);
    page.tell("onLeaving", on);
  }

  const files = createFileActions({
    api,
    doc,
    canvas,
    color: () => settings.boardColor,
    grid: () => settings.boardGrid,
    closeChrome,
    drawing: page.surface.drawing,
    leaving,
    withoutArrivals: page.withoutArrivals,
    beforeLongJob: () => Promise.all(page.tell("beforeLongJob")),
    // `keeper` is declared further down, so it may only be read when a save runs; passing
    // `keeper.handOver` directly would throw here.
    handOver: (...text) => keeper.handOver(...text),
    importPdf: (...file) => importSlidesInto(page, ...file),
    replaceWith(next) {
      // A shallow copy, enough to put the document's own fields back if the replacement or
      // `pageChanged` throws. The error goes on to the caller, which reports it, and the undo
      // history is cleared only after success.
      const before = { ...doc };
      // Or what somebody is drawing would lie on the next lesson.
      page.finishWork();
      try {
        replaceDocument(doc, next);
        page.pageChanged();
      } catch (error) {
        replaceDocument(doc, before);
        page.pageChanged();
        throw error;
      }
      page.history.clear();
      page.tell("onDocumentReplaced");
    },
  });
  const keeper = createKeeper({
    api,
    canvas,
    pageCap: maxPages,
    work: () => page.history.settled(page.surface.texts.withTyped()),
    beforeExit: () => page.tell("beforeExit"),
    writes: files.writes,
    leaving,
    // With a `saved` promise, `mayDropWork` asks even when the board is empty.
    mayLoseWork: (late) => files.mayDropWork(titleOfLoss(late), { saved: late?.saved, beside: "works" }),
    beforeQuit: page.flush,
  });

  page.add({
    commands: {
      open: () => void files.open(),
      save: () => void files.save(),
      exit: () => void keeper.exit(),
    },
    onStarted: () => void offerSession(keeper, files),
    beforeLongJob: keeper.keepNow,
    beforeResize: keeper.noteCanvas,
  });
}
