/*
 * Drives the live ink with a real pen tool, document and history, and replaces the view, the
 * commit callback and the painter. These write into one log, so a test can read the order of
 * events, while `tips` keeps the points that each pen was last painted with. Everything is built
 * anew before each test.
 */
import { beforeEach, describe, expect, it } from "vitest";
import type { Stroke, StrokePoint } from "../document/document.ts";
import { createHistory } from "../document/history.ts";
import { createDocument, currentPage } from "../document/pages.ts";
import { createLiveInk, type LiveInk } from "./liveInk.ts";
import { createPenTool } from "./penTool.ts";

const at = (x: number, y = 0): StrokePoint => ({ x, y, pressure: 0.5 });

let log: string[];
let tips: Map<number, readonly StrokePoint[]>;

function setup() {
  log = [];
  tips = new Map();
  const doc = createDocument();
  const history = createHistory();
  const strokes = () => currentPage(doc).strokes;
  const ink = createLiveInk({
    pen: createPenTool(),
    doc,
    history: {
      // Logs how many strokes the page has at this moment, then passes the call on, so that undo
      // still works.
      remember(document) {
        log.push(`remember ${strokes().length}`);
        history.remember(document);
      },
    },
    view: {
      syncPen: (penId, _stroke, points) => tips.set(penId, points),
      drawCommitted: () => log.push("draw"),
    },
    onCommit: () => log.push(`committed ${strokes().length}`),
  });
  ink.setPainter(
    () => log.push("repaint"),
    () => log.push("rebuild"),
  );
  // Leaves the pen down after the last x, so each test chooses how the stroke ends.
  const write = (key: string, ...xs: number[]) => {
    ink.down(key, [at(xs[0]!)], "#ffffff", 2, "pen");
    for (const x of xs.slice(1)) ink.move(key, [at(x)]);
  };
  return { doc, history, ink, strokes, write };
}

let page: ReturnType<typeof setup>;
beforeEach(() => {
  page = setup();
});

describe("live ink", () => {
  it("commits in a fixed order, as one undo step", () => {
    const { doc, history, ink, strokes, write } = page;
    write("7", 0, 20, 40);
    ink.setBeforeCommit((key, stroke) => {
      log.push(`finished, live ${ink.has(key)}`);
      return { ...stroke, color: "#e53935" };
    });
    // Drops the three repaints of the down and the two moves, so that only the lift is judged.
    log.length = 0;
    ink.up("7", [at(40)]);
    // The key is free before the hook runs, and the history is told before the push: it sees 0
    // strokes, so undo leads back to the empty page.
    expect(log).toEqual(["finished, live false", "remember 0", "committed 1", "draw", "rebuild"]);
    expect(strokes()[0]).toMatchObject({ color: "#e53935", kind: "pen" });
    history.undo(doc);
    expect(strokes()).toHaveLength(0);
  });

  it("keeps a tap as a stroke of one point", () => {
    page.write("7", 5);
    page.ink.up("7", []);
    expect(page.strokes()[0]!.points).toEqual([at(5)]);
  });

  it("ends only the strokes of the board that is named", () => {
    const { ink, strokes, write } = page;
    for (const key of ["1:0", "12:0", "7"]) write(key, 0, 20);
    ink.endIndex(1);
    // "12:0" goes on because the prefix compared is "1:" with its colon.
    expect(["1:0", "12:0", "7"].map(ink.has)).toEqual([false, true, true]);
    expect(strokes()).toHaveLength(1);
  });

  it("tells screen pointers from board contacts", () => {
    page.write("2:5", 0);
    page.write("edit:3", 0);
    expect(page.ink.hasLocal()).toBe(false);
    page.write("4", 0);
    expect(page.ink.hasLocal()).toBe(true);
  });

  it("forgets a dropped stroke for good", () => {
    page.write("7", 0, 20);
    page.ink.drop("7");
    // A late lift finds no entry under the key and returns before it touches the history or the
    // page.
    page.ink.up("7", [at(40)]);
    expect(page.strokes()).toHaveLength(0);
    expect(log.filter((entry) => entry.startsWith("remember"))).toEqual([]);
  });

  // Each axis is held against 4 dip by itself, so (3, 4) passes although it lies 5 dip from the
  // start.
  it.each([
    ["3 right and 4 down", [at(3, 4)], true],
    ["4.5 dip away on one axis", [at(3, 4), at(0, 4.5)], false],
  ])("judges a contact that moved %s", (_case, samples, speck) => {
    const { ink } = page;
    ink.down("1:0", [at(0), ...samples], "#ffffff", 2, "pen");
    expect(ink.speck("1:0")).toBe(speck);
  });

  it.each<[string, (ink: LiveInk) => void]>([
    ["its pen lifts", (ink) => ink.up("1:0", [at(90)])],
    ["its board is pulled", (ink) => ink.endIndex(1)],
  ])("paints the newest sample before the curve reaches it, and keeps that when %s", (_case, end) => {
    const { ink, strokes, write } = page;
    write("1:0", 0, 30, 60, 90);
    ink.paint();
    const painted = [...tips.values()][0]!;
    expect(painted.at(-1)!.x).toBeGreaterThan(85);
    end(ink);
    // Lifting brings the sample at 90 once more and pulling the board brings none; either way the
    // kept points must equal the painted ones, or the ink's end would jump.
    expect((strokes()[0] as Stroke).points).toEqual(painted);
  });
});
