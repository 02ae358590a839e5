// The passes of one signal test: what each asks of the frame, and what becomes of the answer.

import {
  ALL_LAMPS,
  CHUNK_LAMPS,
  type SignalOrder,
  type SignalReading,
  type SignalRequest,
} from "../../../shared/vexilo/signals.ts";
import {
  type ColumnState,
  ECOORD_X,
  ECOORD_Y,
  EDIR_B,
  EDIR_F,
  EDIR_M,
  NO_VERDICT,
} from "../core/columnState.ts";
import { createAverage, createFluctuation } from "./filters.ts";
import { hasWeakLamp, VERDICT } from "./verdict.ts";

const dataKinds = { value: 0, standard: 1, power: 2 };
const allDirections = Object.entries({ B: EDIR_B, M: EDIR_M, F: EDIR_F });

/** Power changes slowly, so only the last two passes of a cycle read it. */
const passesPerCycle = 17;
const firstPowerPass = 15;
const firstWithAutoCheck = 4205;
const firstWithFurtherCheck = 4700;
/** So many lamp faults in a row are borne before the frame's power is initialised again. */
const faultsBorne = 40;

export const isAllView = ({ scan, zoom }: ColumnState): boolean => scan === "all" || zoom;

interface Pass {
  order: SignalOrder & { requests: SignalRequest[] };
  /** Stores the answer in the state. */
  take(reading: Pick<SignalReading, "series" | "autoCheck">): void;
}

/** Gives one pass after the other, each by the settings of its moment. */
export function createPasses(column: ColumnState, initPower: () => void): () => Pass {
  const averageX = createAverage(column.xLampNo, column.minAdc);
  const averageY = createAverage(column.yLampNo, column.minAdc);
  const fluctuation = createFluctuation();
  const sides = [
    { side: "X", coord: ECOORD_X, lampNo: column.xLampNo },
    { side: "Y", coord: ECOORD_Y, lampNo: column.yLampNo },
  ] as const;
  let counter = 0;
  let chunkStart = 0;
  let faults = 0;

  function wholeSides(kind: keyof typeof dataKinds, directions: [string, number][]): SignalRequest[] {
    return sides.flatMap(({ side, coord, lampNo }) =>
      directions.map(([letter, dir]) => {
        const key = `${kind}${side}${letter}`;
        return { key, coord, dataKind: dataKinds[kind], dir, lampNo, ledStart: ALL_LAMPS };
      }),
    );
  }

  function nextStandardChunk(): SignalRequest[] {
    const ledStart = chunkStart;
    chunkStart += CHUNK_LAMPS;
    if (chunkStart > Math.max(column.xLampNo, column.yLampNo)) chunkStart = 0;
    return wholeSides("standard", [["", column.direction]])
      .map((request, i) => ({ ...request, ledStart, previous: column.series[`standard${sides[i]!.side}`] }))
      .filter(({ lampNo }) => ledStart < lampNo);
  }

  function store({ ...series }: SignalReading["series"]): void {
    if (column.avgValue && !column.showAll) {
      series.valueX &&= averageX(series.valueX);
      series.valueY &&= averageY(series.valueY);
    }
    Object.assign(column.series, series);
    if (series.valueX && column.fluctuate) {
      Object.assign(column.series, fluctuation(column.series.valueX, column.series.valueY));
    }
  }

  function checkFurther(allView: boolean): void {
    const { bError } = column.error;
    faults = bError === VERDICT.LAMPS ? faults + 1 : 0;
    if (faults > faultsBorne) {
      faults = 0;
      initPower();
    }
    if (bError === VERDICT.PASS && hasWeakLamp(column, allView)) {
      column.error = { ...column.error, bError: VERDICT.WEAK };
    }
  }

  return () => {
    const allView = isAllView(column);
    const isPowerPass = counter >= firstPowerPass;
    counter = (counter + 1) % passesPerCycle;
    const directions: [string, number][] = allView ? allDirections : [["", column.direction]];
    const requests = [
      ...(allView || column.value ? wholeSides("value", directions) : []),
      ...(isPowerPass && column.power ? wholeSides("power", directions) : []),
      ...(!allView && column.standard ? nextStandardChunk() : []),
    ];
    return {
      order: {
        requests,
        // The full-screen chart has no switch for it, and a finger must be able to leave.
        ...(isPowerPass && { touchEn: column.zoom || column.touch }),
        ...(column.auto && column.firmwareNum >= firstWithAutoCheck && { autoCheck: true, autoCheckMode: 0 }),
      },
      take({ series, autoCheck }) {
        store(series);
        column.error = (column.auto && autoCheck) || NO_VERDICT;
        if (column.auto && column.firmwareNum >= firstWithFurtherCheck) checkFurther(allView);
      },
    };
  };
}
