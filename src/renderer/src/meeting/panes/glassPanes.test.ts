/*
 * Checks with worked numbers how panes on one canvas get their seams, frames and writing areas.
 */
import { expect, test } from "vitest";
import { boardPanes, layoutBoardGlasses, meetingWritingRect } from "./glassPanes.ts";

const canvas = { width: 1920, height: 1080 };
const board = (position: number) => ({ position, widthMm: 1600, heightMm: 1200 });

// The edges are where the left glass ends and the right one starts. At 970 the gap is 10: 4 stay
// open as the seam and each frame gets 3, hence 963 and 967.
test.each([
  ["touch", 960, [958, 962]],
  ["overlap by 12", 948, [952, 956]],
  ["overlap by 13, and so get no seam", 947, [960, 947]],
  ["leave less room than their frames take", 970, [963, 967]],
  ["stand apart", 1000, [967, 995]],
])("panes that %s", (_, x, edges) => {
  const [left, right] = layoutBoardGlasses(
    [
      { x: 0, y: 0, w: 960, h: 1080 },
      { x, y: 0, w: 1920 - x, h: 1080 },
    ],
    canvas,
  );
  expect([left!.glass.w, right!.glass.x]).toEqual(edges);
});

// The letterbox is as high as the canvas, so the frame's 4 and 9 come off the writing area: 1080
// becomes 1067.
test("the frame grows where there is room, and elsewhere takes from the writing area", () => {
  expect(boardPanes([board(5)], canvas)).toEqual([
    {
      letterbox: { x: 240, y: 0, w: 1440, h: 1080 },
      glass: { x: 235, y: 0, w: 1452, h: 1080 },
      writing: { x: 240, y: 4, w: 1440, h: 1067 },
    },
  ]);
});

test("boards without a half share the whole canvas, and one without a pane writes in its letterbox", () => {
  expect(boardPanes([board(0), board(5), board(7)], canvas)).toHaveLength(1);
  expect(meetingWritingRect([board(1)], board(2), canvas)).toEqual({ x: 960, y: 180, w: 960, h: 720 });
});
