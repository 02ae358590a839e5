/*
 * Feeds plain rectangles to menuPlace and replyLayout and expects exact coordinates, so a changed
 * gap, margin or share fails here.
 */
import { expect, test } from "vitest";
import { menuPlace, replyLayout } from "./layout.ts";

// In the second case a menu under the box would end at 601 + 8 + 80 = 689, one past the limit of
// 700 - 12, so it goes above.
test.each([
  ["under the box", { x: 400, y: 100, w: 200, h: 100 }, 700, { x: 200, y: 208 }],
  ["above a box that nears the toolbar", { x: 0, y: 500, w: 100, h: 101 }, 700, { x: 4, y: 412 }],
  [
    "under that box when there is no toolbar",
    { x: 900, y: 500, w: 100, h: 101 },
    undefined,
    { x: 396, y: 609 },
  ],
  ["over a box that leaves no room", { x: 0, y: 50, w: 1000, h: 640 }, 700, { x: 200, y: 608 }],
])("the menu goes %s", (_name, box, toolbarTop, place) => {
  expect(menuPlace(box, { width: 600, height: 80 }, { width: 1000, height: 800 }, toolbarTop)).toEqual(place);
});

test("pictures fill centred rows, and shrink but never grow", () => {
  const small = { width: 100, height: 50 };
  // Four pictures make three columns of 640 by 540; the gap of 16 leaves 624 by 524, so the second
  // shrinks by 0.312 and the third by 0.262.
  const sizes = [small, { width: 2000, height: 1000 }, { width: 500, height: 2000 }, small];
  expect(replyLayout({ x: 0, y: 0, width: 1920, height: 1080 }, sizes, false).pictures).toEqual([
    { centerX: 320, centerY: 270, ...small },
    { centerX: 960, centerY: 270, width: 624, height: 312 },
    { centerX: 1600, centerY: 270, width: 131, height: 524 },
    { centerX: 960, centerY: 810, ...small },
  ]);
});

test("in a zoomed view the text goes under the pictures, or alone into the middle", () => {
  const view = { x: 960, y: 500, width: 960, height: 500 };
  const layout = replyLayout(view, [{ width: 90, height: 900 }], true);
  expect(layout.pictures).toEqual([{ centerX: 1440, centerY: 620, width: 22.5, height: 225 }]);
  // The pictures' area ends at 500 + 0.48 * 500 = 740, and the gap is 3% of the height, 15.
  expect(layout.textCenter(100)).toEqual({ centerX: 1440, centerY: 740 + 15 + 50 });
  expect(replyLayout(view, [], true).textCenter(100)).toEqual({ centerX: 1440, centerY: 750 });
  // A long one begins on the board.
  expect(replyLayout(view, [], true).textCenter(900)).toEqual({ centerX: 1440, centerY: 500 + 450 });
});
