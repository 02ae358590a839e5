import { type BranchBlock, type FlowBlock, type FlowNode, isBlank, type TranscriptBlock } from "./blocks.ts";

export interface MarkupNode extends FlowNode {
  id: string;
}

/** A node of the flow, or what the markup calls one: an id or a text, which several may share. */
type FlowEnd = MarkupNode | string;

interface FlowEdge<End = FlowEnd> {
  from: End;
  to: End;
  label: string;
}

/** A flow element as it was written. */
export interface MarkupFlow {
  dir: string;
  nodes: MarkupNode[];
  /** One for each gap between two nodes. */
  labels: string[];
  edges: FlowEdge[];
}

interface Vertex {
  node: FlowNode;
  /** The labels of the links that leave it, by their targets. */
  out: Map<Vertex, string>;
  entered: boolean;
}

/** The linked vertices, and how to find the one that an end of a link stands for. */
function resolveLinks({ nodes, edges }: MarkupFlow) {
  const vertices = new Map<FlowEnd, Vertex>();
  for (const node of nodes) {
    const { text, shape } = node;
    vertices.set(node, { node: { text, shape }, out: new Map(), entered: false });
  }
  const linked = [...vertices.values()];
  for (const key of ["id", "text"] as const) {
    for (const node of nodes)
      if (node[key] && !vertices.has(node[key])) vertices.set(node[key], vertices.get(node)!);
  }
  const vertexOf = (end: FlowEnd) => vertices.get(end);
  for (const edge of edges) {
    const [from, to] = [vertexOf(edge.from), vertexOf(edge.to)];
    if (!from || !to || from === to || from.out.has(to)) continue;
    from.out.set(to, edge.label);
    to.entered = true;
  }
  return { vertices: linked, vertexOf };
}

/** Walks on while there is one way to a vertex that is still free, and takes what it passes. */
function chain(dir: string, start: Vertex, taken: Set<Vertex>): FlowBlock {
  const block: FlowBlock = { type: "flow", dir, nodes: [], labels: [] };
  for (let vertex = start; ; ) {
    taken.add(vertex);
    block.nodes.push(vertex.node);
    const [link] = vertex.out;
    if (!link || vertex.out.size > 1 || taken.has(link[0])) return block;
    block.labels.push(link[1]);
    vertex = link[0];
  }
}

/** The document draws only chains and forks, so linked boxes are taken apart into those. */
function chainsAndForks({ dir, labels }: MarkupFlow, vertices: Vertex[]): (FlowBlock | BranchBlock)[] {
  if (vertices.length === 0) return [];
  const roots = vertices.filter(({ entered }) => !entered);
  if (roots.length === vertices.length)
    return [{ type: "flow", dir, nodes: vertices.map(({ node }) => node), labels }];

  const blocks: (FlowBlock | BranchBlock)[] = [];
  const taken = new Set<Vertex>();
  for (const fork of vertices) {
    if (taken.has(fork) || fork.out.size < 2) continue;
    const targets = [...fork.out.keys()];
    const arms = targets.map(({ node }) => node.text);
    if (!arms.every(isBlank))
      blocks.push({ type: "branch", from: fork.node.text, arms, labels: [...fork.out.values()] });
    for (const vertex of [fork, ...targets]) taken.add(vertex);
  }
  for (const start of [...roots, ...vertices]) if (!taken.has(start)) blocks.push(chain(dir, start, taken));
  return blocks;
}

const linkKey = ({ from, to, label }: FlowEdge<string>) => JSON.stringify([from, to, label]);

const linksOf = (block: FlowBlock | BranchBlock): FlowEdge<string>[] =>
  block.labels.map((label, index) =>
    block.type === "branch"
      ? { from: block.from, to: block.arms[index]!, label }
      : { from: block.nodes[index]!.text, to: block.nodes[index + 1]!.text, label },
  );

/**
 * A link that no chain or fork shows becomes an arm of a branch when words would go with it: its label, or an end
 * that is no box of this flow.
 */
export function flowBlocks(flow: MarkupFlow): TranscriptBlock[] {
  const { vertices, vertexOf } = resolveLinks(flow);
  const blocks = chainsAndForks(flow, vertices);
  const shown = new Set(blocks.flatMap(linksOf).map(linkKey));
  const forks = new Map(blocks.filter((block) => block.type === "branch").map((fork) => [fork.from, fork]));
  const textOf = (end: FlowEnd) => (typeof end === "string" ? (vertexOf(end)?.node.text ?? end) : end.text);
  for (const { from, to, label } of flow.edges) {
    const link = { from: textOf(from), to: textOf(to), label };
    const hasWords = label || [from, to].some((end) => end && !vertexOf(end));
    if (!hasWords || shown.has(linkKey(link))) continue;
    shown.add(linkKey(link));
    const fork = forks.get(link.from) ?? { type: "branch", from: link.from, arms: [], labels: [] };
    if (fork.arms.length === 0) blocks.push(fork);
    forks.set(link.from, fork);
    fork.arms.push(link.to);
    fork.labels.push(label);
  }
  return blocks;
}
