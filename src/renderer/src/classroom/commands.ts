import type { BoardDocument } from "../document/document.ts";
import type { BoardHistory } from "../document/history.ts";
import { addPage, turnNext, turnPrev } from "../document/pages.ts";

/** "later" and "separate" never run here; menus may show them disabled. */
type CommandStatus = "ready" | "later" | "separate";

export const commandStatus = {
  select: "ready",
  pen: "ready",
  eraser: "ready",
  undo: "ready",
  redo: "ready",
  newPage: "ready",
  prevPage: "ready",
  nextPage: "ready",
  menu: "ready",
  more: "ready",
  pagePreview: "ready",
  penColor: "ready",
  penSize: "ready",
  highlighter: "ready",
  laser: "ready",
  pressure: "later",
  clearPage: "ready",
  deletePage: "ready",
  background: "ready",
  grid: "ready",
  selectionRecolor: "ready",
  selectionCopy: "ready",
  selectionDelete: "ready",
  selectionBringToFront: "ready",
  shapes: "ready",
  ruler: "ready",
  magnifier: "ready",
  curtain: "ready",
  timer: "ready",
  text: "ready",
  subBoard: "ready",
  record: "ready",
  open: "ready",
  save: "ready",
  boardSettings: "ready",
  touchThreshold: "ready",
  softwareSettings: "ready",
  exit: "ready",
  exportPdf: "later",
  share: "ready",
  upload: "ready",
  ai: "ready",
  aiModel: "ready",
  hidBoard: "separate",
  meeting: "separate",
  powerpoint: "separate",
  desktop: "ready",
  doubao: "separate",
  icons: "separate",
} as const satisfies Record<string, CommandStatus>;

export type CommandName = keyof typeof commandStatus;

/** Whether a menu offers the command or shows it disabled. */
export const isReady = (name: CommandName): boolean => (commandStatus[name] as CommandStatus) === "ready";

export type Tool = "pen" | "eraser" | "select";

type ReadyCommand = {
  [Name in CommandName]: (typeof commandStatus)[Name] extends "ready" ? Name : never;
}[CommandName];
/** Chosen in the pen menu; as commands they do nothing. */
type PenMenuChoice = "penColor" | "penSize" | "highlighter" | "laser";
type Handlers = Record<Exclude<ReadyCommand, PenMenuChoice>, () => void>;

export interface CommandsHost {
  doc: BoardDocument;
  history: BoardHistory;
  setTool(tool: Tool): void;
  commitTexts(): void;
  /** Keeps what is being written and typed on the page in view. */
  finishWork(): void;
  /** Another page is in view: drops live ink and selection, repaints, updates the page counter. */
  pageChanged(): void;
  /** The page in view holds other things: drops the selection and repaints, but whoever writes there writes on. */
  contentChanged(): void;
  insertText(): void;
  openMenu(): void;
  openMore(): void;
  openTimer(): void;
  openShapes(): void;
  openRuler(): void;
  toggleCurtain(): void;
  openMagnifier(): void;
  toggleRecord(): void;
  showDesktop(): void;
  openSoftwareSettings(): void;
  openBackground(): void;
  openTouchThreshold(): void;
  quit(): void;
  openFile(): void;
  saveFile(): void;
  share(): void;
  upload(): void;
  startAi(): void;
  openAiModels(): void;
  toggleSubBoard(): void;
  clearPage(): void;
  copySelection(): void;
  deleteSelection(): void;
  recolorSelection(): void;
  bringSelectionToFront(): void;
  togglePagePreview(): void;
  deletePage(index: number): void;
  closePagePreview(): void;
  warnMaxPages(): void;
}

export interface CommandDispatcher {
  /** Runs a ready command; any other name does nothing. */
  run(name: string): void;
}

export function createCommands(host: CommandsHost): CommandDispatcher {
  const { doc, history } = host;

  const step = (travel: BoardHistory["undo"]) => () => {
    host.commitTexts();
    const { pageIndex } = doc;
    if (!travel(doc)) return;
    if (doc.pageIndex === pageIndex) host.contentChanged();
    else host.pageChanged();
  };

  const turn = (turnPage: typeof turnNext) => () => {
    host.finishWork();
    if (turnPage(doc)) host.pageChanged();
  };

  function newPage() {
    host.finishWork();
    if (!addPage(doc)) return host.warnMaxPages();
    history.clear();
    host.closePagePreview();
    host.pageChanged();
  }

  const handlers: Handlers = {
    select: () => host.setTool("select"),
    pen: () => host.setTool("pen"),
    eraser: () => host.setTool("eraser"),
    undo: step(history.undo),
    redo: step(history.redo),
    newPage,
    prevPage: turn(turnPrev),
    nextPage: turn(turnNext),
    menu: host.openMenu,
    more: host.openMore,
    pagePreview: host.togglePagePreview,
    clearPage: host.clearPage,
    deletePage: () => host.deletePage(doc.pageIndex),
    background: host.openBackground,
    grid: host.openBackground,
    selectionRecolor: host.recolorSelection,
    selectionCopy: host.copySelection,
    selectionDelete: host.deleteSelection,
    selectionBringToFront: host.bringSelectionToFront,
    shapes: host.openShapes,
    ruler: host.openRuler,
    magnifier: host.openMagnifier,
    curtain: host.toggleCurtain,
    timer: host.openTimer,
    text: host.insertText,
    subBoard: host.toggleSubBoard,
    record: host.toggleRecord,
    open: host.openFile,
    save: host.saveFile,
    boardSettings: host.openBackground,
    touchThreshold: host.openTouchThreshold,
    softwareSettings: host.openSoftwareSettings,
    exit: host.quit,
    share: host.share,
    upload: host.upload,
    ai: host.startAi,
    aiModel: host.openAiModels,
    desktop: host.showDesktop,
  };

  return {
    run(name) {
      if (Object.hasOwn(handlers, name)) handlers[name as keyof Handlers]();
    },
  };
}
