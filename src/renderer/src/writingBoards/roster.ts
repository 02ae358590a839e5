import type { BoardCard, BoardRosterSnapshot } from "../../../shared/boards.ts";
import type { BoardApi } from "../../../shared/channels.ts";

/** The page's copy of the host's board list, shared by everything that needs to know which boards write where. */
export interface BoardRoster {
  /** The same record until a newer list arrives; a page may show a new position at once by setting it here. */
  current(): BoardRosterSnapshot;
  /** The boards that have a place on the screen which is their own. */
  placed(): BoardCard[];
  /** The boards of these paths hold a position only while somebody looks for a board. */
  setLent(paths: readonly string[]): void;
  /** Asks the host for a fresh list. */
  refresh(): Promise<void>;
  /** Calls the listeners after a change of the current list or of what places the boards. */
  touch(): void;
  subscribe(listener: () => void): () => void;
}

export function createBoardRoster(
  api: Pick<BoardApi, "refreshBoards" | "onBoardsChanged"> | undefined = window.api,
): BoardRoster {
  let snapshot: BoardRosterSnapshot = { seq: 0, found: 0, boards: [] };
  let lent: readonly string[] = [];
  const listeners = new Set<() => void>();

  function touch(): void {
    for (const listener of [...listeners]) listener();
  }

  /** A pushed list and the answer to a refresh may overtake each other. */
  function accept(next: BoardRosterSnapshot): void {
    if (next.seq < snapshot.seq) return;
    snapshot = next;
    touch();
  }

  api?.onBoardsChanged(accept);

  return {
    current: () => snapshot,
    placed: () => snapshot.boards.filter(({ position, path }) => position > 0 && !lent.includes(path)),
    setLent(paths) {
      lent = paths;
    },
    async refresh() {
      if (api) accept(await api.refreshBoards());
    },
    touch,
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
