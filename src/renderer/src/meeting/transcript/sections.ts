// The parts of a document, each on its paper. Lengths are in twentieths of a point.

import { type ISectionOptions, PageOrientation, type Paragraph, type Table } from "docx";
import { canvasSize, type DiagramLayout, scaled } from "./diagramLayout.ts";

const emuPerTwip = 635;
const margins = 2 * 1440;
/** A section ends with a line of its own. */
const lastLine = 500;
/** Another paper would be half empty, and its heading or the next part of a chart alone on a page. */
const leastScale = 0.8;

interface Paper {
  /** Width and height. */
  sides: readonly [number, number];
  /** Texts stand on no other. */
  isA4: boolean;
}

export const a4: Paper = { sides: [11_906, 16_838], isA4: true };
/** For diagrams, the better ones first: A4 and A3, upright and lying, and the longest sides that Word takes. */
const papers: Paper[] = [
  a4,
  { sides: [16_838, 11_906], isA4: true },
  { sides: [16_838, 23_811], isA4: false },
  { sides: [23_811, 16_838], isA4: false },
  { sides: [31_680, 16_838], isA4: false },
  { sides: [16_838, 31_680], isA4: false },
  { sides: [31_680, 31_680], isA4: false },
];

/** The first paper that cuts nothing of a diagram off. It shrinks a little to stay on A4, or where none is enough. */
export function fitted(layout: DiagramLayout): { paper: Paper; layout: DiagramLayout } {
  const { w, h } = canvasSize(layout);
  const scaleOn = ({ sides: [width, height] }: Paper) =>
    Math.min(1, ((width - margins) * emuPerTwip) / w, ((height - margins - lastLine) * emuPerTwip) / h);
  const paper =
    papers.find((one) => one.isA4 && scaleOn(one) >= leastScale) ??
    papers.reduce((one, next) => (scaleOn(next) > scaleOn(one) ? next : one));
  return { paper, layout: scaled(layout, scaleOn(paper)) };
}

function section({ sides: [wide, high] }: Paper, children: (Paragraph | Table)[]): ISectionOptions {
  // The library wants the sides of the upright sheet.
  const orientation = wide > high ? PageOrientation.LANDSCAPE : PageOrientation.PORTRAIT;
  const size = { width: Math.min(wide, high), height: Math.max(wide, high), orientation };
  return { properties: { page: { size } }, children };
}

export function createSections() {
  const sections: { paper: Paper; children: (Paragraph | Table)[] }[] = [];
  let headings: Paragraph[] = [];

  function put(paper: Paper, children: (Paragraph | Table)[]): void {
    if (children.length === 0) return;
    if (sections.at(-1)?.paper !== paper) sections.push({ paper, children: [] });
    sections.at(-1)!.children.push(...children);
  }

  function write(paper: Paper, ...children: (Paragraph | Table)[]): void {
    put(paper.isA4 ? paper : a4, headings);
    headings = [];
    put(paper, children);
  }

  return {
    write,
    /** Stays with what is written next, unless that needs a larger paper. */
    head: (heading: Paragraph) => void headings.push(heading),

    all(): ISectionOptions[] {
      write(a4);
      return sections.map(({ paper, children }) => section(paper, children));
    },
  };
}
