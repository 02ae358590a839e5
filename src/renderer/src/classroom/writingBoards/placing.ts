import type { BoardCard } from "../../../../shared/boards.ts";
import type { BoardApi } from "../../../../shared/channels.ts";
import { type LayoutTemplate, layoutTemplates } from "../../writingBoards/layout.ts";
import type { BoardRoster } from "../../writingBoards/roster.ts";

const fullscreenPosition = 5;

/** Whether a board can take a slot. */
export const canPlace = ({ connected, openFailed, ready, interactive }: BoardCard): boolean =>
  connected && !openFailed && ready === true && interactive === true;

/** The layout with the most slots in use; the earlier of two. */
export function bestLayout(boards: readonly BoardCard[]): LayoutTemplate {
  const held = new Set(boards.filter(canPlace).map(({ position }) => position));
  const inUse = ({ positions }: LayoutTemplate) => positions.filter((position) => held.has(position)).length;
  return layoutTemplates.reduce((best, next) => (inUse(next) > inUse(best) ? next : best));
}

/** Moves boards between the slots of the screen: on the page at once, then in the boards, one change at a time. */
interface Placing {
  isBusy(): boolean;
  /** Gives the slot to the board of that path, or to none when it is empty. */
  assign(position: number, path: string): Promise<void>;
  /** Gives the slot to the board that `touched` answers, if it answers one. */
  identify(position: number, touched: () => Promise<number | undefined>): Promise<void>;
}

export function createPlacing(
  roster: BoardRoster,
  api: Pick<BoardApi, "setBoardPosition"> | undefined = window.api,
): Placing {
  let busy = false;

  const placeable = () => roster.current().boards.filter(canPlace);

  async function send(path: string, position: number): Promise<boolean> {
    try {
      return (await api?.setBoardPosition(path, position)) ?? false;
    } catch {
      return false;
    }
  }

  async function place(position: number, path: string): Promise<void> {
    const leaving = placeable().filter((board) => board.position === position && board.path !== path);
    const coming = placeable().filter((board) => board.position !== position && board.path === path);
    for (const board of leaving) board.position = 0;
    for (const board of coming) board.position = position;
    roster.touch();
    for (const board of leaving) await send(board.path, 0);
    for (const board of coming) await send(board.path, position);
  }

  /** Boards without a position report no touches, so they get one while somebody looks for a board. */
  async function lend(): Promise<string[]> {
    const idle = placeable().filter((board) => board.position === 0);
    roster.setLent(idle.map(({ path }) => path));
    const taken = await Promise.all(idle.map(({ path }) => send(path, fullscreenPosition)));
    return idle.map(({ path }) => path).filter((_path, index) => taken[index]);
  }

  async function takeBack(paths: readonly string[]): Promise<void> {
    for (const board of roster.current().boards) if (paths.includes(board.path)) board.position = 0;
    await Promise.all(paths.map((path) => send(path, 0)));
    roster.setLent([]);
  }

  /** The list then holds what the boards have taken. */
  async function change(work: () => Promise<void>): Promise<void> {
    if (busy) return;
    busy = true;
    try {
      await work();
    } finally {
      busy = false;
    }
    await roster.refresh().catch(() => {});
  }

  return {
    isBusy: () => busy,
    assign: (position, path) => change(() => place(position, path)),
    identify: (position, touched) =>
      change(async () => {
        const lent = lend();
        const deviceIndex = await touched();
        await takeBack(await lent);
        const board = placeable().find((one) => one.deviceIndex === deviceIndex);
        if (board) await place(position, board.path);
      }),
  };
}
