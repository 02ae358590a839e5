import { createParser } from "../src/main/hid/parser.ts";
import { outlineReports, touchReports } from "../test/boards/reports.ts";

/** Reports of a busy board: six contacts moving, and now and then the outline of an eraser. */
function busyBoard(): Buffer[] {
  const reports: Buffer[] = [];
  for (let frame = 0; frame < 1000; frame++) {
    const contacts = Array.from({ length: 6 }, (_, id) => ({ id, x: frame / 1000, y: id / 6, width: 40 }));
    reports.push(...touchReports(contacts));
    if (frame % 4 === 0) reports.push(...outlineReports(0, contacts));
  }
  return reports;
}

export function parserRate(): number {
  const reports = busyBoard();
  const parser = createParser();
  const run = (rounds: number) => {
    for (let round = 0; round < rounds; round++) for (const report of reports) parser.push(report);
  };
  run(100);
  const rounds = 2000;
  const start = performance.now();
  run(rounds);
  return (rounds * reports.length) / ((performance.now() - start) / 1000);
}
