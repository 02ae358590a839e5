import { type FlowBlock, type FlowNode, isBlank, type TranscriptBlock } from "./blocks.ts";

export interface MarkupNode extends FlowNode {
  id: string;
}

/** Each end is the id of a node or its text. */
export interface FlowEdge {
  from: string;
  to: string;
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

function resolveLinks({ nodes, edges }: MarkupFlow): Vertex[] {
  const vertices = nodes.map(
    ({ text, shape }): Vertex => ({ node: { text, shape }, out: new Map(), entered: false }),
  );
  const named = new Map<string, Vertex>();
  for (const key of ["id", "text"] as const) {
    nodes.forEach((node, index) => {
      if (node[key] && !named.has(node[key])) named.set(node[key], vertices[index]!);
    });
  }
  for (const edge of edges) {
    const [from, to] = [named.get(edge.from), named.get(edge.to)];
    if (!from || !to || from === to || from.out.has(to)) continue;
    from.out.set(to, edge.label);
    to.entered = true;
  }
  return vertices;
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
export function flowBlocks(flow: MarkupFlow): TranscriptBlock[] {
  const { dir, labels } = flow;
  const vertices = resolveLinks(flow);
  if (vertices.length === 0) return [];
  const roots = vertices.filter(({ entered }) => !entered);
  if (roots.length === vertices.length)
    return [{ type: "flow", dir, nodes: vertices.map(({ node }) => node), labels }];

  const blocks: TranscriptBlock[] = [];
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
