// The automatic check: what the page adds to the frame's verdict, and how that reads.

import type { AutoCheckResult } from "../../../shared/vexilo/signals.ts";
import type { ColumnState } from "../core/columnState.ts";
import { t } from "../core/texts.ts";
import { boardOf } from "./lamps.ts";

export const VERDICT = { PASS: 0, LAMPS: 1, WEAK: 2, AXIS_BLOCKED: 3, SCREEN_BLOCKED: 4 } as const;

type Boards = Pick<ColumnState, "boardsX" | "boardsY">;

/** A series that was not read whole says nothing, and neither does a lamp at 0. */
export function hasWeakLamp({ series, minAdc, xLampNo, yLampNo }: ColumnState, allView: boolean): boolean {
  const limit = (minAdc + 40) / 2;
  const isWeak = (values: number[], lampNo: number) =>
    values.length === lampNo && values.some((value) => value !== 0 && value < limit);
  return (allView ? (["B", "F"] as const) : ([""] as const)).some(
    (direction) =>
      isWeak(series[`valueX${direction}`], xLampNo) || isWeak(series[`valueY${direction}`], yLampNo),
  );
}

function failingLamps({ iDir, iLedAtt, iLedStart, iLedEnd }: AutoCheckResult, boards: Boards): string {
  const { board, lamp } = boardOf(iLedStart + 1, iDir === 0 ? boards.boardsX : boards.boardsY);
  const side = (iDir === 0 ? "X" : "Y") + t(iLedAtt === 0 ? "vexilo.chart.tx" : "vexilo.chart.recv");
  const span = iLedEnd - iLedStart;
  return span === 0
    ? t("vexilo.chart.board_one", side, board, lamp)
    : t("vexilo.chart.board_span", side, board, lamp, lamp + span);
}

export function errorLampText(error: AutoCheckResult, boards: Boards): string {
  switch (error.bError) {
    case VERDICT.PASS:
      return "PASS√";
    case VERDICT.LAMPS:
      return failingLamps(error, boards);
    case VERDICT.AXIS_BLOCKED:
      return t(error.iDir === 0 ? "vexilo.chart.x_block" : "vexilo.chart.y_block");
    case VERDICT.SCREEN_BLOCKED:
      return t("vexilo.chart.screen_block");
    case 5:
      return t("vexilo.adv.channel1_bad");
    case 6:
      return t("vexilo.adv.channel2_bad");
    case 7:
      return t("vexilo.adv.channel3_bad");
    default:
      return "";
  }
}
