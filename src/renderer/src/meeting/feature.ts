/*
 * How a feature joins the meeting page: a folder of its own with one factory, and one line in `features.ts`.
 *   export function createLiveView(page: MeetingPage): MeetingFeature {
 *     return { commands: { live: toggle }, noteStroke, settled };
 *   }
 * A factory runs while the page is being built: it may keep the page's operations, but calls none before it returns.
 */
import type { BoardApi } from "../../../shared/channels.ts";
import type { ShareMode } from "../../../shared/config.ts";
import type { Size } from "../../../shared/size.ts";
import type { BoardDocument, BoardPage, Stroke } from "../document/document.ts";
import type { StrokesChange } from "./paper.ts";

/**
 * What a feature can stand behind: buttons of the toolbar and its menu, the chip of the settings sheet, and the
 * boards' AI key. Editing ends before "share" and "sign".
 */
type FeatureCommand = "share" | "live" | "sign" | "transcript" | "aiModels" | "explain";
export type FeatureCommands = Record<FeatureCommand, () => void>;

/** Takes the boards' fingers from turning pages. */
export interface FingerTaker {
  /** A region is being circled: only fingers count, and nothing writes or erases. */
  snipping(): boolean;
  /** Fingers come here, also during editing, while pens go on writing. */
  explaining(): boolean;
  /** In window px. */
  feed(contact: string, x: number, y: number, pressed: boolean): void;
  /** The contact won't lift: its board is gone. */
  drop(contact: string): void;
}

/** What a feature may hear of, or be asked. */
export interface MeetingHooks {
  /** A stroke was added to the page in view, by a board or by editing. */
  noteStroke(stroke: Stroke): void;
  eraseEnd(dirty: boolean): void;
  /** The page in view is another, or has changed in more than one new stroke. */
  settled(): void;
  /** The pen has another colour. */
  recolor(): void;
  /** After the band and the writing areas were laid out: on every resize, page change and restore. */
  layout(): void;
  /** The page on which signatures are being collected; it shows the rule before anybody has signed. */
  signPage(): BoardPage | undefined;
  /** Whether the band keeps clear of the lower right corner; it does when no feature says. */
  reserveCorner(): boolean;
  editingBegan(): void;
  /** The sheet closes or makes room for another, and takes along what was opened over it. */
  sheetClosed(): void;
  /**
   * The program is to end; the meeting is stored when all of these have settled. It may go on after all. Whoever has people
   * wait answers true: they may have begun something else meanwhile, and all are told again.
   */
  beforeExit(): void | Promise<void> | Promise<boolean>;
  /** After a change of language, for texts that `applyTexts` does not reach. */
  apply(): void;
}

export interface MeetingFeature extends Partial<MeetingHooks> {
  commands?: Partial<FeatureCommands>;
  fingers?: FingerTaker;
}

export interface MeetingPage {
  api: BoardApi;
  doc: BoardDocument;
  /** The area under the toolbar; its corner is the canvas's origin. `meeting.css` names its stacking levels. */
  stage: HTMLElement;
  /** In the toolbar beside the status line, hidden until its owner shows it. */
  liveBadge: HTMLButtonElement;
  /** The canvas; 0 by 0 until it has been measured. */
  size(): Size;
  shareMode(): ShareMode;
  /** The pen's colour. */
  color(): string;
  /** Repaints the page in view, the thumbnails and the status line. */
  paint(): void;
  /** Runs every feature's `settled`. */
  settled(): void;
  /** Lays out the band, the writing areas and the panes anew, then runs every feature's `layout`. */
  layout(): void;
  reserveCorner(): boolean;
  /** Changes a page's strokes, and with them the lists that editing holds for Undo and Redo. Paints nothing. */
  changeStrokes(page: BoardPage, change: StrokesChange): void;
  /** The pages with ink as a PDF; null when there are none. */
  pdf(): Promise<Uint8Array | null>;
  /** Shows a command's button as in use. */
  setOn(command: FeatureCommand, on: boolean): void;
  /** A short notice in the hint line. */
  hint(message: string): void;
  editing(): boolean;
  leaveEdit(): void;
  closeMore(): void;
}

export type CreateFeature = (page: MeetingPage) => MeetingFeature;
