import type { BoardApi } from "../../../shared/channels.ts";

/** The page steps aside for the system's desktop, and comes back when a board's key asks for meeting work. */
interface Desktop {
  enter(): void;
  /** Runs the action once the board is in front; of several that wait only the last. */
  runOnMeeting(action: () => void): void;
}

export function createDesktop(
  api: Pick<BoardApi, "showDesktop" | "leaveDesktop" | "onDesktopReturned">,
): Desktop {
  let away = false;
  let pending: (() => void) | undefined;

  api.onDesktopReturned(() => {
    const action = pending;
    away = false;
    pending = undefined;
    action?.();
  });

  return {
    enter() {
      pending = undefined;
      away = true;
      api.showDesktop();
    },
    runOnMeeting(action) {
      if (!away) return action();
      pending = action;
      api.leaveDesktop();
    },
  };
}
