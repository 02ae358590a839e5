/*
 * Ties the commands for tools, undo, pages, texts and the selection to the document and its
 * surface. Commands that change the document first finish what is being typed or written, then
 * change it, then tell the page. Undo, redo and page turns leave it to page.pages.show to bring
 * the resulting page into view.
 */
import type { BoardHistory } from "../document/history.ts";
import { whenPageImagesReady } from "../document/images.ts";
import { addPage, currentPage, isBlank, maxPages, turnNext, turnPrev } from "../document/pages.ts";
import type { Tool } from "./commands.ts";
import type { ClassroomPage } from "./feature.ts";

/** The commands that work on the document: tools, undo, pages, texts and the selection. */
export function joinEditing(page: ClassroomPage): void {
  const { doc, history, surface } = page;
  const { selection, texts } = surface;

  // Travelling may change the page index. The old index is put back if that page still exists, and
  // the new one is passed to show. With page 5 of 5 in view and an undo that leaves 4, index 4 is
  // gone and the travelled index stays.
  const step = (travel: BoardHistory["undo"]) => () => {
    texts.commit();
    const before = doc.pageIndex;
    if (!travel(doc)) return;
    const { pageIndex } = doc;
    // What others are writing belongs to the page that they see.
    if (before in doc.pages) doc.pageIndex = before;
    page.contentChanged();
    page.pages.show(pageIndex);
  };

  const turn = (turnPage: typeof turnNext) => () => {
    // Tried first, since a turn that leads nowhere must not cut off whoever is writing or typing.
    const turned = { ...doc };
    // The turn changes the index of the shallow copy only; doc keeps its own until show acts.
    if (turnPage(turned)) page.pages.show(turned.pageIndex);
  };

  function newPage() {
    if (doc.pages.length >= maxPages) return page.warnMaxPages();
    surface.finishWork();
    addPage(doc);
    // Undo doesn't reach back past a new page.
    history.clear();
    page.panels.close("pagePreview");
    page.pageChanged();
  }

  function clearPage() {
    surface.finishWork();
    const shown = currentPage(doc);
    // A blank page adds no step to undo, but the pen is still taken up. The state is remembered
    // before the page is emptied, and its background isn't touched.
    if (!isBlank(shown)) {
      history.remember(doc);
      Object.assign(shown, { strokes: [], images: [], texts: [] });
    }
    page.pageChanged();
    page.setTool("pen");
  }

  const takeUp = (tool: Tool) => () => {
    page.setTool(tool);
    page.takeUp();
  };

  function insertText() {
    const item = texts.create();
    // Without a new text the tool stays as it was.
    if (!item) return;
    page.setTool("select");
    texts.begin(item);
    page.takeUp();
  }

  // Pictures that become ready later need the still layer painted again.
  whenPageImagesReady(() => {
    surface.paintStill();
    page.tell("onLookChanged");
  });

  page.add({
    commands: {
      select: () => page.setTool("select"),
      pen: takeUp("pen"),
      eraser: takeUp("eraser"),
      undo: step(history.undo),
      redo: step(history.redo),
      newPage,
      prevPage: turn(turnPrev),
      nextPage: turn(turnNext),
      clearPage,
      deletePage: () => void page.pages.remove(doc.pageIndex),
      text: insertText,
      selectionRecolor: selection.toggleColors,
      selectionCopy: selection.copy,
      selectionDelete: selection.remove,
      selectionBringToFront: selection.bringToFront,
      desktop() {
        page.panels.closeAll();
        page.api.showDesktop();
      },
    },
    onLanguage() {
      selection.apply();
      texts.apply();
    },
    onBackground: surface.paintBackground,
  });
}
