/** Whether a modal prompt or a sheet waits for an answer, or the page is about to end. Meanwhile boards, their keys and editing rest. */
export function dialogOpen(): boolean {
  return document.querySelector("#prompt-backdrop [aria-modal], #veil, #sheet:not([hidden])") !== null;
}
