/** One page of the dialog. */
export interface SettingsPage {
  root: HTMLElement;
  /** Fills its texts and values anew. */
  apply(): void;
  /** Its tab was chosen. */
  show?(): void;
}
