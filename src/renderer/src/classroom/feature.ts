/*
 * How a feature joins the classroom page: a folder of its own with one function, and one line in start.ts.
 *
 *   export function joinTimer(page: ClassroomPage): void {
 *     const timer = createTimerPanel();
 *     page.add({ commands: { timer: timer.open }, panels: { timer }, onLanguage: timer.apply });
 *   }
 *
 * What one feature needs of another comes as a further argument, or as a hook where the other need not know of it.
 */
import type { BoardApi } from "../../../shared/channels.ts";
import type { HookList } from "../../../shared/hooks.ts";
import type { BoardDocument, Point } from "../document/document.ts";
import type { BoardHistory } from "../document/history.ts";
import type { BoardRoster } from "../writingBoards/roster.ts";
import type { CommandHandlers, Tool } from "./commands.ts";
import type { PointerTakers } from "./input/pointerInput.ts";
import type { PageTurning } from "./pageTurning.ts";
import type { Panel, PanelName, Panels } from "./panels.ts";
import type { SaveQueue } from "./saveQueue.ts";
import type { BoardSettings } from "./settings.ts";
import type { Surface } from "./surface.ts";

/** What happens on the page. Any feature may hear of it, and may tell of it through `page.tell`. */
export interface PageHooks {
  /** Every feature has joined, and the page is laid out. */
  onStarted(): void;
  /** Once at the start, and after every change of the language. */
  onLanguage(): void;
  /** The window has another size, the layers not yet. */
  beforeResize(): void;
  /** The board has another size, by these factors, and what lies on it goes along. */
  onRescale(scale: Point): void;
  /** Once at the start too. */
  onResize(): void;
  /** Another page may come into view with the next paint. */
  beforePaint(): void;
  /** A press on the board, before it goes anywhere. */
  onBoardPress(): void;
  /** A tool was chosen, perhaps the same again; whatever was armed in its place gives way. */
  onToolChosen(): void;
  /** The tool in use is another one, or a shape was armed or disarmed. */
  onToolChanged(): void;
  /** Somebody other than the pen menu changed the ink's settings. */
  onInkChanged(): void;
  /** Somebody wants a page deleted, and is about to be asked. */
  beforePageRemoval(): void;
  /** Another page is in view, or pages came or went. */
  onPagesChanged(): void;
  /** The same pages look otherwise. */
  onLookChanged(): void;
  /** The board has another colour or grid. */
  onBackground(): void;
  /** A file or the last session has taken the place of the document. */
  onDocumentReplaced(): void;
  /** The slides of a PDF have come, and the first one is to be seen whole. */
  onSlidesAdded(): void;
  /** Also at the start: whether the toolbar's sides have changed places. */
  onMirror(mirrored: boolean): void;
  /** File work or the exit begins, and the panels have closed for it. Whoever draws goes on. */
  onChromeClosed(): void;
  /** What is being drawn is kept as it is now, since the lesson makes way for another or the program ends. */
  onWorkFinished(): void;
  /** The board steps aside to the desktop, or is back. */
  onDesktop(away: boolean): void;
  /** The AI key of a writing board was pressed. */
  onAiKey(): void;
  /** A PDF or a file is to be made or read, which waits for all of these. */
  beforeLongJob(): void | Promise<void>;
  /**
   * The program is to end; the work is stored when all of these have settled. It may go on after all. Whoever has people
   * wait answers true: they may have begun something else meanwhile, and all are told again.
   */
  beforeExit(): void | Promise<void> | Promise<boolean>;
  /** The user is asked whether the lesson or a page may go, and what phones put there meanwhile would go with it. */
  onLossAsked(asking: boolean): void;
  /** What is written from now on can't be kept. False when the program goes on after all. */
  onLeaving(leaving: boolean): void;
}

/** What takes the writing boards' contacts while a region is chosen for the AI. */
export interface BoardSnip {
  active(): boolean;
  /** Whether what lands on the board now chooses the region; otherwise it writes there. */
  takes(deviceIndex: number): boolean;
  feed(contactId: number, x: number, y: number, pressed: boolean): void;
  /** The contact won't lift: its board is gone. */
  drop(contactId: number): void;
}

/** Who comes before pen and eraser when something touches the board. */
export interface Takers extends PointerTakers {
  aiSnip?: BoardSnip;
}

interface Feature extends Partial<PageHooks> {
  commands?: CommandHandlers;
  /** panels.ts says which of them make room for which. */
  panels?: Partial<Record<PanelName, Panel>>;
  takers?: Takers;
}

/** What every feature finds on the page. */
export interface ClassroomPage extends SaveQueue {
  api: BoardApi;
  settings: BoardSettings;
  surface: Surface;
  doc: BoardDocument;
  history: BoardHistory;
  roster: BoardRoster;
  pages: PageTurning;
  panels: Omit<Panels, "add">;
  takers: Readonly<Takers>;
  add(feature: Feature): void;
  tell: HookList<PageHooks>["call"];
  /** Runs a ready command; any other name does nothing. */
  run(name: string): void;
  tool(): Tool;
  setTool(tool: Tool): void;
  /** Back to the ink that was in use before the laser, if that is in use. */
  leaveLaser(): void;
  /** Whether the board has stepped aside to the desktop. */
  isAway(): boolean;
  /** Whether writing boards use the first page. */
  boardsPlaced(): boolean;
  /** Whether somebody at the screen is at work on what the board shows, so that it must not move on to something else. */
  viewInUse(): boolean;
  /** Somebody at the screen has taken up a tool, and is about to use it. */
  takeUp(): void;
  /** Gives whoever is at the screen the pen, unless that would end what he is dragging or typing. */
  offerPen(): void;
  /** Selects what has come from elsewhere. Somebody at work keeps the tool in the hand instead. */
  selectArrived(select: (selection: Surface["selection"]) => void): void;
  /** Asks whether the lesson or a page may go. What phones send meanwhile waits for what comes then. */
  withoutArrivals<Answer>(question: () => Promise<Answer>): Promise<Answer>;
  /** Another page is in view: drops live ink and selection, and repaints. */
  pageChanged(): void;
  /** The page in view holds other things: drops the selection and repaints, but whoever writes there writes on. */
  contentChanged(): void;
  /** Keeps what is being typed, and closes the panels: before file work and the exit. */
  closeChrome(): void;
  /** Ends and keeps whatever is being written, drawn and typed, before the lesson goes. */
  finishWork(): void;
  warnMaxPages(): void;
}
