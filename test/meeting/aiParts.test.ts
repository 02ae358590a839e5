// What notes and explanations need a browser for, without a start of the program.

import jpeg from "jpeg-js";
import { PNG } from "pngjs";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { createPage } from "../../src/renderer/src/document/pages.ts";
import { pageBodies } from "../../src/renderer/src/meeting/transcript/reply.ts";
import {
  type TranscriptSlot,
  transcriptDocx,
} from "../../src/renderer/src/meeting/transcript/wordDocument.ts";
import type { BoardApi } from "../../src/shared/channels.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";
import { seededNumbers } from "../support/seeded.ts";
import { readWordFile } from "./wordFile.ts";

let source: SourcePage;
beforeAll(async () => {
  source = await openSourcePage();
});
afterAll(() => source.close());

const pixels = (width: number, height: number) => ({
  width,
  height,
  data: Buffer.alloc(4 * width * height, 200),
});
const png = (width: number, height: number) => PNG.sync.write(pixels(width, height) as PNG);

describe("the Word document", () => {
  const bodyOf = (markup: string) => pageBodies(`[[start]]${markup}[[end]]`, 1)[0]!.body;
  async function written(...slots: Partial<TranscriptSlot>[]) {
    const whole = slots.map((slot, index) => ({
      heading: `P${index}`,
      raw: "",
      signatures: [],
      sketches: [],
      ...slot,
    }));
    return readWordFile(source.page, await transcriptDocx("Notes", whole, "(Sketch)", "Signatures"));
  }

  test("holds every kind of block in its order, and nothing of an empty page", async () => {
    const figure = (label: string) => `<figure box="0,0,1,1">${label}</figure>`;
    const chart =
      "<flow><node>a &amp; &lt;b></node><arrow>go</arrow><node></node></flow><branch from='a &amp; &lt;b>'><arm>c";
    const { outline, drawingIds, papers } = await written(
      {
        raw: bodyOf(
          `<p>one\ntwo</p><formula>x\ny</formula><table><tr><td>a</tr><tr><td>b</td><td>c</table>${chart}`,
        ),
      },
      {},
      { raw: "plain\r\n\n {text} ", sketches: [new Uint8Array(3)] },
      {
        raw: bodyOf(figure("lost") + figure("") + chart),
        sketches: [null, png(920, 460)],
        signatures: [png(200, 100)],
      },
    );
    expect(outline.join("\n")).toBe(
      [
        "Title Notes",
        "Heading1 P0\none\ntwo\n\nx\ny\n\ntable a| / b|c\n\ndiagram a & <b>| |c|go\n",
        "Heading1 P2\nplain\n{text}\npicture 240x160\n(Sketch)",
        "Heading1 P3\nlost\n\npicture 460x230\n(Sketch)\n\ndiagram a & <b>| |c|go\n",
        "Heading2 Signatures\npicture 200x100",
      ].join("\n"),
    );
    expect(new Set(drawingIds).size).toBe(4 * 7 + 3);
    expect(papers).toEqual([11_906]);
  });

  test("loses nothing of a table that is wider than Word's", async () => {
    const cells = Array.from({ length: 65 }, (_, index) => `<td>${index}</td>`).join("");
    const { outline } = await written({ raw: bodyOf(`<table>${cells}</table>`) });
    expect(outline[2]).toMatch(/^table 0\|1\|.*\|61\|62 63 64$/);
  });

  test("gives a wide diagram a paper of its own and keeps all texts on A4", async () => {
    const chain = (boxes: number) => `<flow>${"<node/>".repeat(boxes)}</flow>`;
    const { outline, papers } = await written(
      { raw: bodyOf(`<p>one</p>${chain(7)}<p>two</p>`) },
      { raw: bodyOf(`${chain(5)}<p>three</p>`) },
      { raw: bodyOf(chain(40)) },
      // Each a little too wide for A4, lying and upright.
      { raw: bodyOf(chain(6)) },
      { raw: bodyOf(chain(4)) },
    );
    expect(papers).toEqual([11_906, 23_811, 11_906, 16_838, 11_906, 31_680, 16_838, 11_906]);
    expect(outline.filter(Boolean).map((told) => told.replace(/ [ |]+$/, ""))).toEqual([
      ...["Title Notes", "Heading1 P0", "one", "diagram", "two"],
      ...["Heading1 P1", "diagram", "three", "Heading1 P2", "diagram", "Heading1 P3", "diagram"],
      ...["Heading1 P4", "diagram"],
    ]);
  });

  test("runs from the right where its words do", async () => {
    const arabic =
      "<p>محضر الاجتماع</p><p>12</p><p>PDF</p><formula>1 + 1</formula><table><td>نعم</td></table>";
    const { fromRight } = await written({ raw: bodyOf(arabic) }, { raw: bodyOf("<p>Minutes</p><p>12</p>") });
    expect(fromRight).toEqual(["محضر الاجتماع", "12", "table نعم"]);
  });

  test("is well-formed and holds every word, however a reply is broken", async () => {
    const { below } = seededNumbers(7);
    const junk = [
      "",
      "\0",
      "\x0b",
      "\x1f",
      "&#1;",
      "&#xFFFF;",
      "\uFFFE",
      "\uD83D",
      "&",
      "&lt;",
      "]]>",
      " < ",
      "</b>",
      "会😀",
    ];
    const words: string[] = [];
    const word = () => {
      words.push(`w${words.length}x`);
      return words.at(-1)! + junk[below(junk.length)];
    };
    // One end tag in four is missing.
    const tag = (name: string, inside: string, attributes = "") =>
      `<${name} ${attributes}>${inside}${below(4) ? `</${name}>` : ""}`;
    const some = (make: () => string) => Array.from({ length: 1 + below(3) }, make).join("");
    const node = () => `<node>${word()}</node>`;
    const pieces = [
      () => tag("p", word() + tag("li", word())),
      () => tag("formula", `${word()}<br>${word()}`),
      () => tag("figure", word(), below(2) ? "box='0 0 1 1'" : "box=none"),
      () =>
        tag(
          "table",
          some(() =>
            tag(
              "tr",
              some(() => tag("td", word())),
            ),
          ),
        ),
      () => tag("flow", node() + some(() => `<arrow>${word()}</arrow>${node()}`), below(2) ? "dir=v" : ""),
      () =>
        `</flow>`.repeat(9) +
        tag(
          "branch",
          some(() => tag("arm", word(), `label="${word()}"`)),
          `from="${word()}"`,
        ),
    ];
    const reply = () => word() + Array.from({ length: 8 }, () => pieces[below(pieces.length)]!()).join("\n");
    const slots = Array.from({ length: 40 }, () => ({ raw: below(5) ? bodyOf(reply()) : reply() }));
    const all = (await written(...slots)).outline.join();
    expect(words.filter((one) => !all.includes(one))).toEqual([]);
  });
});

const ten = "1 2 3 4 5 6 7 8 9 10";
const tenOf = (message: number) => ten.split(" ").map((page) => `P${page} of ${message}`);

// "" is a message without an answer.
test.each<[string, string[], number[], string[] | undefined]>([
  ["asked for once more", ["1 3", "1"], [3, 1], ["P1 of 1", "P1 of 2", "P3 of 1"]],
  ["told when they don't come", ["2", "5"], [3, 2], ["(No text", "P2 of 1", "P5 of 2"]],
  ["told when nobody answers any more", ["2", ""], [3, 2], ["(No text", "P2 of 1", "(No text"]],
  ["asked for again with a whole message", ["", "1", ten], [10, 1, 10], [...tenOf(3), "P1 of 2"]],
  ["told with a whole message", [ten, "", ""], [10, 1, 1], [...tenOf(1), "(No text"]],
  ["not asked for when nothing comes", ["", ""], [10, 1], undefined],
])("pages that do not come are %s", async (_name, replies, asked, read) => {
  const stroke = { color: "#000000", size: 2, kind: "pen", pointer: "pen" } as const;
  const strokes = [{ ...stroke, points: [10, 90].map((x) => ({ x, y: 10, pressure: 0.5 })) }];
  const seen = await source.page.evaluate(
    async ([strokes, replies, count]) => {
      await (await load<typeof import("../../src/renderer/src/language.ts")>("/src/language.ts")).setLanguage(
        "en",
      );
      const { transcribe } = await load<
        typeof import("../../src/renderer/src/meeting/transcript/transcribe.ts")
      >("/src/meeting/transcript/transcribe.ts");
      const asked: number[] = [];
      const api: Pick<BoardApi, "aiTranscribe"> = {
        async aiTranscribe({ pngs }) {
          const reply = replies[asked.push(pngs.length) - 1];
          if (!reply) return { ok: false };
          const article = (page: string) =>
            `<article data-page="${page}"><p>P${page} of ${asked.length}</p></article>`;
          return { ok: true, text: `[[start]]${reply.split(" ").map(article).join("")}` };
        },
      };
      const slots = await transcribe(api, Array(count).fill(strokes), () => false);
      return { asked, read: slots?.map(({ raw }) => raw) };
    },
    [strokes, replies, asked[0] === 10 ? 11 : 3] as const,
  );
  expect(seen).toEqual({ asked, read: read?.map((words) => expect.stringContaining(words)) });
});

test.each([
  ["cancel", "", ["write", "remove"]],
  ["refuse", "Could not export the notes.", ["write"]],
  ["throw", "Could not export the notes.", ["write"]],
])("notes whose writing ends in %s leave no file", async (ending, message, calls) => {
  const signed = {
    color: "#000000",
    size: 2,
    kind: "pen",
    pointer: "pen",
    signClientId: "somebody",
  } as const;
  const strokes = [{ ...signed, points: [10, 90].map((x) => ({ x, y: 10, pressure: 0.5 })) }];
  const seen = await source.page.evaluate(
    async ([ending, page]) => {
      await (await load<typeof import("../../src/renderer/src/language.ts")>("/src/language.ts")).setLanguage(
        "en",
      );
      const { createMeetingTranscript } = await load<
        typeof import("../../src/renderer/src/meeting/transcript/transcript.ts")
      >("/src/meeting/transcript/transcript.ts");
      const seen = { message: "", calls: [] as string[] };
      const api: Partial<BoardApi> = {
        async shareWriteFile() {
          seen.calls.push("write");
          if (ending === "throw") throw new Error("The disk is full");
          if (ending === "cancel") document.querySelector<HTMLElement>("#transcript-cancel")!.click();
          return ending === "cancel" ? "/notes.docx" : null;
        },
        shareRemoveFile: async () => void seen.calls.push("remove"),
      };
      const reader = new MutationObserver(() => {
        const ok = document.querySelector<HTMLElement>("[data-choice=ok]");
        if (ok) seen.message = document.querySelector(".prompt-message p")!.textContent;
        ok?.click();
      });
      reader.observe(document.body, { childList: true });
      const doc = { pageIndex: 0, pages: [page] };
      const start = createMeetingTranscript({ api: api as BoardApi, doc, leaveEdit() {} }).commands!
        .transcript!;
      await Promise.all([start(), start()]);
      reader.disconnect();
      return seen;
    },
    [ending, { ...createPage(), strokes }] as const,
  );
  expect(seen).toEqual({ message, calls });
});

describe("the cut-out", () => {
  const box = { x: 100, y: 100, w: 100, h: 100 };
  const cut = (shot: string, ...corners: [number, number][]) =>
    source.page.evaluate(
      async ([shot, box, points]) =>
        (
          await load<typeof import("../../src/renderer/src/meeting/explain/mask.ts")>(
            "/src/meeting/explain/mask.ts",
          )
        ).maskFreeform(shot, box, points),
      [shot, box, corners.map(([x, y]) => ({ x, y }))] as const,
    );
  const triangle: [number, number][] = [
    [110, 110],
    [190, 110],
    [110, 190],
  ];

  test("of a dense JPEG, circled twice, is the shape and shows nothing of what lay beside it", async () => {
    const shot = jpeg.encode(pixels(200, 200)).data.toString("base64");
    const address = await cut(shot, ...triangle, ...triangle, [110, 110]);
    const { width, height, data } = PNG.sync.read(Buffer.from(address!.split(",")[1]!, "base64"));
    const pixel = (x: number, y: number) => [...data.subarray(4 * (y * width + x)).subarray(0, 4)];
    for (const side of [width, height]) expect(Math.abs(side - 158)).toBeLessThan(3);
    expect([pixel(40, 40), pixel(120, 120)]).toEqual([
      [200, 200, 200, 255],
      [0, 0, 0, 0],
    ]);
    expect(data.some((value, byte) => byte % 4 === 3 && value > 0 && value < 255)).toBe(true);
  });

  test("is nothing for what is no picture, or for a path beside it", async () => {
    expect(await cut("bm8gcGljdHVyZQ==", ...triangle)).toBeNull();
    expect(await cut(png(100, 100).toString("base64"), [0, 0], [50, 0], [0, 50])).toBeNull();
  });

  test("goes out as a smaller JPEG on white when it is too long", async () => {
    const clear = PNG.sync
      .write(new PNG({ width: 2000, height: 200 }), { deflateLevel: 0 })
      .toString("base64");
    const sent = await source.page.evaluate(async (address) => {
      const { explainPayload } = await load<
        typeof import("../../src/renderer/src/meeting/explain/payload.ts")
      >("/src/meeting/explain/payload.ts");
      const first = await explainPayload(address, 1e6);
      return [first, await explainPayload(address, first.length - 1), await explainPayload(address, 100)];
    }, `data:image/png;base64,${clear}`);
    const pictures = sent.slice(0, 2).map((one) => jpeg.decode(Buffer.from(one, "base64")));
    expect(pictures.map(({ width, data }) => [width, data[0]])).toEqual([
      [1600, 255],
      [1120, 255],
    ]);
    expect(sent[2]).toBe("");
  });
});
