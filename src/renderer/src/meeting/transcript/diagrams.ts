import { type BranchBlock, type FlowBlock, isBlank, type TranscriptBlock, textsIn } from "./blocks.ts";
import { type DiagramLayout, isVertical, layoutBranch, layoutFlow, layoutJoin } from "./diagramLayout.ts";

/** "skip": the block is drawn in the diagram of another. "plain": it is no diagram. */
type DiagramSlot = { kind: "skip" | "plain" } | { kind: "diagram"; layout: DiagramLayout };

/** Which of a page's blocks are drawn together: a flow, a branch from one of its boxes, and a row that this leads into. */
export function diagramSlots(blocks: readonly TranscriptBlock[]): DiagramSlot[] {
  const flows = blocks.filter((block) => block.type === "flow");
  const textsOf = new Map(flows.map((flow) => [flow, new Set(flow.nodes.map(({ text }) => text.trim()))]));
  const holds = (flow: FlowBlock, text: string) => !isBlank(text) && textsOf.get(flow)!.has(text.trim());
  const taken = new Set<TranscriptBlock>();
  const attached = new Map<FlowBlock, { branch: BranchBlock; lower: FlowBlock | undefined }>();

  blocks.forEach((flow, index) => {
    if (flow.type !== "flow" || taken.has(flow)) return;
    const free = [...blocks.slice(index + 1), ...blocks.slice(0, index)].filter((one) => !taken.has(one));
    const branch = free.filter((one) => one.type === "branch").find(({ from }) => holds(flow, from));
    if (!branch) return;
    const [arm, ...more] = branch.arms.filter((text, slot) => !isBlank(text + (branch.labels[slot] ?? "")));
    // A flow with a branch of its own is no lower row: that branch would be drawn nowhere.
    const lower =
      arm && more.length === 0 && !isVertical(flow)
        ? free
            .filter((one) => one.type === "flow")
            .find((row) => !attached.has(row) && !isVertical(row) && holds(row, arm))
        : undefined;
    attached.set(flow, { branch, lower });
    taken.add(branch);
    if (lower) taken.add(lower);
  });

  return blocks.map((block): DiagramSlot => {
    if (taken.has(block)) return { kind: "skip" };
    if (block.type === "flow") {
      const { branch, lower } = attached.get(block) ?? {};
      const layout = branch && lower ? layoutJoin(block, branch, lower) : layoutFlow(block, branch);
      return { kind: "diagram", layout };
    }
    if (block.type === "branch" && !textsIn(block).every(isBlank))
      return { kind: "diagram", layout: layoutBranch(block) };
    return { kind: "plain" };
  });
}
