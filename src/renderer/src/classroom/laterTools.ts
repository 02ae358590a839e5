import type { PenGuide, PointerTaker } from "./input/pointerInput.ts";

/*
 * Places kept for the teaching tools, the phone services and the AI answer. Each one joins the page in start.ts, where
 * its line here goes; until then nothing takes a pointer and its command does nothing.
 */

export const noShapes: PointerTaker & { cancel(): void } = {
  down: () => false,
  move: () => {},
  up: () => {},
  cancel: () => {},
};

export const noInstruments: PenGuide = {
  blocks: () => false,
  begin: () => {},
  tracking: () => false,
  follow: (_pointerId, point) => point,
  end: () => {},
};

export const noAiSnip = { active: () => false, feed: () => {} };

const nothing = () => {};

export const laterCommands = {
  openTimer: nothing,
  openShapes: nothing,
  openRuler: nothing,
  toggleCurtain: nothing,
  openMagnifier: nothing,
  toggleRecord: nothing,
  toggleSubBoard: nothing,
  share: nothing,
  upload: nothing,
  startAi: nothing,
  openAiModels: nothing,
};
