// People who write on the boards at once while things happen around them, and what has become of their ink.
//
//   const people = await usePeople(page, boards, { places: [0, 0, 1], … });   // two share the first board
//   await people.write();                // PEOPLE_ROUNDS and PEOPLE_SEED in the environment make other runs
//   expect(people.faults(pages)).toEqual([]);            // with the pages as the program has stored them
//
// Each writes short lines and dots in places of their own and leans the hand on the board now and then, in one part or
// two. Who has a board alone also does so before the pen comes down, and wipes its upper edge. With `atScreen` somebody
// writes there with the mouse.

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
  /** Whether the page takes ink from the mouse too. */
  atScreen?: true;
  /** Each happens once in a round, and nobody loses anything by them. */
  events: Events;
  /** They too, but the boards may rest meanwhile. */
  interruptions: Events;
}

type Way = [from: Point, to: Point];

/** A way in dip of the canvas that a contact went without a break, or without a board the mouse. */
interface Piece {
  board?: number;
  way: Way;
  began: number;
  ended: number;
}

const rounds = Number(process.env.PEOPLE_ROUNDS ?? 1);
const seed = Number(process.env.PEOPLE_SEED ?? 1);
const columns = 10;
const rows = 34;
/** The upper part of each board, where nobody's places are. */
const wipedEdge = 0.15;
/** Ink may lie so far from where it was written, in dip. */
const near = 5;

const apart = (a: Point, [from, to]: Way) => Math.sqrt(distSq(a, from, to));

const inkOf = ({ Strokes }: BoardFile["Pages"][number]): Way[] =>
  Strokes.flatMap(({ Points }) => {
    const points = Points.map(({ X, Y }) => ({ x: X, y: Y }));
    return points.map((point, index): Way => [points[Math.max(0, index - 1)]!, point]);
  });

/** At which of five places on its way there is ink. */
const inkAlong = ({ way: [from, to] }: Piece, ink: Way[]): boolean[] =>
  [0, 0.25, 0.5, 0.75, 1].map((share) => {
    const at = { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
    return ink.some((line) => apart(at, line) < near);
  });

/** The pages of a stored session. */
export function storedPages(file: string): BoardFile["Pages"] {
  const { json } = JSON.parse(readFileSync(file, "utf8"));
  return (JSON.parse(json) as BoardFile).Pages;
}

export async function usePeople(page: Page, boards: Boards, options: PeopleOptions) {
  const { places, pen, palm } = options;
  const written: Piece[] = [];
  /** Palms, and what need not stay. */
  const others: Piece[] = [];
  /** Lines that were wiped away again, by their places on the board; each with the time that both took. */
  const wiped = new Map<string, Piece>();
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
  async function draw(list: Piece[], board: number, line: Way, how: object): Promise<Piece> {
    const way = line.map(({ x, y }) => mapInto(options.rectOf(board, size), x, y)) as Way;
    const piece = { board, way, began: performance.now(), ended: Number.POSITIVE_INFINITY };
    list.push(piece);
    await boards.draw(board, { line, speed: 0.3, pace: 25, ...how });
    piece.ended = performance.now();
    return piece;
  }

  /** What the boards have sent so far has reached the page, and what the page was told to do is done. */
  const settled = () => page.evaluate(() => window.api?.loadConfig());

  async function wipe(board: number, column: number, tip: object): Promise<void> {
    const line = [0.2, 0.8].map((share) => ({ x: (column + share) / columns, y: wipedEdge / 3 })) as Way;
    const piece = await draw(others, board, line, tip);
    wiped.set(`${board} ${column}`, piece);
    piece.ended = Number.POSITIVE_INFINITY;
    await boards.draw(board, { line, speed: 0.1, pace: 25, felt: true, contactId: 20 });
    await settled();
    piece.ended = performance.now();
    // Right after an eraser every touch still erases.
    await pause(300);
  }

  async function person(index: number): Promise<void> {
    const own = seededNumbers(seed * 100 + index);
    const board = places[index]!;
    const tip = { size: pen, contactId: 3 * index };
    const alone = places.filter((place) => place === board).length === 1;
    let resting: Promise<unknown> | undefined;

    /** The parts of the hand come down one after the other. */
    async function lean(): Promise<void> {
      const place = { x: 0.97, y: (index + 2) / (places.length + 2) };
      const parts = [place, { ...place, y: place.y + 0.1 }].slice(own.below(2));
      await Promise.all(
        parts.map(async (from, part) => {
          await pause(part * own.below(300));
          const hand = { size: palm, contactId: 3 * index + 1 + part, speed: 0.002 };
          await draw(others, board, [from, { ...from, x: 0.972 }], hand);
        }),
      );
      resting = undefined;
    }

    for (let cell = index; cell < columns * rows && !over; cell += places.length) {
      const y = wipedEdge + ((1 - wipedEdge) * (Math.floor(cell / columns) + 1)) / (rows + 2);
      const at = (share: number): Point => ({ x: (0.3 + (cell % columns) + 0.6 * share) / (columns + 1), y });
      if (own.below(4) === 0) {
        await draw(written, board, [at(0), at(0.003)], tip);
      } else {
        const leans = !resting && own.below(2) === 0;
        const before = alone && own.below(2) === 0;
        if (leans && before) {
          resting = lean();
          await pause(own.below(200));
        }
        await draw(written, board, [at(0), at(0.5)], { ...tip, stays: true });
        if (leans && !before) resting = lean();
        await pause(own.below(200));
        await draw(written, board, [at(0.5), at(1)], tip);
      }
      if (alone && own.below(2) === 0) {
        await resting;
        await wipe(board, own.below(columns), tip);
      }
      await pause(own.below(200));
    }
    await resting;
  }

  /** Notes the mouse's ways over the board, which may move in the window at any moment. */
  const watchMouse = () =>
    page.evaluateHandle(() => {
      const seen: { view: string; at: Point; page: string }[] = [];
      const rulers = document.querySelector("#rulers")!;
      const label = document.querySelector("#page-label")!;
      for (const type of ["pointerdown", "pointermove"] as const) {
        window.addEventListener(
          type,
          ({ clientX, clientY, buttons }) => {
            const view = new DOMMatrix(getComputedStyle(rulers).transform);
            const { x, y } = view.inverse().transformPoint({ x: clientX, y: clientY });
            if (buttons) seen.push({ view: String(view), at: { x, y }, page: label.textContent });
          },
          true,
        );
      }
      return () => {
        const places = seen.splice(0);
        return {
          ways: places.map(({ view, at }, index): Way => {
            const before = places[index - 1];
            return [before?.view === view ? before.at : at, at];
          }),
          onFirstPage: places.every(({ page }) => page.startsWith("1 /")),
        };
      };
    });

  async function writeAtScreen(): Promise<void> {
    const own = seededNumbers(seed * 100 + 99);
    const passed = await watchMouse();
    while (!over) {
      const began = performance.now();
      const from = 100 + own.below(size.width - 400);
      const y = 100 + own.below(60);
      await page.mouse.move(from, y);
      await page.mouse.down();
      for (let x = from; x < from + 200; x += 10) {
        await page.mouse.move(x, y);
        await pause(own.below(50));
      }
      await page.mouse.up();
      await settled();
      const ended = performance.now();
      const { ways, onFirstPage } = await passed.evaluate((take) => take());
      (onFirstPage ? written : others).push(...ways.map((way) => ({ way, began, ended })));
      await pause(own.below(500));
    }
  }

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
      const people = Promise.all([
        ...places.map((_, index) => person(index)),
        ...(options.atScreen ? [writeAtScreen()] : []),
      ]);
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
      const ink = pages.flatMap(inkOf);
      const undisturbed = ({ began, ended, board }: Piece) =>
        !interrupted.some((rest) => (rest.board ?? board) === board && began < rest.to && ended > rest.from);
      const whole = written.filter(undisturbed);
      const gone = [...wiped.values()].filter(undisturbed);
      const ways = [...written, ...others].map(({ way }) => way);
      const told = (fault: string) => (piece: Piece) =>
        `${Math.round(piece.began)} ${fault} on ${piece.board ?? "the screen"}: ${JSON.stringify(piece.way)}`;
      const faults = [
        ...whole.filter((piece) => inkAlong(piece, ink).includes(false)).map(told("lost")),
        // A page that was put aside in between keeps the line.
        ...gone
          .filter((piece) => inkAlong(piece, inkOf(pages.at(-1)!)).includes(true))
          .map(told("not wiped")),
        ...ink
          .filter(([, to]) => !ways.some((way) => apart(to, way) < near))
          .map(([, to]) => `nobody wrote at ${JSON.stringify(to)}`),
      ];
      if (process.env.PEOPLE_ROUNDS) {
        const atScreen = whole.filter(({ board }) => board === undefined).length;
        console.log(
          `${whole.length} of ${written.length} pieces undisturbed, ${atScreen} at the screen, ${gone.length} wiped`,
        );
      }
      return faults.length > 0 ? [...faults.slice(0, 20), ...happened] : [];
    },
  };
}
