// Lengths are in EMU, 914,400 to the inch, from the top left corner of a diagram.

import type { Point } from "../../document/document.ts";
import type { Bounds } from "../../document/rotatedBox.ts";
import { type BranchBlock, type FlowBlock, type FlowNode, isBlank } from "./blocks.ts";

export interface DiagramNode extends FlowNode, Bounds {}

export interface DiagramEdge {
  from: Point;
  /** Where the arrow's head is. */
  to: Point;
  label: string;
}

export interface DiagramLayout {
  nodes: DiagramNode[];
  edges: DiagramEdge[];
}

interface ShapeMetrics {
  /** The word processor's name for the outline. */
  preset: string;
  w: number;
  h: number;
  /** Left, top, right and bottom. */
  insets: [number, number, number, number];
  /** A text of this length takes the smaller font. */
  smallFrom: number;
}

/** Whether a box of this text is drawn in another diagram of the page. */
type DrawnElsewhere = (text: string) => boolean;

const inch = 914_400;
const connGap = 731_520;
const vGap = 640_080;
const labelMinW = 320_040;
const labelCharacterW = 210_000;
const labelH = 274_320;
const labelLift = 68_580;
const labelOffset = 91_440;
const verticalWithin = 40_000;
const canvasMargin = 91_440;

const rect: ShapeMetrics = {
  preset: "roundRect",
  w: 1_005_840,
  h: 731_520,
  insets: [38_100, 25_400, 38_100, 25_400],
  smallFrom: 4,
};
const shapes = new Map<string, ShapeMetrics>([
  [
    "triangle",
    {
      preset: "triangle",
      w: 1_188_720,
      h: 1_097_280,
      insets: [50_800, 152_400, 50_800, 38_100],
      smallFrom: 2,
    },
  ],
  ["circle", { preset: "ellipse", w: inch, h: inch, insets: [50_800, 50_800, 50_800, 50_800], smallFrom: 3 }],
  [
    "diamond",
    { preset: "diamond", w: inch, h: inch, insets: [76_200, 76_200, 76_200, 76_200], smallFrom: 2 },
  ],
]);

export const nodeShapeMetrics = (shape: string): ShapeMetrics => shapes.get(shape) ?? rect;

export const isVertical = ({ dir }: FlowBlock): boolean =>
  ["v", "vertical", "vert", "竖", "竖向"].includes(dir.trim().toLowerCase());

const largest = (lengths: number[]) => lengths.reduce((most, length) => Math.max(most, length), 0);
const top = ({ x, y, w }: Bounds): Point => ({ x: x + w / 2, y });
const bottom = ({ x, y, w, h }: Bounds): Point => ({ x: x + w / 2, y: y + h });
const left = ({ x, y, h }: Bounds): Point => ({ x, y: y + h / 2 });
const right = ({ x, y, w, h }: Bounds): Point => ({ x: x + w, y: y + h / 2 });

function nodeAt({ text, shape }: FlowNode, x: number, y: number): DiagramNode {
  const { w, h } = nodeShapeMetrics(shape);
  return { text: text.trim(), shape, x, y, w, h };
}

/** The first box of this text, else the last one. */
const nodeNamed = (nodes: DiagramNode[], name: string) =>
  nodes.find(({ text }) => text && text === name.trim()) ?? nodes.at(-1)!;

/** A row or a column from this corner on, its boxes centred on one line. */
function placeFlow(flow: FlowBlock, x = 0, y = 0): DiagramLayout {
  const nodes = flow.nodes.map((node) => nodeAt(node, x, y));
  const vertical = isVertical(flow);
  const breadth = largest(nodes.map(({ w, h }) => (vertical ? w : h)));
  let along = 0;
  for (const node of nodes) {
    node.x += vertical ? (breadth - node.w) / 2 : along;
    node.y += vertical ? along : (breadth - node.h) / 2;
    along += vertical ? node.h + vGap : node.w + connGap;
  }
  const [exit, entry] = vertical ? [bottom, top] : [right, left];
  const edges = nodes
    .slice(1)
    .map((node, gap) => ({ from: exit(nodes[gap]!), to: entry(node), label: flow.labels[gap] ?? "" }));
  return { nodes, edges };
}

function appendBranchArms(layout: DiagramLayout, branch: BranchBlock, elsewhere: DrawnElsewhere): void {
  const host = nodeNamed(layout.nodes, branch.from);
  const y = host.y + host.h + vGap;
  let { x } = host;
  for (let slot = 0; slot < Math.max(branch.arms.length, branch.labels.length); slot++) {
    const [text, label] = [branch.arms[slot]?.trim() ?? "", branch.labels[slot] ?? ""];
    const box = text && !elsewhere(text) ? nodeAt({ text, shape: "rect" }, x, y) : undefined;
    if (!box && isBlank(label)) continue;
    if (box) layout.nodes.push(box);
    layout.edges.push({ from: bottom(host), to: top(box ?? { ...host, x, y }), label });
    x += host.w + connGap;
  }
}

export function layoutFlow(
  flow: FlowBlock,
  branch: BranchBlock | undefined,
  elsewhere: DrawnElsewhere,
): DiagramLayout {
  const layout = placeFlow(flow);
  if (branch) appendBranchArms(layout, branch, elsewhere);
  return layout;
}

export function layoutBranch(branch: BranchBlock, elsewhere: DrawnElsewhere): DiagramLayout {
  const nodes = [{ text: branch.from, shape: "rect" }];
  return layoutFlow({ type: "flow", dir: "", nodes, labels: [] }, branch, elsewhere);
}

/** Two rows, shifted so that the branch's one arm goes straight down from the upper into the lower. */
export function layoutJoin(upperFlow: FlowBlock, branch: BranchBlock, lowerFlow: FlowBlock): DiagramLayout {
  const arm = branch.arms.findIndex((text) => !isBlank(text));
  const source = ({ nodes }: DiagramLayout) => bottom(nodeNamed(nodes, branch.from));
  const target = ({ nodes }: DiagramLayout) => top(nodeNamed(nodes, branch.arms[arm] ?? ""));
  const shift = target(placeFlow(lowerFlow)).x - source(placeFlow(upperFlow)).x;
  const upper = placeFlow(upperFlow, Math.max(0, shift));
  const lower = placeFlow(lowerFlow, Math.max(0, -shift), largest(upper.nodes.map(({ h }) => h)) + vGap);
  const join = { from: source(upper), to: target(lower), label: branch.labels[arm] ?? "" };
  return { nodes: [...upper.nodes, ...lower.nodes], edges: [...upper.edges, ...lower.edges, join] };
}

export const labelled = ({ edges }: DiagramLayout): DiagramEdge[] =>
  edges.filter(({ label }) => !isBlank(label));

/** Beside an arrow that goes down, above any other. */
export function labelBox({ from, to, label }: DiagramEdge): Bounds {
  const [w, h] = [Math.max(labelMinW, labelCharacterW * label.trim().length), labelH];
  return Math.abs(from.x - to.x) <= verticalWithin
    ? { x: Math.max(from.x, to.x) + labelOffset, y: (from.y + to.y - h) / 2, w, h }
    : { x: (from.x + to.x - w) / 2, y: Math.min(from.y, to.y) - labelLift - h, w, h };
}

export function canvasSize(layout: DiagramLayout): { w: number; h: number } {
  const boxes = [...layout.nodes, ...labelled(layout).map(labelBox)];
  return {
    w: Math.max(inch, largest(boxes.map(({ x, w }) => x + w)) + canvasMargin),
    h: Math.max(inch, largest(boxes.map(({ y, h }) => y + h)) + canvasMargin),
  };
}
