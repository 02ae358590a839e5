import { expect, test } from "vitest";
import { parseSubmission, readSubmission } from "./submission.ts";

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

test("a signature is read from JSON of a few levels only", () => {
  const read = (depth: number) =>
    readSubmission(
      Buffer.from(`{"clientId":"phone-one","revoke":true,"more":${"[".repeat(depth)}${"]".repeat(depth)}}`),
    );
  expect([read(5)?.revoke, read(100_000)]).toEqual([true, null]);
});
