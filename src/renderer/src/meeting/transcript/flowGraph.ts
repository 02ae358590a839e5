import type { BranchBlock, FlowBlock, FlowNode } from "./blocks.ts";

export interface MarkupNode extends FlowNode {
  id: string;
}

/** A node of the flow, or what the markup calls one: an id or a text, which several may share. */
type FlowEnd = MarkupNode | string;

export interface FlowEdge {
  from: FlowEnd;
  to: FlowEnd;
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
  /** The words on the links that leave it, by their targets. */
  out: Map<Vertex, Set<string>>;
  entered: boolean;
}

/** The boxes with their links. An end that names none of the nodes is a box too. */
function linkedVertices({ nodes, labels, edges }: MarkupFlow): Vertex[] {
  const vertices: Vertex[] = [];
  const named = new Map<FlowEnd, Vertex>();
  function vertexOf(end: FlowEnd): Vertex {
    const known = named.get(end);
    if (known) return known;
    const { text, shape } = typeof end === "string" ? { text: end, shape: "rect" } : end;
    const vertex: Vertex = { node: { text, shape }, out: new Map(), entered: false };
    vertices.push(vertex);
    if (end) named.set(end, vertex);
    return vertex;
  }
  nodes.forEach(vertexOf);
  for (const key of ["id", "text"] as const) {
    for (const node of nodes) if (node[key] && !named.has(node[key])) named.set(node[key], vertexOf(node));
  }

  const isLink = ({ from, to }: FlowEdge) =>
    named.has(from) && named.has(to) && named.get(from) !== named.get(to);
  // Without a link between them the nodes are a chain as they stand.
  const gaps = edges.some(isLink)
    ? []
    : labels.map((label, gap) => ({ from: nodes[gap]!, to: nodes[gap + 1]!, label }));
  for (const { from, to, label } of [...gaps, ...edges]) {
    if (!to && !label) continue;
    const [source, target] = [vertexOf(from), vertexOf(to)];
    const words = source.out.get(target) ?? new Set();
    source.out.set(target, label ? words.add(label) : words);
    target.entered = true;
  }
  return vertices;
}

const linksOf = ({ out }: Vertex) =>
  [...out].flatMap(([to, words]) => [...(words.size > 0 ? words : [""])].map((label) => ({ to, label })));

/**
 * The document draws only chains and forks, so linked boxes are taken apart into those. Each link is in one of them; a
 * box that several links lead to is in several.
 */
export function flowBlocks(flow: MarkupFlow): (FlowBlock | BranchBlock)[] {
  const vertices = linkedVertices(flow);
  const roots = vertices.filter(({ entered }) => !entered);
  const arms = vertices.flatMap(({ out }) => (out.size > 1 ? [...out.keys()] : []));
  const left = new Set(vertices);

  return [...roots, ...arms, ...vertices].flatMap((start) => {
    if (!left.has(start)) return [];
    const chain: FlowBlock = { type: "flow", dir: flow.dir, nodes: [start.node], labels: [] };
    for (let end = start; left.delete(end); ) {
      const links = linksOf(end);
      if (links.length > 1) {
        const branch: BranchBlock = {
          type: "branch",
          from: end.node.text,
          arms: links.map(({ to }) => to.node.text),
          labels: links.map(({ label }) => label),
        };
        return end === start ? [branch] : [chain, branch];
      }
      for (const { to, label } of links) {
        chain.nodes.push(to.node);
        chain.labels.push(label);
        end = to;
      }
    }
    return chain.nodes.length > 1 || !start.entered ? [chain] : [];
  });
}
