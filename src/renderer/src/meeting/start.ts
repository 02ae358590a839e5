/*
 * Wires the parts of the meeting together. Features get one shared page object to act through, and
 * what happens in the meeting goes back to them as named hooks through tell. After a change to the
 * ink, paint redraws, settled tells the features that the strokes are final, and relayout updates
 * the layout before the features place their own things. Once the wiring stands, the settings are
 * applied, the stage is fitted and the session starts, in that order.
 */
import "../ui/press.ts";
import type { BoardApi } from "../../../shared/channels.ts";
import type { AppConfig, ShareMode } from "../../../shared/config.ts";
import { createHookList } from "../../../shared/hooks.ts";
import type { BoardPage } from "../document/document.ts";
import { currentPage, replaceDocument } from "../document/pages.ts";
import { applyTexts, setLanguage } from "../language.ts";
import { createFileWrites } from "../storage/fileWrites.ts";
import { element } from "../ui/element.ts";
import { createBoardRoster } from "../writingBoards/roster.ts";
import { createMeetingInk } from "./boards/boardInk.ts";
import { type BoardKey, bindMeetingShortcuts } from "./boards/shortcuts.ts";
import { createChrome } from "./chrome/chrome.ts";
import { createPenColor } from "./chrome/penColor.ts";
import { createStatus } from "./chrome/status.ts";
import { createDesktop } from "./desktop.ts";
import { dialogOpen } from "./dialogOpen.ts";
import { createMeetingPostEdit } from "./editing/postEdit.ts";
import type { FeatureCommands, MeetingHooks, MeetingPage } from "./feature.ts";
import { meetingFeatures } from "./features.ts";
import { meetingPagesToPdf } from "./files/pdf.ts";
import { createSaveFile } from "./files/saveFile.ts";
import { createMeetingSession } from "./files/session.ts";
import { createLayout } from "./layout.ts";
import { createHint } from "./pages/hint.ts";
import { createMeetingPages } from "./pages/pages.ts";
import { meetingPaper, type StrokesChange } from "./paper.ts";
import { createMeetingSheets } from "./sheets/sheets.ts";
import { createSurface } from "./surface.ts";

/**
 * Builds the meeting page and connects its parts, in one run without a wait: a callback may name a part that is
 * built later, since nothing calls it before all of them stand.
 */
export async function startMeeting(api: BoardApi): Promise<void> {
  // Holds until applyConfig replaces it. Features read it through a function, so they see the
  // current mode and not the one at their creation.
  let shareMode: ShareMode = "cloud";
  const { add, call: tell } = createHookList<MeetingHooks>();
  const stage = document.getElementById("stage")!;
  const surface = createSurface(stage, (stroke) => {
    tell("noteStroke", stroke);
    pages.refreshThumbs();
  });
  const { doc, size } = surface;
  const roster = createBoardRoster(api);
  const desktop = createDesktop(api);
  const pen = createPenColor();
  const hint = createHint(stage);
  const liveBadge = element("button", { id: "live-badge", type: "button", hidden: true });

  const page: MeetingPage = {
    api,
    doc,
    stage,
    liveBadge,
    size,
    shareMode: () => shareMode,
    color: pen.color,
    paint,
    settled,
    layout: relayout,
    // One feature that answers no gives up the corner; with no answers at all it stays reserved.
    reserveCorner: () => tell("reserveCorner").every(Boolean),
    changeStrokes,
    pdf() {
      // Not waited for: the PDF shows the pages as they are at the press, and needs its memory only later.
      void session.keepNow();
      return meetingPagesToPdf(doc.pages, size(), chrome.root.offsetHeight, page.reserveCorner());
    },
    setOn: (command, on) => chrome.setOn(command, on),
    hint: hint.show,
    editing: () => postEdit.active(),
    leaveEdit: () => postEdit.leave(),
    closeMore: () => chrome.closeMore(),
  };
  // Features may keep the page object here but not call into it for parts such as chrome, pages or
  // postEdit: those constants don't exist yet, and touching them would throw.
  const features = meetingFeatures.map((create) => create(page));
  for (const feature of features) add(feature);
  // Gathered before sheets, chrome and keys are built, as these read the commands at once. If two
  // features offered the same name, the later one would win.
  const commands = features.reduce(
    (all, feature) => Object.assign(all, feature.commands),
    {} as FeatureCommands,
  );

  const erasing = {
    onEraseEnd(dirty: boolean) {
      // An erasing that touched nothing leaves the thumbnails alone, but the features still hear
      // that it ended.
      if (dirty) pages.refreshThumbs();
      tell("eraseEnd", dirty);
    },
  };

  const layout = createLayout({
    surface,
    roster,
    signPage: () => tell("signPage").find(Boolean),
    reserveCorner: page.reserveCorner,
    // For the page on the stage, the ink that postEdit holds as past counts too. Other pages have
    // just their strokes.
    inkOf: (of) => (of === currentPage(doc) ? [...of.strokes, ...postEdit.past()] : of.strokes),
    changeStrokes,
    pauseBoards: () => boardInk.pause(),
    // Calls no relayout, which would enter the layout's update again.
    onMoved() {
      paint();
      settled();
    },
  });

  const pages = createMeetingPages({
    api,
    surface,
    hint,
    finishInk,
    paint,
    onOpenChange: (open) => chrome.setOn("thumbs", open),
    onSettled: settleAndLayOut,
    editing: page.editing,
    onPageChanged: () => postEdit.moved(),
    onCleared: (strokes) => postEdit.note(strokes),
  });

  const boardInk = createMeetingInk({
    api,
    surface,
    roster,
    layout,
    pages,
    color: pen.color,
    editing: page.editing,
    dialogOpen,
    fingers: () => features.find(({ fingers }) => fingers)?.fingers,
    ...erasing,
  });

  const postEdit = createMeetingPostEdit({
    surface,
    color: pen.color,
    cycleColor,
    onActive(active) {
      // Pen input from the boards is paused before the features hear that editing began.
      if (active) {
        boardInk.pause();
        pages.quiet();
        tell("editingBegan");
      }
      chrome.setOn("edit", active);
      status.refresh();
    },
    noteInk: pages.noteInk,
    onRestored() {
      paint();
      settleAndLayOut();
    },
    ...erasing,
  });

  const sheets = createMeetingSheets({
    api,
    roster,
    openAiModels: commands.aiModels,
    onOpen: boardInk.pause,
    onClose: () => tell("sheetClosed"),
    onSaved: applyConfig,
  });

  const writes = createFileWrites();
  const saveFile = createSaveFile(api, page.pdf, writes);
  const session = createMeetingSession({
    api,
    surface,
    finishInk,
    saveFile,
    writes,
    beforeExit: () => tell("beforeExit"),
    // The document is replaced first, since the steps after it read the current page from it.
    restore(last) {
      replaceDocument(doc, last);
      postEdit.moved();
      paint();
      settleAndLayOut();
    },
    // Clears the lamp that showColor sets.
    beforeQuit: () => api.setMeetingPenLamp(null),
  });

  const status = createStatus({ doc, roster, editing: page.editing, onPage: pages.openThumbs });

  const chrome = createChrome({
    actions: {
      thumbs: pages.toggleThumbs,
      desktop: enterDesktop,
      edit: postEdit.toggle,
      save: saveFile,
      share: outsideEditing(commands.share),
      live: commands.live,
      clear: pages.clear,
      "new-page": pages.newPage,
      color: cycleColor,
      exit: session.exit,
      sign: outsideEditing(commands.sign),
      transcript: commands.transcript,
      device: sheets.devices,
      settings: sheets.settings,
      about: sheets.about,
    },
    status: [status.root, liveBadge],
    thumbs: pages.thumbs,
  });

  // The type demands an action for each board key but the desktop one, so a key added to BoardKey
  // fails to compile until it is handled here.
  const keyActions: Record<Exclude<BoardKey, "desktop">, () => void> = {
    clear: pages.clear,
    savePage: pages.newPage,
    penWhite: cycleColor,
    prevPage: () => pages.turn(-1),
    nextPage: () => pages.turn(1),
    ai: commands.explain,
  };
  bindMeetingShortcuts({
    api,
    roster,
    blocked: dialogOpen,
    // The desktop key acts directly; the others go through the desktop part, which is handed the
    // action to run.
    run(key) {
      chrome.closeMore();
      if (key === "desktop") enterDesktop();
      else desktop.runOnMeeting(keyActions[key]);
    },
  });

  // Editing is left at the press, before the command starts, and not when the button is built.
  function outsideEditing(run: () => void): () => void {
    return () => {
      postEdit.leave();
      run();
    };
  }

  function paint(): void {
    surface.paintPage();
    pages.refreshThumbs();
    status.refresh();
  }

  function settled(): void {
    tell("settled");
  }

  // The features come second, so their layout hooks find the pages already updated.
  function relayout(): void {
    layout.update();
    tell("layout");
  }

  function settleAndLayOut(): void {
    settled();
    relayout();
  }

  // The same function is applied to the strokes and, for the current page, handed to postEdit as
  // well. It must therefore work on whatever list it gets and not rely on running once. Painting
  // is left to the caller.
  function changeStrokes(changed: BoardPage, change: StrokesChange): void {
    changed.strokes = change(changed.strokes);
    if (changed === currentPage(doc)) postEdit.transform(change);
  }

  function finishInk(): void {
    postEdit.lift();
    boardInk.pause();
  }

  function fitStage(): void {
    // A resize empties the layers, so the paint must follow. It comes after the relayout, which
    // may still move strokes. Without a usable size nothing is touched and the old picture stays.
    if (!surface.resize()) return;
    session.noteCanvas();
    relayout();
    paint();
  }

  // Toolbar, editor and pen lamp take the colour from the same pen. This also runs once at the
  // start, so the recolor hook is left to cycleColor.
  function showColor(): void {
    chrome.showColor(pen.color());
    postEdit.sync();
    api.setMeetingPenLamp(pen.lamp());
  }

  function cycleColor(): void {
    pen.cycle();
    showColor();
    tell("recolor");
  }

  function enterDesktop(): void {
    postEdit.leave();
    desktop.enter();
  }

  // The texts wait for the language to be set. The features' apply hook comes last, when mode,
  // texts and page are up to date.
  async function applyConfig(config: Pick<AppConfig, "language" | "shareMode">): Promise<void> {
    shareMode = config.shareMode;
    await setLanguage(config.language);
    applyTexts(document);
    postEdit.sync();
    paint();
    tell("apply");
  }

  document.documentElement.style.setProperty("--paper", meetingPaper);
  showColor();
  // In device pixels, so that a move to a display of another density counts too.
  new ResizeObserver(fitStage).observe(stage, { box: "device-pixel-content-box" });

  // If the settings can't be loaded, the meeting still starts, in Chinese and with cloud sharing.
  await applyConfig(await api.loadConfig().catch(() => ({ language: "zh", shareMode }) as const));
  fitStage();
  // Not waited for, and a failure is ignored, so the boards can't hold up the session. That starts
  // last because restoring a document paints and lays out, which needs the fitted stage.
  roster.refresh().catch(() => {});
  await session.start();
}
