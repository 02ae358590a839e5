/*
 * Tests the board file by writing documents with `writeQuillet` and reading them back with
 * `readQuillet`, or by reading hand-made JSON. The first group covers the round trip, the fit to
 * another canvas, text heights and page limits; the second covers input that is broken, odd or
 * very long. The last two tests stand alone: what counts as content, and lengths that grow too
 * large in the fit. The sample strokes and items are shared, so tests spread them into new objects
 * instead of changing them.
 */
import { describe, expect, it } from "vitest";
import type { BoardDocument, PageText, Stroke } from "../../document/document.ts";
import { createDocument, createPage } from "../../document/pages.ts";
import { createBoardReader, documentHasContent, fileParts, readQuillet, writeQuillet } from "./index.ts";

const id = "5b0d1a0e-7a54-4c55-9d0b-2f9a0f3c1a01";
const otherId = "5b0d1a0e-7a54-4c55-9d0b-2f9a0f3c1a02";

/**
 * Has pressures but no `baseWidth` and no width per point, so the widths expected below are worked
 * out on the way through the file.
 */
const classroomPen: Stroke = {
  color: "#ff0000",
  size: 4,
  kind: "pen",
  pointer: "touch",
  points: [
    { x: 10, y: 20, pressure: 0.25 },
    { x: 30, y: 40, pressure: 1 },
  ],
};
/**
 * Keeps the uneven pressures of the pen, which shows that a highlighter's width ignores them.
 */
const highlighter: Stroke = { ...classroomPen, color: "#ffeb3b", kind: "highlighter", size: 16 };
/**
 * Place and size common to the picture and the text. The numbers divide evenly when a canvas
 * shrinks to two thirds.
 */
const placed = {
  centerX: 300,
  centerY: 150,
  width: 90,
  height: 60,
  angleDegrees: 30,
  zIndex: 2,
  aboveInk: true,
};
const note: PageText = {
  ...placed,
  id,
  text: "first\nsecond",
  fontFamily: "",
  fontSize: 28,
  fontBold: true,
  color: "#112233",
};

function documentOf(strokes: Stroke[]): BoardDocument {
  return { pageIndex: 0, pages: [{ ...createPage(), strokes }] };
}

/**
 * The `!` makes a refused file fail the test at once, for `readQuillet` answers undefined then.
 */
function read(json: string, width = 1920, height = 1080): BoardDocument {
  return readQuillet(json, width, height)!.document;
}

/** The pages of a file text that holds one page. */
function readPage(page: unknown, width = 1920, height = 1080) {
  return read(JSON.stringify({ Pages: [page] }), width, height).pages[0]!;
}

describe("a board file", () => {
  // Sets the optional members on the first page and leaves the second blank, so that both extremes
  // pass through one file.
  const full: BoardDocument = {
    pageIndex: 1,
    pages: [
      {
        ...createPage(),
        background: "#1b3a2d",
        backgroundImage: "data:image/png;base64,AAAA",
        projectionWidth: 800,
        projectionHeight: 450,
        strokes: [
          classroomPen,
          highlighter,
          { ...classroomPen, baseWidth: 3, size: 3, glass: true, signClientId: "phone_01", shapeGroupId: id },
        ],
        images: [{ ...placed, id: otherId, pngBase64: "AAAA" }],
        texts: [{ ...note, height: 200 }],
      },
      createPage(),
    ],
    subBoard: { pageIndex: 1, width: 1920, height: 0, pages: [[classroomPen], [], []] },
  };

  it("comes back whole, and the same each time it is written and read again", () => {
    // The first pass fills in widths, so its result is compared only in part with what went in.
    const once = read(writeQuillet(full, 1920, 1080));
    // A point's width is the base width times its pressure: 9.6 × 0.25 = 2.4 for the first stroke,
    // 3 × 0.25 = 0.75 for the third, which brings its own base. The highlighter is 16 throughout,
    // and its pressure comes back as 1.
    expect(once.pages[0]).toMatchObject({
      background: "#1b3a2d",
      backgroundImage: "data:image/png;base64,AAAA",
      projectionWidth: 800,
      projectionHeight: 450,
      strokes: [
        {
          color: "#ff0000",
          kind: "pen",
          baseWidth: 9.6,
          points: [{ x: 10, y: 20, width: 2.4 }, { width: 9.6 }],
        },
        {
          color: "#ffeb3b",
          kind: "highlighter",
          size: 16,
          points: [{ width: 16, pressure: 1 }, { width: 16 }],
        },
        {
          baseWidth: 3,
          glass: true,
          signClientId: "phone_01",
          shapeGroupId: id,
          points: [{ width: 0.75 }, { width: 3 }],
        },
      ],
      images: full.pages[0]!.images,
      texts: full.pages[0]!.texts,
    });
    expect(once.pages[1]).toEqual(createPage());
    // Three pages went in and two come back: the blank one at the end is dropped, while the blank
    // one in view stays.
    expect(once.subBoard).toMatchObject({
      pageIndex: 1,
      width: 1920,
      height: 0,
      pages: [[{ color: "#ff0000" }], []],
    });
    // From the second pass on nothing may change, or a board would drift a little with each save.
    expect(read(writeQuillet(once, 1920, 1080))).toEqual(once);
  });

  it("says the same in parts", () => {
    const strokes = Array.from({ length: 250 }, () => classroomPen);
    const board = { ...full, pages: [...full.pages, { ...createPage(), strokes }] };
    const parts = [...fileParts(board, 1920, 1080)].map((part) => [...part.texts()].join(""));
    // Splitting gives one piece more than there are matches, so 26 pieces mean 25 strokes: no part
    // may hold more. The 250 strokes of the last page must therefore be spread over several parts.
    expect(parts.some((part) => part.split("Points").length > 26)).toBe(false);
    expect(read(parts.join(""))).toEqual(read(writeQuillet(board, 1920, 1080)));
  });

  it("is indented text with its members in a fixed order", () => {
    // A canvas of 50 by 50 is too small to be recorded, hence the null canvas sizes at the end.
    const lines = writeQuillet(documentOf([highlighter]), 50, 50).split("\n");
    expect(lines.slice(0, 8)).toEqual([
      "{",
      '  "Pages": [',
      "    {",
      '      "BackgroundArgb": 4294967295,',
      '      "BackgroundImagePngBase64": null,',
      '      "Strokes": [',
      "        {",
      '          "Points": [',
    ]);
    // The colour is 0x50FFEB3B: the highlighter's own #ffeb3b behind an alpha byte of 0x50.
    // `Widths` is null, as all points are equally wide. No sub-board member follows the pages, for
    // the document has none.
    expect(lines.slice(-18).map((line) => line.trim())).toEqual([
      "],",
      '"Widths": null,',
      '"ColorArgb": 1358949179,',
      '"BaseWidth": 16,',
      '"IsHighlighter": true,',
      '"ShapeGroupId": null,',
      '"GlassContour": null',
      "}",
      "],",
      '"Images": null,',
      '"Texts": null,',
      '"CanvasWidthDip": null,',
      '"CanvasHeightDip": null,',
      '"ProjectionWidthDip": null,',
      '"ProjectionHeightDip": null',
      "}",
      "]",
      "}",
    ]);
  });

  it("is fitted to a smaller canvas", () => {
    // 1280 / 1920 is two thirds, and it applies to places, widths and font sizes alike: x 10
    // becomes 20 / 3, width 9.6 becomes 6.4 and font size 28 becomes 56 / 3.
    const { strokes, images, texts } = read(writeQuillet(full, 1920, 1080), 1280, 720).pages[0]!;
    expect(strokes[0]!.points[0]!.x).toBeCloseTo(20 / 3);
    expect(strokes[0]!.points[1]!.width).toBeCloseTo(6.4);
    expect(images[0]).toMatchObject({ centerX: 200, centerY: 100, width: 60, height: 40 });
    expect(texts[0]!.fontSize).toBeCloseTo(56 / 3);
  });

  it("keeps the ink on a slide that was imported on another canvas", () => {
    // The slide's own size differs from the canvas that the file is written on, and its ink is
    // measured on the slide.
    const slide = {
      ...createPage(),
      width: 1920,
      height: 1080,
      backgroundImage: "AAAA",
      strokes: [classroomPen],
    };
    const json = writeQuillet({ pageIndex: 0, pages: [slide] }, 1280, 720);
    const opened = read(json, 1280, 720).pages[0]!;
    // Once the ink is fitted, the page no longer carries a size of its own.
    expect([opened.width, opened.height]).toEqual([0, 0]);
    // 30 × 1280 / 1920 = 20, although the file was written and opened on the same canvas size.
    expect(opened.strokes[0]!.points[1]!.x).toBeCloseTo(20);
  });

  it("is left alone when the canvas it was written on is unknown", () => {
    // With 50 by 50 no canvas size gets into the file, so there is no ratio to scale by and the
    // ink keeps its coordinates.
    const json = writeQuillet(documentOf([classroomPen]), 50, 50);
    expect(read(json, 1280, 720).pages[0]!.strokes[0]!.points[0]).toMatchObject({ x: 10, y: 20 });
  });

  it("gives each text the height that its lines need, below a fixed top left corner", () => {
    const texts = [{ ...note, angleDegrees: 90, centerX: 100, centerY: 100, width: 50, height: 20 }];
    const json = writeQuillet({ pageIndex: 0, pages: [{ ...createPage(), texts }] }, 1920, 1080);
    // At 8 a letter, "first" takes 40 and "second" 48. Inside the margins of a box 50 wide neither
    // fits on one line.
    const measure = () => ({ width: (line: string) => line.length * 8, lineHeight: 30 });
    const [raised] = readQuillet(json, 1920, 1080, 100, measure)!.document.pages[0]!.texts;
    // Two lines of 30 wrapped into two each, the margins, and one to spare.
    expect(raised!.height).toBe(129);
    // The box grows by 109. Turned by 90 degrees, its downward direction points left, so the
    // centre moves left by half of that and keeps its height on the page.
    expect([raised!.centerX, raised!.centerY]).toEqual([100 - (129 - 20) / 2, 100]);
  });

  it("keeps the lines of a text that a small display had made smaller than it is drawn", () => {
    // Draws no letter smaller than 20, so a text of size 14 comes out wider than its box was made
    // for.
    const measure = ({ fontSize }: { fontSize: number }) => {
      const drawn = Math.max(20, fontSize);
      return { width: (line: string) => (line.length * drawn) / 2, lineHeight: drawn };
    };
    const small = (text: string, width: number) => ({ ...note, text, fontSize: 14, width, height: 16 });
    // At size 14 "Chlorophyll" is 77 wide and fits into 86; drawn at 20 it is 110 and would break.
    // The long line of the third text is 147 even at 14.
    const texts = [small("Chlorophyll\nand light", 86), small("12", 20), small("Chlorophyll and light", 86)];
    const reopened = (of: typeof texts) => {
      const json = writeQuillet({ pageIndex: 0, pages: [{ ...createPage(), texts: of }] }, 1920, 1080);
      return readQuillet(json, 1920, 1080, 100, measure)!.document.pages[0]!.texts;
    };
    const read = reopened(texts);
    // The last one's line was broken already.
    expect(read.map(({ width }) => width)).toEqual([123, 40, 86]);
    // Takes the number of lines from the height, at 20 a line; rounding absorbs what is left of
    // the margins.
    expect(read.map(({ height }) => Math.round((height - 7) / 20))).toEqual([2, 1, 4]);
    // Opening again must not widen the boxes once more.
    expect(reopened(read)).toEqual(read);
  });

  // Pages are kept up to the last one that is inked or in view. The ink is at index 2: with index
  // 4 in view all five stay, with index 1 in view only three.
  it.each([
    [5, 4, 5, 4],
    [5, 1, 3, 1],
  ])(
    "keeps of %i sub-board pages, the third inked and page index %i in view, %i",
    (count, pageIndex, kept, index) => {
      const pages = Array.from({ length: count }, (_, page) => (page === 2 ? [classroomPen] : []));
      const document = { ...createDocument(), subBoard: { pageIndex, width: 0, height: 0, pages } };
      const { subBoard } = read(writeQuillet(document, 1920, 1080));
      expect([subBoard!.pages.length, subBoard!.pageIndex]).toEqual([kept, index]);
    },
  );

  it("holds no more pages than allowed, on either way", () => {
    const long = { pageIndex: 0, pages: Array.from({ length: 120 }, createPage) };
    const json = writeQuillet(long, 1920, 1080);
    // The reader stops at 100 of the 120 pages and says so. When the writer was already held to
    // 50, the reader has nothing to cut and reports nothing.
    expect(readQuillet(json, 1920, 1080)).toMatchObject({ truncated: true, loaded: 100 });
    expect(readQuillet(writeQuillet(long, 1920, 1080, 50), 1920, 1080)).toMatchObject({
      truncated: false,
      loaded: 50,
    });
  });
});

describe("a file from elsewhere", () => {
  // Covers a missing list, an empty one, an object in its place, and roots that are no object. All
  // are valid JSON, and the answer is undefined, not an exception.
  it.each(["{}", '{"Pages": []}', '{"Pages": {}}', "[1]", "null", "7"])(
    "without pages is refused: %s",
    (json) => {
      expect(readQuillet(json, 1920, 1080)).toBeUndefined();
    },
  );

  it("that ends half way is refused", () => {
    const json = writeQuillet(documentOf([classroomPen]), 1920, 1080);
    // Broken JSON throws, unlike a file without pages, so a caller has to be ready for both.
    expect(() => readQuillet(json.slice(0, json.length / 2), 1920, 1080)).toThrow(SyntaxError);
  });

  it("may begin with a byte order mark and spell its keys in any case", () => {
    const json = writeQuillet(documentOf([classroomPen]), 1920, 1080);
    const lowered = `\uFEFF${json.replace(/"(\w+)":/g, (key) => key.toLowerCase())}`;
    expect(read(lowered)).toEqual(read(json));
    // Of two spellings of the same key only one list counts, and the two are not joined. Here it
    // is the later one, in the usual spelling.
    expect(read('{"pages": [{}, {}], "Pages": [{}]}').pages).toHaveLength(1);
  });

  it("may be longer than a string can be", () => {
    const reader = createBoardReader();
    // Pushed again and again as white space between pages, so the text grows past the longest
    // string without the test ever holding it whole.
    const blank = " ".repeat(2 ** 20);
    reader.push('{"Pages":[');
    for (let length = 0; length <= 2 ** 29; length += blank.length) {
      // True at 0 and at each further 2 ** 25 up to 2 ** 29, which makes 17 black pages. The empty
      // object at the end adds the white one.
      if (length % 2 ** 25 === 0) reader.push('{"BackgroundArgb":4278190080},');
      reader.push(blank);
    }
    reader.push("{}]}");
    expect(reader.end()!.document.pages.map(({ background }) => background)).toEqual([
      ...Array.from({ length: 17 }, () => "#000000"),
      "#ffffff",
    ]);
  }, 120_000);

  it("gives an empty white page for what is none", () => {
    // Each bad entry still takes its place as a page, so the pages after it keep their numbers. A
    // background of 0 is fully transparent and counts as white.
    expect(read('{"Pages": [null, 7, [], {"BackgroundArgb": 0}]}').pages).toEqual(
      Array.from({ length: 4 }, createPage),
    );
  });

  it("loses only the marks that cannot be read", () => {
    const point = { X: 1, Y: 2 };
    // The first three strokes have no usable point and vanish. In the fourth, the point without Y
    // goes together with its width of 2, so the widths 1 and 3 stay with their own points.
    const page = readPage({
      Strokes: [
        null,
        { Points: [] },
        {
          Points: [
            { X: "1", Y: 2 },
            { X: 1e300, Y: 2 },
          ],
        },
        { Points: [point, { X: 3 }, { X: 5, Y: 6 }], Widths: [1, 2, 3], BaseWidth: 1e300, ColorArgb: 0 },
        {
          Points: [point],
          Widths: [1e300],
          IsHighlighter: "true",
          ShapeGroupId: "shape",
          SignClientId: "short",
        },
      ],
      Images: [{ PngBase64: "" }, { PngBase64: "AAAA", ZIndex: -2.5, CenterX: null }],
      Texts: ["text", { Text: 7, ZIndex: 2.5 }],
    });
    const shared = { kind: "pen", pointer: "pen", size: 4, baseWidth: 4 };
    // A base width of 1e300 is refused and 4 takes its place, so widths 1 and 3 give pressures
    // 0.25 and 0.75. The text "true" is no boolean, hence a pen, and neither malformed id comes
    // through.
    expect(page.strokes).toEqual([
      {
        ...shared,
        color: "rgba(0,0,0,0.000)",
        points: [
          { x: 1, y: 2, width: 1, pressure: 0.25 },
          { x: 5, y: 6, width: 3, pressure: 0.75 },
        ],
      },
      { ...shared, color: "#1a1a1a", points: [{ x: 1, y: 2, width: 4, pressure: 1 }] },
    ]);
    // A picture without data is dropped, but one with a bad place is kept at 0. Halves round
    // upwards: -2.5 becomes -2, and 2.5 becomes 3 for the text below.
    expect(page.images).toMatchObject([{ zIndex: -2, centerX: 0, width: 0 }]);
    expect(page.texts).toMatchObject([{ text: "", zIndex: 3, fontSize: 0, color: "#000000" }]);
  });

  it("gets a new id for each that is broken or used before", () => {
    const picture = { Id: id, PngBase64: "AAAA" };
    // Pictures and texts share one set of ids: the text's id is well formed, yet a picture has it
    // already. Only the first user keeps it.
    const { images, texts } = readPage({
      Images: [picture, picture, { ...picture, Id: "7" }],
      Texts: [{ Id: id }],
    });
    const ids = [...images, ...texts].map((item) => item.id);
    expect(ids[0]).toBe(id);
    expect(new Set(ids).size).toBe(4);
    for (const each of ids) expect(each).toMatch(/^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/);
  });
});

// A stroke without points leaves nothing to see and doesn't count, but a text box does even while
// empty. Ink on any page of the sub-board counts too.
it("a document is worth saving once anything was put on it", () => {
  expect(documentHasContent(documentOf([{ ...classroomPen, points: [] }]))).toBe(false);
  expect(
    documentHasContent({ pageIndex: 0, pages: [{ ...createPage(), texts: [{ ...note, text: "" }] }] }),
  ).toBe(true);
  const subBoard = { pageIndex: 0, width: 0, height: 0, pages: [[], [classroomPen]] };
  expect(documentHasContent({ ...createDocument(), subBoard })).toBe(true);
});

it("counts lengths as missing that the fit to the canvas makes absurd", () => {
  const Points = [
    { X: 0.5, Y: 0.5 },
    { X: 1e6, Y: 0.5 },
  ];
  // Opening a canvas of 1 by 1 at 1000 by 1000 multiplies lengths by 1000: 0.5 becomes 500, while
  // 1e6 would become 1e9.
  const page = {
    CanvasWidthDip: 1,
    CanvasHeightDip: 1,
    Strokes: [{ Points, BaseWidth: 1e6, Widths: [1e6] }],
  };
  const [stroke] = readQuillet(JSON.stringify({ Pages: [page] }), 1000, 1000)!.document.pages[0]!.strokes;
  // The far point is dropped like one without an X, and the near one stays.
  expect(stroke!.points).toHaveLength(1);
  expect(stroke!.points[0]!.width).toBeLessThan(1e4);
});
