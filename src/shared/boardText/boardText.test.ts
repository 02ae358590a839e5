/*
 * Checks how a reply becomes plain text for the board, how its math is written, and how addresses
 * of pictures already on the board are taken out. Tables pair an input with its exact result, and
 * text that a page shows is tested apart from Markdown because its signs must survive. The last
 * two tests feed in very long, unfinished markup, where the time limit matters as much as the
 * result.
 */
import { expect, test } from "vitest";
import { chatGptPictureHost } from "../ai.ts";
import { formatBoardText, removeInsertedImageLinks } from "./index.ts";
import { formatBoardMath } from "./math.ts";

test.each([
  ["Sure!\r\n[[start]]\r\n$x^2 \\le \\frac{1}{2}$\r\n[[end]]", "x² ≤ (1)/(2)"],
  ["[[start]]a[[end]] [[start]]b[[end]] [[start]] [[end]]", "b"],
  ["Answer between\n[[start]]\n[[end]]", ""],
  ["[[start]]\nx = 2\n[[end]]\nIt stands between [[start]] and [[end]].", "x = 2"],
  [
    "## Result ##\n- [x] **done** and `co*d*e`\n  + [ ] ~~not~~ _yet_\n* C #",
    "Result\n☑ done and co*d*e\n☐ not yet\n• C #",
  ],
  [
    "> > ***deep `a`***\n* * *\nsnake_case_name, 2 * 3 * 4, \\*kept\\*",
    "deep a\n\nsnake_case_name, 2 * 3 * 4, *kept*",
  ],
  ["```py\n# **raw** $x^2$\n\n```\n**a\nb** ``c``", "# **raw** $x^2$\n**a\nb** c"],
  ["~~~\nopen *to* the end", "open *to* the end"],
  ['[**notes**](page-(2) "t"), [a\\]b](<c d>), ![cat](u.png)', "notes（page-(2)）, a]b（c d）, cat（u.png）"],
  [
    "[http://a.test/_x_](http://a.test/_x_) <https://b.test> [open](",
    "http://a.test/_x_ https://b.test [open](",
  ],
  ["It costs $5 or $6, US$7", "It costs $5 or $6, US$7"],
  ["$ a_1 $, \\(b^2\\), \\\\(c\\\\), \\[\nd\n\\], $$\ne\n$$, \\[f", "a₁, b², c, d, e, [f"],
])("%j is written as %j", (reply, text) => {
  expect(formatBoardText({ markdown: reply })).toBe(text);
});

test.each([
  ["Sure!\n[[start]]\n2*3*4 = 24\r\ndef __init__(self)\n[[end]]", "2*3*4 = 24\ndef __init__(self)"],
  ["# 1\n- $5 for `a` \\n ~~b~~\n", "# 1\n- $5 for `a` \\n ~~b~~"],
])("%j keeps its signs when a page shows it", (shown, text) => {
  expect(formatBoardText({ shown })).toBe(text);
});

test("pictures that aren't wanted leave no address behind", () => {
  expect(formatBoardText({ markdown: "![cat](u.png) [dog](v)" }, false)).toBe("dog（v）");
});

test.each([
  ["x^2 + y_{10} + x^{ab} + x^a", "x² + y₁₀ + x^(ab) + x^a"],
  ["\\sqrt{\\frac{x^{2}}{\\text{b}}} \\le 3\\pi", "√((x²)/(b)) ≤ 3π"],
  ["\\left(a\\right) \\leftarrow \\lambda \\constructor", "(a) \\leftarrow \\lambda \\constructor"],
  ["3\\times\\mathrm{m}\\,5\\%{}", "3×m 5%"],
  ["\\begin{aligned}\n a &= 1 \\\\[2pt]\n b &= 2\n\\end{aligned}", "a = 1\nb = 2"],
  ["\\begin{split}a&=\\pi&b&=1\\\\&=[1]\\\\*[2 mm][1,2]\\end{split}", "a=π b=1\n=[1]\n[1,2]"],
  ["\\\\begin{align*}a &= \\\\pi \\\\\\\\ b\\\\end{align*}", "a = π\nb"],
])("the math %j is written as %j", (tex, text) => {
  expect(formatBoardMath(tex)).toBe(text);
});

/**
 * The parentheses and the `&` let the first row below spell this address with escapes, an entity,
 * capitals and the default port; it must still count as the same one.
 */
const photo = "https://pics.test/a(1).png?w=1&h=2";
const gallery = `https://${chatGptPictureHost}/static-rsc-4/abc`;

// A null stands for a text that stays whole: a link with words of its own, an address in code and
// a longer address aren't touched. Gallery addresses match by their path, so `size=2` goes
// although `size=1` was inserted, while the path with a further `d` stays.
test.each([
  ["![cat](HTTPS://Pics.test:443/a\\(1\\).png?w=1&amp;h=2) Cats", "Cats"],
  [`See (${photo}). <${photo}> [${photo}](${photo})`, "See ()."],
  [`[big](${gallery}?size=2) ${gallery}d`, `${gallery}d`],
  [`[source](${photo}) \`${photo}\` ${photo}0`, null],
])("of %j, %j remains beside the pictures", (text, rest) => {
  const inserted = [photo, `${gallery}?size=1`];
  expect(removeInsertedImageLinks({ markdown: text }, inserted)).toEqual({ markdown: rest ?? text });
});

test("of a text that a page shows, only the addresses beside the pictures go", () => {
  const shown = `Cat [1](2) \`${photo}\`, <${photo}>.`;
  expect(removeInsertedImageLinks({ shown }, [photo])).toEqual({ shown: "Cat [1](2) ``, <>." });
});

// A search from every opener would take minutes; the benchmark has the real figures.
test("what a reply leaves open isn't searched for again and again", { timeout: 30_000 }, () => {
  const openers = [
    "$",
    "$a ",
    "[",
    "[a](<",
    "[](a\\)",
    "\\[",
    "\\(",
    "*a ",
    "_a ",
    "`",
    " ",
    "\\frac{",
    "\\begin{split}",
  ];
  // Each opener fills about 400,000 characters. The result need only be a string, so it's the time
  // limit that fails when every opener searches the rest of the text again.
  for (const opener of openers) {
    const open = `a${opener.repeat(400_000 / opener.length)}`;
    // Between double dollar signs the run can reach `formatBoardMath` as well.
    for (const text of [open, `$$${open}$$`])
      expect(formatBoardText({ markdown: text })).toBeTypeOf("string");
  }
});

test("blanks behind half a rule or half a row's distance are read once", { timeout: 30_000 }, () => {
  // Both inputs look like a rule or a row's distance until the `x` comes. They must keep their
  // blanks; only the row break before the bracket becomes a line break.
  const blanks = " ".repeat(400_000);
  expect(formatBoardText({ markdown: `---${blanks}x` })).toBe(`---${blanks}x`);
  expect(formatBoardMath(`\\begin{split}a\\\\[${blanks}x\\end{split}`)).toBe(`a\n[${blanks}x`);
});
