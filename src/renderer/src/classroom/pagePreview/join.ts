/*
 * Connects the page list and the flight into it with the classroom page. The list reports use and
 * closing to the flight, and the flight opens and shows the list. Hooks of the page keep the
 * thumbnails up to date, and the caller gets the flight to start it.
 */
import { paintPageThumb } from "../../export/thumbnails.ts";
import type { ClassroomPage } from "../feature.ts";
import { type Collect, createCollect } from "./collect.ts";
import { createPagePreview } from "./pagePreview.ts";

/** The list of pages, and the flight of a page into it. */
export function joinPagePreview(page: ClassroomPage): Collect {
  const { doc, settings } = page;
  const { canvas } = page.surface;
  const preview = createPagePreview({
    doc,
    toolbar: document.getElementById("toolbar")!,
    paint(thumbnail, index) {
      const shown = doc.pages[index];
      const { boardColor, boardGrid } = settings;
      if (shown)
        paintPageThumb(thumbnail, shown, boardColor, boardGrid, canvas.clientWidth, canvas.clientHeight);
    },
    openPage: page.pages.show,
    deletePage: page.pages.remove,
    writingPage: (index) => index === 0 && page.boardsPlaced(),
    // Wrapped in a function because `collect` is created only after the preview that it needs.
    onUse: () => collect.keepPreview(),
    onClose: () => collect.cancel(),
  });
  const collect = createCollect({ doc, preview, color: () => settings.boardColor });
  const refreshInPlace = () => preview.refresh("keep");

  page.roster.subscribe(refreshInPlace);
  page.add({
    commands: {
      pagePreview() {
        page.panels.makeRoomFor("pagePreview");
        preview.toggle();
      },
    },
    panels: { pagePreview: preview },
    onLanguage: preview.apply,
    onRescale: refreshInPlace,
    onResize: preview.layout,
    onBoardPress: preview.close,
    onMirror: preview.setSide,
    onLookChanged: refreshInPlace,
    beforePageRemoval: collect.cancel,
    onPagesChanged() {
      // Checked before the refresh, because a list with an armed landing place does not scroll to
      // the current page.
      collect.check();
      preview.refresh();
    },
  });
  return collect;
}
