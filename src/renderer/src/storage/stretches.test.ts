import { expect, it } from "vitest";
import type { NextStretch } from "../../../shared/files.ts";
import { createPage } from "../document/pages.ts";
import { writeQuillet } from "./boardFile/index.ts";
import { readBoardFile, readSession } from "./stretches.ts";

/** A file that the host hands over cut at these places, which it counts in bytes. */
function cutAt(text: string, ...cuts: number[]): NextStretch {
  const bytes = new TextEncoder().encode(text);
  const places = [0, ...cuts, bytes.length, bytes.length];
  return async () => bytes.subarray(places.shift(), places[0]);
}

function inStretches(text: string, length: number): NextStretch {
  return cutAt(text, ...Array.from({ length: text.length / length }, (_, index) => (index + 1) * length));
}

const canvas = { width: 1920, height: 1080 };
const placed = { centerX: 1, centerY: 2, width: 0, height: 0, angleDegrees: 0, zIndex: 1, aboveInk: false };
const look = { fontFamily: "", fontSize: 28, fontBold: false, color: "#112233" };
const texts = ['"\\', "\\\\n,]}\n\u2028\\", '水😀,\ud83d"}'].map((text) => ({
  ...placed,
  ...look,
  id: crypto.randomUUID(),
  text,
}));
const pages = [
  { ...createPage(), texts },
  createPage(),
  { ...createPage(), backgroundImage: "A".repeat(99) },
].map((page) => ({ ...page, ...canvas }));
const json = writeQuillet({ pageIndex: 0, pages }, 1920, 1080);
const lastSession = { pageIndex: 2, pages };

it("reads a board file in stretches of any length", async () => {
  for (const length of [1, 7, 31, 1000, 100_000]) {
    const read = await readBoardFile(inStretches(`\uFEFF${json}`, length));
    expect(read?.document.pages).toEqual(pages);
  }
});

it.each([
  ["as it was stored", JSON.stringify({ currentIndex: 2, json: JSON.stringify(JSON.parse(json)) })],
  ["of an earlier version", JSON.stringify({ currentIndex: 2, json })],
  [
    "that was written anew",
    `\uFEFF${JSON.stringify({ by: {}, json, currentIndex: 2.5 }, null, 2).replace("水", "\\u6C34")}\r\n`,
  ],
])("reads a session %s, wherever it is cut", async (_name, session) => {
  const { length } = new TextEncoder().encode(session);
  for (let cut = 1; cut < length; cut++) {
    expect(await readSession(cutAt(session, cut)), `cut at ${cut}`).toEqual(lastSession);
  }
  for (const stretch of [1, 2, 3, 5, 97]) {
    expect(await readSession(inStretches(session, stretch))).toEqual(lastSession);
  }
});

it("refuses a session that is broken or ends anywhere before its end", async () => {
  const session = JSON.stringify({ currentIndex: 2, json });
  const ends = Array.from(session.slice(0, -1), (_, end) => session.slice(0, end));
  for (const broken of ["[]", "{}", '{"currentIndex":0,"json":"{"}', `${session}}`, ...ends]) {
    await expect(readSession(inStretches(broken, 100)), broken).rejects.toThrow(SyntaxError);
  }
});
