/*
 * Checks where signatures land as people sign, sign again, withdraw and drag, and when the canvas
 * changes. Most cases build a page by applying changes in turn and compare the rounded boxes, in
 * slot order. The last applies each change to the page and to the undo steps alike.
 */
import { expect, test } from "vitest";
import type { Stroke } from "../../document/document.ts";
import { pointBounds } from "../../document/rotatedBox.ts";
import { at } from "../../document/vector.ts";
import { createEditSteps } from "../editing/steps.ts";
import type { StrokesChange } from "../paper.ts";
import {
  addSignature,
  hitClient,
  moveSignature,
  pullIntoBand,
  removeSignature,
  signatureBoxes,
} from "./placing.ts";

const room = { width: 1920, height: 1080, reserveCorner: true };
/**
 * Has no signer, so it is no signature, and the changes must hand it on untouched.
 */
const ink: Stroke = {
  color: "#000",
  size: 2,
  kind: "pen",
  pointer: "pen",
  points: [{ x: 9, y: 9, pressure: 1 }],
};
/**
 * At 408 x 80 the padded slot of 204 x 56 allows a scale of min(0.5, 0.7), so the signatures below
 * measure 204 x 40.
 */
const diagonal = (w: number, h: number) => [[at(7, 7), at(7 + w, 7 + h)]];
const sign = (signer: string) => addSignature(signer, diagonal(408, 80), room);
const signedBy = (signers: string) => [...signers].reduce((strokes, signer) => sign(signer)(strokes), [ink]);

const boxes = (strokes: readonly Stroke[]) =>
  [...signatureBoxes(strokes)].map(([signer, { x, y, w, h }]) =>
    [signer, ...[x, y, w, h].map(Math.round)].join(" "),
  );

// The only slot starts at 850, 980. The level line counts as 1 high for its scale of 4.08, which
// puts it at about 1014, and the reflow then centres it at 1016.
test.each([
  ["a wide one fills the width", diagonal(408, 80), ["a 858 996 204 40"]],
  ["a tall one the height", diagonal(100, 560), ["a 955 988 10 56"]],
  ["a tiny one is enlarged", diagonal(4, 2), ["a 904 988 112 56"]],
  ["a level line lies in the middle", diagonal(50, 0), ["a 858 1016 204 0"]],
  ["a single point is none", [[at(1, 1)]], []],
  ["nor is one too large to measure", [[at(-1e308, 0), at(1e308, 0)]], []],
])("a signature in its slot: %s", (_, lines, expected) => {
  expect(boxes(addSignature("a", lines, room)([]))).toEqual(expected);
});

test.each([
  ["as many points as a phone may send", 4000, (n: number) => at((n * 7919) % 800, (n * 104_729) % 400)],
  ["a fast pen's", 700, (n: number) => at(n, 100 * Math.sin(n / 9))],
])("a signature keeps only as many points as its slot shows: %s", (_, length, place) => {
  const lines = Array.from({ length: 5 }, () => Array.from({ length }, (_, n) => place(n)));
  const sent = pointBounds(lines.flat())!;
  const strokes = addSignature("a", lines, room)([]);
  const points = strokes.flatMap((stroke) => stroke.points);
  // The gap is at least a thousandth of the whole length, so about 1000 points remain, plus the
  // ends of the five lines.
  expect(points.length).toBeLessThan(1100);
  const { w, h } = signatureBoxes(strokes).get("a")!;
  expect(w / h).toBeCloseTo(sent.w / sent.h, 1);
});

test("who signs again comes last, and a withdrawal closes the gap", () => {
  const again = signedBy("abca");
  expect(boxes(again)).toEqual(["b 626 996 204 40", "c 858 996 204 40", "a 1090 996 204 40"]);
  const left = removeSignature("c", room)(again);
  expect(boxes(left)).toEqual(["b 742 996 204 40", "a 974 996 204 40"]);
  // The very same record, not just an equal one.
  expect(left[0]).toBe(ink);
});

test("a drag stays under the rule, and the signature drawn last is the one that is hit", () => {
  const strokes = signedBy("ab");
  // The region begins at 236 and, under the rule, at 936 + 36 + 8 = 980.
  expect(boxes(moveSignature("a", at(-2000, -2000), room)(strokes))).toEqual([
    "a 236 980 204 40",
    "b 974 996 204 40",
  ]);
  expect(boxes(moveSignature("b", at(2000, 2000), room)(strokes))[1]).toBe("b 1480 1012 204 40");
  // Boxes reach 20 further on each side: a's begins at 742, so 721 misses. At 960 both reach, and
  // b was drawn later. The last point lies on the plain ink.
  const hits = [at(721, 1000), at(723, 977), at(960, 1000), at(9, 9)].map((point) =>
    hitClient(strokes, point),
  );
  expect(hits).toEqual([undefined, "a", "b", undefined]);
});

test("signatures follow a band that has moved, and two rows that become one don't end on each other", () => {
  const lower = pullIntoBand({ ...room, height: 780 });
  // Only the height is corrected, to 752 - 40 = 712; the dragged x of 558 stays, as no collision
  // calls for a reflow.
  const pulled = lower(moveSignature("a", at(-300, 0), room)(signedBy("a")));
  expect(boxes(pulled)).toEqual(["a 558 712 204 40"]);
  expect(lower(pulled)[1]).toBe(pulled[1]);

  // With 8 columns instead of 6 one row is enough. Pulling the upper row down to 980 would lay it
  // over g, so all seven take new slots.
  const oneRow = pullIntoBand({ ...room, reserveCorner: false })(signedBy("abcdefg"));
  expect(boxes(oneRow)).toEqual(
    [..."abcdefg"].map((signer, slot) => `${signer} ${162 + 232 * slot} 996 204 40`),
  );
});

test("signatures that grew with a restore on a larger display shrink to their slots when they take them", () => {
  // 306 x 60 is wider than a slot, and min(204 / 306, 56 / 60) brings it back to 204 x 40.
  const grown = signedBy("ab").map((stroke) => ({
    ...stroke,
    points: stroke.points.map((point) => ({ ...point, x: 1.5 * point.x, y: 1.5 * point.y })),
  }));
  expect(boxes(sign("c")(grown))).toEqual(["a 626 996 204 40", "b 858 996 204 40", "c 1090 996 204 40"]);
});

test("what phones do during editing is no step, and Undo after Clear brings back all who have not withdrawn", () => {
  const steps = createEditSteps();
  let page = signedBy("ab");
  function fromOutside(change: StrokesChange): void {
    page = change(page);
    // The steps get the same change as the page, so a list remembered earlier gains and loses the
    // same signers.
    steps.rewrite(change);
  }
  steps.open(page);
  fromOutside(sign("c"));
  fromOutside(removeSignature("a", room));
  steps.close(page);
  expect(steps.can("undo")).toBe(false);

  steps.remember(page);
  page = [];
  fromOutside(sign("d"));
  fromOutside(removeSignature("b", room));
  expect(boxes(page)).toEqual(["d 858 996 204 40"]);
  // The list from before Clear held b and c: d has joined it since and b has left, while the plain
  // ink returns as well.
  expect(steps.take("undo", page)).toEqual(signedBy("cd"));
});
