import { createHookList } from "../../../shared/hooks.ts";
import type { AdvName, TabName } from "./state.ts";

/** What the features of the test window hear, and ask of each other: `hooks.call("openDraw")`. */
export interface ToolHooks {
  /** Every tab is in the page and has its texts. */
  onStart(): void;
  /** At the start, after every state that the host tells (changed or not), and after a change of language. */
  onConnection(connected: boolean): void;
  /** Before that, when the frame has gone or another has come: one may follow the other without a gap. */
  onFrameChanged(connected: boolean): void;
  /** `state.hk.activeIndex` was set. */
  onHotkey(): void;
  /** The elements that name their key are filled already. */
  onLanguage(): void;
  /** The layout variables are new already. */
  onResize(): void;
  onTabShown(tab: TabName): void;
  onAdvShown(page: AdvName): void;
  /** Engineering mode (`state.more`) was switched. */
  onEngineering(): void;
  /** The draw test has ended, in its own window or as a layer of this one. */
  onDrawClosed(): void;

  openDraw(): void;
  openAbout(): void;
  openUsb(): void;
  openDust(): void;
  /** Shows the signal tab and starts its test. */
  testHardware(): void;
}

export const hooks = createHookList<ToolHooks>();
