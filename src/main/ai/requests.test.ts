import { expect, test } from "vitest";
import { imageEntries } from "./imageSources.ts";
import { readAsk, readExplain, readPlacement, readRect, readTranscribe } from "./requests.ts";

const png = "x".repeat(32);
const copy = { title: "AI", paste: "Copy" };
const explain = { prompt: " a ", webPrompt: "b", png };

test.each<[string, (value: unknown) => unknown, unknown]>([
  ["a narrow region", readRect, { x: 0, y: 0, w: 3, h: 10 }],
  ["a region without a place", readRect, { x: "left", y: 0, w: 10, h: 10 }],
  ["a question without the button's text", readAsk, { pngBase64: png, prompt: "p", copy: { title: "AI" } }],
  ["a question without a prompt", readAsk, { pngBase64: png, prompt: 7, copy }],
  ["eleven pages", readTranscribe, { prompt: "p", pngs: Array(11).fill(png) }],
  ["one bad page among good ones", readTranscribe, { prompt: "p", pngs: [png, png.slice(1)] }],
  ["an explain with only blank prompts", readExplain, { ...explain, prompts: [" ", 3] }],
  ["nine placed pictures", readPlacement, { text: true, images: 9 }],
  ["a count as text", readPlacement, '{"text":true,"images":"1"}'],
])("%s is refused", (_name, read, value) => {
  expect(read(value)).toBeNull();
});

test("what is too much is cut off", () => {
  expect(readExplain({ ...explain, prompts: ["", " 1", "2", "3", "4", "5"] })).toEqual({
    ...explain,
    prompt: "a",
    prompts: [" 1", "2", "3", "4"],
  });
  const ask = readAsk({ pngBase64: png, prompt: "p".repeat(20_001), pasteImages: 1, copy });
  expect([ask?.prompt.length, ask?.pasteImages]).toEqual([20_000, false]);
  const sources = imageEntries([
    " ",
    5,
    { src: "a", original: "a" },
    { src: " b", original: "c" },
    ..."defghij",
  ]);
  expect(sources.map(({ addresses }) => addresses.join(""))).toEqual(["a", "bc", ..."defghi"]);
});
