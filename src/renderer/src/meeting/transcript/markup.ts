import { decodeHTML } from "entities/decode";
import { formatScript } from "../../../../shared/boardText/index.ts";
import { type FigureBox, plainLines, type TranscriptBlock, textsIn } from "./blocks.ts";
import { type FlowEdge, flowBlocks, type MarkupFlow, type MarkupNode } from "./flowGraph.ts";
import { attribute, type MarkupTag, scanMarkup } from "./tags.ts";

/** An open element. */
interface MarkupFrame {
  tag: MarkupTag;
  /** The character data that fell directly into it. */
  text: string;
  /** Hands it, with its words or with its text as it was written, to the elements around it or to the page. */
  close(words: string, text: string): void;
}

interface OpenFlow extends MarkupFlow {
  /** The label of the last arrow since the last node, unless it names the box that it leads to. */
  gapLabel: string;
  /** An arrow that leads to the next node. */
  begun: Omit<FlowEdge, "to"> | undefined;
}

const decimal = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i;

const placeOwnWords = new Set(["p", "formula", "figure", "arm", "sup", "sub"]);
/** A paragraph or a formula inside these belongs to their words. */
const takesParagraphs = new Set(["td", "th", "node", "arrow", "arm"]);
const paragraphEnds = new Set("p formula table tr td th flow node branch arm figure".split(" "));
const cellEnds = new Set(["td", "th", "tr"]);
const boxEnds = new Set(["node", "arrow", "branch", "arm"]);
/** The elements that end an open one as they begin, for end tags are often left out. */
const endedBy = new Map([
  ["p", paragraphEnds],
  ["formula", paragraphEnds],
  ["figure", paragraphEnds],
  ["td", cellEnds],
  ["th", cellEnds],
  ["tr", new Set(["tr"])],
  ["node", boxEnds],
  ["arrow", boxEnds],
  ["arm", new Set(["arm"])],
]);
/** Elements that stand in a line. Any other that we don't know begins one and ends it. */
const inline = new Set(
  "a abbr b bdi bdo big cite code del dfn em font i img ins kbd label mark q s samp small span strike strong sub sup tt u var wbr".split(
    " ",
  ),
);
const wordy = /[\p{L}\p{N}]/u;

const clean = (data: string) =>
  decodeHTML(data)
    .trim()
    .replace(/\n\s*\n/g, "\n");
/** What a chart calls its boxes has to match, in however many lines the words were written. */
const inOneLine = (data: string) => clean(data).replace(/\s+/g, " ");
const chartWords = new Set(["node", "arrow", "arm"]);
const textBlock = (words: string): TranscriptBlock => ({ type: "text", lines: plainLines(words) });
const tokenOf = ({ id, text }: MarkupNode) => id || text;

/** The first of these attributes that is not empty. */
const attr = (tag: MarkupTag, name: string, other?: string): string =>
  attribute(tag, name) || (other && attribute(tag, other)) || "";

function integerAttr(tag: MarkupTag, name: string): number | undefined {
  const value = attribute(tag, name)?.trim();
  const isNumber = value !== undefined && (value === "" || decimal.test(value));
  return isNumber && Number.isInteger(Number(value)) ? Number(value) : undefined;
}

/** Some models write it in brackets, or in percent. */
function readBox(value: string): FigureBox | undefined {
  const decimals = value.replace(/\s?%/g, "e-2");
  const pieces = decimals.split(/[,，\s()[\]]+/).filter((piece) => decimal.test(piece));
  const numbers = pieces.map(Number).filter(Number.isFinite);
  return numbers.length < 4 ? undefined : (numbers.slice(0, 4) as FigureBox);
}

function figureBlock(tag: MarkupTag, content: string): TranscriptBlock | undefined {
  const label = content || clean(attr(tag, "label"));
  const box = readBox(attr(tag, "box", "data-box"));
  if (box) return { type: "sketch", box, label };
  // Some models write the box where the words belong. Lists and percentages may be the drawing's own.
  const misplaced = /[a-z%([]/i.test(label) ? undefined : readBox(label);
  if (misplaced) return { type: "sketch", box: misplaced, label: "" };
  return label ? textBlock(label.startsWith("图") ? label : `图：${label}`) : undefined;
}

interface MarkupPages {
  /** By their numbers, in the order in which they came up. What stands before the first article belongs to it. */
  pages: Map<number, TranscriptBlock[]>;
  /** The number of the article in which the markup ends; undefined when there is none, and all is on page 1. */
  last: number | undefined;
}

/** Words that find no place in a table or a diagram follow it as text. */
export function parsePages(markup: string): MarkupPages {
  const pages = new Map<number, TranscriptBlock[]>();
  let page: TranscriptBlock[] = [];
  let last: number | undefined;
  let loose = "";
  const frames: MarkupFrame[] = [];
  // Kept beside the frames, so that no question about them has to walk down a deep nest.
  const openCount = new Map<string, number>();
  const tables: { rows: string[][]; cells: string[] }[] = [];
  const rows: string[][] = [];
  const flows: OpenFlow[] = [];
  const branches: { arms: string[]; labels: string[] }[] = [];
  const arms: MarkupNode[][] = [];
  // Since the outermost open element began: the texts that were read, and those that stand in a block.
  const heard = new Set<string>();
  const placed = new Set<string>();

  function turnTo(number: number): void {
    page = pages.get(number) ?? (pages.size > 0 ? [] : page);
    pages.set(number, page);
    last = number;
  }

  function emit(block: TranscriptBlock | undefined): void {
    if (!block) return;
    page.push(block);
    for (const words of textsIn(block)) placed.add(words);
  }

  function emitUnplaced(): void {
    const missed = [...heard].filter((words) => !placed.has(words) && wordy.test(words));
    if (missed.length > 0) emit(textBlock(missed.join("\n")));
    heard.clear();
    placed.clear();
  }

  function flushLoose(): void {
    const words = clean(loose);
    loose = "";
    if (words) emit(textBlock(words));
  }

  function emitP(tag: MarkupTag, words: string, text: string): void {
    const formula = tag.name === "formula" || attr(tag, "data-kind", "kind").toLowerCase() === "formula";
    const around = frames.at(-1);
    if (around && takesParagraphs.has(around.tag.name)) onData(`\n${text}\n`);
    else if (words) emit(formula ? { type: "formula", text: words } : textBlock(words));
  }

  function attachRow(): void {
    const cells = rows.pop()!;
    if (cells.length > 0) tables.at(-1)?.rows.push(cells);
  }

  function emitTable(): void {
    const table = tables.pop()!;
    if (table.rows.length > 0) emit({ type: "table", rows: table.rows });
    else if (table.cells.length > 0) emit({ type: "table", rows: [table.cells] });
  }

  function openFlow(dir: string): OpenFlow {
    const flow = { dir, nodes: [], labels: [], edges: [], gapLabel: "", begun: undefined };
    flows.push(flow);
    return flow;
  }

  function attachNode(tag: MarkupTag, text: string): void {
    const node = { id: inOneLine(attr(tag, "id")), text, shape: attr(tag, "shape", "data-shape") || "rect" };
    arms.at(-1)?.push(node);
    const flow = flows.at(-1);
    if (!flow) return;
    const last = flow.nodes.at(-1);
    if (last) flow.labels.push(flow.gapLabel);
    if (flow.begun) flow.edges.push({ ...flow.begun, to: node });
    flow.nodes.push(node);
    flow.gapLabel = "";
    flow.begun = undefined;
  }

  function attachArrow(tag: MarkupTag, label: string): void {
    const flow = flows.at(-1);
    if (!flow) return;
    const from = inOneLine(attr(tag, "from")) || flow.nodes.at(-1);
    const to = inOneLine(attr(tag, "to"));
    if (from && to) {
      flow.edges.push({ from, to, label });
      return;
    }
    flow.gapLabel = label;
    // At the head of an arm it comes from the branch's box, not from the node written before.
    if (from && arms.at(-1)?.length !== 0) flow.begun = { from, label };
  }

  function attachArm(tag: MarkupTag, words: string): void {
    const nested = arms.pop()!;
    const label = inOneLine(attr(tag, "label"));
    const node = nested.find(tokenOf);
    // An id names the box only inside its flow.
    const nodeName = node && (flows.length > 0 ? tokenOf(node) : node.text || node.id);
    branches.at(-1)?.arms.push(words || inOneLine(attr(tag, "to")) || nodeName || "");
    branches.at(-1)?.labels.push(label);
    // In a branch its words are drawn, or they are a node's id.
    if (branches.length === 0) heard.add(words);
    heard.add(label);
  }

  function emitBranch(tag: MarkupTag): void {
    const branch = branches.pop()!;
    const [flow, from] = [flows.at(-1), inOneLine(attr(tag, "from"))];
    if (!branch.arms.some(Boolean)) return;
    if (!flow || !from) emit({ type: "branch", from, ...branch });
    else
      for (const [arm, to] of branch.arms.entries())
        flow.edges.push({ from, to, label: branch.labels[arm]! });
  }

  /** Begins an element and answers how it ends; nothing for one that we don't know. */
  function begin(tag: MarkupTag): MarkupFrame["close"] | undefined {
    switch (tag.name) {
      case "p":
      case "formula":
        return (words, text) => emitP(tag, words, text);
      case "figure":
        return (words) => emit(figureBlock(tag, words));
      case "table":
        tables.push({ rows: [], cells: [] });
        return emitTable;
      case "tr":
        rows.push([]);
        return attachRow;
      case "td":
      case "th":
        return (words) => (rows.at(-1) ?? tables.at(-1)?.cells)?.push(words);
      case "flow":
        openFlow(attr(tag, "dir", "data-dir"));
        return () => flowBlocks(flows.pop()!).forEach(emit);
      case "node":
        return (words) => attachNode(tag, words);
      case "arrow":
        return (words) => attachArrow(tag, words);
      case "branch":
        branches.push({ arms: [], labels: [] });
        return () => emitBranch(tag);
      case "sup":
      case "sub":
        return (words) => onData(formatScript(tag.name === "sup" ? "^" : "_", words));
      case "arm": {
        arms.push([]);
        if (flows.length > 0) return (words) => attachArm(tag, words);
        // More than its one box is a chart that goes on from there.
        const own = openFlow("");
        return (words) => {
          flows.pop();
          attachArm(tag, words);
          if (own.nodes.length > 1 || own.edges.length > 0) flowBlocks(own).forEach(emit);
        };
      }
      default:
        return undefined;
    }
  }

  function closeTop(): string {
    const { tag, text, close } = frames.pop()!;
    openCount.set(tag.name, openCount.get(tag.name)! - 1);
    const words = chartWords.has(tag.name) ? inOneLine(text) : clean(text);
    if (words && !placeOwnWords.has(tag.name)) heard.add(words);
    close(words, text);
    if (frames.length === 0) emitUnplaced();
    return tag.name;
  }

  function endBefore(name: string): void {
    for (let top = frames.at(-1); top && endedBy.get(top.tag.name)?.has(name); top = frames.at(-1))
      closeTop();
  }

  function onData(data: string): void {
    const top = frames.at(-1);
    if (top) top.text += data;
    else loose += data;
  }

  function onTag(tag: MarkupTag): void {
    const breaksLine = !inline.has(tag.name);
    if (tag.closing && openCount.get(tag.name)) {
      while (closeTop() !== tag.name);
      return;
    }
    if (tag.name === "article" && !tag.closing) {
      while (frames.length > 0) closeTop();
      flushLoose();
      turnTo(integerAttr(tag, "data-page") ?? integerAttr(tag, "page") ?? pages.size + 1);
      return;
    }
    if (!tag.closing) endBefore(tag.name);
    const close = tag.closing ? undefined : begin(tag);
    if (!close) {
      if (breaksLine) onData("\n");
      return;
    }
    if (breaksLine) flushLoose();
    frames.push({ tag, text: "", close });
    openCount.set(tag.name, (openCount.get(tag.name) ?? 0) + 1);
    if (tag.selfClosing) closeTop();
  }

  scanMarkup(markup, onTag, onData);
  while (frames.length > 0) closeTop();
  flushLoose();
  if (last === undefined) pages.set(1, page);
  return { pages, last };
}
