import { expect, it } from "vitest";
import type { BoardDocument, Stroke } from "../document/document.ts";
import { createPage } from "../document/pages.ts";
import { readQuillet } from "./boardFile/index.ts";
import { createHandover } from "./handover.ts";

const photo = (sign: string) => sign.repeat(2_500_000);
const placed = { centerX: 1, centerY: 2, width: 3, height: 4, angleDegrees: 0, zIndex: 1, aboveInk: false };
const image = { ...placed, id: crypto.randomUUID(), pngBase64: photo("B") };
const line = (length: number): Stroke => ({
  ...{ color: "#ffffff", size: 2, kind: "pen", pointer: "pen" },
  points: Array.from({ length }, (_, x) => ({ x, y: x / 3, pressure: 0.5 })),
});

it("brings photographs to the host in small messages, and after a failure only what is missing", async () => {
  const host = new Map<string, string>();
  let lengths: number[] = [];
  let failAt = 30;
  const handOver = createHandover({
    async boardParts(texts) {
      if (lengths.length === failAt) throw new Error("busy");
      for (const [key, text] of texts) host.set(key, text);
      lengths.push(texts.reduce((sum, [, text]) => sum + text.length, 0));
    },
  });
  async function store(work: BoardDocument) {
    lengths = [];
    const read = await handOver(work, { width: 1920, height: 1080 }, async ({ keys }) =>
      readQuillet(keys.map((key) => host.get(key)).join(""), 1920, 1080),
    );
    expect(Math.max(...lengths)).toBeLessThan(250_000);
    return read?.document.pages.map(({ backgroundImage, images, strokes }) => [
      backgroundImage,
      images[0]?.pngBase64,
      strokes.length,
    ]);
  }
  const slide = { ...createPage(), backgroundImage: photo("A"), images: [image] };
  const work = { pageIndex: 0, pages: [slide, { ...createPage(), strokes: Array(20).fill(line(1000)) }] };

  await expect(store(work)).rejects.toThrow("busy");
  failAt = Number.POSITIVE_INFINITY;
  expect(await store(work)).toEqual([
    [photo("A"), photo("B"), 0],
    [undefined, undefined, 20],
  ]);
  expect(lengths.length).toBeLessThan(45);
  const written = { ...slide, strokes: [line(3)] };
  expect(await store({ ...work, pages: [written] })).toEqual([[photo("A"), photo("B"), 1]]);
  expect(lengths).toHaveLength(1);
});
