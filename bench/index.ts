/*
 * Runs groups of benchmarks and prints each figure beside its limit. The groups are awaited in
 * turn, so two of them never load the machine at once, and a heading is followed by its own
 * figures. A figure over its limit only marks the result and the rest are still measured, but a
 * group that throws ends the whole run.
 */
import { aiWindowFigures } from "./aiWindow.ts";
import { boardFigures } from "./boards.ts";
import { documentFigures, type Figure } from "./document.ts";
import { drawTestFigures } from "./drawTest.ts";
import { inkFigures } from "./ink.ts";
import { instrumentFigures } from "./instruments.ts";
import { largeBoardFigures } from "./largeBoard.ts";
import { largeShapeFigures } from "./largeShapes.ts";
import { lessonFigures } from "./lesson.ts";
import { meetingFigures } from "./meeting.ts";
import { meetingAiFigures } from "./meetingAi.ts";
import { phoneFigures } from "./phones.ts";
import { photographFigures } from "./photographs.ts";
import { replyFigures } from "./replies.ts";
import { runtimeFigures } from "./runtime.ts";
import { signalChartFigures } from "./signalChart.ts";
import { slideFigures } from "./slides.ts";
import { startFigures } from "./start.ts";

/**
 * The keys are the names that can be asked for, and their order is the order of the run, whatever
 * the order of the request.
 */
const groups: Record<string, () => Figure[] | Promise<Figure[]>> = {
  start: startFigures,
  runtime: runtimeFigures,
  document: documentFigures,
  ink: inkFigures,
  boards: boardFigures,
  replies: replyFigures,
  lesson: lessonFigures,
  aiWindow: aiWindowFigures,
  meeting: meetingFigures,
  largeShapes: largeShapeFigures,
  meetingAi: meetingAiFigures,
  instruments: instrumentFigures,
  slides: slideFigures,
  photographs: photographFigures,
  largeBoard: largeBoardFigures,
  phones: phoneFigures,
  drawTest: drawTestFigures,
  signalChart: signalChartFigures,
};

/** Prints the figures of the named groups, else of all; false when one is over its limit. */
export async function measure(names: string[]): Promise<boolean> {
  let fine = true;
  for (const [group, figures] of Object.entries(groups)) {
    if (names.length > 0 && !names.includes(group)) continue;
    console.log(`\n${group}`);
    for (const { name, value, unit, atMost } of await figures()) {
      // Number undoes the exponent that toPrecision may give: 1234 becomes 1.23e+3 and prints as
      // 1,230. The limit is checked on the unrounded value, so 50.04 prints as 50 and is still
      // over 50.
      const number = Number(value.toPrecision(3)).toLocaleString("en");
      const limit = `at most ${atMost.toLocaleString("en")}`;
      console.log(
        `  ${name.padEnd(64)}${`${number} ${unit}`.padStart(12)}   ${value > atMost ? "OVER, " : ""}${limit}`,
      );
      if (value > atMost) fine = false;
    }
  }
  return fine;
}
