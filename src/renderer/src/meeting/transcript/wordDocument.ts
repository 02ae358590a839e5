// Loaded when the first document is made, for the library is large. Lengths are in twentieths of a point.

import {
  AlignmentType,
  Document,
  HeadingLevel,
  ImageRun,
  Packer,
  PageOrientation,
  Paragraph,
  Table,
  TableCell,
  TableRow,
  TextRun,
  WidthType,
} from "docx";
import { linesOf, plainLines, readBlocks, type TranscriptBlock, type TranscriptPageBody } from "./blocks.ts";
import { canvasSize, type DiagramLayout } from "./diagramLayout.ts";
import { diagramSlots } from "./diagrams.ts";
import { type DrawingIds, drawingRun, eastAsianFont, legalText, lineColor } from "./drawing.ts";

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
const unknownPicture = { width: 240, height: 160 };
/** Word opens no file with a wider table. */
const maxColumns = 63;
const emuPerTwip = 635;
const pageMargins = 2 * 1440;
/** A4 and A3, upright and lying, and the largest that Word takes. */
const papers = [
  [11_906, 16_838],
  [16_838, 11_906],
  [16_838, 23_811],
  [23_811, 16_838],
  [31_680, 31_680],
] as const;

/** A line break inside a run's text would show as a blank. */
const runs = (text: string, bold = false) =>
  linesOf(legalText(text)).map(
    (line, index) =>
      new TextRun({
        text: line,
        break: Math.min(index, 1),
        font: eastAsianFont,
        color: lineColor,
        bold,
        size: bold ? 28 : 22,
      }),
  );

const heading = (text: string, level: keyof typeof HeadingLevel) =>
  new Paragraph({
    heading: HeadingLevel[level],
    keepNext: true,
    spacing: { before: 200, after: 120 },
    children: runs(text, true),
  });
const body = (text: string) => new Paragraph({ spacing: { after: 80 }, children: runs(text) });
const spacer = () => new Paragraph({ spacing: { after: 120 } });

const nodeCell = (text: string) =>
  new TableCell({
    width: { size: 800, type: WidthType.DXA },
    margins: { top: 60, bottom: 60, left: 80, right: 80 },
    children: [new Paragraph({ alignment: AlignmentType.CENTER, children: runs(text) })],
  });

function grid(rows: string[][]): Table {
  const longest = rows.reduce((most, row) => Math.max(most, row.length), 1);
  const columns = Math.min(longest, maxColumns);
  const cells = (row: string[]) =>
    Array.from({ length: columns }, (_, column) =>
      nodeCell(column < columns - 1 ? (row[column] ?? "") : row.slice(column).join(" ")),
    );
  return new Table({
    width: { size: 100, type: WidthType.PERCENTAGE },
    rows: rows.map((row) => new TableRow({ children: cells(row) })),
  });
}

function pngSize(png: Uint8Array): { width: number; height: number } {
  if (png.length < 24) return unknownPicture;
  const header = new DataView(png.buffer, png.byteOffset);
  const [width, height] = [header.getUint32(16), header.getUint32(20)];
  return width && height ? { width, height } : unknownPicture;
}

function picture(png: Uint8Array): Paragraph {
  const { width, height } = pngSize(png);
  const scale = Math.min(1, longestPictureSide / Math.max(width, height));
  const shown = (side: number) => Math.max(1, Math.round(side * scale));
  const transformation = { width: shown(width), height: shown(height) };
  return new Paragraph({ children: [new ImageRun({ type: "png", data: png, transformation })] });
}

function diagramParagraph(layout: DiagramLayout, ids: DrawingIds): Paragraph {
  const paragraph = new Paragraph({ spacing: { before: 0, after: 120 } });
  paragraph.addChildElement(drawingRun(layout, ids));
  return paragraph;
}

/** Diagrams neither shrink nor wrap, so the paper is the smallest that cuts no box off. */
function paperFor(diagrams: DiagramLayout[]) {
  const sizes = diagrams.map(canvasSize);
  const fits = (length: number, side: number) => length / emuPerTwip + pageMargins <= side;
  const [wide, high] =
    papers.find(([width, height]) => sizes.every(({ w, h }) => fits(w, width) && fits(h, height))) ??
    papers.at(-1)!;
  // The library wants the sides of the upright sheet.
  const orientation = wide > high ? PageOrientation.LANDSCAPE : PageOrientation.PORTRAIT;
  return { width: Math.min(wide, high), height: Math.max(wide, high), orientation };
}

export async function transcriptDocx(
  title: string,
  slots: readonly TranscriptSlot[],
  sketchLabel: string,
  signatureLabel: string,
): Promise<Uint8Array> {
  const ids: DrawingIds = { n: 1 };
  const children: (Paragraph | Table)[] = [heading(title, "TITLE")];
  const diagrams: DiagramLayout[] = [];

  function appendLines(lines: string[]): void {
    for (const line of lines) children.push(body(line));
  }

  function appendSketch(png: Uint8Array | null | undefined, label = ""): void {
    if (png) children.push(picture(png));
    children.push(body(label.trim() || sketchLabel));
  }

  /** Takes a picture from the head of the list for each sketch. */
  function appendBlocks(blocks: TranscriptBlock[], sketches: TranscriptSlot["sketches"]): void {
    for (const [index, slot] of diagramSlots(blocks).entries()) {
      const block = blocks[index]!;
      if (slot.kind === "skip") continue;
      if (slot.kind === "diagram") {
        diagrams.push(slot.layout);
        children.push(diagramParagraph(slot.layout, ids));
      } else if (block.type === "text") appendLines(block.lines);
      else if (block.type === "formula") children.push(body(block.text));
      else if (block.type === "table") children.push(grid(block.rows));
      else if (block.type === "sketch") appendSketch(sketches.shift(), block.label);
      children.push(spacer());
    }
  }

  for (const slot of slots) {
    const blocks = readBlocks(slot.raw);
    const lines = blocks.length > 0 ? [] : plainLines(slot.raw);
    const sketches = [...slot.sketches];
    if ([blocks, lines, sketches, slot.signatures].every(({ length }) => length === 0)) continue;
    children.push(heading(slot.heading, "HEADING_1"));
    appendBlocks(blocks, sketches);
    appendLines(lines);
    for (const png of sketches) appendSketch(png);
    if (slot.signatures.length > 0)
      children.push(heading(signatureLabel, "HEADING_2"), ...slot.signatures.map(picture));
  }

  const properties = { page: { size: paperFor(diagrams) } };
  return new Uint8Array(await Packer.toArrayBuffer(new Document({ sections: [{ properties, children }] })));
}
