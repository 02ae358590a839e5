import type { BoardCard } from "../../../../shared/boards.ts";
import type { BoardShape } from "./glassPanes.ts";

export type BoardPlace = BoardShape & Pick<BoardCard, "path" | "answered">;

export interface PlacedBoard extends BoardPlace {
  /** The same when the board comes back. */
  id: number;
}

/**
 * Tells which board is which. While a board is there its path tells; after a sleep or in another socket it may come
 * back under the path of another, and then the position tells that each keeps.
 */
export function createKnownBoards(): (cards: readonly BoardPlace[]) => readonly PlacedBoard[] {
  let present: readonly PlacedBoard[] = [];
  let gone: readonly PlacedBoard[] = [];
  let ids = 0;

  function returning({ path, position }: BoardPlace): PlacedBoard | undefined {
    const there = gone.filter((board) => board.position === position);
    const board = there.find((each) => each.path === path) ?? there[0];
    gone = gone.filter((each) => each !== board);
    return board;
  }

  return (cards) => {
    const stays = (board: PlacedBoard) => cards.some(({ path }) => path === board.path);
    gone = [...present.filter((board) => !stays(board)), ...gone];
    present = cards.map((card) => {
      const board = present.find(({ path }) => path === card.path) ?? returning(card);
      return { ...card, id: board?.id ?? ids++ };
    });
    return present;
  };
}
