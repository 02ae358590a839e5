import type { BoardApi } from "../../../shared/channels.ts";
import { createBackground } from "../board/background.ts";
import { createHistory } from "../board/history.ts";
import { whenPageImagesReady } from "../board/images.ts";
import { createDocument, currentPage, maxPages, swapLayout2StrokeHalves } from "../board/pages.ts";
import { createPageTexts } from "../board/textEditor.ts";
import { paintPageThumb } from "../board/thumbnails.ts";
import { createBoardRoster } from "../hid/roster.ts";
import { createEraserTool } from "../ink/eraserTool.ts";
import { createLiveInk } from "../ink/liveInk.ts";
import { createPenTool } from "../ink/penTool.ts";
import { createView } from "../ink/view.ts";
import { applyTexts, setLanguage, text } from "../language.ts";
import { element } from "../ui/element.ts";
import { notify } from "../ui/notice.ts";
import { createHidChrome } from "./boards/hidChrome.ts";
import { createHidHost } from "./boards/hidHost.ts";
import { createHidShortcuts } from "./boards/hidShortcuts.ts";
import { createHidZoom } from "./boards/hidZoom.ts";
import { createCollect } from "./collect.ts";
import { createCommands, type Tool } from "./commands.ts";
import { contactSizeAvailable, pressureToggleAvailable } from "./contactSize.ts";
import { createDock } from "./dock.ts";
import { createFileActions } from "./fileActions.ts";
import { createLaserLayer } from "./input/laser.ts";
import { bindInput } from "./input/pointerInput.ts";
import { createSelection } from "./input/selection.ts";
import { laterCommands, noAiSnip, noInstruments, noShapes } from "./laterTools.ts";
import { createPageTurning } from "./pageTurning.ts";
import { createBackgroundDialog } from "./panels/backgroundDialog.ts";
import { createBloom } from "./panels/bloom.ts";
import { createBoardMenu } from "./panels/boardMenu.ts";
import { createEraserMenu } from "./panels/eraserMenu.ts";
import { createMoreMenu } from "./panels/moreMenu.ts";
import { createPagePreview } from "./panels/pagePreview.ts";
import { createPenMenu } from "./panels/penMenu.ts";
import { createSettingsPanel } from "./panels/settingsPanel.ts";
import { applyToolbarMirror, bindToolbar } from "./panels/toolbar.ts";
import { createTouchThresholdDialog } from "./panels/touchThresholdDialog.ts";
import { createPanels } from "./panels.ts";
import { createSaveQueue } from "./saveQueue.ts";
import { applyConfig, type BoardSettings, createSettings, inkFields } from "./settings.ts";

const layer = (id: string) => document.querySelector<HTMLCanvasElement>(`canvas#${id}`)!;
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

  const doc = createDocument();
  const history = createHistory();
  const wet = layer("wet");
  const view = createView(layer("hl"), layer("hl-live"), layer("dry"), wet);
  const background = createBackground(layer("bg"));
  const laser = createLaserLayer(layer("laser"));
  const pen = createPenTool();
  const ink = createLiveInk({ pen, doc, history, view });
  const roster = createBoardRoster(api);
  const panels = createPanels();
  let tool: Tool = "pen";

  /* What is shown, from the parts to the whole. Everybody who changes the document ends in one of these. */

  const paintBackground = () => background.paint(settings.boardColor, settings.boardGrid);
  /** What does not move: committed ink, pictures and texts. */
  function paintStill() {
    view.paintDry(selection.still(currentPage(doc)));
    texts.paint();
  }
  function paint() {
    zoom.sync(doc.pageIndex);
    paintStill();
    input.redraw();
  }
  function updateLabel() {
    collect.check();
    part("page-label").textContent = `${doc.pageIndex + 1} / ${doc.pages.length}`;
    preview.refresh();
    chrome.refresh();
  }
  /** The page in view is another one, or holds other things than the pointers and the selection knew. */
  function documentChanged() {
    input.clear();
    paint();
    updateLabel();
  }

  /* The board itself. */

  const selection = createSelection({
    doc,
    history,
    canvas: layer("select"),
    paint: paintStill,
    beginTextEdit: (item) => texts.begin(item),
  });
  const texts = createPageTexts({
    doc,
    history,
    back: layer("texts"),
    front: layer("texts-front"),
    board: wet,
    paint: paintStill,
    select: (item) => selection.selectTexts([item]),
    clearSelection: selection.clear,
    refresh: selection.refresh,
  });
  const input = bindInput(wet, {
    getTool: () => tool,
    pen,
    ink,
    eraser: createEraserTool(() => settings.eraserRadius),
    doc,
    history,
    settings,
    view,
    laser,
    selection,
    shape: noShapes,
    ruler: noInstruments,
    onBoardDown: () => preview.close(),
    commitTexts: texts.commit,
  });
  const pages = createPageTurning({
    doc,
    history,
    commitTexts: texts.commit,
    documentChanged,
    boardsPlaced: () => chrome.layoutActive(),
  });

  /* Writing boards. */

  const zoom = createHidZoom({
    roster,
    canvas: wet,
    settings,
    changed: () => chrome.refresh(),
    repaint() {
      paintBackground();
      paintStill();
      input.redraw();
      selection.resize();
      laser.resize();
    },
  });
  const boards = createHidHost({
    roster,
    ink,
    canvas: wet,
    settings,
    doc,
    history,
    view: {
      ...view,
      paintDry(page) {
        view.paintDry(selection.still(page));
        selection.refresh();
      },
    },
    penColor: () => settings.penColor,
    penSize: () => settings.penSize,
    writingPage: () => doc.pageIndex === 0,
    showWritingPage: pages.showWritingPage,
    followZoom: zoom.follow,
    aiSnip: noAiSnip,
  });
  const chrome = createHidChrome({
    roster,
    doc,
    history,
    clearLive: input.clear,
    paint,
    updateLabel,
    zoomed: zoom.zoomed,
  });
  roster.subscribe(() => preview.refresh("keep"));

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
  const run = (name: string) => commands.run(name);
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
    paint(canvas, index) {
      const page = doc.pages[index];
      if (!page) return;
      paintPageThumb(
        canvas,
        page,
        settings.boardColor,
        settings.boardGrid,
        wet.clientWidth,
        wet.clientHeight,
      );
    },
    openPage: pages.show,
    deletePage: pages.remove,
    writingPage: (index) => index === 0 && chrome.layoutActive(),
    onUse: () => collect.keepPreview(),
    onClose: () => collect.cancel(),
  });
  const stage = element("div", { id: "board-collect" });
  document.body.append(stage);
  const collect = createCollect({ doc, preview, canvas: wet, stage, color: () => settings.boardColor });
  const backgroundDialog = createBackgroundDialog(
    () => ({ color: settings.boardColor, grid: settings.boardGrid }),
    (color, grid) => {
      Object.assign(settings, { boardColor: color, boardGrid: grid });
      paintBackground();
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
    armDetect: boards.armDetect,
    disarmDetect: boards.disarmDetect,
    persist,
    onLanguage: applyLanguage,
    onLayout2CrossProject() {
      const placedApart = roster.current().boards.some(({ position }) => position === 1 || position === 2);
      if (placedApart && swapLayout2StrokeHalves(doc, wet.clientWidth)) history.clear();
      selection.clear();
      paintStill();
      preview.refresh("keep");
      zoom.apply();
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
  const files = createFileActions({
    api,
    doc,
    history,
    canvas: wet,
    color: () => settings.boardColor,
    grid: () => settings.boardGrid,
    closeChrome() {
      texts.commit();
      panels.closeAll();
    },
    replaced: documentChanged,
  });
  let leaving = false;
  /** Runs once, whoever asks how often: the program must not end while the work is being stored. */
  async function exit() {
    if (leaving) return;
    leaving = true;
    leaving = await files.captureExit();
    if (!leaving) return;
    await flush();
    api.quit();
  }
  api.onExitRequested(() => void exit());

  const warnMaxPages = () => void notify("message.max_pages_reached", { args: [maxPages] });
  const commands = createCommands({
    ...laterCommands,
    doc,
    history,
    setTool,
    commitTexts: texts.commit,
    pageChanged: documentChanged,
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
      texts.commit();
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

  let locked = false;
  createHidShortcuts({
    roster,
    ink,
    doc,
    history,
    canvas: wet,
    settings,
    run,
    setPen(color) {
      laser.clear();
      Object.assign(settings, { inkTool: "pen", penColor: color });
      setTool("pen");
      penMenu.sync();
      persist({ inkTool: "pen", penColor: color });
    },
    refreshed() {
      paint();
      updateLabel();
    },
    collected: collect.begin,
    warnMaxPages,
    leaveDesktop: api.leaveDesktop,
    showWritingPage: pages.showWritingPage,
    zoomTo: zoom.zoomTo,
    toggleZoom: zoom.toggle,
    clearZoom: () => zoom.clear(doc.pageIndex === 0),
    aiShortcut: laterCommands.startAi,
    toggleLock() {
      locked = !locked;
      if (locked) api.leaveDesktop();
      boards.setLocked(locked);
      chrome.setLocked(locked);
    },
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
    board: wet,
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
    files.noteCanvas();
    zoom.apply();
    view.resize();
    laser.resize();
    selection.resize();
    background.resize();
    paintBackground();
    paint();
    preview.layout();
  }

  applyLanguage();
  styleLaser();
  bloom.setOpen(settings.bloomStartup === "bloom", false);
  toolbar.paint();
  whenPageImagesReady(() => {
    paintStill();
    preview.refresh("keep");
  });
  window.addEventListener("resize", resize);
  resize();
  updateLabel();
  roster.refresh().catch((error) => console.error("[classroom] no board list", error));
  await files.offerSession();
}
