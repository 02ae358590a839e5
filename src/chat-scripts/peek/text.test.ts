/*
 * Pins down by input and exact output how a formula in TeX becomes plain text, and which broken
 * lines of a formula are joined again. Each row makes one call and compares whole strings, so a
 * stray blank or line break already fails it.
 */
import { expect, test } from "vitest";
import { repairBrokenMathLines } from "./lines.ts";
import { texToPlain } from "./tex.ts";

// In the row with "pmatrix", the break between 1 and 2 becomes a blank because a matrix opens with
// its rows not counted as lines. The break with "[2pt]" comes after the matrix has closed, so
// "align*" makes it a line again. The last one stands outside any environment and is a blank.
test.each([
  ["x^{2}+\\frac{1}{2}", "x²+(1)/(2)"],
  ["x^{ab} + a_1", "x^(ab) + a₁"],
  ["y = \\sin x", "y = sin x"],
  ["x\\cos\\theta", "x cos θ"],
  ["90^\\circ, v_\\text{max}, e^\\pi", "90^(circ), v_(max), e^π"],
  ["\\frac{\\overline{AB}}{2} \\sqrt{\\mathbb{R}}", "(overline AB)/(2) √(R)"],
  ["a \\le b \\ne c", "a ≤ b ≠ c"],
  ["\\displaystyle\\left(\\frac{x^{2}}{\\sqrt{\\text{a}}}\\right)", "((x²)/(√(a)))"],
  ["a \\leftarrow \\{\\mathbb{R}\\}", "a leftarrow {R}"],
  ["\\begin{aligned}a &= 1\\\\b &= 5\\%\\end{aligned}", "a = 1\nb = 5%"],
  [
    "\\begin{align*}A &= \\begin{pmatrix}1\\\\2\\end{pmatrix}\\\\[2pt]\n&= 3\\end{align*} \\\\ c",
    "A = 1 2\n= 3 c",
  ],
  [
    "\\begin{split}[H^+]&=1\\\\ [OH^-]&=\\pi&b&=[1]\\\\*[2 mm][1,2]\\end{split}",
    "[H^+]=1\n[OH^-]=π b=[1]\n[1,2]",
  ],
  ["\\left\\{\\begin{array}[t]{l@{\\hspace{1em}}|r}x&1\\\\ [0,1)&2\\end{array}\\right.", "{x 1 [0,1) 2"],
  ["\\begin{alignedat}{2}a&=1\\\\b&=2\\end{alignedat}", "a=1\nb=2"],
])("%s reads as %s", (tex, plain) => {
  expect(texToPlain(tex)).toBe(plain);
});

// Three rows must come back unchanged: a second line that ends in "=", a table row before a dash,
// and words before a number keep their breaks.
test.each([
  ["x\n2\n+ y", "x² + y"],
  ["a +\nb", "a +b"],
  ["a +\nb =", "a +\nb ="],
  ["| a |\n- b", "| a |\n- b"],
  ["Thus:\n2", "Thus:\n2"],
])("the lines %j become %j", (broken, whole) => {
  expect(repairBrokenMathLines(broken)).toBe(whole);
});
