import type { Session } from "electron";

/** No window offers corrections, and left alone a session fetches a dictionary from the engine's maker unasked. */
export function stopSpellChecking(session: Session): void {
  session.setSpellCheckerEnabled(false);
  // Dictionaries are fetched for the languages, whether or not anything is checked.
  session.setSpellCheckerLanguages([]);
}
