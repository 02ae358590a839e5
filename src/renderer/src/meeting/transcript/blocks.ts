import { asList, asText, isRecord } from "../../../../shared/json.ts";
import type { Bounds } from "../../document/rotatedBox.ts";

/** What was read of one page: the JSON of `{ blocks }`, or plain lines where the reply had no markup, or nothing. */
export type TranscriptPageBody = string;

export interface FlowNode {
  text: string;
  /** As the reply wrote it. */
  shape: string;
}

/** A chain of boxes; `labels[i]` stands on the arrow that leaves `nodes[i]`. */
export interface FlowBlock {
  type: "flow";
  dir: string;
  nodes: FlowNode[];
  labels: string[];
}

/** Arrows from one box to each arm; `labels[i]` belongs to `arms[i]`. */
export interface BranchBlock {
  type: "branch";
  from: string;
  arms: string[];
  labels: string[];
}

/** An area of the page's picture: x, y, width and height as the reply gave them. */
export type FigureBox = [number, number, number, number];

export type TranscriptBlock =
  | { type: "text"; lines: string[] }
  | { type: "formula"; text: string }
  | { type: "table"; rows: string[][] }
  | FlowBlock
  | BranchBlock
  | { type: "sketch"; box: FigureBox; label: string };

export const isBlank = (text: string): boolean => text.trim() === "";

export const linesOf = (text: string): string[] => text.split(/\r\n|\r|\n/);

export const plainLines = (text: string): string[] =>
  linesOf(text)
    .map((line) => line.trim())
    .filter(Boolean);

export function textsIn(block: TranscriptBlock): string[] {
  switch (block.type) {
    case "text":
      return block.lines;
    case "formula":
      return [block.text];
    case "table":
      return block.rows.flat();
    case "flow":
      return [...block.nodes.map(({ text }) => text), ...block.labels];
    case "branch":
      return [block.from, ...block.arms, ...block.labels];
    case "sketch":
      return [block.label];
  }
}

const isText = (value: unknown): value is string => typeof value === "string";
const textsOf = (value: unknown) => asList(value).filter(isText);
const asNumber = (value: unknown) =>
  isText(value) || typeof value === "number" ? Number(value) : Number.NaN;

function asBlock(item: Record<string, unknown>): TranscriptBlock | undefined {
  const text = asText(item.text);
  const labels = textsOf(item.labels);
  switch (asText(item.type).toLowerCase()) {
    case "table": {
      const rows = asList(item.rows).filter(Array.isArray);
      return rows.length > 0 ? { type: "table", rows: rows.map((row) => row.map(asText)) } : undefined;
    }
    case "flow": {
      const nodes = asList(item.nodes)
        .filter(isRecord)
        .map((node) => ({ text: asText(node.text), shape: asText(node.shape) || "rect" }));
      return nodes.length > 0 ? { type: "flow", dir: asText(item.dir), nodes, labels } : undefined;
    }
    case "branch": {
      const arms = textsOf(item.arms);
      return arms.length > 0 ? { type: "branch", from: asText(item.from), arms, labels } : undefined;
    }
    case "formula":
      return isBlank(text) ? undefined : { type: "formula", text };
    case "sketch": {
      const box = asList(item.box).slice(0, 4).map(asNumber).filter(Number.isFinite);
      const label = textsOf([item.label, item.caption, item.text])[0] ?? "";
      return box.length === 4 ? { type: "sketch", box: box as FigureBox, label } : undefined;
    }
    default: {
      const lines = textsOf(item.lines);
      if (lines.length > 0) return { type: "text", lines };
      return isBlank(text) ? undefined : { type: "text", lines: [text] };
    }
  }
}

/** None for plain lines. These come straight from the chat page and may look like JSON, so nothing is taken on trust. */
export function readBlocks(body: TranscriptPageBody): TranscriptBlock[] {
  let items: unknown;
  try {
    items = JSON.parse(body.slice(body.indexOf("{"), body.lastIndexOf("}") + 1)).blocks;
  } catch {
    return [];
  }
  return asList(items)
    .filter(isRecord)
    .flatMap((item) => asBlock(item) ?? []);
}

export function readSketchBoxes(body: TranscriptPageBody): Bounds[] {
  return readBlocks(body).flatMap((block) => {
    if (block.type !== "sketch") return [];
    const [x, y, w, h] = block.box;
    return { x, y, w, h };
  });
}
