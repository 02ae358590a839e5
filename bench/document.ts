/*
 * Measures what undo and the board file cost, and defines the shape in which a benchmark hands
 * over a value with its limit. Undo is judged by time, by heap and by whether everything can be
 * taken back. Writing and reading a file are judged as multiples of plain JSON work on the same
 * record, which takes much of the machine's own speed out of the result. Loading the module also
 * switches on access to the garbage collector for the whole process.
 */
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import type { BoardDocument } from "../src/renderer/src/document/document.ts";
import { createHistory } from "../src/renderer/src/document/history.ts";
import { createDocument, createPage } from "../src/renderer/src/document/pages.ts";
import { fileParts, readQuillet, writeQuillet } from "../src/renderer/src/storage/boardFile/index.ts";
import { strokes } from "./strokes.ts";

export interface Figure {
  name: string;
  value: number;
  unit: string;
  atMost: number;
}

function milliseconds(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

/** The garbage that a way of reading leaves behind is part of its cost, so the luckiest run does not count. */
export function median(work: () => void): number {
  return [1, 2, 3, 4, 5].map(() => milliseconds(work)).sort((one, other) => one - other)[2]!;
}

// The flag shows only in contexts made after it is set, so gc is fetched from a new context and
// not from the globals of this one.
setFlagsFromString("--expose-gc");
const collectGarbage = runInNewContext("gc") as () => void;

function heapBytes(): number {
  collectGarbage();
  return process.memoryUsage().heapUsed;
}

/** Every stroke is one undo step, and at the end all of them are taken back. */
function historyFigures(): Figure[] {
  const empty = heapBytes();
  const ink = strokes(3000);
  const inkBytes = heapBytes() - empty;
  const document = createDocument();
  const history = createHistory();
  // Taken while the ink already exists, as the page will hold the same stroke objects: their bytes
  // must not count for the history.
  const before = heapBytes();
  const times: number[] = [];
  for (const stroke of ink) {
    times.push(milliseconds(() => history.remember(document)));
    document.pages[0]!.strokes.push(stroke);
  }
  const historyBytes = heapBytes() - before;
  // Each call comes before its stroke is added, so the last 101 saw pages of 2,899 to 2,999
  // strokes, and index 50 is their median.
  const whenFull = times.slice(-101).sort((a, b) => a - b);
  while (history.undo(document));
  return [
    {
      name: "remember a page of 3,000 strokes",
      value: whenFull[50]!,
      unit: "ms",
      atMost: 1,
    },
    {
      name: "memory of 3,000 undo steps, by that of the ink",
      value: historyBytes / inkBytes,
      unit: "x",
      atMost: 3,
    },
    { name: "strokes left after undoing all", value: document.pages[0]!.strokes.length, unit: "", atMost: 0 },
  ];
}

/** Against what JSON alone takes for the same record. */
function fileFigures(): Figure[] {
  const pages = Array.from({ length: 100 }, () => ({ ...createPage(), strokes: strokes(300) }));
  const document: BoardDocument = { pageIndex: 0, pages };
  const json = writeQuillet(document, 1920, 1080);
  const record: unknown = JSON.parse(json);
  const writeParts = () => Array.from(fileParts(document, 1920, 1080), (part) => [...part.texts()]);
  const write = median(writeParts) / median(() => JSON.stringify(record));
  const read = median(() => readQuillet(json, 1280, 720)) / median(() => JSON.parse(json));
  return [
    { name: "write 100 pages of 300 strokes, by JSON.stringify", value: write, unit: "x", atMost: 2.5 },
    { name: "read 100 pages of 300 strokes, by JSON.parse", value: read, unit: "x", atMost: 2.5 },
  ];
}

export function documentFigures(): Figure[] {
  return [...historyFigures(), ...fileFigures()];
}
