import { serveControls } from "../support/controls.ts";
import { draw, type Movement, rush } from "./hand.ts";
import { type BoardTraits, SimulatedBoard } from "./simulatedBoard.ts";
import { SimulatedHid } from "./simulatedHid.ts";

// Takes the place of the HID library in a tested program. The test moves the boards with these controls.

const traits: Partial<BoardTraits>[] = JSON.parse(process.env.SIMULATED_BOARDS ?? "[]");
const boards = traits.map((own) => new SimulatedBoard(own));

export const { devicesAsync, HIDAsync } = new SimulatedHid(...boards);

const controls = {
  draw: (board: number, movement: Movement) => draw(boards[board]!, movement),
  rush: (seconds: number) => rush(boards, seconds),
  press: (board: number, action: number) => boards[board]!.press(action),
  unplug: (board: number) => boards[board]!.unplug(),
  plug: (board: number) => boards[board]!.plug(),
  /** The board receives commands but answers none. */
  silence(board: number) {
    boards[board]!.manner = () => "silent";
  },
  lamps: () => boards.map((board) => board.lamp),
  positions: () => boards.map((board) => board.traits.position),
};
export type BoardControls = typeof controls;

serveControls(controls);

// The real library would keep the process from ending.
process.on("exit", () => {
  if (boards.every((board) => board.handles.size === 0)) return;
  console.error("A board is still open");
  process.exitCode = 1;
});
