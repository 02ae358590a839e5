// TeX as a line of plain text. Replies sometimes double their backslashes, so a command has one or two.

import { rowDistance, unaligned } from "../texRows.ts";

const symbols = new Map(
  Object.entries({
    cdot: "·",
    times: "×",
    div: "÷",
    pm: "±",
    mp: "∓",
    le: "≤",
    leq: "≤",
    ge: "≥",
    geq: "≥",
    ne: "≠",
    neq: "≠",
    quad: "  ",
    qquad: "    ",
    approx: "≈",
    infty: "∞",
    pi: "π",
    theta: "θ",
    alpha: "α",
    beta: "β",
    gamma: "γ",
    sum: "∑",
    int: "∫",
    left: "",
    right: "",
    displaystyle: "",
  }),
);

const scriptable = "0123456789+-=()";
const scripts = { "^": "⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾", _: "₀₁₂₃₄₅₆₇₈₉₊₋₌₍₎" };
type ScriptMark = keyof typeof scripts;

export function formatScript(mark: ScriptMark, value: string): string {
  const characters = [...value].map((character) => scripts[mark][scriptable.indexOf(character)]);
  return characters.every(Boolean) ? characters.join("") : `${mark}(${value})`;
}

// What is left open takes the rest of the text and gives it back as it was, rather than being searched again and again.
const inlineMath = /(?<!\\)\\+\((.*?)((?<!\\)\\+\)|$)/gs;
const environments = [
  "aligned",
  "aligned\\*",
  "align",
  "align\\*",
  "gathered",
  "gather",
  "gather\\*",
  "split",
].map((name) => new RegExp(String.raw`(\\{1,2})begin\s*\{${name}\}(.*?)(\\{1,2}end\s*\{${name}\}|$)`, "gs"));

const afterRow = String.raw`${rowDistance}[ \t]*\n?`;
const rowBreak = new RegExp(String.raw`\\{2}${afterRow}`, "g");
const doubledRowBreak = new RegExp(String.raw`(?:\\{4}|\\{2}(?![\\a-zA-Z]))${afterRow}`, "g");

function rows(whole: string, backslashes: string, body: string, end: string): string {
  if (!end) return whole;
  return unaligned(body.replace(backslashes.length === 2 ? doubledRowBreak : rowBreak, "\n"))
    .split("\n")
    .map((row) => row.trim())
    .join("\n");
}

/** One round: the commands whose groups hold no further braces. */
const resolveInnermost = (tex: string) =>
  tex
    .replace(/\\{1,2}sqrt\s*\{([^{}]*)\}/g, "√($1)")
    .replace(/\\{1,2}[dt]?frac\s*\{([^{}]*)\}\s*\{([^{}]*)\}/g, "($1)/($2)")
    .replace(/\\{1,2}(?:boxed|boldsymbol|mathbf|mathrm|mathit|text)\s*\{([^{}]*)\}/g, "$1");

const toScript = (_whole: string, mark: ScriptMark, value: string) =>
  formatScript(mark, value.replace(/[{}]/g, ""));

export function formatBoardMath(raw: string): string {
  let tex = raw.trim().replace(inlineMath, (whole, inside: string, end: string) => (end ? inside : whole));
  if (tex.includes("begin"))
    tex = environments.reduce((text, environment) => text.replace(environment, rows), tex);
  // Symbols go before groups: "\times\text{m}" must not become the one name "\timesm".
  tex = tex
    .replace(/\\{1,2}([a-zA-Z]+)/g, (command, name: string) => symbols.get(name) ?? command)
    .replace(/([_^])(\{[-+=()\d]+\})/g, toScript);
  for (let round = 0, before = ""; round < 32 && tex !== before; round++) {
    before = tex;
    tex = resolveInnermost(tex);
  }
  return tex
    .replace(/\\{1,2}[,;:! ]/g, " ")
    .replace(/\\{1,2}([&%#])/g, "$1")
    .replace(/([_^])(\{[^{}]*\}|\d)/g, toScript)
    .replace(/(?<!\\)\{\s*\}/g, "")
    .trim();
}
