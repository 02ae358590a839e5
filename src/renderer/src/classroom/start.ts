import type { BoardApi } from "../../../shared/channels.ts";
import { whenPageImagesReady } from "../document/images.ts";
import { currentPage, maxPages, replaceDocument, swapLayout2StrokeHalves } from "../document/pages.ts";
import { paintPageThumb } from "../export/thumbnails.ts";
import { applyTexts, setLanguage, text } from "../language.ts";
import { notify } from "../ui/notice.ts";
import { createBoardRoster } from "../writingBoards/roster.ts";
import { createBackgroundDialog } from "./background/backgroundDialog.ts";
import { createCommands, type Tool } from "./commands.ts";
import { contactSizeAvailable, pressureToggleAvailable } from "./contactSize.ts";
import { createFileActions } from "./files/fileActions.ts";
import { createSession } from "./files/session.ts";
import { laterCommands } from "./laterTools.ts";
import { createBoardMenu } from "./menus/boardMenu.ts";
import { createEraserMenu } from "./menus/eraserMenu.ts";
import { createMoreMenu } from "./menus/moreMenu.ts";
import { createPenMenu } from "./menus/penMenu.ts";
import { createCollect } from "./pagePreview/collect.ts";
import { createPagePreview } from "./pagePreview/pagePreview.ts";
import { createPageTurning } from "./pageTurning.ts";
import { createPanels } from "./panels.ts";
import { createSaveQueue } from "./saveQueue.ts";
import { applyConfig, type BoardSettings, createSettings, inkFields } from "./settings.ts";
import { createSettingsPanel } from "./settingsDialog/settingsPanel.ts";
import { createSurface } from "./surface.ts";
import { createBloom } from "./toolbar/bloom.ts";
import { createDock } from "./toolbar/dock.ts";
import { applyToolbarMirror, bindToolbar } from "./toolbar/toolbar.ts";
import { createTouchThresholdDialog } from "./touchThreshold/touchThresholdDialog.ts";
import { createWritingBoards } from "./writingBoards/writingBoards.ts";

const part = (id: string) => document.getElementById(id)!;

/** The configuration, where the host has one, within what this platform's screens report. */
async function loadSettings(api: BoardApi): Promise<BoardSettings> {
  const settings = createSettings();
  try {
    applyConfig(settings, await api.loadConfig());
  } catch (error) {
    console.error("[classroom] no configuration", error);
  }
  if (!contactSizeAvailable()) settings.dualPenEnabled = false;
  if (!pressureToggleAvailable()) settings.pressureEnabled = false;
  return settings;
}

/** Builds the classroom page: every part once, each with what it needs of the others. */
export async function startClassroom(api: BoardApi): Promise<void> {
  const settings = await loadSettings(api);
  setLanguage(settings.language);
  const { persist, flush } = createSaveQueue(api.saveConfig);
  const panels = createPanels();
  const roster = createBoardRoster(api);
  let tool: Tool = "pen";

  /* The board, and the writing boards on the wall. */

  const surface = createSurface({
    settings,
    tool: () => tool,
    onPress: () => preview.close(),
    beforePaint: () => zoom.sync(doc.pageIndex),
  });
  const { doc, history, canvas, laser, selection, texts } = surface;
  const pages = createPageTurning({
    doc,
    history,
    finishWork: surface.finishWork,
    documentChanged,
    boardsPlaced: () => chrome.layoutActive(),
  });
  const { zoom, chrome, armDetect, disarmDetect } = createWritingBoards({
    surface,
    roster,
    settings,
    updateLabel,
    showWritingPage: pages.showWritingPage,
    run,
    setPen,
    collected: (index, page, rect) => collect.begin(index, page, rect),
    warnMaxPages,
    leaveDesktop: api.leaveDesktop,
    aiShortcut: laterCommands.startAi,
  });
  roster.subscribe(() => preview.refresh("keep"));

  function updateLabel() {
    collect.check();
    part("page-label").textContent = `${doc.pageIndex + 1} / ${doc.pages.length}`;
    preview.refresh();
    chrome.refresh();
  }
  /** The page in view is another one, or holds other things than the pointers and the selection knew. */
  function documentChanged() {
    surface.release();
    surface.paint();
    updateLabel();
  }
  function warnMaxPages() {
    void notify("message.max_pages_reached", { args: [maxPages] });
  }

  /* Panels. */

  function styleLaser() {
    laser.setStyle(settings.laserColor, settings.laserSize);
  }
  const penMenu = createPenMenu(settings, (kind) => {
    if (kind === "tool") {
      laser.clear();
      persist({ inkTool: settings.inkTool });
    } else {
      const field = inkFields(settings)[kind];
      persist({ [field]: settings[field] });
    }
    styleLaser();
  });
  function run(name: string) {
    commands.run(name);
  }
  const boardMenu = createBoardMenu({
    run,
    boardColor: () => settings.boardColor,
    settings,
    persist(patch) {
      persist(patch);
      penMenu.sync();
    },
    ai: { catalog: api.aiCatalog, select: api.aiSelect, openCustom: laterCommands.openAiModels },
  });
  const moreMenu = createMoreMenu(run);
  const eraserMenu = createEraserMenu(() => run("clearPage"));
  const preview = createPagePreview({
    doc,
    toolbar: part("toolbar"),
    paint(thumbnail, index) {
      const page = doc.pages[index];
      if (!page) return;
      paintPageThumb(
        thumbnail,
        page,
        settings.boardColor,
        settings.boardGrid,
        canvas.clientWidth,
        canvas.clientHeight,
      );
    },
    openPage: pages.show,
    deletePage: pages.remove,
    writingPage: (index) => index === 0 && chrome.layoutActive(),
    onUse: () => collect.keepPreview(),
    onClose: () => collect.cancel(),
  });
  const collect = createCollect({ doc, preview, color: () => settings.boardColor });
  const backgroundDialog = createBackgroundDialog(
    () => ({ color: settings.boardColor, grid: settings.boardGrid }),
    (color, grid) => {
      Object.assign(settings, { boardColor: color, boardGrid: grid });
      surface.paintBackground();
      boardMenu.apply();
      preview.refresh("keep");
    },
    () => persist({ boardColor: settings.boardColor, boardGrid: settings.boardGrid }),
  );
  const touchThreshold = createTouchThresholdDialog(
    settings,
    () => settings.boardColor,
    () =>
      persist({
        mainScreenEraserThreshold: settings.mainScreenEraserThreshold,
        largePenContactDiameterThreshold: settings.thickPenThreshold,
      }),
  );
  const settingsPanel = createSettingsPanel({
    settings,
    roster,
    armDetect,
    disarmDetect,
    persist,
    onLanguage: applyLanguage,
    onLayout2CrossProject() {
      // The boards let go of what they are writing, so that it changes sides with the rest.
      roster.touch();
      const placedApart = roster.current().boards.some(({ position }) => position === 1 || position === 2);
      if (placedApart && swapLayout2StrokeHalves(doc, canvas.clientWidth)) history.clear();
      selection.clear();
      surface.paintStill();
      preview.refresh("keep");
    },
  });

  panels.add("boardMenu", boardMenu);
  panels.add("moreMenu", moreMenu);
  panels.add("penMenu", penMenu);
  panels.add("eraserMenu", eraserMenu);
  panels.add("pagePreview", preview);
  panels.add("settings", settingsPanel);
  panels.add("background", { close: backgroundDialog.dismiss, isOpen: backgroundDialog.isOpen });
  panels.add("touchThreshold", { close: touchThreshold.dismiss, isOpen: touchThreshold.isOpen });

  /* Commands. */

  function leaveLaser() {
    if (settings.inkTool !== "laser") return;
    laser.clear();
    settings.inkTool = settings.inkBeforeLaser;
    persist({ inkTool: settings.inkTool });
    penMenu.sync();
  }
  function setTool(next: Tool) {
    texts.commit();
    if (next !== "pen") leaveLaser();
    if (next !== "select") selection.clear();
    tool = next;
    toolbar.paint();
  }
  function setPen(color: string) {
    laser.clear();
    Object.assign(settings, { inkTool: "pen", penColor: color });
    setTool("pen");
    penMenu.sync();
    persist({ inkTool: "pen", penColor: color });
  }
  function closeChrome() {
    surface.finishWork();
    panels.closeAll();
  }
  const files = createFileActions({
    api,
    doc,
    canvas,
    color: () => settings.boardColor,
    grid: () => settings.boardGrid,
    closeChrome,
    replaceWith(next) {
      replaceDocument(doc, next);
      history.clear();
      documentChanged();
    },
  });
  const session = createSession({
    api,
    doc,
    canvas,
    closeChrome,
    files,
  });
  let leaving = false;
  /** Runs once, whoever asks how often: the program must not end while the work is being stored. */
  async function exit() {
    if (leaving) return;
    leaving = true;
    leaving = await session.captureExit();
    if (!leaving) return;
    await flush();
    api.quit();
  }
  api.onExitRequested(() => void exit());

  const commands = createCommands({
    ...laterCommands,
    doc,
    history,
    setTool,
    commitTexts: texts.commit,
    finishWork: surface.finishWork,
    pageChanged: documentChanged,
    contentChanged() {
      selection.clear();
      surface.paint();
      updateLabel();
    },
    insertText() {
      const item = texts.create();
      if (!item) return;
      setTool("select");
      texts.begin(item);
    },
    openMenu() {
      panels.makeRoomFor("boardMenu");
      boardMenu.toggle(toolbar.button("menu"));
    },
    openMore() {
      panels.makeRoomFor("moreMenu");
      moreMenu.toggle(toolbar.button("more"));
    },
    togglePagePreview() {
      panels.makeRoomFor("pagePreview");
      preview.toggle();
    },
    openSoftwareSettings() {
      panels.makeRoomFor("settings");
      settingsPanel.open();
    },
    openBackground() {
      panels.makeRoomFor("background");
      backgroundDialog.open();
    },
    openTouchThreshold() {
      if (!contactSizeAvailable()) return;
      panels.makeRoomFor("touchThreshold");
      touchThreshold.open();
    },
    showDesktop() {
      panels.closeAll();
      api.showDesktop();
    },
    quit: () => void exit(),
    openFile: () => void files.open(),
    saveFile: () => void files.save(),
    clearPage() {
      surface.finishWork();
      const page = currentPage(doc);
      if (page.strokes.length + page.images.length + page.texts.length > 0) {
        history.remember(doc);
        Object.assign(page, { strokes: [], images: [], texts: [] });
      }
      documentChanged();
      setTool("pen");
    },
    copySelection: selection.copy,
    deleteSelection: selection.remove,
    recolorSelection: selection.toggleColors,
    bringSelectionToFront: selection.bringToFront,
    deletePage: (index) => void pages.remove(index),
    closePagePreview: preview.close,
    warnMaxPages,
  });

  /* Toolbar and floating tool menu, of which one shows. */

  const shaping = () => false;
  const bloom = createBloom({
    tool: () => tool,
    shaping,
    activate: (name, anchor) => toolbar.activate(name, anchor),
    dismissFlyouts: panels.closeToolMenus,
  });
  const toolbar = bindToolbar(part("toolbar"), {
    board: canvas,
    run,
    tool: () => tool,
    shaping,
    penMenu,
    eraserMenu,
    panels,
    onMirror() {
      texts.commit();
      panels.closeUnpinned();
      settings.toolbarMirrored = !settings.toolbarMirrored;
      mirror();
      persist({ toolbarMirrored: settings.toolbarMirrored });
    },
    onNudge: bloom.nudge,
    onPainted: bloom.paint,
  });
  function mirror() {
    applyToolbarMirror(part("toolbar"), settings.toolbarMirrored);
    boardMenu.setMirrored(settings.toolbarMirrored);
    preview.setSide(settings.toolbarMirrored);
  }
  const toggles = [part("bloom-left"), part("bloom-right")];
  for (const toggle of toggles) {
    toggle.addEventListener("click", () => {
      texts.commit();
      panels.closeUnpinned();
      bloom.setOpen(!bloom.isOpen(), true);
      settings.bloomStartup = bloom.isOpen() ? "bloom" : "classic";
      persist({ bloomStartup: settings.bloomStartup });
    });
  }

  /* The whole page. */

  function applyLanguage() {
    setLanguage(settings.language);
    document.title = text("app.name");
    applyTexts(part("toolbar"));
    const speaking = [
      boardMenu,
      settingsPanel,
      selection,
      backgroundDialog,
      touchThreshold,
      preview,
      moreMenu,
    ];
    for (const panel of [...speaking, texts, chrome]) panel.apply();
    mirror();
    bloom.paint();
  }
  const pinDock = createDock([part("toolbar"), ...toggles]);
  function resize() {
    pinDock();
    session.noteCanvas();
    zoom.apply();
    surface.resize();
    preview.layout();
  }

  applyLanguage();
  styleLaser();
  bloom.setOpen(settings.bloomStartup === "bloom", false);
  whenPageImagesReady(() => {
    surface.paintStill();
    preview.refresh("keep");
  });
  window.addEventListener("resize", resize);
  resize();
  updateLabel();
  roster.refresh().catch((error) => console.error("[classroom] no board list", error));
  await session.offer();
}
