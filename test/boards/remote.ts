import { installSimulatedHid } from "./install.ts";
import { type BoardTraits, SimulatedBoard } from "./simulatedBoard.ts";
import { SimulatedHid } from "./simulatedHid.ts";

// Loaded before the host: boards that the process which started the host plugs in, pulls and writes on.

export type Orders = Pick<
  SimulatedBoard,
  "touch" | "outline" | "endOutline" | "press" | "failRead" | "unplug" | "plug" | "treat"
>;

export interface BoardOrder {
  board: number;
  order: keyof Orders;
  args: unknown[];
}

/** What a board knows of itself after an order. */
export interface BoardState {
  board: number;
  opened: boolean;
  position: number;
  sendsOutlines: boolean;
}

const traits: Partial<BoardTraits>[] = JSON.parse(process.env.SIMULATED_BOARDS ?? "[]");
const boards = traits.map((own) => new SimulatedBoard(own));
installSimulatedHid(new SimulatedHid(...boards));

process.on("message", ({ board: index, order, args }: BoardOrder) => {
  const board = boards[index];
  if (!board) return;
  const obey: (...args: never[]) => void = board[order];
  obey.apply(board, args as never[]);
  const state: BoardState = {
    board: index,
    opened: board.handles.size > 0,
    position: board.traits.position,
    sendsOutlines: board.sendsOutlines,
  };
  process.send?.(state);
});
