import { expect, test } from "vitest";
import { seededNumbers } from "../../../../../test/support/seeded.ts";
import type { Point } from "../../document/document.ts";
import type { Bounds } from "../../document/rotatedBox.ts";
import { type BranchBlock, type FlowBlock, readBlocks, type TranscriptBlock } from "./blocks.ts";
import { canvasSize, type DiagramArrow } from "./diagramLayout.ts";
import { diagramSlots } from "./diagrams.ts";
import { pageBodies } from "./reply.ts";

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

const overlap = (a: Bounds, b: Bounds) =>
  a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h;

/** In a hundred steps. */
const crosses = ({ from, to }: DiagramArrow, { x, y, w, h }: Bounds) =>
  Array.from({ length: 101 }, (_, step) => step / 100).some((part) => {
    const at = { x: from.x + part * (to.x - from.x), y: from.y + part * (to.y - from.y) };
    return at.x > x && at.x < x + w && at.y > y && at.y < y + h;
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
  ["two arms do not", [flow("AB"), branch("B", "DE"), flow("CD")], ["ABDE 3", "skip", "CD 1"]],
  [
    "nor one from a column",
    [flow("AB", " 竖 "), branch("B", "D", "go"), flow("CD")],
    ["ABD 2", "skip", "CD 1"],
  ],
  [
    "a flow with a branch is no lower row",
    [flow("AB"), branch("A", "XY"), flow("CD"), branch("D", "B", "back")],
    ["ABXY 3", "skip", "CDB 2", "skip"],
  ],
  ["a branch of nothing is no diagram", [branch("", " "), branch("", " ", "go")], ["plain", " 1"]],
])("%s", (_name, blocks, drawn) => {
  const told = diagramSlots(blocks).map((slot) =>
    slot.kind === "diagram"
      ? `${slot.layout.nodes.map(({ text }) => text).join("")} ${slot.layout.arrows.length}`
      : slot.kind,
  );
  expect(told).toEqual(drawn);
});

const box = (name: string) => `<node>${name}</node>`;
const chain = (...names: string[]) => `<flow>${names.map(box).join("<arrow></arrow>")}</flow>`;
const ways = (from: string, ...to: string[]) =>
  `<branch from="${from}">${to.map((name) => `<arm label="if">${name}</arm>`).join("")}</branch>`;

test.each<[string, string, string]>([
  [
    "a decision whose ways go on, one of them back",
    chain("Draft", "Review", "OK?") + ways("OK?", "Publish", "Fix") + chain("Fix", "Review"),
    "Draft>Review Review>OK? OK?>Publish OK?>Fix Fix>Review",
  ],
  [
    "ways that meet again",
    chain("Known?") + ways("Known?", "Old", "New") + chain("Old", "Advice", "End") + ways("New", "Advice"),
    "Known?>Old Known?>New Old>Advice Advice>End New>Advice",
  ],
  [
    "several starts",
    chain("Mail", "Inbox", "Ticket") + ways("Phone", "Inbox") + ways("Shop", "Inbox"),
    "Mail>Inbox Inbox>Ticket Phone>Inbox Shop>Inbox",
  ],
  [
    "all in one flow, with its ways beside the boxes",
    `<flow>${["Ask", "Boss?", "Buy", "Stop", "Pay"].map(box).join("")}${ways("Ask", "Boss?")}${ways("Boss?", "Buy", "Stop")}${ways("Buy", "Pay")}${ways("Pay", "Ask")}</flow>`,
    "Ask>Boss? Boss?>Buy Boss?>Stop Buy>Pay Pay>Ask",
  ],
  [
    "chains inside the ways out of a box",
    "<branch from='OK?'><arm label=yes><node id=1>Go</node><arrow/><node id=2>Tell</node></arm><arm><node id=3>Fix</node></arm></branch>",
    "OK?>Go Go>Tell OK?>Fix",
  ],
  [
    "arrows that name one of their ends",
    "<flow><node>OK?</node><arrow to=Fix>no</arrow><arrow>yes</arrow><node>Go</node><arrow from='OK?'>later</arrow><node>Wait</node><node>Fix</node></flow>",
    "OK?>Fix OK?>Go OK?>Wait",
  ],
  [
    "arrows by the ids of their boxes",
    "<flow><node id=s>R&amp;D</node><node id=a>Plan</node><node id=b>Test<br>it</node><arrow from='R&amp;D' to=a></arrow><arrow from=s to=b></arrow><arrow from=a to=Ship></arrow><arrow from='Test it' to=Ship></arrow></flow>",
    "R&D>Plan R&D>Test_it Plan>Ship Test_it>Ship",
  ],
])("every arrow of a chart leads from its box to its box: %s", (_name, markup, links) => {
  const blocks = readBlocks(pageBodies(`[[start]]${markup}[[end]]`, 1)[0]!.body);
  const drawn = diagramSlots(blocks).flatMap((slot) => {
    if (slot.kind !== "diagram") return [];
    const { nodes, arrows } = slot.layout;
    const boxAt = ({ x, y }: Point) =>
      nodes.find((one) => x >= one.x && x <= one.x + one.w && y >= one.y && y <= one.y + one.h)?.text;
    return arrows.map(({ from, to }) => `${boxAt(from)}>${boxAt(to)}`.replace(" ", "_"));
  });
  expect(drawn.sort()).toEqual(links.split(" ").sort());
});

test("an arm with only a label keeps the branch from joining two rows, where it would be drawn nowhere", () => {
  const { labels } = layoutOf(flow("AB"), branch("B", "C ", "yes", "no"), flow("CD"));
  expect(labels.map(({ text }) => text)).toEqual(["yes", "no"]);
});

test("boxes are centred on one line, and grow only for words that they don't hold", () => {
  expect(canvasSize(layoutOf(flow("ABC")))).toEqual({ w: 5 * 914_400, h: 914_400 });
  const row = layoutOf(flow("AB", "", ["triangle", "constructor"]));
  expect(row.arrows).toEqual([{ from: { x: 1_188_720, y: 548_640 }, to: { x: 1_920_240, y: 548_640 } }]);
  const column = layoutOf(flow("AB", "V", ["circle"]), branch("B", "C"));
  expect(column.nodes.map(({ x, y }) => [x, y])).toEqual([
    [45_720, 0],
    [0, 1_554_480],
    [0, 2_926_080],
  ]);
  const inches = (text: string) => {
    const nodes = [{ text, shape: "diamond" }];
    const { w, h } = layoutOf({ type: "flow", dir: "", nodes, labels: [] }).nodes[0]!;
    return [w / 914_400, h / 914_400];
  };
  expect([inches("会议"), inches("Approved?")]).toEqual([
    [1, 1],
    [2, 1],
  ]);
});

test.each([
  ["A", "E"],
  ["B", "C"],
])("the join from %s to %s goes straight down, and no row leaves the canvas", (from, to) => {
  const { nodes, arrows } = layoutOf(flow("AB"), branch(from, ` ${to}`, "", "go"), flow("CDE"));
  const centre = (name: string) => nodes.find(({ text }) => text === name)!.x + 502_920;
  expect(arrows.at(-1)).toEqual({
    from: { x: centre(to), y: 731_520 },
    to: { x: centre(from), y: 1_371_600 },
  });
  expect(Math.min(...nodes.map(({ x }) => x))).toBe(0);
});

test("Arabic chains run from the right", () => {
  const [first, second] = layoutOf(flow("بج")).nodes;
  expect(first!.x).toBeGreaterThan(second!.x);
});

test("nothing covers a box or a label, whatever is drawn together", () => {
  const { below, pick } = seededNumbers(15);
  const words = [
    "",
    "yes",
    "是",
    "not before everybody has answered",
    "部分通过以后再重新讨论全部内容",
    "نعم",
  ];
  const shapes = ["rect", "circle", "triangle", "diamond"];
  const some = <Item>(make: () => Item) => Array.from({ length: 1 + below(5) }, make);
  const randomFlow = (): FlowBlock => {
    const nodes = some(() => ({ text: `${below(6)}${pick(words)}`, shape: pick(shapes)! }));
    return { type: "flow", dir: pick(["", "v"])!, nodes, labels: nodes.map(() => pick(words)!) };
  };
  for (let round = 0; round < 2000; round++) {
    const flows = some(randomFlow);
    const { nodes } = pick(flows)!;
    const arms = some(() => pick([`${below(6)}`, pick(flows)!.nodes[0]!.text])!);
    const fork: BranchBlock = {
      type: "branch",
      from: pick(nodes)!.text,
      arms,
      labels: arms.map(() => pick(words)!),
    };
    for (const slot of diagramSlots([...flows, fork])) {
      if (slot.kind !== "diagram") continue;
      const { w, h } = canvasSize(slot.layout);
      const boxes = [...slot.layout.nodes, ...slot.layout.labels];
      const wrong = boxes.filter(
        (one, index) =>
          one.x < 0 ||
          one.y < 0 ||
          one.x + one.w > w ||
          one.y + one.h > h ||
          boxes.slice(0, index).some((other) => overlap(one, other)),
      );
      // Each label stands on its own arrow or beside it.
      const crossed = slot.layout.labels.filter(
        (label) => slot.layout.arrows.filter((arrow) => crosses(arrow, label)).length > 1,
      );
      expect(crossed, JSON.stringify([flows, fork])).toEqual([]);
      expect(wrong, JSON.stringify([flows, fork])).toEqual([]);
    }
  }
});
