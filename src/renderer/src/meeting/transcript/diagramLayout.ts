// Lengths are in EMU, 914,400 to the inch, from the top left corner of a diagram.

import type { Point } from "../../document/document.ts";
import type { Bounds } from "../../document/rotatedBox.ts";
import { type BranchBlock, type FlowBlock, type FlowNode, isBlank } from "./blocks.ts";
import { labelSize, nodeSize } from "./diagramShapes.ts";
import { runsFromRight } from "./direction.ts";

export interface DiagramNode extends FlowNode, Bounds {}

export interface DiagramArrow {
  from: Point;
  /** Where its head is. */
  to: Point;
}

/** The words of an arrow. They cover no box and no other words. */
export interface DiagramLabel extends Bounds {
  text: string;
}

export interface DiagramLayout {
  nodes: DiagramNode[];
  arrows: DiagramArrow[];
  labels: DiagramLabel[];
  /** 1, or less for one that fits no paper. Its fonts shrink with it. */
  scale: number;
}

const inch = 914_400;
/** Between the boxes of a row, and of a column. */
const connGap = 731_520;
const vGap = 640_080;
const labelLift = 68_580;
const labelOffset = 91_440;
/** Around the labels between two boxes, so that an arrow's head stays in sight. */
const clearance = 109_728;
const canvasMargin = 91_440;

export const isVertical = ({ dir }: FlowBlock): boolean =>
  ["v", "vertical", "vert", "竖", "竖向"].includes(dir.trim().toLowerCase());

const largest = (lengths: number[]) => lengths.reduce((most, length) => Math.max(most, length), 0);
const smallest = (lengths: number[]) => lengths.reduce((least, length) => Math.min(least, length), Infinity);
const bottom = ({ y, h }: Bounds) => y + h;
const centre = ({ x, w }: Bounds) => x + w / 2;
const boxesOf = ({ nodes, labels }: DiagramLayout): Bounds[] => [...nodes, ...labels];

function newNode({ text, shape }: FlowNode): DiagramNode {
  const words = text.trim();
  return { text: words, shape, x: 0, y: 0, ...nodeSize(words, shape) };
}

const newLabel = (text = ""): DiagramLabel | undefined =>
  isBlank(text) ? undefined : { text: text.trim(), x: 0, y: 0, ...labelSize(text.trim()) };

/** Puts every box and point elsewhere. */
function changed(
  { nodes, arrows, labels, scale }: DiagramLayout,
  box: <Box extends Bounds>(box: Box) => Box,
  point: (point: Point) => Point,
): DiagramLayout {
  return {
    nodes: nodes.map(box),
    arrows: arrows.map(({ from, to }) => ({ from: point(from), to: point(to) })),
    labels: labels.map(box),
    scale,
  };
}

function moved(layout: DiagramLayout, dx: number, dy: number): DiagramLayout {
  const move = <Place extends Point>(place: Place): Place => ({ ...place, x: place.x + dx, y: place.y + dy });
  return changed(layout, move, move);
}

const turnedBox = <Box extends Bounds>(box: Box): Box => ({ ...box, x: box.y, y: box.x, w: box.h, h: box.w });

/** With rows for columns. */
const turned = (layout: DiagramLayout) => changed(layout, turnedBox, ({ x, y }) => ({ x: y, y: x }));

/** The first box of this text, else the last one. */
const nodeNamed = (nodes: DiagramNode[], name: string) =>
  nodes.find(({ text }) => text && text === name.trim()) ?? nodes.at(-1)!;

/** A row or a column, its boxes centred on one line, with room for the words between them. */
function placeFlow(flow: FlowBlock): DiagramLayout {
  const vertical = isVertical(flow);
  const nodes = flow.nodes.map(newNode);
  const layout: DiagramLayout = { nodes, arrows: [], labels: [], scale: 1 };
  const line = largest(nodes.map(({ w, h }) => (vertical ? w : h))) / 2;
  let end = 0;
  for (const [index, node] of nodes.entries()) {
    if (index > 0) {
      const label = newLabel(flow.labels[index - 1]);
      const words = 2 * clearance + ((vertical ? label?.h : label?.w) ?? 0);
      const start = end + Math.max(vertical ? vGap : connGap, words);
      const between = (end + start) / 2;
      const at = (along: number) => (vertical ? { x: line, y: along } : { x: along, y: line });
      layout.arrows.push({ from: at(end), to: at(start) });
      if (label && vertical)
        layout.labels.push({ ...label, x: line + labelOffset, y: between - label.h / 2 });
      else if (label)
        layout.labels.push({ ...label, x: between - label.w / 2, y: line - labelLift - label.h });
      end = start;
    }
    node.x = vertical ? line - node.w / 2 : end;
    node.y = vertical ? end : line - node.h / 2;
    end += vertical ? node.h : node.w;
  }
  return layout;
}

interface Arm {
  node: DiagramNode;
  label: DiagramLabel | undefined;
}

/**
 * A row below everything else, the first box right below its host. Each label stands on its arrow, just above the row.
 * The more arrows fan out, the flatter they run; so the row goes down until none of them crosses a neighbour's label.
 */
function hangArms(layout: DiagramLayout, host: DiagramNode, arms: Arm[]): void {
  const labels = arms.flatMap(({ label }) => label ?? []);
  const [w, h] = [largest(labels.map((label) => label.w)), largest(labels.map((label) => label.h))];
  const widest = largest([host, ...arms.map(({ node }) => node)].map((node) => node.w));
  const pitch = Math.max(widest + connGap, 2 * w);
  const drop = Math.max(
    vGap,
    2 * clearance + h,
    (2 * clearance + (arms.length * h) / 2) / (1 - w / (2 * pitch)),
  );
  const from = { x: centre(host), y: bottom(host) };
  const y = largest(boxesOf(layout).map(bottom)) + drop;
  const labelY = y - clearance - h / 2;
  for (const [index, { node, label }] of arms.entries()) {
    const to = { x: from.x + index * pitch, y };
    const onArrow = from.x + ((labelY - from.y) / (y - from.y)) * (to.x - from.x);
    layout.nodes.push({ ...node, x: to.x - node.w / 2, y });
    layout.arrows.push({ from, to });
    if (label) layout.labels.push({ ...label, x: onArrow - label.w / 2, y: labelY - label.h / 2 });
  }
}

function appendBranchArms(layout: DiagramLayout, branch: BranchBlock): DiagramLayout {
  const host = nodeNamed(layout.nodes, branch.from);
  const arms: Arm[] = [];
  for (let slot = 0; slot < Math.max(branch.arms.length, branch.labels.length); slot++) {
    const node = newNode({ text: branch.arms[slot] ?? "", shape: "rect" });
    const label = newLabel(branch.labels[slot]);
    if (node.text || label) arms.push({ node, label });
  }
  const belowHost = layout.nodes.some((node) => node.y > bottom(host));
  if (!belowHost) {
    hangArms(layout, host, arms);
    return layout;
  }
  // A column goes on below its box, so the arms stand beside it, and its own words on the other side.
  const labels = layout.labels.map((label) => ({ ...label, x: 2 * centre(host) - label.x - label.w }));
  const sideways = turned({ ...layout, labels });
  const turnedArms = arms.map(({ node, label }) => ({
    node: turnedBox(node),
    label: label && turnedBox(label),
  }));
  hangArms(sideways, turnedBox(host), turnedArms);
  return turned(sideways);
}

/** As people of its language draw it, and from the corner on, whatever stood out to the left or above. */
function finished(layout: DiagramLayout): DiagramLayout {
  const fromRight = runsFromRight(layout.nodes.map(({ text }) => text).join());
  const drawn = fromRight
    ? changed(
        layout,
        (box) => ({ ...box, x: -box.x - box.w }),
        ({ x, y }) => ({ x: -x, y }),
      )
    : layout;
  const boxes = boxesOf(drawn);
  return moved(drawn, -smallest(boxes.map(({ x }) => x)), -smallest(boxes.map(({ y }) => y)));
}

export function layoutFlow(flow: FlowBlock, branch?: BranchBlock): DiagramLayout {
  const layout = placeFlow(flow);
  return finished(branch ? appendBranchArms(layout, branch) : layout);
}

export function layoutBranch(branch: BranchBlock): DiagramLayout {
  const nodes = [{ text: branch.from, shape: "rect" }];
  return layoutFlow({ type: "flow", dir: "", nodes, labels: [] }, branch);
}

/** Two rows, shifted so that the branch's one arm goes straight down from the upper into the lower. */
export function layoutJoin(upperFlow: FlowBlock, branch: BranchBlock, lowerFlow: FlowBlock): DiagramLayout {
  const arm = branch.arms.findIndex((text) => !isBlank(text));
  const label = newLabel(branch.labels[arm]);
  const upper = placeFlow(upperFlow);
  const row = placeFlow(lowerFlow);
  const source = nodeNamed(upper.nodes, branch.from);
  const named = nodeNamed(row.nodes, branch.arms[arm] ?? "");
  const above = largest(boxesOf(upper).map(bottom));
  const drop = Math.max(vGap, (label?.h ?? 0) + 2 * clearance);
  const lower = moved(
    row,
    centre(source) - centre(named),
    above + drop - smallest(boxesOf(row).map(({ y }) => y)),
  );
  const from = { x: centre(source), y: bottom(source) };
  const to = { x: from.x, y: nodeNamed(lower.nodes, branch.arms[arm] ?? "").y };
  const beside = label && { ...label, x: from.x + labelOffset, y: above + (drop - label.h) / 2 };
  return finished({
    nodes: [...upper.nodes, ...lower.nodes],
    arrows: [...upper.arrows, ...lower.arrows, { from, to }],
    labels: [...upper.labels, ...lower.labels, ...(beside ? [beside] : [])],
    scale: 1,
  });
}

export function scaled(layout: DiagramLayout, scale: number): DiagramLayout {
  const point = ({ x, y }: Point) => ({ x: x * scale, y: y * scale });
  const box = <Box extends Bounds>(one: Box) => ({
    ...one,
    ...point(one),
    w: one.w * scale,
    h: one.h * scale,
  });
  return { ...changed(layout, box, point), scale: layout.scale * scale };
}

export function canvasSize(layout: DiagramLayout): { w: number; h: number } {
  const boxes = boxesOf(layout);
  return {
    w: Math.max(inch, largest(boxes.map(({ x, w }) => x + w)) + canvasMargin),
    h: Math.max(inch, largest(boxes.map(bottom)) + canvasMargin),
  };
}
