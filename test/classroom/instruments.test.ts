/*
 * Handles rulers, set squares, a protractor and a compass in the running program by mouse, pen and
 * finger, and judges them mostly by the pixels of ink left behind. The tests share one program, so
 * ink or zoom left over from one would disturb the next; open instruments are closed after each
 * test. For guiding, an `Edge` gives place and direction, `writeAlong` writes a crooked line past
 * it and turns the ink into distances from that edge, and `expectGuided` holds these to narrow
 * bounds.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, describe, expect, test } from "vitest";
import { startWithBoards } from "../boards/program.ts";
import { along, type Hands, type Place, useHands } from "../support/hands.ts";

const zoomKey = 0;
const cm = 96 / 2.54;

let started: Awaited<ReturnType<typeof startWithBoards>>;
let hands: Hands;

beforeAll(async () => {
  // The board has the lower right quarter, which its zoom shows at twice the size.
  started = await startWithBoards([{ path: "/dev/hidraw1", position: 9 }]);
  hands = await useHands(await started.program.board());
  await hands.page.locator("#hid-chrome").waitFor();
});
afterEach(async () => {
  // The list only sets the number of rounds. Each round looks up the last button anew, as places
  // shift when an instrument goes.
  for (const _ of await part(".instrument").all()) await part(".ruler-close").last().click();
});
afterAll(() => started.program.stop());

const part = (selector: string) => hands.page.locator(`#rulers ${selector}`);

async function middleOf(selector: string): Promise<Place> {
  const { x, y, width, height } = (await part(selector).last().boundingBox())!;
  return [x + width / 2, y + height / 2];
}

async function take(kind: string): Promise<void> {
  await hands.press("more");
  await hands.press("ruler");
  await hands.page.locator(`#ruler-picker [data-kind=${kind}]`).click();
}

async function switchZoom(on: boolean): Promise<void> {
  // The key toggles, and `on` only names the state to wait for. Asking for the state that already
  // holds would switch away from it and then time out.
  await started.boards.press(0, zoomKey);
  await expect.poll(() => part("").evaluate((layer) => layer.style.transform !== "")).toBe(on);
}

const devices = {
  mouse: (way: Place[]) => hands.mouse(...way),
  pen: (way: Place[]) => hands.pen(...way),
  // A finger rests a moment before it lifts.
  finger: (way: Place[]) => hands.touch([...along(way), way.at(-1)!], 8),
};

/** Seen from its first end, the instrument lies to the right of an edge. */
type Edge = readonly [from: Place, to: Place];

/** Writes a wavering line from the edge's middle to far past its end, and tells where the ink lies. */
async function writeAlong([from, to]: Edge, device: keyof typeof devices, outside = 5) {
  const length = Math.hypot(to[0] - from[0], to[1] - from[1]);
  const [x, y] = [(to[0] - from[0]) / length, (to[1] - from[1]) / length];
  // (x, y) is the unit vector along the edge, and (y, -x) points away from the instrument. For an
  // edge from left to right that is (0, -1), up the screen, so a negative `out` lies on the
  // instrument.
  const at = (gone: number, out: number): Place => [
    from[0] + gone * x + out * y,
    from[1] + gone * y - out * x,
  ];
  await devices[device]([
    at(length / 2, outside),
    at(0.7 * length, 40),
    at(0.9 * length, -30),
    at(length + 90, 25),
  ]);
  const ink = await hands.inked();
  // `inked` takes in ink from earlier lines too, so this one must go before the next is measured.
  await hands.press("undo");
  // The reverse of `at`: dot products with the same two vectors turn each pixel into its distance
  // from the edge and its way along it.
  const outs = ink.map((place) => (place[0] - from[0]) * y - (place[1] - from[1]) * x);
  const gones = ink.map((place) => (place[0] - from[0]) * x + (place[1] - from[1]) * y);
  return { nearest: Math.min(...outs), farthest: Math.max(...outs), beyond: Math.max(...gones) - length };
}

async function expectGuided(edge: Edge, device: keyof typeof devices, outside?: number): Promise<void> {
  const { nearest, farthest, beyond } = await writeAlong(edge, device, outside);
  // The hand strays 40 pixels off the edge, 30 onto the instrument and 90 past the end. Guided ink
  // shows none of that: it stays in a strip under 3 pixels wide and stops within 1.5 pixels of the
  // end.
  expect(nearest).toBeGreaterThan(-0.3);
  expect(nearest).toBeLessThan(1.1);
  expect(farthest).toBeLessThan(2.7);
  expect(beyond).toBeGreaterThan(-1.5);
  expect(beyond).toBeLessThan(1.5);
}

const rulerEdge = (zoom = 1): Edge => [
  [960 - 387.95 * zoom, 540 - 48 * zoom],
  [960 + 387.95 * zoom, 540 - 48 * zoom],
];

function squareEdges(width: number, height: number): Edge[] {
  // The right angle is at the lower left. The edges run clockwise on the screen, which keeps the
  // instrument to the right of each, as `Edge` demands.
  const corner: Place = [960 - width / 2, 540 + height / 2];
  const top: Place = [corner[0], corner[1] - height];
  const end: Place = [corner[0] + width, corner[1]];
  return [
    [end, corner],
    [corner, top],
    [top, end],
  ];
}

describe("a pen", () => {
  test("begun at the ruler runs along it and is measured; further off it is free", async () => {
    await take("straight");
    for (const device of ["mouse", "pen", "finger"] as const) await expectGuided(rulerEdge(), device);
    await expectGuided(rulerEdge(), "finger", -6);
    // The last line ran from the middle of the edge to its end: 387.95 pixels at 37.8 to the
    // centimetre are 10.26 cm. The reading outlasts the undo in `writeAlong`.
    expect(await part(".ruler-measure").innerText()).toBe("10.3 cm");
    await part(".ruler-unit").click();
    expect(await part(".ruler-measure").innerText()).toBe("102.6 mm");
    expect((await writeAlong(rulerEdge(), "pen", 20)).farthest).toBeGreaterThan(30);
  });

  test("that is quick along the ruler leaves a line of one width, as long as the ruler reads", async () => {
    await take("straight");
    const { mouse } = hands.page;
    // The edge lies at y 492, so the mouse passes 5 pixels outside it, in leaps of 20. Its 400
    // pixels are 10.58 cm, shown as 10.6.
    await mouse.move(700, 487);
    await mouse.down();
    await mouse.move(1100, 487, { steps: 20 });
    await mouse.up();
    const ink = await hands.inked();
    await hands.press("undo");
    const widthAt = (x: number) => ink.filter((place) => Math.floor(place[0]) === x).length;
    for (const x of [800, 1060, 1097]) expect(widthAt(x)).toBeGreaterThanOrEqual(2);
    expect(await part(".ruler-measure").innerText()).toBe("10.6 cm");
  });

  test.each([
    ["square45", 507.04, 507.04],
    ["square30", 556.84, 321.51],
  ])("runs along each edge of %s", async (kind, width, height) => {
    await take(kind);
    const [first, second, third] = squareEdges(width, height);
    await expectGuided(first!, "mouse");
    await expectGuided(second!, "finger");
    await expectGuided(third!, "pen", -5);
  });

  test("finds an instrument where a zoomed board shows it, and touches it there too", async () => {
    await switchZoom(true);
    await take("square30");
    await expectGuided(squareEdges(2 * 556.84, 2 * 321.51)[2]!, "finger");
    await part(".ruler-close").click();
    await take("straight");
    expect(await middleOf(".body")).toEqual([expect.closeTo(960, 0), expect.closeTo(540, 0)]);
    await expectGuided(rulerEdge(2), "pen");
    // A point (x, y) of the zoomed view is (960 + x / 2, 540 + y / 2) on the plain one, so the
    // middle, moved to (860, 440), is found at (1390, 760) afterwards.
    await hands.mouse([960, 540], [860, 440]);
    await switchZoom(false);
    expect(await middleOf(".body")).toEqual([expect.closeTo(1390, 0), expect.closeTo(760, 0)]);
  });
});

test("ink on the second board is as wide beside a zoomed board as beside a plain one", async () => {
  const { page } = hands;
  const amountOfInk = () =>
    page.locator("#sub-board canvas.dry").evaluate((layer: HTMLCanvasElement) => {
      const { data } = layer.getContext("2d")!.getImageData(0, 0, layer.width, layer.height);
      // Every fourth byte is alpha, so the sum grows with the area of the ink, whatever its
      // colour.
      return data.reduce((sum, value, index) => (index % 4 === 3 ? sum + value : sum), 0);
    });
  const act = (action: string) => page.locator(`#sub-board [data-action=${action}]`).click();
  await hands.press("more");
  await hands.press("subBoard");
  await hands.pen([600, 400], [1200, 400]);
  const plain = await amountOfInk();
  await switchZoom(true);
  // Undo and redo bring the stroke back while the board is zoomed; its amount of ink may then
  // differ by less than 5 percent.
  await act("undo");
  await act("redo");
  expect((await amountOfInk()) / plain).toBeCloseTo(1, 1);
  await act("close");
  await switchZoom(false);
});

test("a ruler is turned about its left end, stretched and magnified, and guides as it then lies", async () => {
  await take("straight");
  const left = 960 - 387.95;
  await hands.mouse([960, 540], [960, 140]);
  const [x, y] = await middleOf(".ruler-rotate");
  // A quarter turn clockwise about (left, 140) takes the handle's offset (dx, dy) to (-dy, dx).
  await devices.finger([
    [x, y],
    [left - (y - 140), 140 + (x - left)],
  ]);
  expect(await part(".ruler-angle").innerText()).toBe("-90°");
  const end = await middleOf(".ruler-stretch");
  // The ruler now hangs down, so pulling up shortens it: 775.9 pixels less 9 cm and 4 pixels leave
  // 11 cm and 16 pixels. One press of the zoom button then makes that 1.5 times as long.
  await hands.pen(end, [end[0], end[1] - 9 * cm - 4]);
  await hands.touch([await middleOf(".ruler-zoom")]);
  expect(await part("text").last().textContent()).toBe("10");
  // The upper edge now faces right, 48 * 1.5 = 72 pixels from the turning point.
  const edge = left + 72;
  await expectGuided(
    [
      [edge, 140],
      [edge, 140 + 1.5 * (11 * cm + 16)],
    ],
    "mouse",
  );
});

test("a ruler stays as it is turned when the view changes under the hand", async () => {
  const { mouse } = hands.page;
  await take("straight");
  const [x, y] = await middleOf(".ruler-rotate");
  await mouse.move(x, y);
  await mouse.down();
  await mouse.move(x, y + 100, { steps: 5 });
  const angle = await part(".ruler-angle").innerText();
  await switchZoom(true);
  await mouse.move(x, y + 120, { steps: 5 });
  await mouse.up();
  await switchZoom(false);
  expect(await part(".ruler-angle").innerText()).toBe(angle);
});

test("a protractor reads the angle between its arms, and lets pens write beside its disc", async () => {
  await take("protractor");
  expect(await part(".protractor-read").innerText()).toBe("∠90°");
  await devices.finger([await middleOf(".protractor-ray"), [1300, 450], [1380, 740]]);
  expect(await part(".protractor-read").innerText()).toBe("∠180°");
  await hands.pen([640, 380], [700, 380]);
  expect(await hands.ink(645, 380)).toBe("#ffffff");
  await hands.press("undo");
});

describe("a compass", () => {
  const needle: Place = [960 - 159.43, 540 + 190.45];
  const fromNeedle = ([x, y]: Place) => Math.hypot(x - needle[0], y - needle[1]);
  // Only the direction counts: the arc keeps its radius of 8 cm, about 302 pixels, though the hand
  // is 300 from the needle.
  const above: Place = [needle[0], needle[1] - 300];

  test("draws its arc and a dot as one step, but only with the pen", async () => {
    await take("compass");
    await hands.press("eraser");
    const leg = await middleOf(".sweep");
    await hands.mouse(leg, above, leg);
    await hands.mouse(leg, above);
    expect(await hands.inked()).toEqual([]);

    await hands.press("pen");
    await devices.finger([await middleOf(".sweep"), [needle[0] - 300, needle[1]]]);
    const upright = await part(".compass-label").evaluate((label) => {
      const turned = new DOMMatrix(getComputedStyle(label.parentElement!).transform);
      // `a` is positive while the whole turn stays within 90° of upright. A `rotate` of "none"
      // parses to NaN and counts as 0.
      return turned.rotateSelf(parseFloat(getComputedStyle(label).rotate) || 0).a > 0;
    });
    expect(upright).toBe(true);
    const reaches = (await hands.inked()).map(fromNeedle);
    expect(reaches.filter((reach) => reach < 3).length).toBeGreaterThan(10);
    expect(reaches.filter((reach) => reach > 3 && Math.abs(reach - 8 * cm) > 1.5)).toEqual([]);
    expect(reaches.length).toBeGreaterThan(1000);
    await hands.press("undo");
    expect(await hands.inked()).toEqual([]);
  });

  test.each([
    ["it is closed", "#rulers .ruler-close", async () => {}],
    ["a new page comes", "#toolbar [data-command=newPage]", () => hands.press("prevPage")],
  ])("keeps the arc under way when %s", async (_, button, goBack) => {
    const { page } = hands;
    await take("compass");
    await page.mouse.move(...(await middleOf(".sweep")));
    await page.mouse.down();
    await page.mouse.move(...above);
    await page.locator("#compass-arc").waitFor();
    const { x, y, width, height } = (await page.locator(button).boundingBox())!;
    // The mouse still holds the leg, so a finger presses the button. The arc must be finished by
    // that press, before the mouse lifts.
    await hands.touch([[x + width / 2, y + height / 2]]);
    await page.locator("#compass-arc").waitFor({ state: "hidden" });
    await page.mouse.up();
    await goBack();
    expect((await hands.inked()).length).toBeGreaterThan(500);
    await hands.press("undo");
  });

  test("leaves the arc under way behind when another lesson is opened", async () => {
    const { page } = hands;
    const lesson = join(started.program.folders.documents, "empty.quillet");
    writeFileSync(lesson, JSON.stringify({ Pages: [{ Strokes: [] }] }));
    await hands.pen([300, 300], [700, 300]);
    await take("compass");
    await page.mouse.move(...(await middleOf(".sweep")));
    await page.mouse.down();
    await page.mouse.move(...above);
    await page.locator("#compass-arc").waitFor();
    started.program.choose(lesson);
    // Dispatched clicks leave the real mouse in place with its button down, so the arc is still
    // under way when the lesson is replaced.
    await page.locator("[data-command=open]").dispatchEvent("click");
    await page.locator("[data-choice=discard]").dispatchEvent("click");
    await expect.poll(hands.inked).toEqual([]);
    await page.mouse.up();
    expect(await hands.inked()).toEqual([]);
  });
});

test("of two rulers the one last taken hold of lies on top, and a second hand takes over from the first", async () => {
  const { page } = hands;
  await take("straight");
  await take("straight");
  await hands.mouse([960, 540], [960, 600]);
  // At y 520 lies only the first ruler, from 492 to 588; the second now spans 552 to 648. Taking
  // hold brings the first to the top, and the next move puts its upper edge at 502.
  await page.mouse.move(960, 520);
  await page.mouse.down();
  await page.mouse.move(960, 530);
  // Both rulers lie here.
  await devices.finger([
    [900, 580],
    [900, 280],
  ]);
  // The finger has taken over, so this move changes nothing: the first ruler ends at 502 - 300 =
  // 202, and the second stays at 552.
  await page.mouse.move(960, 900);
  await page.mouse.up();
  const tops = await part(".body").evaluateAll((bodies) =>
    bodies.map((body) => body.getBoundingClientRect().top),
  );
  expect(tops.map(Math.round)).toEqual([202, 552]);
});
