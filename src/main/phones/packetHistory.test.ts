/*
 * Feeds the history small frames up to its limit and then a few huge ones, checking what a replay
 * holds and in how many pieces.
 */
import { expect, test } from "vitest";
import { createPacketHistory } from "./packetHistory.ts";

test("the history is bounded, and a clear leaves only the style", () => {
  const history = createPacketHistory();
  const remember = (t: string, frame = `${t} `) =>
    history.remember(JSON.stringify({ t }), Buffer.from(frame));
  const replay = () => Buffer.concat(history.replay()).toString().trimEnd().split(" ");
  // The snapBegin and 19,999 strokes fill the limit of 20,000; the style is kept apart, which
  // makes 20,001.
  for (const kind of ["snapBegin", "style", ...Array(19_999).fill("stroke")]) remember(kind);
  expect(replay().slice(0, 3)).toEqual(["style", "snapBegin", "stroke"]);
  expect(replay()).toHaveLength(20_001);
  remember("snapEnd");
  expect(replay().slice(0, 2)).toEqual(["style", "stroke"]);
  expect(replay().at(-1)).toBe("snapEnd");
  for (const kind of ["clear", "other", "hidf"]) remember(kind);
  expect(replay()).toEqual(["style", "hidf"]);

  // Each frame of 1.5 MiB outgrows a block and gets its own: style, hidf and three strokes make
  // five pieces.
  const long = "x".repeat(3 * 2 ** 19);
  for (let number = 0; number < 3; number++) remember("stroke", `${number}${long} `);
  expect(replay().slice(2)).toEqual([`0${long}`, `1${long}`, `2${long}`]);
  expect(history.replay().length).toBeLessThan(6);
});
