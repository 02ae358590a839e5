import type { HidLibrary } from "../../src/main/hid/library.ts";
import type { SimulatedBoard } from "./simulatedBoard.ts";

/** Takes the place of the HID library; its boards may be plugged in and pulled at any time. */
export class SimulatedHid implements HidLibrary {
  readonly boards: SimulatedBoard[];
  listingFails = false;

  constructor(...boards: SimulatedBoard[]) {
    this.boards = boards;
  }

  devicesAsync = async () => {
    if (this.listingFails) throw new Error("cannot list devices");
    return this.boards.flatMap((board) => board.entries());
  };

  HIDAsync = {
    open: async (path: string) => {
      const board = this.boards.find(({ plugged, traits }) => plugged && traits.path === path);
      if (!board) throw new Error(`cannot open device with path ${path}`);
      return board.open();
    },
  };
}
