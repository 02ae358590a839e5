// Loaded when the first document is made, for the library is large. Lengths are in twentieths of a point.

import {
  AlignmentType,
  Document,
  HeadingLevel,
  ImageRun,
  type IParagraphOptions,
  Packer,
  Paragraph,
  Table,
  TableCell,
  TableRow,
  TextRun,
  WidthType,
} from "docx";
import {
  linesOf,
  plainLines,
  readBlocks,
  type TranscriptBlock,
  type TranscriptPageBody,
  textsIn,
} from "./blocks.ts";
import type { DiagramLayout } from "./diagramLayout.ts";
import { diagramSlots } from "./diagrams.ts";
import { runsFromRight } from "./direction.ts";
import { type DrawingIds, drawingRun, eastAsianFont, legalText, lineColor } from "./drawing.ts";
import { a4, createSections, fitted } from "./sections.ts";

/** One page of the board. Pictures are PNG files. */
export interface TranscriptSlot {
  heading: string;
  raw: TranscriptPageBody;
  signatures: Uint8Array[];
  /** In the order of the body's sketches; null keeps the place of one that could not be cut out. */
  sketches: (Uint8Array | null)[];
}

/** In pixels. */
const longestPictureSide = 460;
/**
 * Stands in when a PNG's size can't be read. Both sides are below `longestPictureSide`, so such a
 * picture is shown at just this size.
 */
const unknownPicture = { width: 240, height: 160 };
/** Word opens no file with a wider table. */
const maxColumns = 63;
/** What a paragraph of this text is made of. `withoutLetters`: whether it runs from the right if it has none. */
function words(text: string, withoutLetters = false, bold = false) {
  // Judged once over the whole text, so that the lines of one paragraph can't run in different
  // directions.
  const fromRight = runsFromRight(text, withoutLetters);
  // A line break inside a run's text would show as a blank.
  const children = linesOf(legalText(text)).map(
    (line, index) =>
      new TextRun({
        text: line,
        break: Math.min(index, 1),
        font: eastAsianFont,
        color: lineColor,
        bold,
        size: bold ? 28 : 22,
        rightToLeft: fromRight,
      }),
  );
  return { bidirectional: fromRight, children };
}

/**
 * `keepNext` holds the heading on the same page as the paragraph after it.
 */
const heading = (text: string, level: keyof typeof HeadingLevel) =>
  new Paragraph({
    heading: HeadingLevel[level],
    keepNext: true,
    spacing: { before: 200, after: 120 },
    ...words(text, false, true),
  });
/**
 * Gives air after a block. It also keeps two tables apart, for Word joins tables that have no
 * paragraph between them.
 */
const spacer = () => new Paragraph({ spacing: { after: 120 } });

const nodeCell = (text: string) =>
  new TableCell({
    width: { size: 800, type: WidthType.DXA },
    margins: { top: 60, bottom: 60, left: 80, right: 80 },
    children: [new Paragraph({ alignment: AlignmentType.CENTER, ...words(text) })],
  });

/**
 * Makes every row equally wide. The count starts at 1, so rows without cells still get a column.
 */
function grid(rows: string[][]): Table {
  const longest = rows.reduce((most, row) => Math.max(most, row.length), 1);
  const columns = Math.min(longest, maxColumns);
  // Short rows are filled with empty cells. What goes beyond the limit is joined into the last
  // cell: of 65 cells, the first 62 stand alone and the last three share column 63.
  const cells = (row: string[]) =>
    Array.from({ length: columns }, (_, column) =>
      nodeCell(column < columns - 1 ? (row[column] ?? "") : row.slice(column).join(" ")),
    );
  return new Table({
    width: { size: 100, type: WidthType.PERCENTAGE },
    visuallyRightToLeft: runsFromRight(rows.flat().join()),
    rows: rows.map((row) => new TableRow({ children: cells(row) })),
  });
}

/**
 * A PNG begins with 8 bytes of signature and 8 of chunk head, then come width and height as
 * big-endian numbers, which `getUint32` reads by default.
 */
function pngSize(png: Uint8Array): { width: number; height: number } {
  if (png.length < 24) return unknownPicture;
  // The array may be a view into a larger buffer, so reading must begin at its own offset.
  const header = new DataView(png.buffer, png.byteOffset);
  const [width, height] = [header.getUint32(16), header.getUint32(20)];
  return width && height ? { width, height } : unknownPicture;
}

/** Where a page's lines, pictures and diagrams begin. */
type Side = Pick<IParagraphOptions, "alignment">;

/**
 * Shrinks a picture to the longest side but never enlarges it: 1840 by 920 gives a scale of 0.25
 * and is shown as 460 by 230. A very thin one keeps at least one pixel on its short side.
 */
function picture(png: Uint8Array, side: Side): Paragraph {
  const { width, height } = pngSize(png);
  const scale = Math.min(1, longestPictureSide / Math.max(width, height));
  const shown = (side: number) => Math.max(1, Math.round(side * scale));
  const transformation = { width: shown(width), height: shown(height) };
  return new Paragraph({
    ...side,
    children: [new ImageRun({ type: "png", data: png, transformation })],
  });
}

function diagramParagraph(layout: DiagramLayout, ids: DrawingIds, side: Side): Paragraph {
  const paragraph = new Paragraph({ ...side, spacing: { before: 0, after: 120 } });
  paragraph.addChildElement(drawingRun(layout, ids));
  return paragraph;
}

export async function transcriptDocx(
  title: string,
  slots: readonly TranscriptSlot[],
  sketchLabel: string,
  signatureLabel: string,
): Promise<Uint8Array> {
  // One object for the whole document, handed to each diagram, so that numbering need not begin
  // again on every page.
  const ids: DrawingIds = { n: 1 };
  const { write, head, all } = createSections();

  function appendPage(slot: TranscriptSlot): void {
    const blocks = readBlocks(slot.raw);
    // The plain lines are a fallback, read only when the body yields no blocks.
    const lines = blocks.length > 0 ? [] : plainLines(slot.raw);
    // A copy, for `appendBlock` takes pictures off it and the caller's list must stay whole.
    const sketches = [...slot.sketches];
    // A page with nothing to show gets no heading either.
    if ([blocks, lines, sketches, slot.signatures].every(({ length }) => length === 0)) return;
    // The page as a whole decides the side, while each line with letters still finds its own
    // direction in `words`.
    const fromRight = runsFromRight([...blocks.flatMap(textsIn), ...lines].join());
    const side: Side = fromRight ? { alignment: AlignmentType.RIGHT } : {};
    const line = (text: string, withoutLetters: boolean) =>
      new Paragraph({ ...side, spacing: { after: 80 }, ...words(text, withoutLetters) });
    const body = (text: string) => line(text, fromRight);

    // A sketch without a picture still leaves its label, or the general one when its own is blank.
    function appendSketch(png: Uint8Array | null | undefined, label = ""): void {
      if (png) write(a4, picture(png, side));
      write(a4, body(label.trim() || sketchLabel));
    }

    // A diagram on other paper than A4 gets no spacer, which would be written to A4.
    function appendDiagram(drawn: DiagramLayout): void {
      const { paper, layout } = fitted(drawn);
      write(paper, diagramParagraph(layout, ids, side));
      if (paper === a4) write(a4, spacer());
    }

    /** Takes a picture from the head of the list for each sketch. */
    function appendBlock(block: TranscriptBlock): void {
      if (block.type === "text") write(a4, ...block.lines.map(body));
      // "2 + 3 = 5" is written so in every language.
      else if (block.type === "formula") write(a4, line(block.text, false));
      else if (block.type === "table") write(a4, grid(block.rows));
      else if (block.type === "sketch") appendSketch(sketches.shift(), block.label);
      write(a4, spacer());
    }

    head(heading(slot.heading, "HEADING_1"));
    // The entries match the blocks by index. An entry that is neither a diagram nor plain writes
    // nothing.
    for (const [index, diagram] of diagramSlots(blocks).entries()) {
      if (diagram.kind === "diagram") appendDiagram(diagram.layout);
      else if (diagram.kind === "plain") appendBlock(blocks[index]!);
    }
    write(a4, ...lines.map(body));
    // Pictures left over once each sketch block has taken its own.
    for (const png of sketches) appendSketch(png);
    if (slot.signatures.length === 0) return;
    head(heading(signatureLabel, "HEADING_2"));
    write(a4, ...slot.signatures.map((png) => picture(png, side)));
  }

  // The title must go in before the pages, and `all` is asked for the sections only after the last
  // one.
  head(heading(title, "TITLE"));
  slots.forEach(appendPage);
  return new Uint8Array(await Packer.toArrayBuffer(new Document({ sections: all() })));
}
