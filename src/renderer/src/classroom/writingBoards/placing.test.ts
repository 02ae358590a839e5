/*
 * Runs createPlacing and bestLayout against boards held in memory. The helper room puts a real
 * roster on top of a small API that records each position it is sent and changes its own boards,
 * so a test can compare three things: what the page shows, what was sent and in which order, and
 * how many lists were fetched. Placing changes the page's list first, sends afterwards and ends
 * with a refresh, so what is shown after an awaited call comes from the boards.
 */
import { describe, expect, it } from "vitest";
import type { BoardCard, BoardRosterSnapshot } from "../../../../shared/boards.ts";
import { layoutTemplates } from "../../writingBoards/layout.ts";
import { createBoardRoster } from "../../writingBoards/roster.ts";
import { bestLayout, createPlacing } from "./placing.ts";

/**
 * The defaults satisfy canPlace, so a test names just the field that shuts a board out, such as
 * ready: null.
 */
const board = (deviceIndex: number, position: number, change: Partial<BoardCard> = {}): BoardCard => ({
  deviceIndex,
  path: `board ${deviceIndex}`,
  name: "",
  connected: true,
  idLine: "",
  ready: true,
  interactive: true,
  position,
  widthMm: 1600,
  heightMm: 900,
  openFailed: false,
  answered: true,
  ...change,
});

/** Boards that keep the positions they are sent, behind the page's own list of them. */
async function room(...boards: BoardCard[]) {
  let seq = 0;
  const sent: [string, number][] = [];
  const deaf = new Set<string>();
  const api = {
    onBoardsChanged: () => () => {},
    // The copy keeps the two sides apart: placing writes positions straight into the roster's
    // cards, and without structuredClone those writes would reach the boards before anything was
    // sent.
    refreshBoards: async (): Promise<BoardRosterSnapshot> => ({
      seq: ++seq,
      found: boards.length,
      boards: structuredClone(boards),
    }),
    async setBoardPosition(path: string, position: number) {
      sent.push([path, position]);
      const one = boards.find((candidate) => candidate.path === path);
      // The request is already recorded in sent at this point, so a deaf board shows up there
      // although its position stays as it was.
      if (!one || deaf.has(path)) return false;
      one.position = position;
      return true;
    },
  };
  const roster = createBoardRoster(api);
  await roster.refresh();
  return {
    roster,
    sent,
    deaf,
    placing: createPlacing(roster, api),
    shown: () => roster.current().boards.map(({ position }) => position),
    lists: () => seq,
  };
}

describe("the layout that shows at first", () => {
  it.each([
    ["holds most boards", [board(1, 1), board(2, 2), board(3, 5)], 1],
    ["is the earlier of two", [board(1, 1), board(2, 5)], 0],
    ["counts no board that cannot take a slot", [board(1, 3, { ready: null }), board(2, 10)], 4],
    ["is the full screen without boards", [], 0],
  ])("%s", (_rule, boards, index) => {
    // bestLayout replaces its choice only for a strictly higher count, so a tie, or no boards at
    // all with every count at 0, keeps the earlier template.
    expect(layoutTemplates.indexOf(bestLayout(boards))).toBe(index);
  });
});

describe("giving a slot to a board", () => {
  it("moves the board on the page at once and takes out who was there", async () => {
    const { placing, sent, shown, lists } = await room(board(1, 1), board(2, 2));
    const done = placing.assign(2, "board 1");
    // Read before awaiting: place writes both positions before its first send, so board 1 already
    // shows at 2 and board 2 at 0.
    expect(shown()).toEqual([2, 0]);
    await done;
    expect(sent).toEqual([
      ["board 2", 0],
      ["board 1", 2],
    ]);
    expect(shown()).toEqual([2, 0]);
    // One list comes from the refresh in room, the other from the refresh that ends the change.
    expect(lists()).toBe(2);
  });

  it("empties a slot that several boards hold", async () => {
    const { placing, sent, shown } = await room(board(1, 5), board(2, 5));
    await placing.assign(5, "");
    expect(sent.map(([path]) => path)).toEqual(["board 1", "board 2"]);
    expect(shown()).toEqual([0, 0]);
  });

  it("shows where the boards are when one did not answer, and takes one change at a time", async () => {
    const { placing, sent, shown, deaf } = await room(board(1, 0), board(2, 2));
    deaf.add("board 1");
    // Left pending on purpose, so that busy is still set and the next assign returns without
    // sending anything.
    const first = placing.assign(1, "board 1");
    await placing.assign(1, "board 2");
    await first;
    expect(sent).toEqual([["board 1", 1]]);
    // Board 1 stood at 1 on the page until the closing refresh brought back its real 0; board 2
    // kept 2 because its change was dropped.
    expect(shown()).toEqual([0, 2]);
  });
});

describe("finding a board by touch", () => {
  it("gives it the slot, and the boards that were woken for it leave the screen again", async () => {
    const { placing, sent, shown } = await room(board(1, 0), board(2, 0), board(3, 1));
    await placing.identify(5, async () => 2);
    // Boards 1 and 2 are idle and get position 5 for the search, while board 3 keeps its own. Both
    // go back to 0 before device 2, the one touched, is given the slot for good.
    expect(sent).toEqual([
      ["board 1", 5],
      ["board 2", 5],
      ["board 1", 0],
      ["board 2", 0],
      ["board 2", 5],
    ]);
    expect(shown()).toEqual([0, 5, 1]);
  });

  it.each([
    ["nobody touched one", undefined],
    ["the board cannot take a slot", 2],
  ])("changes nothing when %s", async (_case, touched) => {
    const { placing, shown } = await room(board(1, 0), board(2, 0, { interactive: false }));
    const done = placing.identify(1, async () => touched);
    // busy is set before the first await inside change, so it can be checked without waiting.
    expect(placing.isBusy()).toBe(true);
    await done;
    expect(placing.isBusy()).toBe(false);
    expect(shown()).toEqual([0, 0]);
  });
});
