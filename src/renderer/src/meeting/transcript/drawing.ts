import { ImportedXmlComponent } from "docx";
import type { Bounds } from "../../document/rotatedBox.ts";
import {
  canvasSize,
  type DiagramArrow,
  type DiagramLabel,
  type DiagramLayout,
  type DiagramNode,
} from "./diagramLayout.ts";
import { labelPoints, nodePoints, nodeShapeMetrics } from "./diagramShapes.ts";
import { runsFromRight } from "./direction.ts";

/** The last number given to a drawing object of the document. Packing numbers their ids anew, with the pictures'. */
export interface DrawingIds {
  n: number;
}

export const lineColor = "2A2E32";
export const eastAsianFont = "Microsoft YaHei";
const nodeFill = "E8F7FA";
/** In EMU. */
const point = 12_700;

const canvasNamespace = "http://schemas.microsoft.com/office/word/2010/wordprocessingCanvas";
const groupNamespace = "http://schemas.microsoft.com/office/word/2010/wordprocessingGroup";
const namespaces = {
  "xmlns:w": "http://schemas.openxmlformats.org/wordprocessingml/2006/main",
  "xmlns:wp": "http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing",
  "xmlns:a": "http://schemas.openxmlformats.org/drawingml/2006/main",
  "xmlns:wps": "http://schemas.microsoft.com/office/word/2010/wordprocessingShape",
  "xmlns:wpc": canvasNamespace,
  "xmlns:wpg": groupNamespace,
  "xmlns:mc": "http://schemas.openxmlformats.org/markup-compatibility/2006",
};

/** Without the characters that XML does not allow; for one of them Word refuses the whole file. */
export const legalText = (text: string): string =>
  text.replace(/[^\t\n\r -\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu, "");

type Xml = ImportedXmlComponent;

/** Built as a tree: the library's reader of XML texts would drop a text of one blank. It escapes when it writes. */
function xml(
  name: string,
  attributes: Record<string, string | number> = {},
  ...children: (Xml | string)[]
): Xml {
  const written = Object.entries(attributes).map(([key, value]) => [
    key,
    String(typeof value === "number" ? Math.round(value) : value),
  ]);
  const made = new ImportedXmlComponent(name, Object.fromEntries(written));
  for (const child of children) made.push(child);
  return made;
}

const fill = (color: string) => xml("a:solidFill", {}, xml("a:srgbClr", { val: color }));
const outline = (prst: string) => xml("a:prstGeom", { prst }, xml("a:avLst"));
const place = ({ x, y, w, h }: Bounds, flips = {}) =>
  xml("a:xfrm", flips, xml("a:off", { x, y }), xml("a:ext", { cx: w, cy: h }));
const identity = (tag: string, kind: string, ids: DrawingIds) =>
  xml(tag, { id: ++ids.n, name: kind + ids.n });
const textFlow = (wrap: string, insets = {}) =>
  xml("wps:bodyPr", { wrap, anchor: "ctr", ...insets }, xml("a:noAutofit"));

function textBox(text: string, points: number): Xml {
  const font = { "w:ascii": "Calibri", "w:hAnsi": "Calibri", "w:eastAsia": eastAsianFont };
  const size = { "w:val": Math.max(2, 2 * points) };
  const direction = (name: string) => (runsFromRight(text) ? [xml(name)] : []);
  const paragraph = xml(
    "w:p",
    {},
    xml(
      "w:pPr",
      {},
      ...direction("w:bidi"),
      xml("w:spacing", { "w:before": 0, "w:after": 0 }),
      xml("w:jc", { "w:val": "center" }),
    ),
    xml(
      "w:r",
      {},
      xml("w:rPr", {}, xml("w:rFonts", font), xml("w:sz", size), xml("w:szCs", size), ...direction("w:rtl")),
      xml("w:t", { "xml:space": "preserve" }, legalText(text) || " "),
    ),
  );
  return xml("wps:txbx", {}, xml("w:txbxContent", {}, paragraph));
}

function nodeShape(node: DiagramNode, ids: DrawingIds, scale: number): Xml {
  const { preset, insets } = nodeShapeMetrics(node.shape);
  const [lIns, tIns, rIns, bIns] = insets.map((inset) => inset * scale);
  return xml(
    "wps:wsp",
    {},
    identity("wps:cNvPr", "Node", ids),
    xml("wps:cNvSpPr", { txBox: 1 }, xml("a:spLocks", { noChangeAspect: 0 })),
    xml(
      "wps:spPr",
      {},
      place(node),
      outline(preset),
      fill(nodeFill),
      xml("a:ln", { w: point }, fill(lineColor)),
    ),
    textBox(node.text, nodePoints(node.text, node.shape) * scale),
    textFlow("square", { lIns, tIns, rIns, bIns }),
  );
}

/** Start and length of an arrow's box on one axis; it is never flat. */
function span(from: number, to: number): [number, number] {
  const [start, length] = [Math.min(from, to), Math.abs(to - from)];
  return length < point ? [start - point / 2, point] : [start, length];
}

function connectorShape({ from, to }: DiagramArrow, ids: DrawingIds): Xml {
  const [[x, w], [y, h]] = [span(from.x, to.x), span(from.y, to.y)];
  const head = xml("a:tailEnd", { type: "triangle", w: "med", len: "med" });
  return xml(
    "wps:wsp",
    {},
    identity("wps:cNvPr", "Conn", ids),
    xml("wps:cNvSpPr", {}, xml("a:spLocks")),
    xml(
      "wps:spPr",
      {},
      place({ x, y, w, h }, { flipH: Number(to.x < from.x), flipV: Number(to.y < from.y) }),
      outline("straightConnector1"),
      xml("a:ln", { w: 1.5 * point }, fill(lineColor), head),
    ),
    textFlow("none"),
  );
}

function labelShape(label: DiagramLabel, ids: DrawingIds, scale: number): Xml {
  const noLine = xml("a:ln", { w: 0 }, xml("a:noFill"));
  return xml(
    "wps:wsp",
    {},
    identity("wps:cNvPr", "Label", ids),
    xml("wps:cNvSpPr", { txBox: 1 }, xml("a:spLocks")),
    xml("wps:spPr", {}, place(label), outline("rect"), fill("FFFFFF"), noLine),
    textBox(label.text, labelPoints * scale),
    textFlow("square", { lIns: 0, tIns: 0, rIns: 0, bIns: 0 }),
  );
}

/** Fills the holder, which is of this namespace, with the diagram's shapes. */
function inlineDrawing(layout: DiagramLayout, ids: DrawingIds, uri: string, holder: Xml): Xml {
  const { w, h } = canvasSize(layout);
  const named = identity("wp:docPr", "Diagram", ids);
  for (const node of layout.nodes) holder.push(nodeShape(node, ids, layout.scale));
  for (const arrow of layout.arrows) holder.push(connectorShape(arrow, ids));
  for (const label of layout.labels) holder.push(labelShape(label, ids, layout.scale));
  const inline = xml(
    "wp:inline",
    { distT: 0, distB: 0, distL: 0, distR: 0 },
    xml("wp:extent", { cx: w, cy: h }),
    xml("wp:effectExtent", { l: 0, t: 0, r: 0, b: 0 }),
    named,
    xml("wp:cNvGraphicFramePr"),
    xml("a:graphic", {}, xml("a:graphicData", { uri }, holder)),
  );
  return xml("w:drawing", {}, inline);
}

function emptyGroup({ w, h }: { w: number; h: number }): Xml {
  const frame = place({ x: 0, y: 0, w, h });
  frame.push(xml("a:chOff", { x: 0, y: 0 }));
  frame.push(xml("a:chExt", { cx: w, cy: h }));
  return xml("wpg:wgp", {}, xml("wpg:cNvGrpSpPr"), xml("wpg:grpSpPr", {}, frame));
}

/**
 * A run that holds the diagram as a drawing canvas, whose shapes the reader can go on editing. Word processors that
 * know no canvas would refuse the whole file; they get the same shapes as a group.
 */
export function drawingRun(layout: DiagramLayout, ids: DrawingIds): Xml {
  const canvas = inlineDrawing(layout, ids, canvasNamespace, xml("wpc:wpc"));
  const group = inlineDrawing(layout, ids, groupNamespace, emptyGroup(canvasSize(layout)));
  const choices = [xml("mc:Choice", { Requires: "wpc" }, canvas), xml("mc:Fallback", {}, group)];
  return xml("w:r", namespaces, xml("mc:AlternateContent", {}, ...choices));
}
