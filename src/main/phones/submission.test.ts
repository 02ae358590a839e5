import { expect, test } from "vitest";
import { createSubmissionReader, parseSubmission } from "./submission.ts";

const stroke = (length: number) => ({ points: Array.from({ length }, (_, x) => ({ x, y: 0 })) });
const strokes = (...lengths: number[]) => ({ clientId: " phone_one ", strokes: lengths.map(stroke) });

test.each<[string, unknown, number[] | undefined]>([
  ["80 strokes", strokes(...Array(80).fill(2)), Array(80).fill(2)],
  ["81 strokes", strokes(...Array(81).fill(2)), undefined],
  ["strokes too short and too long", strokes(1, 4001, 3), [3]],
  ["only such strokes", strokes(1), undefined],
  ["20,000 points", strokes(4000, 4000, 4000, 4000, 4000), Array(5).fill(4000)],
  ["20,001 points", strokes(4000, 4000, 4000, 4000, 3999, 2), undefined],
  [
    "Pascal case, and points that are none",
    {
      ClientId: "phone-one",
      Strokes: [7, { Points: [{ X: 1, Y: 1 }, { x: "2", y: 2 }, null, { x: 1e308, y: 0 }, { x: 0, y: 0 }] }],
    },
    [2],
  ],
  ["a withdrawal", { ...strokes(2), revoke: false, Revoke: true }, []],
  ["a short id", { ...strokes(2), clientId: "1234567" }, undefined],
  ["an id with a dot", { ...strokes(2), clientId: "phone.one" }, undefined],
  ["a list", [strokes(2)], undefined],
])("%s", (_name, body, kept) => {
  expect(parseSubmission(body)?.strokes.map(({ length }) => length)).toEqual(kept);
});

test("a signature is read from plain JSON only, each in a turn of its own", async () => {
  const read = createSubmissionReader();
  let turn = 0;
  let counting = setImmediate(function count() {
    turn++;
    counting = setImmediate(count);
  });
  const keys = (count: number, name = "k") =>
    `{${Array.from({ length: count }, (_, n) => `"${name}${n}":${n}`).join()}}`;
  const deep = (depth: number) => `${"[".repeat(depth)}${"]".repeat(depth)}`;
  const answers = await Promise.all(
    [deep(5), deep(100_000), keys(20), keys(40_000), keys(40_000, '\\"')].map(async (more) => {
      const ink = await read(Buffer.from(`{"clientId":"phone-one","revoke":true,"more":${more}}`));
      return { taken: ink?.revoke === true, turn };
    }),
  );
  clearImmediate(counting);
  expect(answers.map(({ taken }) => taken)).toEqual([true, false, true, false, false]);
  expect(new Set(answers.map(({ turn }) => turn)).size).toBe(answers.length);
});
