import { expect, it } from "vitest";
import type { NextStretch } from "../../../shared/files.ts";
import { createPage } from "../document/pages.ts";
import { writeQuillet } from "./boardFile/index.ts";
import { readBoardFile, readSession } from "./stretches.ts";

function inStretches(text: string, length: number): NextStretch {
  const bytes = new TextEncoder().encode(text);
  let at = 0;
  return async () => {
    at += length;
    return bytes.subarray(at - length, at);
  };
}

const canvas = { width: 1920, height: 1080 };
const placed = { centerX: 1, centerY: 2, width: 0, height: 0, angleDegrees: 0, zIndex: 1, aboveInk: false };
const look = { fontFamily: "", fontSize: 28, fontBold: false, color: "#112233" };
const texts = ['"\\', "\\\\n,]}\n\u2028", "水😀,"].map((text) => ({
  ...placed,
  ...look,
  id: crypto.randomUUID(),
  text,
}));
const pages = [
  { ...createPage(), texts },
  createPage(),
  { ...createPage(), backgroundImage: "A".repeat(99) },
];
const json = writeQuillet({ pageIndex: 0, pages }, 1920, 1080);

it.each([31, 32, 33, 1000, 100_000])(
  "reads a file and a session in stretches of %i bytes",
  async (length) => {
    expect((await readBoardFile(inStretches(`\uFEFF${json}`, length), canvas))?.document.pages).toEqual(
      pages,
    );
    const session = JSON.stringify({ currentIndex: 2, json });
    const rewritten = JSON.stringify({ json, currentIndex: 2.5 }, null, 2);
    for (const text of [session, rewritten]) {
      expect(await readSession(inStretches(text, length), canvas)).toEqual({ pageIndex: 2, pages });
    }
  },
);

it("refuses a session that is broken or cut off anywhere", async () => {
  const session = JSON.stringify({ currentIndex: 2, json });
  const cut = [0, 10, 40, 500, session.length - 2, session.length - 1].map((end) => session.slice(0, end));
  for (const broken of ["[]", "{}", '{"currentIndex":0,"json":"{"}', ...cut]) {
    await expect(readSession(inStretches(broken, 100), canvas)).rejects.toThrow(SyntaxError);
  }
});
