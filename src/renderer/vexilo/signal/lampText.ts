// Says between which transmitter and which receiver a bar's light runs.

import { twoDigits } from "../../../shared/twoDigits.ts";
import type { Outcome } from "../../../shared/vexilo/outcome.ts";
import type { LedPos, LedPosRequest } from "../../../shared/vexilo/signals.ts";
import { type ColumnState, ECOORD_X, EDIR_F, EDIR_M } from "../core/columnState.ts";
import type { Bar } from "./chartGeometry.ts";
import { boardOf, gainsOf, type LampPlace } from "./lamps.ts";

export type AskLedPos = (lamp: LedPosRequest) => Promise<Outcome<LedPos>>;

const lampsPerEarlyBoard = 64;
/** What early firmware reads where an oblique beam would leave the frame. */
const noBeam = 2;

const sideOf = ({ coord }: Bar) => (coord === ECOORD_X ? "X" : "Y");
const placeText = ({ board, lamp }: LampPlace) => `${twoDigits(board)}-${twoDigits(lamp)}`;
const longText = (from: LampPlace, to: LampPlace) => `T(Baord${placeText(from)})->R(Board${placeText(to)})`;

/**
 * Positions count from 1 and the series from 0, hence the - 1. A position with no power reading
 * yet gets no suffix.
 */
function gainSuffix({ autoRAgc, zoom, showAll, series }: ColumnState, bar: Bar, position: number): string {
  const power = series[`power${sideOf(bar)}`][position - 1];
  if (!autoRAgc || zoom || power === undefined) return "";
  const { transmit, receive } = gainsOf(power);
  return showAll ? `(T${transmit}-R${receive})` : `(T${transmit})`;
}

/**
 * Position 70 has 64 lamps before it and becomes board 2, lamp 6. The - 1 keeps position 64 on
 * board 1 instead of making it lamp 0 of board 2.
 */
function earlyPlace(position: number): LampPlace {
  const boardsBefore = Math.floor((position - 1) / lampsPerEarlyBoard);
  return { board: boardsBefore + 1, lamp: position - boardsBefore * lampsPerEarlyBoard };
}

function localText(column: ColumnState, bar: Bar, transmitter: number, receiver = transmitter): string {
  const side = sideOf(bar);
  if (column.firmwareNum >= 4110) {
    const [from, to] = [transmitter, receiver].map((at) => placeText(boardOf(at, column[`boards${side}`])));
    return `${side}: T(B${from})->R(B${to})${gainSuffix(column, bar, transmitter)}`;
  }
  // The number of such readings is also the number of lamps by which the beam is slanted: with
  // five of them, lamp 64 shines on 69 for EDIR_F and lamp 67 on 62 for EDIR_B.
  const slant = column.series[`value${side}`].filter((value) => value === noBeam).length;
  const shift = bar.direction === EDIR_M ? 0 : bar.direction === EDIR_F ? slant : -slant;
  return `${side}: ${longText(earlyPlace(transmitter), earlyPlace(transmitter + shift))}`;
}

/** Empty when a frame that should know doesn't tell. */
export async function lampText(column: ColumnState, bar: Bar, ask: AskLedPos | undefined): Promise<string> {
  if (column.firmwareNum < 4400) {
    // Bars 33 and 34 then both belong to lamp 17.
    const twoBarsPerLamp = column.showAll && column.firmwareNum >= 4300;
    return localText(column, bar, twoBarsPerLamp ? Math.ceil(bar.index / 2) : bar.index);
  }
  // The request counts bars from 0. A missing ask and a rejected call both end as an empty text.
  const told = await ask?.({ coord: bar.coord, dir: bar.direction, textNo: bar.index - 1 }).catch(() => null);
  if (!told?.ok) return "";
  // In mode 1 the positions count within the told boards; otherwise they run along the whole side
  // and boardOf has to split them.
  if (told.iMode !== 1) return localText(column, bar, told.iTPos, told.iRPos);
  const places = longText(
    { board: told.iTBoard, lamp: told.iTPos },
    { board: told.iRBoard, lamp: told.iRPos },
  );
  // The gain is looked up by the bar's own index, because iTPos counts within its board here and
  // would point at the wrong reading.
  return places + gainSuffix(column, bar, bar.index);
}
