import { describe, expect, it } from "vitest";
import { setLanguage } from "../language.ts";
import type { PageText } from "./document.ts";
import { boxCorners } from "./rotatedBox.ts";
import { drawnFontSize, fontFamilyCss, inReadingOrder, type MeasureText, wrapText } from "./textLayout.ts";
import {
  longestLineWidth,
  raiseToText,
  resizeTextFromCorner,
  scaleTexts,
  shrinkToLongestLine,
  widenToText,
} from "./texts.ts";

/** Every character is half as wide as the font is high, a Chinese one twice that. */
const measure: MeasureText = ({ fontSize }) => ({
  width: (line) => [...line].reduce((width, letter) => width + (letter > "⺀" ? fontSize : fontSize / 2), 0),
  lineHeight: fontSize,
});

function box(changes: Partial<PageText> = {}): PageText {
  return {
    id: "text",
    text: "lesson",
    centerX: 300,
    centerY: 200,
    width: 200,
    height: 50,
    angleDegrees: 0,
    zIndex: 1,
    aboveInk: false,
    fontFamily: "",
    fontSize: 28,
    fontBold: false,
    color: "#ffffff",
    ...changes,
  };
}

const topLeft = (item: PageText) => boxCorners(item)[0];

describe("wrapping", () => {
  it("measures a long line of characters without width only a few times", () => {
    let measured = 0;
    const width = (line: string) => {
      measured += line.length;
      return 0;
    };
    expect(wrapText({ width, lineHeight: 28 }, "\u200b".repeat(5000), 200)).toHaveLength(1);
    expect(measured).toBeLessThan(30 * 5000);
  });

  const font = measure(box({ fontSize: 20 }));
  it.each([
    ["breaks after blanks", "a b c d", 20, ["a", "b", "c", "d"]],
    ["lets the blank at a break hang", "ab cd", 20, ["ab", "cd"]],
    ["breaks a word only when it must", "to extraordinary", 60, ["to", "extrao", "rdinar", "y"]],
    ["breaks Chinese anywhere", "今天我们写字", 45, ["今天", "我们", "写字"]],
    ["keeps a character that is too wide", "字写", 5, ["字", "写"]],
    ["keeps composed characters whole", "👩🏽‍🏫👩🏽‍🏫", 1, ["👩🏽‍🏫", "👩🏽‍🏫"]],
    ["keeps empty lines", "a\n\nb\n", 50, ["a", "", "b", ""]],
    ["keeps blanks at the start", "  a", 50, ["  a"]],
  ])("%s", (_case, value, width, lines) => {
    expect(wrapText(font, value, width)).toEqual(lines);
  });
});

describe("reading order", () => {
  it.each([
    ["ar", "-5x = 15", "\u2066-5x = 15\u2069"],
    ["ar", "2. 1/2 + 1/3 = 5/6", "2. \u20661/2 + 1/3 = 5/6\u2069"],
    ["ar", "- x = 2", "- \u2066x = 2\u2069"],
    ["ar", "✓ x = 2", "✓ \u2066x = 2\u2069"],
    ["ar", "It began in\n1939. (Not here.)", "\u2066It began in\u2069\n\u20661939. (Not here.)\u2069"],
    ["ar", "أ) 5 - ؟ = -2", "أ) \u20665 - ؟\u200e = -2\u2069"],
    ["ar", "١٠) -x = 2", "١٠) \u2066-x = 2\u2069"],
    ["ar", "هـ) -x = 2", "هـ) \u2066-x = 2\u2069"],
    ["ar", "x هو العدد.", "x هو العدد."],
    ["ar", "س = ٥", "س = ٥"],
    ["ar", "8:00 - 8:45", "8:00 - 8:45"],
    ["ar", "| x | y |", "| x | y |"],
    ["en", "-5x = 15", "-5x = 15"],
  ])("with the program in %s, %s is drawn as %j", async (language, line, drawn) => {
    await setLanguage(language);
    expect(inReadingOrder(line, line.split("\n")).join("\n")).toBe(drawn);
  });
});

describe("scaling", () => {
  it.each([
    ["the height", { height: 60, fontSize: 80 }, 0.01, { width: 60, height: 18, fontSize: 24 }],
    ["the font", { height: 60 }, 0.01, { fontSize: 20 }],
    ["the greatest scale", {}, 100, { width: 10_000, height: 2_500 }],
    [
      "the size of a text that is smaller already",
      { width: 27, fontSize: 15 },
      0.9,
      { width: 27, fontSize: 20 },
    ],
  ])("stops at %s", (_case, start, scale, end) => {
    expect(scaleTexts([box(start)], scale, { x: 0, y: 0 })[0]).toMatchObject(end);
  });

  it("keeps a group together about its anchor", () => {
    const group = [box(), box({ centerX: 500, width: 400 })];
    const [first, second] = scaleTexts(group, 2, { x: 200, y: 100 });
    expect(first).toMatchObject({ centerX: 400, centerY: 300, width: 400, fontSize: 56 });
    expect(second).toMatchObject({ centerX: 800, centerY: 300, width: 800, fontSize: 56 });
  });
});

describe("dragging a corner", () => {
  const anchor = { x: 200, y: 175 };
  const drag = (dx: number, dy: number, start = box()) =>
    resizeTextFromCorner(start, "br", anchor, { x: 400 + dx, y: 225 + dy }, measure);

  it.each([
    ["along the diagonal", 200, 50, { width: 400, fontSize: 56 }],
    ["straight down", 0, 50, { width: 228, fontSize: 56 }],
    ["a little sideways", 20, 0, { width: 200, fontSize: 28 }],
    ["further sideways", 60, 0, { width: 232, fontSize: 28 }],
    ["far too small", -190, -49, { fontSize: 20 }],
    ["far too large", 4000, 1000, { fontSize: 200 }],
  ])("%s", (_case, dx, dy, size) => {
    const resized = drag(dx, dy);
    expect(resized).toMatchObject(size);
    expect(topLeft(resized).x).toBeCloseTo(anchor.x);
    expect(topLeft(resized).y).toBeCloseTo(anchor.y);
  });

  it("begins at the size that is shown, however small the font", () => {
    expect(drag(1, 0, box({ fontSize: 15 }))).toMatchObject({ width: 200, fontSize: 20 });
  });
});

describe("fitting the box to its text", () => {
  const turned = box({ angleDegrees: 37, width: 400, text: "one\r\nlonger line" });

  it("narrows it, its top left corner fixed", () => {
    const shrunk = shrinkToLongestLine(turned, measure);
    expect(shrunk.text).toBe("one\nlonger line");
    expect(shrunk.width).toBe(longestLineWidth(shrunk, measure));
    expect(topLeft(shrunk).x).toBeCloseTo(topLeft(turned).x);
    expect(topLeft(shrunk).y).toBeCloseTo(topLeft(turned).y);
    expect(shrinkToLongestLine(shrunk, measure)).toEqual(shrunk);
  });

  it("raises one that would cut off its last lines, and leaves a higher one alone", () => {
    const cramped = box({ width: 60, text: "one two three four" });
    const raised = raiseToText(cramped, measure);
    expect(raised).toMatchObject({ width: 60, height: 6 * 28 + 9 });
    expect(topLeft(raised)).toEqual(topLeft(cramped));
    expect(raiseToText(box({ height: 300 }), measure).height).toBe(300);
    // Shown at half its size on another board.
    const halved = box({ width: 30, height: 25, fontSize: 14, scale: 0.5, text: cramped.text });
    expect(raiseToText(halved, measure).height).toBe(raised.height / 2);
    // Another board made it narrower than any that people may make.
    const narrow = box({ width: 26, height: 25, fontSize: 14, text: "sun" });
    expect(raiseToText(narrow, measure).height).toBe(2 * 14 + 7);
  });
});

it("widens whatever an earlier version made smaller than it is drawn, so that its line stays whole", () => {
  for (let length = 1; length < 20; length += 0.07) {
    const letters: MeasureText = (font) => {
      const drawn = drawnFontSize(font);
      return { width: () => length * drawn, lineHeight: drawn };
    };
    const { width, height, ...large } = shrinkToLongestLine(box({ width: 900 }), letters);
    const small = { ...large, width: width / 1.5, height: height / 1.5, fontSize: 28 / 1.5 };
    expect(widenToText(small, letters).width).toBeGreaterThanOrEqual(longestLineWidth(small, letters));
  }
});

it("looks only for the first of the thousand fonts that a file may name", () => {
  const fontFamily = Array.from({ length: 1000 }, (_, index) => `font ${index}`).join();
  expect(fontFamilyCss(box({ fontFamily }))).toMatch(/^"font 0", ("font \d+", ){15}"Segoe UI", sans-serif$/);
});
