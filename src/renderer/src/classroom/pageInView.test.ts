/*
 * Checks that a lesson survives boards of changing size: what is written, moved, undone or turned
 * to must come out as if the board had stayed the same. Most tests drive a small lesson that lays
 * out the page in view after a resize, a turn, an undo or an added page. Random sequences come
 * from seeds, so a failing one can be run again. The remaining tests call the fitting functions
 * directly, for nearly equal pages and for overlapping texts.
 */
import { expect, test } from "vitest";
import { seededNumbers } from "../../../../test/support/seeded.ts";
import type { Size } from "../../../shared/size.ts";
import type {
  BoardDocument,
  BoardPage,
  PageImage,
  PageText,
  RotatedBox,
  Stroke,
} from "../document/document.ts";
import { createHistory } from "../document/history.ts";
import {
  addPage,
  createDocument,
  createPage,
  currentPage,
  isBlank,
  sameValue,
  turnNext,
  turnPrev,
} from "../document/pages.ts";
import { newText } from "../document/texts.ts";
import { fittedPage, showPage, writtenPage } from "../ink/pageFit.ts";
import { fileParts } from "../storage/boardFile/index.ts";
import { createPageInView } from "./pageInView.ts";

const home = { width: 1920, height: 1080 };
const look = { angleDegrees: 30, zIndex: 1, aboveInk: false };

/** A lesson on a board whose size changes. What is put on it is given in its place on the first board. */
function createLesson() {
  const doc = createDocument();
  const history = createHistory(writtenPage);
  const layOut = createPageInView(doc, () => {});
  let board: Size = home;
  // The board is read after the change has run, so a resize is laid out with its new size. Edits
  // such as `put` and `move` do not pass through here; they leave the page as it is until the next
  // resize, turn, undo, redo or added page.
  const laidOut = <Result>(change: () => Result) => {
    const result = change();
    layOut(board);
    return result;
  };
  /** The record as it would have been made on the board of now. */
  function here<Kind extends "strokes" | "images" | "texts">(kind: Kind, record: BoardPage[Kind][number]) {
    // The record is put on a throwaway page of the home size, and showing that page on the present
    // board converts it. This lets two lessons on different boards receive the same stroke.
    const page = { ...createPage(), ...home, [kind]: [record] };
    showPage(page, board);
    return page[kind][0]!;
  }
  layOut(board);
  return {
    doc,
    history,
    resize: (size: Size) => laidOut(() => (board = size)),
    turn: (way: typeof turnNext) => laidOut(() => way(doc)),
    travel: (way: "undo" | "redo") => laidOut(() => history[way](doc)),
    // The history is cleared only if a page was really added, so no undo reaches back past it.
    addPage: () => laidOut(() => addPage(doc) && history.clear()),
    put(stroke: Stroke, image: PageImage, text: PageText) {
      history.remember(doc);
      const { strokes, images, texts } = currentPage(doc);
      strokes.push(here("strokes", stroke) as Stroke);
      images.push(here("images", image) as PageImage);
      texts.push(here("texts", text) as PageText);
    },
    remove(at: number) {
      history.remember(doc);
      const page = currentPage(doc);
      // The remainder turns a number of any size into a valid index: with 3 strokes, 7 removes the
      // one at index 1. On a page without strokes nothing happens, but the history still gets its
      // step.
      page.strokes = page.strokes.filter((_, index) => index !== at % page.strokes.length);
    },
    recolor(at: number, color: string) {
      history.remember(doc);
      const page = currentPage(doc);
      page.strokes = page.strokes.map((stroke, index) =>
        index === at % page.strokes.length ? { ...stroke, color } : stroke,
      );
    },
    move(x: number, y: number) {
      history.remember(doc);
      const page = currentPage(doc);
      // Distances are given for the home board and scaled to the present one: 192 to the right
      // becomes 96 on a board 960 wide.
      const [dx, dy] = [(x * board.width) / home.width, (y * board.height) / home.height];
      const moved = <Item extends PageImage | PageText>(item: Item) => ({
        ...item,
        centerX: item.centerX + dx,
        centerY: item.centerY + dy,
      });
      page.images = page.images.map(moved);
      page.texts = page.texts.map(moved);
    },
  };
}

/**
 * Fitting a page and converting it back leaves tiny rounding errors, so numbers are cut to nine
 * significant digits before they are compared: 1920.0000000001 becomes 1920.
 */
const numbersIn = (value: unknown): unknown =>
  JSON.parse(JSON.stringify(value), (_key, each) =>
    typeof each === "number" ? Number(each.toPrecision(9)) : each,
  );

/** All pages as they are on a board of the first size. */
const shown = ({ pages, pageIndex }: BoardDocument) => ({
  pageIndex,
  pages: pages.map((page) => numbersIn(fittedPage(page, home))),
});

test.each([1, 2, 3, 4, 5])(
  "a lesson on boards of random sizes is the one that never changed its board: %i",
  (seed) => {
    const { below, noise, pick } = seededNumbers(seed);
    // This lesson is never resized and serves as the measure; the board changes only in `moved`.
    const still = createLesson();
    const moved = createLesson();
    const place = () => ({ x: 960 + 900 * noise(), y: 540 + 500 * noise() });
    const both = (act: (lesson: typeof still) => unknown) => [still, moved].forEach(act);
    function put() {
      const stroke: Stroke = {
        color: "#ffffff",
        size: 4,
        kind: "pen",
        pointer: "pen",
        points: Array.from({ length: 5 }, () => ({ ...place(), pressure: 0.5, width: 4.8 })),
      };
      const center = place();
      const item = { ...look, centerX: center.x, centerY: center.y, width: 300, height: 200 };
      const image = { ...item, id: crypto.randomUUID(), pngBase64: "A" };
      const text = {
        ...item,
        id: crypto.randomUUID(),
        text: "a",
        fontFamily: "",
        fontSize: 60,
        fontBold: false,
        color: "#ffffff",
      };
      // A page keeps the size that it is first written on, and ink from other proportions is a little wider or thinner.
      if (isBlank(currentPage(moved.doc))) moved.resize(home);
      both((lesson) => lesson.put(stroke, image, text));
    }
    const acts = [
      () => {
        // The home size is offered besides the random ones, so that the lesson also returns to
        // exactly the board it began on.
        const size = below(3) === 0 ? home : { width: 900 + below(3000), height: 600 + below(1500) };
        moved.resize(size);
      },
      put,
      () => {
        // Drawn outside `both`, so that the two lessons get the same number. Drawn inside, each
        // would get its own and they would drift apart.
        const at = below(100);
        both((lesson) => lesson.remove(at));
      },
      () => {
        const at = below(100);
        // The color only has to make strokes differ: 42 gives #4242, and nothing is painted with
        // it.
        both((lesson) => lesson.recolor(at, `#${at}${at}`));
      },
      () => {
        const { x, y } = place();
        both((lesson) => lesson.move(x - 960, y - 540));
      },
      () => both((lesson) => lesson.turn(turnNext)),
      () => both((lesson) => lesson.turn(turnPrev)),
      () => below(5) === 0 && both((lesson) => lesson.addPage()),
      () => both((lesson) => lesson.travel("undo")),
      () => both((lesson) => lesson.travel("undo")),
      () => both((lesson) => lesson.travel("redo")),
    ];
    for (let step = 0; step < 400; step++) {
      pick(acts)();
      // A difference that arises in between is still caught as long as it lasts until the next
      // tenth step.
      if (step % 10 === 0) expect(shown(moved.doc)).toEqual(shown(still.doc));
    }

    // Another board alone leaves nothing to be stored anew.
    put();
    const stored = () => Array.from(fileParts(moved.doc, 0, 0), ({ of }) => of);
    const before = stored();
    for (const width of [1000, 1920, 1500]) {
      moved.resize({ width, height: 700 });
      // Parts are matched by their index, so an empty list means that each part still equals the
      // one that stood in its place before the resize.
      expect(stored().filter((of, index) => !sameValue(of, before[index]))).toEqual([]);
    }

    // Only strokes that are other records are painted anew.
    const { strokes } = currentPage(moved.doc);
    moved.recolor(0, "#112233");
    moved.travel("undo");
    // The recolored stroke was a new record, so the undo has to bring back strokes that count as
    // the same value as those read before it.
    expect(sameValue(currentPage(moved.doc).strokes, strokes)).toBe(true);
  },
);

test("a text typed on a fitted page is as it was when people turn back to it, until the board changes", () => {
  const { doc, addPage, resize, turn } = createLesson();
  // With ink on it before the resize, the page belongs to the 1920 by 1080 board and is fitted to
  // the next one. A blank page would not keep that size.
  currentPage(doc).strokes.push({ color: "#ffffff", size: 4, kind: "pen", pointer: "pen", points: [] });
  resize({ width: 1280, height: 1024 });
  const typed = newText(currentPage(doc), "#1b3a2d", "a", { width: 300, height: 60 }, { x: 600, y: 500 });
  currentPage(doc).texts.push(typed);
  addPage();
  turn(turnPrev);
  expect(currentPage(doc).texts).toEqual([typed]);
  // What was put beside it on other boards has its room.
  resize(home);
  // Passing through another size drops the texts remembered as typed, even though the board ends
  // up as it was. The width is then 300 × 0.6667 / 0.9481, about 210.9.
  resize({ width: 1280, height: 1024 });
  expect(currentPage(doc).texts[0]!.width).toBeCloseTo(300 * (1280 / 1920 / (1024 / 1080)));
});

test("a text typed on a fitted page comes back as it was by a redo, also by way of another page", () => {
  const { doc, addPage, put, resize, travel, turn } = createLesson();
  const stroke: Stroke = { color: "#ffffff", size: 4, kind: "pen", pointer: "pen", points: [] };
  const item = { ...look, id: "", centerX: 900, centerY: 900, width: 300, height: 200 };
  const text = { text: "a", fontFamily: "", fontSize: 60, fontBold: false, color: "#ffffff" };
  const write = () => put(stroke, { ...item, pngBase64: "A" }, { ...item, ...text });
  write();
  resize({ width: 1280, height: 1024 });
  addPage();
  write();
  turn(turnPrev);
  write();
  const typed = newText(currentPage(doc), "#1b3a2d", "a", { width: 300, height: 60 }, { x: 600, y: 500 });
  // Added without a `remember` of its own, so it belongs to the step of the last `write`. The
  // first undo takes both away, the second reaches the step made on the other page, and two redos
  // must restore the text unchanged.
  currentPage(doc).texts.push(typed);
  travel("undo");
  travel("undo");
  travel("redo");
  travel("redo");
  expect(currentPage(doc).texts.at(-1)).toEqual(typed);
});

test.each([1, 2, 3])(
  "texts typed on fitted pages stay as they are, whatever people undo and turn to: %i",
  (seed) => {
    const { below, pick } = seededNumbers(seed);
    const { doc, history, addPage, resize, travel, turn } = createLesson();
    const stroke: Stroke = { color: "#ffffff", size: 4, kind: "pen", pointer: "pen", points: [] };
    currentPage(doc).strokes.push(stroke);
    addPage();
    // Both pages get ink before the resize, so texts typed later are typed on fitted pages,
    // whichever of the two is in view.
    currentPage(doc).strokes.push(stroke);
    resize({ width: 1280, height: 1024 });
    const typed: PageText[] = [];
    // Each text carries its index in `typed` as its letters: the fourth one reads "3". The check
    // after each step uses this to look up how a text was typed, whatever undo and redo have
    // brought back.
    function write(text: PageText) {
      typed.push({ ...text, text: `${typed.length}` });
      return typed.at(-1)!;
    }
    const acts = [
      () => {
        history.remember(doc);
        const size = { width: 40 + below(400), height: 60 };
        const center = { x: below(1280), y: below(1024) };
        currentPage(doc).texts.push(write(newText(currentPage(doc), "#1b3a2d", "", size, center)));
      },
      () => {
        const { texts } = currentPage(doc);
        if (texts.length === 0) return;
        history.remember(doc);
        const at = below(texts.length);
        // A moved text is a new record with its own number, so an undo has to bring back the
        // earlier record and not this one.
        texts[at] = write({ ...texts[at]!, centerX: below(1280) });
      },
      () => turn(pick([turnNext, turnPrev])),
      () => travel("undo"),
      () => travel(pick(["undo", "redo"])),
    ];
    for (let step = 0; step < 300; step++) {
      pick(acts)();
      const { texts } = currentPage(doc);
      expect(texts).toEqual(texts.map(({ text }) => typed[Number(text)]));
    }
    // Guards the test itself: a run that hardly wrote a text would pass with almost nothing
    // checked.
    expect(typed.length).toBeGreaterThan(50);
  },
);

test("what leaves a page in view for one that was written on this board is written there too", () => {
  const { doc, resize } = createLesson();
  const page = currentPage(doc);
  page.texts.push(newText(page, "#1b3a2d", "a", { width: 300, height: 60 }, { x: 600, y: 500 }));
  // Both sides are half of the home board, so the proportions stay the same and the fitted text
  // must carry no `scale`.
  const board = { width: 960, height: 540 };
  resize(board);
  expect(fittedPage(page, board).texts[0]).not.toHaveProperty("scale");
});

test("a page that comes in the place of one a hair wider can be stored", () => {
  const height = 2000;
  const pageOf = (width: number): BoardPage => ({
    ...createPage(),
    width,
    height,
    texts: [
      {
        ...look,
        id: crypto.randomUUID(),
        ...{ centerX: 900, centerY: 900, width: 300, height: 200 },
        ...{ text: "a", fontFamily: "", fontSize: 60, fontBold: false, color: "#ffffff" },
      },
    ],
  });
  // The widths differ by 1 in 20,000, and each board is 2.5 wider than its page. Differences this
  // small must not make the second page take over a width other than its own when it is written.
  const [before, next] = [pageOf(20_000), pageOf(19_999)];
  showPage(before, { width: 20_002.5, height });
  showPage(next, { width: 20_001.5, height }, before);
  expect(writtenPage(next).width).toBe(19_999);
});

test.each([1, 2, 3])(
  "texts that leave each other the room that they have on a board overlap on none: %i",
  (seed) => {
    const { below } = seededNumbers(seed);
    const size = () => ({ width: 960 + below(2000), height: 540 + below(1000) });
    // Each text is compared with the earlier ones only, so a pair is looked at once. The margin of
    // 1e-6 keeps texts that merely touch from counting as overlapping through rounding.
    const overlapping = (texts: readonly RotatedBox[]) =>
      texts.filter((one, index) =>
        texts
          .slice(0, index)
          .some(
            (other) =>
              Math.abs(one.centerX - other.centerX) < (one.width + other.width) / 2 - 1e-6 &&
              Math.abs(one.centerY - other.centerY) < (one.height + other.height) / 2 - 1e-6,
          ),
      );
    /** Letters may be shown smaller than the share of the page that they take on its own board. */
    function rooms(page: BoardPage): RotatedBox[] {
      // A page that is not fitted has no stretch and is taken as it is. With an x stretch of 0.5,
      // a text 300 wide at 800 takes up 150 around 400.
      const { x, y } = page.fit?.stretch ?? { x: 1, y: 1 };
      return writtenPage(page).texts.map(({ centerX, centerY, width, height }) => ({
        ...{ centerX: centerX * x, centerY: centerY * y, width: width * x, height: height * y },
        angleDegrees: 0,
      }));
    }
    const page: BoardPage = { ...createPage(), ...size() };
    for (let board = 0; board < 5; board++) {
      for (let tries = 0; tries < 100; tries++) {
        const center = { x: below(page.width), y: below(page.height) };
        const room = { width: 40 + below(300), height: 30 + below(100) };
        const text = newText(page, "#1b3a2d", "a", room, center);
        // Texts that would overlap a room are dropped, so the page starts each change of board
        // without overlaps and gets fuller from round to round.
        if (overlapping([...rooms(page), text]).length === 0) page.texts.push(text);
      }
      showPage(page, size());
      expect(overlapping(page.texts)).toEqual([]);
    }
    // Makes sure that enough texts found a place for the overlap checks to mean something.
    expect(page.texts.length).toBeGreaterThan(10);
    expect(overlapping(writtenPage(page).texts)).toEqual([]);
  },
);
