// People who write on the boards at once while things happen around them, and what has become of their ink.
//
//   const people = await usePeople(page, boards, { places: [0, 0, 1], … });   // two share the first board
//   await people.write();                // PEOPLE_ROUNDS and PEOPLE_SEED in the environment make other runs
//   expect(people.faults(pages)).toEqual([]);            // with the pages as the program has stored them
//
// Each writes short lines and dots in places of their own, and lays the hand down beside the pen now and then.

import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { distSq } from "../../src/renderer/src/ink/eraserGeometry.ts";
import type { BoardFile } from "../../src/renderer/src/storage/boardFile/format.ts";
import { mapInto, type SlotRect } from "../../src/renderer/src/writingBoards/layout.ts";
import { seededNumbers } from "../support/seeded.ts";
import { type Point, pause } from "./hand.ts";
import type { startWithBoards } from "./program.ts";

type Boards = Awaited<ReturnType<typeof startWithBoards>>["boards"];
type Events = Record<string, () => Promise<unknown>>;

interface PeopleOptions {
  /** The board that each person writes on. */
  places: readonly number[];
  /** The larger side of a contact in 0.1 mm. */
  pen: number;
  palm: number;
  /** Where the board writes on a canvas of that size. */
  rectOf(board: number, size: { width: number; height: number }): SlotRect;
  /** Each happens once in a round, and nobody loses anything by them. */
  events: Events;
  /** They too, but the boards may rest meanwhile. */
  interruptions: Events;
}

/** A way that a contact went without a break. */
interface Piece {
  board: number;
  way: [from: Point, to: Point];
  began: number;
  ended: number;
}

const rounds = Number(process.env.PEOPLE_ROUNDS ?? 1);
const seed = Number(process.env.PEOPLE_SEED ?? 1);
const columns = 10;
const rows = 40;
/** Ink may lie so far from where it was written, in dip. */
const near = 5;

/** The pages of a stored session. */
export function storedPages(file: string): BoardFile["Pages"] {
  const { json } = JSON.parse(readFileSync(file, "utf8"));
  return (JSON.parse(json) as BoardFile).Pages;
}

export async function usePeople(page: Page, boards: Boards, options: PeopleOptions) {
  const { places, pen, palm } = options;
  const written: Piece[] = [];
  const palms: Piece[] = [];
  /** Without a board all of them rest. */
  const interrupted: { from: number; to: number; board?: number }[] = [];
  const happened: string[] = [];
  let over = false;
  const random = seededNumbers(seed);
  const size = await page.evaluate(() => {
    const { clientWidth: width, clientHeight: height } = document.querySelector("#wet")!;
    return { width, height };
  });
  await page.evaluate(() =>
    window.api?.onBoardsChanged(({ boards }) => {
      document.body.dataset.ready = String(boards.filter(({ ready }) => ready).length);
    }),
  );
  const ready = (count: number) => page.locator(`body[data-ready="${count}"]`).waitFor({ state: "attached" });

  /** Few reports, since each contact has its own here and a busy page would fall behind. */
  async function draw(list: Piece[], board: number, way: Piece["way"], how: object): Promise<void> {
    const piece = { board, way, began: performance.now(), ended: Number.POSITIVE_INFINITY };
    list.push(piece);
    await boards.draw(board, { line: way, speed: 0.3, pace: 25, ...how });
    piece.ended = performance.now();
  }

  async function person(index: number): Promise<void> {
    const own = seededNumbers(seed * 100 + index);
    const board = places[index]!;
    const [tip, hand] = [
      { size: pen, contactId: 2 * index },
      { size: palm, contactId: 2 * index + 1 },
    ];
    let resting: Promise<void> | undefined;
    for (let cell = index; cell < columns * rows && !over; cell += places.length) {
      const y = (Math.floor(cell / columns) + 1) / (rows + 2);
      const at = (share: number): Point => ({ x: (0.3 + (cell % columns) + 0.6 * share) / (columns + 1), y });
      if (own.below(4) === 0) {
        await draw(written, board, [at(0), at(0.003)], tip);
      } else {
        await draw(written, board, [at(0), at(0.5)], { ...tip, stays: true });
        if (!resting && own.below(2) === 0) {
          const place = { x: 0.97, y: (index + 1) / (places.length + 1) };
          resting = draw(palms, board, [place, { ...place, x: 0.972 }], { ...hand, speed: 0.002 });
          resting.finally(() => {
            resting = undefined;
          });
        }
        await pause(own.below(200));
        await draw(written, board, [at(0.5), at(1)], tip);
      }
      await pause(own.below(200));
    }
    await resting;
  }

  /** What the boards have sent so far has reached the page, and what the page was told to do is done. */
  const settled = () => page.evaluate(() => window.api?.loadConfig());

  async function interrupt(act: () => Promise<unknown>, board?: number): Promise<void> {
    const from = performance.now();
    await settled();
    await act();
    await settled();
    interrupted.push({ from, to: performance.now(), ...(board !== undefined && { board }) });
  }

  function pullOut(): Promise<void> {
    const count = new Set(places).size;
    const board = random.below(count);
    return interrupt(async () => {
      await boards.unplug(board);
      await ready(count - 1);
      await boards.plug(board);
      await ready(count);
    }, board);
  }

  return {
    async write(): Promise<void> {
      const people = Promise.all(places.map((_, index) => person(index)));
      const events = [
        ...Object.entries({ ...options.events, "a board is pulled out": pullOut }),
        ...Object.entries(options.interruptions).map(([name, act]) => [name, () => interrupt(act)] as const),
      ];
      for (let left = [...events], round = 0; round < rounds; left = [...events], round++) {
        while (left.length > 0) {
          await pause(500 + random.below(1000));
          const [[name, act]] = left.splice(random.below(left.length), 1) as [(typeof events)[number]];
          happened.push(`${Math.round(performance.now())} ${name}`);
          await act().catch(async (cause) => {
            const shown = await page.evaluate(() =>
              [...document.body.children].filter((part) => part.checkVisibility()).map(({ id }) => id),
            );
            throw new Error(`${happened.join("\n")}\nfailed, while the page shows ${shown}`, { cause });
          });
        }
      }
      over = true;
      await people;
    },

    /** The ink that is missing, and the ink that nobody wrote. */
    faults(pages: BoardFile["Pages"]): string[] {
      const ink = pages.flatMap(({ Strokes }) =>
        Strokes.flatMap(({ Points }) =>
          Points.map(({ X, Y }, index): Piece["way"] => {
            const before = Points[Math.max(0, index - 1)]!;
            return [
              { x: before.X, y: before.Y },
              { x: X, y: Y },
            ];
          }),
        ),
      );
      const onCanvas = ({ board, way }: Piece) =>
        way.map(({ x, y }) => mapInto(options.rectOf(board, size), x, y)) as Piece["way"];
      const apart = (a: Point, [from, to]: Piece["way"]) => Math.sqrt(distSq(a, from, to));
      const undisturbed = written.filter(
        ({ began, ended, board }) =>
          !interrupted.some(
            (rest) => (rest.board ?? board) === board && began < rest.to && ended > rest.from,
          ),
      );
      const lost = undisturbed.filter((piece) => {
        const [from, to] = onCanvas(piece);
        return [0, 0.25, 0.5, 0.75, 1].some((share) => {
          const at = { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
          return !ink.some((line) => apart(at, line) < near);
        });
      });
      const ways = [...written, ...palms].map(onCanvas);
      const unasked = ink.filter(([, to]) => !ways.some((way) => apart(to, way) < near));
      const faults = [
        ...lost.map((piece) => `${Math.round(piece.began)} lost: ${JSON.stringify(onCanvas(piece))}`),
        ...unasked.map(([, to]) => `nobody wrote at ${JSON.stringify(to)}`),
      ];
      if (process.env.PEOPLE_ROUNDS)
        console.log(`${undisturbed.length} of ${written.length} pieces undisturbed, ${palms.length} palms`);
      return faults.length > 0 ? [...faults.slice(0, 20), ...happened] : [];
    },
  };
}
