import { describe, expect, test } from "vitest";
import { seededNumbers } from "../../../../../test/support/seeded.ts";
import { readBlocks, readSketchBoxes, type TranscriptBlock, textsIn } from "./blocks.ts";
import { pageBodies, splitPlainPages } from "./reply.ts";

const marked = (markup: string) => `Here you are:\r\n[[start]]\r\n${markup}\r\n[[end]]`;
const pagesOf = (reply: string, count: number) =>
  pageBodies(reply, count).map(({ body }) => readBlocks(body));
const blocksOf = (markup: string) => pagesOf(marked(markup), 1)[0]!;

const text = (...lines: string[]): TranscriptBlock => ({ type: "text", lines });
const table = (...rows: string[][]): TranscriptBlock => ({ type: "table", rows });
const flow = (texts: string, ...labels: string[]): TranscriptBlock => ({
  type: "flow",
  dir: "",
  nodes: [...texts].map((one) => ({ text: one.trim(), shape: "rect" })),
  labels,
});
const branch = (from: string, arms: string, ...labels: string[]): TranscriptBlock => ({
  type: "branch",
  from,
  arms: [...arms],
  labels,
});
const nodes = (texts: string) => [...texts].map((one) => `<node>${one}</node>`).join("");

describe("the marked part of a reply", () => {
  /** The words of each of three pages, and whether it came whole. */
  const told = (reply: string, earlier = 0) =>
    pageBodies(reply, 3, earlier).map(({ body, whole }) => [
      readBlocks(body).flatMap(textsIn).join(""),
      whole,
    ]);

  test.each([
    ["before the echo of our prompt", `${marked("<p>a</p>")}\n[[start]]\n[[end]]`],
    ["after an older answer", marked("<p>old</p>") + marked("<p>a</p>")],
    ["in a code block", marked("```html\n<p>a</p>\n  ```")],
    ["escaped", marked("&LT;p&gt;a&lt;/p&gt;")],
    ["escaped twice", marked("&amp;lt;p&amp;gt;a&amp;lt;/p&amp;gt;")],
    ["without tags", marked("a")],
    ["even if the model forgot the marks", "<p>a</p>"],
    ["before a remark that quotes the marks", `${marked("<p>a</p>")}\nAll is between [[start]] and [[end]].`],
    ["without tags before one", `${marked("a")}\nAll is between [[start]] and [[end]].`],
    ["in one line with one", "[[start]] <p>a</p> [[end]] All is between [[start]] and [[end]]."],
    ["before one that quotes the first", `${marked("<p>a</p>")}\nThe first line is [[start]].`],
    ["before one that quotes the last", `${marked("<p>a</p>")}\nThe last line is [[end]].`],
    ["after a remark that quotes them", `Between [[start]] and [[end]]:\n${marked("<p>a</p>")}`],
  ])("is found %s", (_name, reply) => expect(pagesOf(reply, 2)).toEqual([[text("a")], []]));

  test.each(["", "[[start]]\n[[end]]", marked("<table></table>")])("%j says nothing", (reply) =>
    expect(pageBodies(reply, 1)).toEqual([{ body: "", whole: true }]),
  );

  test("is that of all pages, where each has marks of its own", () => {
    const page = (number: number, words: string) =>
      marked(`<article data-page="${number}"><p>${words}</p></article>`);
    const all = [
      ["a", true],
      ["b", true],
      ["c", true],
    ];
    const reply = `${page(1, "a")}${page(3, "c")}${page(2, "b")}`;
    expect(told(`${reply}\nEach is between [[start]] and [[end]].`)).toEqual(all);
    expect(told(`${page(1, "draft")}${page(2, "draft")}${reply}`)).toEqual(all);
    // A short one often stands in one line.
    const short = '[[start]]<article data-page="3"><p>c</p></article>[[end]]';
    expect(told(`${page(1, "a")}${page(2, "b")}${short}`)).toEqual(all);
    expect(told(`${page(1, "a")}${page(1, "a")}${page(2, "b")}${page(2, "b")}${page(3, "c")}`)).toEqual(all);
    // An earlier message is answered once more, and then the reply breaks off.
    const old = Array.from({ length: 10 }, (_, index) => page(index + 1, "old")).join("");
    const brokenOff = (first: number) =>
      `${old}${page(first, "a")}[[start]]\n<article data-page="${first + 1}"><p>b`;
    for (const first of [1, 11])
      expect(told(brokenOff(first), 10)).toEqual([
        ["a", true],
        ["b…", false],
        ["", false],
      ]);
  });

  test("is no more than what came, where a reply broke off", () => {
    const first = "[[start]]<article data-page=1><p>a</p></article>";
    expect(told(`${marked("")}${first}`)).toEqual([
      ["a", true],
      ["", false],
      ["", false],
    ]);
    expect(told(`${first}<article data-page=2><p>b</p><p>c</p`)).toEqual([
      ["a", true],
      ["bc…", false],
      ["", false],
    ]);
    expect(told("[[start]]<p>a</p><table><tr><td>b")).toEqual([
      ["ab…", false],
      ["", false],
      ["", false],
    ]);
    expect(told(marked(first))).toEqual([
      ["a", true],
      ["", false],
      ["", false],
    ]);
  });
});

test.each<[string, string[]]>([
  ['<article data-page="3">c</article><ARTICLE PAGE=" 1.0 ">a</article>', ["a", "", "c"]],
  ["<article>a</article>b<article data-page=x>c</article>", ["ab", "c", ""]],
  ["<article data-page=2>a<article data-page=1>b<article data-page=2>c", ["b", "ac", ""]],
  ["<article data-page=1><td><p>a<article data-page=2><p>b", ["a", "b", ""]],
  ["<article data-page=5>a</article>", ["a", "", ""]],
  ["x<article data-page=5>a</article>", ["xa", "", ""]],
  ["x<article data-page=2>a</article>", ["", "xa", ""]],
  // Counted on from four pictures before, and in a way that nobody knows.
  ["<article data-page=7>c</article><article data-page=5>a</article>", ["a", "", "c"]],
  ["<article data-page=0>a<article data-page=1>b<article data-page=2>c", ["a", "b", "c"]],
])("%s puts its words on the pages %j", (markup, words) => {
  const linesOf = (blocks: TranscriptBlock[]) =>
    blocks.flatMap((one) => (one.type === "text" ? one.lines : []));
  const bodies = pageBodies(marked(markup), 3, 4).map(({ body }) => readBlocks(body));
  expect(bodies.map((blocks) => linesOf(blocks).join(""))).toEqual(words);
});

test.each<[string, TranscriptBlock[]]>([
  ["<P> a &amp; <b>b</b><br/>\n\u3000c&#x41; <!-- <p>no --></p>", [text("a & b", "cA")]],
  ["a < b, c <d e> f <g h='>", [text("a < b, c", "f <g h='>")]],
  [
    '<p data-kind="formula">0<x<1</p><p>a<b and c=d>e, 1<2>0</p><td nowrap>',
    [{ type: "formula", text: "0<x<1" }, text("a<b and c=d>e, 1<2>0")],
  ],
  [
    "<h2>Tasks</h2><ul><li>Buy <b>white</b> paper</li><li>Call Ann</li></ul><div>x<sup>2</sup><sub>i</sub></div>",
    [text("Tasks", "Buy white paper", "Call Ann", "x²_(i)")],
  ],
  ["<table><td><ul><li>a</li>\n<li>b</li></ul></td></table>", [table(["a\nb"])]],
  ['<i x="<p>a</p>', [text('<i x="'), text("a")]],
  ["<p title='a > b' /> x </td><!-- open", [text("x")]],
  [
    "<p KIND=Formula>a\n b</p><formula>c</formula>",
    [
      { type: "formula", text: "a\n b" },
      { type: "formula", text: "c" },
    ],
  ],
  [
    "<table>x<tr>|</tr><tr><th>a</th><td>b</tr><tr><td>c</table><td>d</td>",
    [table(["a", "b"], ["c"]), text("x"), text("d")],
  ],
  [
    "<table><td><p>a &amp;lt;</p><p data-kind=formula>b²</p></td><td>c<formula>d</formula></td></table>",
    [table(["a &lt;\nb²", "c\nd"])],
  ],
  [
    "<flow><node><p>A</p></node><arrow><p>1</p></arrow><node><formula>B</formula></node></flow><branch from=B><arm><p>C</p></arm>",
    [flow("AB", "1"), branch("B", "C", "")],
  ],
  ["<p>a<p>b<table><tr><td>c<td>d<tr><td><p>e</table>", [text("a"), text("b"), table(["c", "d"], ["e"])]],
  [
    "<flow><node>A<arrow>1<node>B</flow><branch from=B><arm label=2>C<arm label=3>D</branch>",
    [flow("AB", "1"), branch("B", "CD", "2", "3")],
  ],
  [`<flow>${nodes("A")}<arrow>1</arrow>${nodes("B")}<arrow/>${nodes("C")}</flow>`, [flow("ABC", "1", "")]],
  [`<flow><arrow>early</arrow>${nodes("ABC")}`, [flow("ABC", "", ""), text("early")]],
  [`<flow>${[..."TBTBE"].map(nodes).join("<arrow/>")}</flow>`, [flow("TBTBE", "", "", "", "")]],
  [
    `<flow>${["A", "B", "", "C"].map((one) => `<node>${one}</node>`).join("<arrow/>")}</flow>`,
    [flow("AB C", "", "", "")],
  ],
  [`<flow>${nodes("A")}<arrow>1</arrow>${nodes("BC")}</flow>`, [flow("AB", "1"), flow("C")]],
  [
    "<flow><node id=x>B</node><node id=B>A</node><arrow from=B to=x>1</arrow><arrow from=A to=x>2</arrow></flow>",
    [branch("A", "BB", "1", "2")],
  ],
  [
    `<flow>${nodes("AB")}<arrow from=A to=B>1</arrow><arrow from=B to=A>2</arrow></flow>`,
    [flow("ABA", "1", "2")],
  ],
  [
    `<flow>${nodes("AB")}<branch from=B><arm label=y>C</arm><arm>D</arm></branch></flow>`,
    [flow("AB", ""), branch("B", "CD", "y", "")],
  ],
  [
    `<flow>${nodes("S")}<arrow>go</arrow>${nodes("ABC")}<branch from=A><arm>B</arm><arm>C</arm><arm>D</arm></flow>`,
    [flow("SA", "go"), branch("A", "BCD", "", "", "")],
  ],
  [
    `<flow>${nodes("A")}<branch from=A><arm label=y>B</arm><arm to="C"/></branch>${nodes("BC")}</flow>`,
    [branch("A", "BC", "y", "")],
  ],
  [
    `<flow>${nodes("A")}<branch from=A><arm><arrow/><node id=b>B</node></arm><arm><arrow/>${nodes("C")}</arm></flow>`,
    [branch("A", "BC", "", "")],
  ],
  [
    "<branch from='&lt;'><arm label=1>B</arm></branch><branch from=A><arm/></branch>",
    [branch("<", "B", "1")],
  ],
  [
    "<flow data-dir=v><node data-shape=circle>A</flow>",
    [{ type: "flow", dir: "v", nodes: [{ text: "A", shape: "circle" }], labels: [] }],
  ],
  [
    '<figure box=", .1 0.2,x,3e-1,4,5">near</figure>',
    [{ type: "sketch", box: [0.1, 0.2, 0.3, 4], label: "near" }],
  ],
  ["<figure>1，2，3，4</figure>", [{ type: "sketch", box: [1, 2, 3, 4], label: "" }]],
  ['<figure box="[0.1, 0.2, 30%, 40 %]" />', [{ type: "sketch", box: [0.1, 0.2, 0.3, 0.4], label: "" }]],
  [
    "<figure box=0,0,1,1><p>a</p><p>b <arrow></arrow> c</p>",
    [{ type: "sketch", box: [0, 0, 1, 1], label: "" }, text("a"), text("b  c")],
  ],
  [
    "<figure label=cat /><figure>图一</figure><figure>a 1 2 3 4</figure><figure>40% 30% 20% 10%</figure><figure></figure>",
    [text("图：cat"), text("图一"), text("图：a 1 2 3 4"), text("图：40% 30% 20% 10%")],
  ],
])("%j", (markup, blocks) => expect(blocksOf(markup)).toEqual(blocks));

test("a deep nest overflows no stack, and tags that never end stay text", () => {
  expect(blocksOf(`${"<flow><p>".repeat(20_000)}deep`)).toEqual([text("deep")]);
  const endless = `${"<a:b=".repeat(50_000)}b c='>`;
  expect(blocksOf(endless)).toEqual([text(endless)]);
});

test.each<[string, string[]]>([
  ["lost\r第1页\r\na\n\n 第 2 页 \nb\n第3页\nc", ["a", "b\n第3页\nc"]],
  ["a\n第二页\n第0页\nb", ["a\n第二页\n第0页\nb", ""]],
  [" ", ["", ""]],
])("plain %j is split into %j", (reply, pages) => expect(splitPlainPages(reply, 2)).toEqual(pages));

test("plain text that looks like a body gives only what is sound in it", () => {
  for (const plain of ["the set {1, 2}", "} {", '{"blocks": 3}']) expect(readBlocks(plain)).toEqual([]);
  const blocks = [
    null,
    { text: "a" },
    { type: "TABLE", rows: [["b", 1], "c"] },
    { type: "flow", nodes: ["d"] },
    { type: "sketch", box: [1, 2, 3, "x"] },
    { type: "sketch", box: [1, "2", 3, 4], caption: "e" },
  ];
  const body = `So: ${JSON.stringify({ blocks })}.`;
  expect(readBlocks(body)).toEqual([
    text("a"),
    table(["b", ""]),
    { type: "sketch", box: [1, 2, 3, 4], label: "e" },
  ]);
  expect(readSketchBoxes(body)).toEqual([{ x: 1, y: 2, w: 3, h: 4 }]);
});

test("every word of any jumble of elements stands in a block", () => {
  const { pick } = seededNumbers(5);
  const names = "p formula table tr td flow flow node node node arrow arrow branch arm arm figure b".split(
    " ",
  );
  for (let round = 0; round < 1000; round++) {
    const words: string[] = [];
    const word = () => `w${words.push(`w${words.length + 1}w`)}w`;
    const end = () => pick(words) ?? "";
    const pieces = [
      word,
      () => `<${pick(names)}>`,
      () => `<${pick(names)}>${word()}`,
      () => `</${pick(names)}>`,
      () => `<node>${word()}</node>`,
      () => `<arrow from="${end()}" to="${end()}">${word()}</arrow>`,
      () => `<branch from="${end()}">`,
      () => `<arm label=${word()}>${pick([word, end])()}</arm>`,
    ];
    const markup = Array.from({ length: 25 }, () => pick(pieces)()).join(" ");
    const written = blocksOf(markup).flatMap(textsIn).join(" ");
    expect(
      words.filter((one) => !written.includes(one)),
      markup,
    ).toEqual([]);
  }
});
