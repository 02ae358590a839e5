// Tidies text that was read off a page.

import { markup } from "./markup.ts";
import { toSuper } from "./tex.ts";

/**
 * The order counts: no-break spaces become plain ones first, so that they go from the ends of
 * lines too, and only then are runs of empty lines seen as such. The lookbehind lets a match begin
 * only at the first of several blanks.
 */
const clean = (text: string): string =>
  text
    .replace(/\u00a0/g, " ")
    .replace(/\r\n/g, "\n")
    .replace(/(?<![ \t])[ \t]+\n/g, "\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();

const endsInOperand = /[a-zA-Z0-9)\]}\u0370-\u03ff]$/;
const endsInScript = /[⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾ⁿⁱ₀-₎]$/;
const endsInOperator = /[-+±=×·÷]$/;
const beginsWithOperator = /^[-+±=≈≠≤≥×·÷/*]/;

function joined(line: string, next: string): string | null {
  // A bar means a row of a table, which has to keep its line.
  if (!line || !next || line.length > 120 || line.includes("|") || next.includes("|")) return null;
  if (/^\d{1,4}$/.test(next) && endsInOperand.test(line)) return line + toSuper(next);
  if (endsInOperator.test(line)) {
    // After "a +" comes "b", which gives "a +b".
    const operand = /^[a-zA-Z0-9(]/.test(next) && !endsInOperator.test(next);
    return operand || beginsWithOperator.test(next) ? line + next : null;
  }
  const math = endsInOperand.test(line) || endsInScript.test(line);
  return math && beginsWithOperator.test(next) ? `${line} ${next}` : null;
}

/** For a formula of which typesetting has put each piece into a block of its own, which reads as a line. */
export function repairBrokenMathLines(text: string): string {
  const lines: string[] = [];
  for (const next of clean(text).split("\n")) {
    // A joined line is what the next one is tried on, so "a", "= b" and "+ c" end as "a = b + c".
    const whole = joined(lines[lines.length - 1]?.trimEnd() ?? "", next.trimStart());
    if (whole === null) lines.push(next);
    else lines[lines.length - 1] = whole;
  }
  return clean(lines.join("\n"));
}

const isChrome = (line: string) =>
  markup.chromeLines.includes(line.toLowerCase()) ||
  (line.length < 48 && markup.chromePhrases.some((phrase) => line.includes(phrase)));

/**
 * Cleaned again, since dropped lines can leave empty ones side by side.
 */
export const stripChrome = (text: string): string =>
  clean(
    clean(text)
      .split("\n")
      .filter((line) => !isChrome(line.trim()))
      .join("\n"),
  );
