import { expect, it } from "vitest";
import { indentJson } from "./indentJson.ts";

it("indents a text in parts as JSON.stringify does", () => {
  const value = {
    Pages: [
      { Image: `${"中A".repeat(300_000)}\\`, Strokes: [], Empty: {}, Texts: ['"{[,:]}\\"', "", "é\n"] },
      {},
      [],
    ],
    Numbers: Array.from({ length: 20_000 }, (_, index) => [index / 3, -1e-7, null, true]),
  };
  const json = JSON.stringify(value);
  const cuts = [0, 25, 25, 100_000, 600_000, json.indexOf(',"Texts"'), json.indexOf("{["), json.length];
  const parts = cuts.slice(1).map((end, index) => json.slice(cuts[index], end));
  const pieces = [...indentJson(parts)];
  expect(Buffer.concat(pieces).toString() === JSON.stringify(value, null, 2)).toBe(true);
  expect(pieces.length).toBeGreaterThan(5);
});
