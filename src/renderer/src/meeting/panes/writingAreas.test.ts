import { expect, test } from "vitest";
import type { BoardPage, Stroke } from "../../document/document.ts";
import { createPage } from "../../document/pages.ts";
import { createEditSteps } from "../editing/steps.ts";
import { createWritingAreas, type PlacedBoard } from "./writingAreas.ts";

const dot = (x: number, y: number, more: Partial<Stroke> = {}): Stroke => ({
  ...{ color: "#000000", size: 4, baseWidth: 4, kind: "pen", pointer: "pen" },
  points: [{ x, y, pressure: 0.5, width: 4 }],
  ...more,
});
const signature = dot(500, 900, { signClientId: "phone-0001" });
const board = (path: string, position: number): PlacedBoard => ({ path, position, widthMm: 0, heightMm: 0 });
const shown = ({ strokes }: BoardPage) =>
  strokes.map(({ points: [point] }) =>
    [point!.x, point!.y, point!.width!].map((value) => Number(value.toFixed(1))),
  );

function setUp(...inks: Stroke[][]) {
  const pages = inks.map((strokes) => ({ ...createPage(), strokes }));
  const world = { size: { width: 1000, height: 1000 }, boards: [] as PlacedBoard[] };
  const steps = createEditSteps();
  const areas = createWritingAreas({
    doc: { pageIndex: 0, pages },
    size: () => world.size,
    boards: () => world.boards,
    changeStrokes(page, change) {
      page.strokes = change(page.strokes);
      if (page === pages[0]) steps.rewrite(change);
    },
  });
  areas.scaleWithCanvas();
  return { first: pages[0]!, live: pages.at(-1)!, world, areas, steps };
}

test("only the live page's own ink goes with its board to another pane", () => {
  const { first, live, world, areas } = setUp([dot(499, 4)], [dot(499, 4), dot(1500, 4), signature]);
  world.boards = [board("a", 5)];
  expect(areas.followProjection()).toBe(false);
  world.boards[0]!.position = 1;
  expect(areas.followProjection()).toBe(true);
  expect(shown(live)).toEqual([
    [252.5, 4, 3],
    [1500, 4, 4],
    [500, 900, 4],
  ]);
  expect(shown(first)).toEqual([[499, 4, 4]]);
});

test.each([
  [
    "both boards take the whole canvas, and each its half again",
    [
      [5, 5],
      [1, 2],
    ],
  ],
  ["one of a pair is pulled, and the other takes the whole canvas", [[1], [5]]],
  [
    "a board comes whose half lies in the other's pane",
    [
      [5, 2],
      [1, 2],
    ],
  ],
])("notes of two boards stay apart when %s", (_, steps) => {
  const { live, world, areas } = setUp([dot(100, 500), dot(900, 500)]);
  for (const positions of [[1, 2], ...steps]) {
    world.boards = positions.map((position, index) => board(`${index}`, position));
    areas.followProjection();
    // Where a seam opens or closes it moves a little.
    expect(shown(live).map(([x]) => Math.round(x! / 10))).toEqual([10, 90]);
  }
});

test("ink makes room for the band board by board, and comes back when it goes", () => {
  const { live, world, areas } = setUp([dot(100, 1000), dot(900, 500), signature]);
  world.boards = [1, 2].map((position) => ({
    ...board(`${position}`, position),
    widthMm: 1000,
    heightMm: 2000,
  }));
  expect(areas.syncProjection(live, 640)).toBe(true);
  expect(shown(live)).toEqual([
    [154, 640, 2.6],
    [846, 320, 2.6],
    [500, 900, 4],
  ]);
  expect(areas.mapSize(live)).toEqual({ width: 1000, height: 640 });
  expect(areas.syncProjection(live, 640.4)).toBe(false);
  areas.syncProjection(live, undefined);
  expect(shown(live)).toEqual([
    [100, 1000, 4],
    [900, 500, 4],
    [500, 900, 4],
  ]);
  expect(live).not.toHaveProperty("projectionHeight");
});

test("another canvas scales every page once, a signed one into its new area", () => {
  const { first, live, world, areas } = setUp([dot(500, 1000)], [dot(500, 1000)]);
  areas.syncProjection(first, 800);
  world.size = { width: 2000, height: 1000 };
  expect(areas.scaleWithCanvas()).toBe(true);
  areas.syncProjection(first, 800);
  expect(shown(live)).toEqual([[1000, 1000, 6]]);
  expect(shown(first)).toEqual([[1000, 800, 5.1]]);
});

test("editing's steps move with the page, and a gesture under which the ink only moved is no step", () => {
  const { live, areas, steps } = setUp([dot(0, 500)]);
  steps.open(live.strokes);
  areas.syncProjection(live, 800);
  steps.close(live.strokes);
  expect(steps.can("undo")).toBe(false);

  steps.remember(live.strokes);
  areas.syncProjection(live, undefined);
  expect(steps.take("undo", [])![0]).toBe(live.strokes[0]);
});
