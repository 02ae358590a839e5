/** Whether a prompt or a sheet waits for an answer. Meanwhile boards, their keys and editing rest. */
export function dialogOpen(): boolean {
  return document.querySelector("#prompt-backdrop, #sheet:not([hidden])") !== null;
}
