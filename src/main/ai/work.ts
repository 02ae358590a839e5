export type Work = ReturnType<typeof createWork>;

/** Each job has a signal, which ends it when something else outdates it. */
export function createWork() {
  const latest = {
    portal: new AbortController(),
    questions: new AbortController(),
    explain: new AbortController(),
    notes: new AbortController(),
  };

  function outdate(...kinds: (keyof typeof latest)[]): void {
    for (const kind of kinds) {
      latest[kind].abort();
      latest[kind] = new AbortController();
    }
  }

  return {
    /** The chat page is changed for another, or the program ends. */
    invalidatePortal: () => outdate("portal", "questions", "explain"),
    onThisPortal: () => latest.portal.signal,

    /** Also ends those that still wait. */
    dropQuestions: () => outdate("questions"),
    asQuestion: () => latest.questions.signal,

    /** Ends every explain so far; the answer is the signal of the next one. */
    invalidateExplain(): AbortSignal {
      outdate("explain");
      return latest.explain.signal;
    },

    cancelNotes: () => outdate("notes"),
    asNotes: () => latest.notes.signal,
  };
}
