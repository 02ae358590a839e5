// A side's lamps sit on circuit boards, and their power bytes may hold two gains.

export interface LampPlace {
  board: number;
  lamp: number;
}

/** Positions, boards and lamps count from 1; what lies past the last board is on the one after it. */
export function boardOf(position: number, boards: readonly number[]): LampPlace {
  let [board, lamp] = [1, position];
  for (const count of boards) {
    if (lamp <= count) break;
    lamp -= count;
    board += 1;
  }
  return { board, lamp };
}

export const gainsOf = (power: number) => ({ transmit: power & 0x1f, receive: (power & 0xff) >> 5 });
