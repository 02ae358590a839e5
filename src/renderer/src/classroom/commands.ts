/** "later" and "separate" never run here; menus may show them disabled. */
type CommandStatus = "ready" | "later" | "separate";

const commandStatus = {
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

/** What a feature does for the commands that are its own. */
export type CommandHandlers = Partial<Record<Exclude<ReadyCommand, PenMenuChoice>, () => void>>;

interface CommandDispatcher {
  add(handlers: CommandHandlers): void;
  /** Runs a ready command; any other name does nothing. */
  run(name: string): void;
}

export function createCommands(): CommandDispatcher {
  const known = new Map<string, () => void>();
  return {
    add(handlers) {
      for (const [name, handler] of Object.entries(handlers)) known.set(name, handler);
    },
    run: (name) => known.get(name)?.(),
  };
}
