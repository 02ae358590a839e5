import { expect, onTestFinished, test } from "vitest";
import type { PageText } from "../../src/renderer/src/document/document.ts";
import { openSourcePage } from "../support/page.ts";
import { seededNumbers } from "../support/seeded.ts";
import { showSurface } from "../support/surface.ts";

const displays = [
  { width: 960, height: 540 },
  { width: 1366, height: 768 },
  { width: 1280, height: 1024 },
  { width: 1280, height: 800 },
  { width: 1920, height: 1080 },
];

const scripts = [
  "Water evaporates when the sun warms a lake and well-known clouds of fine drops form above it, don't they? 12".split(
    " ",
  ),
  ["今天我们学习植物怎样利用阳光，", "水和空气", "制造糖分。", "请写下", "叶子"],
  ["วันนี้เราเรียนเรื่อง", "วัฏจักรของน้ำ", "และเมฆ", "ในท้องฟ้า"],
  "نتعلم اليوم كيف تصنع النباتات السكر من الضوء والماء والهواء".split(" "),
];

/** What becomes of a text: where its page comes from, who wrote it where, and where it was changed. */
function history(seed: number) {
  const { below, noise, pick } = seededNumbers(seed);
  const words = (most: number) => {
    const script = pick(scripts);
    return Array.from({ length: 1 + below(most) }, () => pick(script)).join(pick([" ", " ", "\n"]));
  };
  const changes = Array.from({ length: below(4) }, () => ({
    on: pick(displays),
    change: pick([
      { add: words(5) },
      { drag: { x: 200 * noise(), y: 60 * noise() } },
      { move: 50 * noise() },
    ]),
  }));
  return {
    home: pick(displays),
    on: pick(displays),
    by: pick(["hand", "phone", "chat"] as const),
    text: words(pick([1, 8, 60])),
    changes,
    later: [pick(displays), pick(displays), pick(displays)],
  };
}

test("a text has the same lines on every display, in thumbnails, PDFs and files, wherever it was written", async () => {
  const source = await openSourcePage();
  onTestFinished(source.close);
  const board = await showSurface(source.page);
  const plans = Array.from({ length: 16 }, (_, seed) => history(seed + 1));

  const broken = await board.evaluate(async (surface, rounds) => {
    const { createDocument, currentPage, replaceDocument, replaceRecords } =
      await load<typeof import("../../src/renderer/src/document/pages.ts")>("/src/document/pages.ts");
    const { createArrivals } = await load<
      typeof import("../../src/renderer/src/classroom/upload/arrivals.ts")
    >("/src/classroom/upload/arrivals.ts");
    const { placeAiReply } = await load<typeof import("../../src/renderer/src/classroom/ai/placement.ts")>(
      "/src/classroom/ai/placement.ts",
    );
    const { resizing } = await load<
      typeof import("../../src/renderer/src/classroom/input/selectionGestures.ts")
    >("/src/classroom/input/selectionGestures.ts");
    const { frameAround } = await load<
      typeof import("../../src/renderer/src/classroom/input/selectionFrame.ts")
    >("/src/classroom/input/selectionFrame.ts");
    const { paintPageThumb } =
      await load<typeof import("../../src/renderer/src/export/thumbnails.ts")>("/src/export/thumbnails.ts");
    const { writtenPage } =
      await load<typeof import("../../src/renderer/src/ink/pageFit.ts")>("/src/ink/pageFit.ts");
    const { pagesToPdf } =
      await load<typeof import("../../src/renderer/src/export/pdf.ts")>("/src/export/pdf.ts");
    const { readQuillet, writeQuillet, createBoardReader } = await load<
      typeof import("../../src/renderer/src/storage/boardFile/index.ts")
    >("/src/storage/boardFile/index.ts");

    const { doc, history, canvas, texts } = surface;

    /** The lines that are drawn meanwhile; one that is cut off at its box's edge ends in "✂". */
    async function linesIn(paint: () => unknown): Promise<string> {
      const { fillText, rect, getTransform } = CanvasRenderingContext2D.prototype;
      const lines: string[] = [];
      let box = { right: 0, bottom: 0, width: 0 };
      // Lines below the canvas are not drawn otherwise.
      CanvasRenderingContext2D.prototype.getTransform = () => new DOMMatrix([1e-6, 0, 0, 1e-6, 0, 1]);
      CanvasRenderingContext2D.prototype.rect = function (x, y, width, height) {
        box = { right: x + width, bottom: y + height, width };
        rect.call(this, x, y, width, height);
      };
      CanvasRenderingContext2D.prototype.fillText = function (line, x, y) {
        const { width, actualBoundingBoxDescent } = this.measureText(line);
        const fits = y + actualBoundingBoxDescent < box.bottom + 1 && width < 1.01 * box.width;
        lines.push(fits ? line : `${line}✂`);
        fillText.call(this, line, x, y);
      };
      try {
        await paint();
      } finally {
        Object.assign(CanvasRenderingContext2D.prototype, { fillText, rect, getTransform });
      }
      return lines.join("\n");
    }

    function showOn({ width, height }: { width: number; height: number }) {
      Object.assign(canvas.style, { width: `${width}px`, height: `${height}px` });
      surface.resize();
    }
    const field = document.querySelector<HTMLTextAreaElement>("#page-text-edit")!;
    const type = (item: PageText, text: string) => {
      texts.begin(item);
      field.value += text;
      texts.commit();
    };
    /** How far the field in which the text is edited lies from the frame around the finished one, but for its height. */
    function besideFrame(item: PageText): number {
      texts.begin(item);
      const { left, top, right } = field.getBoundingClientRect();
      texts.commit();
      const { x, y, w } = frameAround({ kind: "texts", items: [item] })!.box;
      return Math.max(...[left - x, top - y, right - x - w].map(Math.abs));
    }
    const host = {
      ...{ doc, history, board: canvas, paint: surface.paint, paintNewest: texts.paintNewest },
      boardColor: () => "#1b3a2d",
      refresh() {},
      selectImage() {},
      selectImages() {},
      selectText() {},
    };
    const shown = () => currentPage(doc).texts[0]!;
    const replace = (item: PageText) => replaceRecords(currentPage(doc).texts, new Map([[shown(), item]]));
    const writtenFont = () => writtenPage(currentPage(doc)).texts[0]!.fontSize;

    const failures: unknown[] = [];
    for (const [round, { home, on, by, text, changes, later }] of rounds.entries()) {
      replaceDocument(doc, createDocument());
      showOn(home);
      const points = [{ x: 5, y: 5, pressure: 0.5 }];
      currentPage(doc).strokes.push({ color: "#ffffff", size: 4, kind: "pen", pointer: "pen", points });

      showOn(on);
      if (by === "hand") type(texts.create()!, text);
      if (by === "chat") {
        await placeAiReply(
          host,
          { text: { shown: text }, images: [], includeImages: false, id: 1 },
          async () => true,
        );
      }
      if (by === "phone") await createArrivals(host).text(text);
      let font = writtenFont();
      for (const { on: display, change } of changes) {
        showOn(display);
        const item = shown();
        if (change.add) type(item, ` ${change.add}`);
        if (change.move) replace({ ...item, centerX: item.centerX + change.move });
        if (change.drag) {
          const selected = { kind: "texts", items: [item] } as const;
          const drag = resizing(selected, frameAround(selected)!, "br", { x: 0, y: 0 });
          const next = drag(change.drag)?.settled?.();
          if (next?.kind === "texts") replace(next.items[0]!);
          font = writtenFont();
        }
      }
      if (Math.abs(writtenFont() - font) > 1e-6) failures.push({ round, font, later: writtenFont() });

      const beside = besideFrame(shown());
      if (beside > 1) failures.push({ round, beside });

      const expected = await linesIn(texts.paint);
      const seen: Record<string, string> = {};
      const thumbnail = document.createElement("canvas");
      const { width, height } = changes.at(-1)?.on ?? on;
      seen.thumbnail = await linesIn(() =>
        paintPageThumb(thumbnail, currentPage(doc), "#1b3a2d", "none", width, height),
      );
      seen.PDF = await linesIn(() => pagesToPdf(doc, "#1b3a2d", "none", width, height));
      for (const display of later) {
        showOn(display);
        seen[`${display.width} x ${display.height}`] = await linesIn(texts.paint);
      }
      const file = writeQuillet(doc, later[2]!.width, later[2]!.height);
      seen.refitted = await linesIn(() => {
        replaceDocument(doc, readQuillet(file, later[0]!.width, later[0]!.height)!.document);
        showOn(later[0]!);
      });
      const reader = createBoardReader();
      reader.push(file);
      replaceDocument(doc, reader.end()!.document);
      surface.paint();
      seen.file = await linesIn(texts.paint);
      for (const [place, lines] of Object.entries(seen)) {
        if (lines === expected) continue;
        const [was, is] = [expected.split("\n"), lines.split("\n")];
        const at = is.findIndex((line, index) => line !== was[index]);
        failures.push({ round, place, line: at, was: was[at], is: is[at] });
      }
    }
    return failures;
  }, plans);
  expect(broken).toEqual([]);
});

test("texts that an earlier version stored from a larger display have their old places there, also once opened", async () => {
  const source = await openSourcePage();
  onTestFinished(source.close);
  const board = await showSurface(source.page);
  const seen = await board.evaluate(async (surface) => {
    const { createPage, currentPage, replaceDocument } =
      await load<typeof import("../../src/renderer/src/document/pages.ts")>("/src/document/pages.ts");
    const { newText, resizeTextFromCorner, shrinkToLongestLine } =
      await load<typeof import("../../src/renderer/src/document/texts.ts")>("/src/document/texts.ts");
    const { createBoardReader, writeQuillet } = await load<
      typeof import("../../src/renderer/src/storage/boardFile/index.ts")
    >("/src/storage/boardFile/index.ts");
    const { doc, canvas, texts } = surface;

    const [home, display] = [
      { width: 1366, height: 768 },
      { width: 2560, height: 1440 },
    ];
    let left = 100;
    const rows = [
      "Photosynthesis",
      "makes sugar\nfrom light",
      "in leaves,",
      "as long as it is day. ".repeat(9),
    ];
    const typed = rows.map((row) => {
      const { centerX: _, ...text } = shrinkToLongestLine(
        newText(createPage(), "#1b3a2d", row, { width: 520, height: 96 }, { x: 0, y: 600 }),
      );
      left += text.width + 3;
      return { ...text, centerX: left - 3 - text.width / 2 };
    });
    const [x, y] = [home.width / display.width, home.height / display.height];
    const stored = typed.map((text) => ({
      ...text,
      centerX: text.centerX * x,
      centerY: text.centerY * y,
      width: text.width * x,
      height: text.height * y,
      fontSize: text.fontSize * Math.min(x, y),
    }));
    const file = { pageIndex: 0, pages: [{ ...createPage(), ...home, texts: stored }] };
    const open = (json: string) => {
      const reader = createBoardReader();
      reader.push(json);
      replaceDocument(doc, reader.end()!.document);
      surface.paint();
    };
    const sides = (items: readonly PageText[]) =>
      items.map(({ centerX, width, height, fontSize }) => [centerX - width / 2, width, height, fontSize]);
    const openEach = () => {
      for (const { id } of typed) {
        texts.begin(currentPage(doc).texts.find((text) => text.id === id)!);
        texts.commit();
      }
    };

    Object.assign(canvas.style, { width: `${display.width}px`, height: `${display.height}px` });
    surface.resize();
    open(writeQuillet(file, home.width, home.height));
    openEach();
    const opened = sides(currentPage(doc).texts);
    // Larger by hand, and opened again later.
    const [first, ...others] = currentPage(doc).texts;
    const { centerX, centerY, width, height } = first!;
    const [top, bottom] = [centerY - height / 2, centerY + height / 2];
    const [from, to] = [centerX - width / 2, centerX + width / 2];
    const drag = { x: to + 0.3 * width, y: bottom + 0.3 * height };
    const larger = resizeTextFromCorner(first!, "br", { x: from, y: top }, drag);
    currentPage(doc).texts = [larger, ...others];
    const enlarged = sides(currentPage(doc).texts);
    open(writeQuillet(doc, display.width, display.height));
    return { typed: sides(typed), opened, enlarged, again: sides(currentPage(doc).texts) };
  });
  const apart = (one: number[][], other: number[][]) =>
    Math.max(...one.flat().map((at, index) => Math.abs(at - other.flat()[index]!)));
  expect(apart(seen.opened, seen.typed)).toBeLessThan(3);
  expect(apart(seen.again, seen.enlarged)).toBeLessThan(3);
});
