/*
 * Checks what is kept of a submission and what is refused. The table feeds parsed bodies to
 * parseSubmission and compares the number of points in each stroke that is left. The last test
 * sends raw bytes through the reader, to see that costly JSON is refused and that each answer
 * comes in a turn of its own.
 */
import { expect, test } from "vitest";
import { createSubmissionReader, parseSubmission } from "./submission.ts";

const stroke = (length: number) => ({ points: Array.from({ length }, (_, x) => ({ x, y: 0 })) });
/**
 * The blanks around the id are meant: the rows that are taken show that they do no harm.
 */
const strokes = (...lengths: number[]) => ({ clientId: " phone_one ", strokes: lengths.map(stroke) });

// The last column is undefined for a refusal and an empty list for a withdrawal. The limits are
// met exactly and then passed by one: 5 × 4000 is 20,000 points, and 4 × 4000 + 3999 + 2 is
// 20,001.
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

test("a signature holds little but plain points, and each is read in a turn of its own", async () => {
  const read = createSubmissionReader();
  let turn = 0;
  // Sets itself again each time, so the number grows by one with each turn of the event loop.
  let counting = setImmediate(function count() {
    turn++;
    counting = setImmediate(count);
  });
  const list = (length: number, item: (n: number) => string) =>
    `[${Array.from({ length }, (_, n) => item(n))}]`;
  const deep = (depth: number) => `${"[".repeat(depth)}${"]".repeat(depth)}`;
  const named = (n: number) => `{"k${n}":0}`;
  // Many orders of few names take as long to parse as many names.
  const ordered = (n: number) => (n % 2 ? '{"a":0,"b":0}' : '{"b":0,"a":0}');
  // Sevenths give long decimals, and there is an exponent and a capital Y; the reader must still
  // know these as plain points, as 10,000 of them exceed the room for the rest.
  const point = (n: number) => `{"x":${n / 7},"Y":-1e-7}`;
  // The extra name keeps these from counting as plain. Without blanks each takes at most 24
  // characters with its comma, so 900 stay below 21,600 of the 32,768 allowed.
  const otherPoint = (n: number) => `{ "t": ${n}, "y": 1, "x": ${n} }`;
  const taken = [deep(5), list(20, named), list(10_000, point), list(900, otherPoint)];
  // Each is far over that room: 200,000 brackets, 40,000 names, and 8000 objects of 13 characters.
  const refused = [deep(100_000), list(40_000, named), list(8000, ordered)];
  const answers = await Promise.all(
    [...taken, ...refused].map(async (more) => {
      const ink = await read(Buffer.from(`{"clientId":"phone-one","revoke":true,"more":${more}}`));
      return { taken: ink?.revoke === true, turn };
    }),
  );
  clearImmediate(counting);
  expect(answers.map(({ taken }) => taken)).toEqual([...taken.map(() => true), ...refused.map(() => false)]);
  // Two answers in the same turn would share a number and make the set smaller.
  expect(new Set(answers.map(({ turn }) => turn)).size).toBe(answers.length);
});
