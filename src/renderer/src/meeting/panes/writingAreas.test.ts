/*
 * Checks where ink ends up when boards move, sleep, swap paths or share a pane, and when the
 * canvas or its usable height changes. Each test changes a small world of size and boards, calls
 * the writing areas as the program would, and compares the coordinates of the strokes. Most tables
 * use a few dots with worked positions; one long test plays random rounds and checks rules instead
 * of numbers. The last one ties the moves to the steps of undo.
 */
import { expect, test } from "vitest";
import { seededNumbers } from "../../../../../test/support/seeded.ts";
import type { BoardPage, Stroke } from "../../document/document.ts";
import { createPage } from "../../document/pages.ts";
import { pointBounds } from "../../document/rotatedBox.ts";
import { createEditSteps } from "../editing/steps.ts";
import { meetingWritingRect, overlap } from "./glassPanes.ts";
import type { BoardPlace } from "./knownBoards.ts";
import { createWritingAreas } from "./writingAreas.ts";

/**
 * A stroke of a single point unless more brings its own points, which replace the dot since it is
 * spread last.
 */
const dot = (x: number, y: number, more: Partial<Stroke> = {}): Stroke => ({
  ...{ color: "#000000", size: 4, baseWidth: 4, kind: "pen", pointer: "pen" },
  points: [{ x, y, pressure: 0.5, width: 4 }],
  ...more,
});
const signature = dot(500, 900, { signClientId: "phone-0001" });
/**
 * With zero millimetres a pane fills its slot: position 5 is the whole canvas, 1 its left half and
 * 2 its right.
 */
const board = (path: string, position: number): BoardPlace => ({
  ...{ path, position, answered: true },
  ...{ widthMm: 0, heightMm: 0 },
});
const silent = (path: string): BoardPlace => ({ ...board(path, 0), answered: false });
/**
 * Only the first point of each stroke, as x, y and width, rounded to one decimal.
 */
const shown = ({ strokes }: BoardPage) =>
  strokes.map(({ points: [point] }) =>
    [point!.x, point!.y, point!.width!].map((value) => Number(value.toFixed(1))),
  );

/**
 * Takes one list of strokes for each page; the last page is the live one. Size and boards are read
 * through functions, so a test changes them by assigning to world.
 */
function setUp(...inks: Stroke[][]) {
  const pages = inks.map((strokes) => ({ ...createPage(), strokes }));
  const world = { size: { width: 1000, height: 1000 }, boards: [] as BoardPlace[] };
  const steps = createEditSteps();
  const areas = createWritingAreas({
    doc: { pageIndex: 0, pages },
    size: () => world.size,
    boards: () => world.boards,
    // The first page's ink includes what the edit steps hold, so that ink which only undo can
    // bring back counts too.
    inkOf: (page) => (page === pages[0] ? [...page.strokes, ...steps.strokes()] : page.strokes),
    finishInk() {},
    changeStrokes(page, change) {
      // The same change goes over the page and the steps. It keeps one result for each stroke, so
      // a stroke in both lists is still one object afterwards.
      page.strokes = change(page.strokes);
      if (page === pages[0]) steps.rewrite(change);
    },
  });
  areas.scaleWithCanvas();
  return { pages, first: pages[0]!, live: pages.at(-1)!, world, areas, steps };
}

test("only the live page's own ink goes with its board to another pane", () => {
  const { first, live, world, areas } = setUp([dot(499, 4)], [dot(499, 4), dot(1500, 4), signature]);
  world.boards = [board("a", 5)];
  expect(areas.followProjection()).toBe(false);
  // The card is changed in place, so a move is noticed only if the areas keep their own note of
  // where the board was.
  world.boards[0]!.position = 1;
  expect(areas.followProjection()).toBe(true);
  // The writing area goes from x 5 and width 988 to x 5 and width 495: 5 + 494 * 495 / 988 =
  // 252.5. The line width takes the root of the change in area, 4 * 0.708 = 2.8. The dot off the
  // canvas and the signature stay.
  expect(shown(live)).toEqual([
    [252.5, 4, 2.8],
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
  // Starts with a board in each half, so that each dot has a plot of its own before the positions
  // change.
  for (const positions of [[1, 2], ...steps]) {
    world.boards = positions.map((position, index) => board(`${index}`, position));
    areas.followProjection();
    // Where a seam opens or closes it moves a little.
    expect(shown(live).map(([x]) => Math.round(x! / 10))).toEqual([10, 90]);
  }
});

test.each([
  ["each gets its half", [[1, 2]], [15, 481]],
  ["the first one gets the right half", [[2, 1]], [517, 983]],
  [
    "they share it again",
    [
      [1, 2],
      [5, 5],
    ],
    [260, 740],
  ],
  [
    "the first one is pulled, and the other gets the right half",
    [
      [0, 5],
      [0, 2],
    ],
    [510, 983],
  ],
])(
  "a line on a canvas that two boards share lies, with a dot beside its pane, where it belongs when %s",
  (_, steps, line) => {
    // At position 5 these boards are 500 wide and lie from 250 to 750. The line is inside that,
    // while the dot at 100 is beside it and must stay there even when a left pane covers it later.
    const points = [260, 740].map((x) => ({ x, y: 500, pressure: 0.5, width: 4 }));
    const { live, world, areas } = setUp([dot(100, 500), dot(0, 0, { points })]);
    for (const positions of [[5, 5], ...steps]) {
      // Position 0 leaves the board out here, but the others keep their paths, as these come from
      // the index.
      world.boards = positions.flatMap((position, index) =>
        position ? { ...board(`${index}`, position), widthMm: 1000, heightMm: 2000 } : [],
      );
      areas.followProjection();
    }
    // In the left half the writing area starts at 5 and is 486 wide, so 260 lands at 5 + 10 / 500
    // * 486, about 15, and 740 at about 481.
    const reached = live.strokes.map((stroke) => stroke.points.map(({ x }) => Math.round(x)));
    expect(reached).toEqual([[100], line]);
  },
);

// Each row gives the first x of the dots, the boards present at one moment after another, and the
// x they reach. An empty list is the sleep. A board that wakes at the position of one that has
// gone takes over its identity, whatever its path, which is why the third row ends with the two
// notes in each other's half.
test.each<[string, number[], BoardPlace[][], number[]]>([
  [
    "after a sleep each has the other's path",
    [100, 900],
    [[board("a", 1), board("b", 2)], [board("b", 2)], [], [board("b", 1)], [board("b", 1), board("a", 2)]],
    [100, 900],
  ],
  [
    "the other board wakes first, and says only later where it writes",
    [900],
    [[board("a", 1), board("b", 2)], [], [silent("a")], [board("a", 1)]],
    [900],
  ],
  [
    "they change places after such a sleep",
    [100, 900],
    [[board("a", 1), board("b", 2)], [], [board("a", 2), board("b", 1)], [board("a", 1), board("b", 2)]],
    [605, 395],
  ],
  [
    "boards that shared the canvas before a sleep wake one after the other, and part",
    [100, 900],
    [
      [board("a", 1), board("b", 2)],
      [board("a", 5), board("b", 5)],
      [],
      [board("b", 5)],
      [board("a", 5), board("b", 5)],
      [board("a", 1), board("b", 2)],
    ],
    [100, 900],
  ],
  [
    "a board of another model takes the place of one, and is moved to the right",
    [300, 700],
    [[board("a", 5)], [], [{ ...board("b", 5), widthMm: 1, heightMm: 1.2 }], [board("b", 2)]],
    [650, 850],
  ],
  [
    "a pair takes the place of a single board",
    [300, 700],
    [[board("a", 5)], [], [board("b", 1)], [board("b", 1), board("c", 2)]],
    [150, 350],
  ],
  [
    "a single board is back after a pair had its place",
    [300, 700],
    [[board("a", 5)], [], [board("b", 1), board("c", 2)], [], [board("c", 5)]],
    [300, 700],
  ],
])("notes lie where their board writes when %s", (_, places, steps, reached) => {
  const { live, world, areas } = setUp(places.map((x) => dot(x, 500)));
  for (const boards of steps) {
    world.boards = boards;
    areas.followProjection();
  }
  // Frames and seams move them a little.
  for (const [index, [x]] of shown(live).entries()) expect(Math.abs(x! - reached[index]!)).toBeLessThan(10);
});

/** Rounds of everything that can happen to two boards of one shape, which write in between. */
test("ink never comes to lie across two panes, on other ink or off the canvas, and what comes back finds it as it was", () => {
  // The fixed seed lets a failing round be repeated.
  const { below, pick, noise } = seededNumbers(7);
  for (let round = 0; round < 150; round++) {
    const { live, first, world, areas } = setUp([], []);
    const [widthMm, heightMm] = pick([
      [1600, 900],
      [1600, 1200],
      [0, 0],
    ] as const);
    let state = { size: world.size, band: 0, positions: pick([[5], [5, 5], [1, 2]]), paths: ["a", "b"] };

    function change(next: Partial<typeof state>): void {
      // Compared by identity: toReversed makes a new array, so going there and going back both
      // pass through a sleep, while other changes keep the array and skip it.
      if (next.paths && next.paths !== state.paths) {
        // No board at first, then perhaps one and then both, none of which says yet where it
        // writes.
        for (const awake of [0, 1, 2].slice(0, 1 + below(3))) {
          world.boards = next.paths.slice(0, awake).map(silent);
          areas.followProjection();
        }
      }
      state = { ...state, ...next };
      world.size = state.size;
      // The boards are still the earlier ones while canvas and band change, so ink has to survive
      // these changes one after another and not only their sum.
      areas.scaleWithCanvas();
      for (const page of [first, live]) areas.syncProjection(page, state.size.height - state.band);
      world.boards = state.positions.flatMap((position, index) =>
        position ? { ...board(state.paths[index]!, position), widthMm, heightMm } : [],
      );
      areas.followProjection();
    }

    const panes = () =>
      world.boards.map((each) => meetingWritingRect(world.boards, each, areas.mapSize(live))!);
    function write(): void {
      const { x, y, w, h } = pick(panes());
      // Takes -1 to the start of the pane and 1 to its end, so both points of a line lie in the
      // one pane that was picked.
      const at = (from: number, length: number) => from + (length * (noise() + 1)) / 2;
      const points = [0, 1].map(() => ({ x: at(x, w), y: at(y, h), pressure: 0.5, width: 4 }));
      live.strokes = [...live.strokes, dot(0, 0, { points })];
    }

    const boxes = () => live.strokes.map(({ points }) => pointBounds(points)!);
    // Pairs are named by index, which works across a change because strokes keep their order.
    const touching = () =>
      boxes().flatMap((a, i) => boxes().flatMap((b, j) => (i < j && overlap(a, b) ? `${i} on ${j}` : [])));
    const widths = () => live.strokes.map(({ baseWidth }) => baseWidth!);

    function check(touched: readonly string[]): void {
      // What touches now must have touched before; pairs may part, but no new one may appear.
      expect(touched).toEqual(expect.arrayContaining(touching()));
      const { width, height } = areas.mapSize(live);
      for (const { x, y, w, h } of boxes()) {
        expect(Math.min(x, y, width - x - w, height - y - h)).toBeGreaterThan(-1);
        // The box is narrowed by 1 on each side, so that merely grazing a neighbour doesn't count.
        // Lying in several panes is allowed only where these overlap each other.
        const across = panes().filter((pane) => overlap(pane, { x: x + 1, y, w: w - 2, h }));
        expect(across.every((pane) => across.every((other) => overlap(pane, other)))).toBe(true);
      }
    }

    change({});
    for (let step = 0; step < 10; step++) {
      for (let strokes = below(3); strokes > 0; strokes--) write();
      // Taken before the change, as the checks below compare with it.
      const [before, touched, lay, wide] = [state, touching(), boxes(), widths()];
      const next = pick<Partial<typeof state>>([
        { positions: pick([[5, 5], [1, 2], [2, 1], [5], [1], [0, 2]]) },
        { size: pick([1000, 1600, 2400].map((width) => ({ width, height: 1000 }))) },
        { band: state.band ? 0 : 150 },
        { paths: state.paths.toReversed() },
      ]);
      change(next);
      check(touched);
      const places = (all: typeof lay) => all.map(({ x, w }) => [x, w].map(Math.round));
      // Swapped paths alone must move nothing, since the positions tell which board is which.
      if (next.paths) expect(places(boxes())).toEqual(places(lay));
      // Where boards share a pane, what came from two stays as the last two panes were.
      if (new Set(before.positions).size < before.positions.length) continue;
      // Going back has to restore places and line widths, so errors must not add up over the ten
      // steps.
      change(before);
      expect(places(boxes())).toEqual(places(lay));
      for (const [index, width] of widths().entries()) expect(width).toBeCloseTo(wide[index]!, 3);
    }
  }
});

test("ink makes room for the band board by board, and comes back when it goes", () => {
  const { live, world, areas } = setUp([dot(100, 980), dot(900, 500), signature]);
  world.boards = [1, 2].map((position) => ({
    ...board(`${position}`, position),
    widthMm: 1000,
    heightMm: 2000,
  }));
  expect(areas.syncProjection(live, 640)).toBe(true);
  // Each pane shrinks from 500 by 1000 to 320 by 640, and the left writing area then starts at 90
  // and is 320 wide: 90 + 95 / 486 * 320 = 152.6. In height 4 + 976 / 987 * 627 gives 624.
  expect(shown(live)).toEqual([
    [152.6, 624, 2.6],
    [848.8, 319.1, 2.6],
    [500, 900, 4],
  ]);
  expect(areas.mapSize(live)).toEqual({ width: 1000, height: 640 });
  // A difference of 0.4 is no new height, so nothing is moved for it.
  expect(areas.syncProjection(live, 640.4)).toBe(false);
  areas.syncProjection(live, undefined);
  expect(shown(live)).toEqual([
    [100, 980, 4],
    [900, 500, 4],
    [500, 900, 4],
  ]);
  // The key itself has to be gone, not merely undefined.
  expect(live).not.toHaveProperty("projectionHeight");
});

test("another canvas scales every page once, a signed one into its new area", () => {
  const { first, live, world, areas } = setUp([dot(500, 1000)], [dot(500, 1000)]);
  areas.syncProjection(first, 800);
  world.size = { width: 2000, height: 1000 };
  expect(areas.scaleWithCanvas()).toBe(true);
  // Asks for the same height again, which must not shrink the page a second time: y stays 800, as
  // 1000 became 800 before the canvas grew.
  areas.syncProjection(first, 800);
  expect(shown(live)).toEqual([[1000, 1000, 5.7]]);
  expect(shown(first)).toEqual([[1000, 800, 5.1]]);
});

test("the ink of a board that never says where it writes keeps its shape on another display", () => {
  // The two dots are opposite corners of the letterbox, which is 1000 by 500 and starts at y 250.
  // On the wider canvas it fills everything, so they should reach the canvas's corners but for the
  // frame.
  const { live, world, areas } = setUp([dot(0, 250), dot(1000, 750)]);
  world.boards = [{ ...silent("a"), widthMm: 2000, heightMm: 1000 }];
  areas.followProjection();
  world.size = { width: 2000, height: 1000 };
  areas.scaleWithCanvas();
  const corners = [0, 0, 2000, 1000];
  const reached = shown(live).flatMap(([x, y]) => [x!, y!]);
  for (const [index, value] of reached.entries()) expect(Math.abs(value - corners[index]!)).toBeLessThan(20);
});

test("a history page keeps the panes that it was written in, and a drawing of the last session that today's boards can't have written stays whole", () => {
  const places = [100, 300, 500, 700, 900];
  // From 100 to 900 the drawing reaches beyond the panes, which are square and span only 250 to
  // 750.
  const drawing = () => places.map((y) => dot(250, y));
  const { pages, first, live, world, areas } = setUp(drawing(), []);
  const pair = [1, 2].map((position) => ({ ...board(`${position}`, position), widthMm: 1, heightMm: 1 }));
  world.boards = pair;
  areas.followProjection();
  for (const page of pages) areas.syncProjection(page, undefined);
  live.strokes = [dot(250, 300), dot(250, 700)];
  // The array is the one the areas read, so from here on the page still called live is a history
  // page and the new one is last.
  pages.push(createPage());
  world.boards = [{ ...pair[0]!, position: 5 }];
  areas.followProjection();
  world.size = { width: 1000, height: 500 };
  areas.scaleWithCanvas();
  const heights = (page: BoardPage) => shown(page).map(([, y]) => Math.round(y!));
  expect(heights(first)).toEqual(places.map((y) => y / 2));
  // In its old pane 300 becomes 4 + 50 / 500 * 487 = 53. Scaled with the whole page, like the
  // drawing above, it would be 150.
  expect(heights(live)).toEqual([53, 442]);
});

test("editing's steps move with the page, and a gesture under which the ink only moved is no step", () => {
  const { live, areas, steps } = setUp([dot(0, 500)]);
  // The page moves while the gesture is open, so its starting strokes have to be rewritten as
  // well; otherwise closing would find a difference and record a step.
  steps.open(live.strokes);
  areas.syncProjection(live, 800);
  steps.close(live.strokes);
  expect(steps.can("undo")).toBe(false);

  steps.remember(live.strokes);
  areas.syncProjection(live, undefined);
  // Identity matters here, not just equal values: the remembered stroke and the one on the page
  // must have been moved into the same object.
  expect(steps.take("undo", [])![0]).toBe(live.strokes[0]);
});
