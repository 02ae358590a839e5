import { expect, test } from "vitest";
import type { TranscriptBlock } from "./blocks.ts";
import { canvasSize, labelBox } from "./diagramLayout.ts";
import { diagramSlots } from "./diagrams.ts";

const flow = (texts: string, dir = "", shapes: string[] = []): TranscriptBlock => ({
  type: "flow",
  dir,
  nodes: [...texts].map((text, index) => ({ text, shape: shapes[index] ?? "rect" })),
  labels: [],
});
const branch = (from: string, arms: string, ...labels: string[]): TranscriptBlock => ({
  type: "branch",
  from,
  arms: [...arms],
  labels,
});

function layoutOf(...blocks: TranscriptBlock[]) {
  const [slot] = diagramSlots(blocks);
  if (slot?.kind !== "diagram") throw new Error("No diagram");
  return slot.layout;
}

// A diagram is given as the texts of its boxes and the number of its arrows.
test.each<[string, TranscriptBlock[], string[]]>([
  ["a branch joins its flow", [flow("AB"), branch(" B ", "CD")], ["ABCD 3", "skip"]],
  ["also from before it", [branch("A", "C"), flow("AB")], ["skip", "ABC 2"]],
  ["a second one stands alone", [flow("AB"), branch("A", "C"), branch("B", "D")], ["ABC 2", "skip", "BD 1"]],
  ["one arm leads into a lower row", [flow("AB"), branch("B", "D"), flow("CD")], ["ABCD 3", "skip", "skip"]],
  ["two arms do not", [flow("AB"), branch("B", "DE"), flow("CD")], ["ABE 2", "skip", "CD 1"]],
  [
    "nor one from a column",
    [flow("AB", " 竖 "), branch("B", "D", "go"), flow("CD")],
    ["AB 2", "skip", "CD 1"],
  ],
  [
    "a flow with a branch is no lower row",
    [flow("AB"), branch("A", "XY"), flow("CD"), branch("D", "B", "back")],
    ["ABXY 3", "skip", "CD 2", "skip"],
  ],
  ["a branch of nothing is no diagram", [branch("", " "), branch("", " ", "go")], ["plain", " 1"]],
])("%s", (_name, blocks, drawn) => {
  const told = diagramSlots(blocks).map((slot) =>
    slot.kind === "diagram"
      ? `${slot.layout.nodes.map(({ text }) => text).join("")} ${slot.layout.edges.length}`
      : slot.kind,
  );
  expect(told).toEqual(drawn);
});

test("an arm with only a label keeps the branch from joining two rows, where it would be drawn nowhere", () => {
  const { edges } = layoutOf(flow("AB"), branch("B", "C ", "yes", "no"), flow("CD"));
  expect(edges.map(({ label }) => label)).toEqual(["", "yes", "no"]);
});

test("boxes are centred on one line, and the canvas holds them with their labels", () => {
  expect(canvasSize(layoutOf(flow("ABC")))).toEqual({ w: 5 * 914_400, h: 914_400 });
  const row = layoutOf(flow("AB", "", ["triangle", "constructor"]));
  expect(row.edges).toEqual([
    { from: { x: 1_188_720, y: 548_640 }, to: { x: 1_920_240, y: 548_640 }, label: "" },
  ]);
  expect(labelBox({ ...row.edges[0]!, label: "yes" })).toEqual({
    x: 1_239_480,
    y: 205_740,
    w: 630_000,
    h: 274_320,
  });
  const column = layoutOf(flow("AB", "V", ["circle"]), branch("B", "C", "a long label"));
  expect(column.nodes.map(({ x, y }) => [x, y])).toEqual([
    [45_720, 0],
    [0, 1_554_480],
    [0, 2_926_080],
  ]);
  expect(canvasSize(column)).toEqual({ w: 502_920 + 91_440 + 12 * 210_000 + 91_440, h: 3_749_040 });
});

test.each([
  ["A", "E"],
  ["B", "C"],
])("the join from %s to %s goes straight down, and no row leaves the canvas", (from, to) => {
  const { nodes, edges } = layoutOf(flow("AB"), branch(from, ` ${to}`, "", "go"), flow("CDE"));
  const centre = (name: string) => nodes.find(({ text }) => text === name)!.x + 502_920;
  expect(edges.at(-1)).toEqual({
    from: { x: centre(to), y: 731_520 },
    to: { x: centre(from), y: 1_371_600 },
    label: "go",
  });
  expect(Math.min(...nodes.map(({ x }) => x))).toBe(0);
});
