// A formula that a page has typeset, as plain text. The rows of a derivation are lines, all others are one.

import { rowDistance, unaligned } from "../../shared/texRows.ts";
import { normalized } from "../elements.ts";

const signs = new Map(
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
    approx: "≈",
    equiv: "≡",
    infty: "∞",
    sum: "∑",
    int: "∫",
    pi: "π",
    alpha: "α",
    beta: "β",
    gamma: "γ",
    theta: "θ",
    lambda: "λ",
    mu: "μ",
    sigma: "σ",
    quad: " ",
    qquad: " ",
  }),
);

const layout =
  /^(left|right|middle|[bB]igg?[lmr]?|(display|text|script|scriptscript)style|(no)?limits|nonumber|notag|hline|rm|bf|it|math(bb|cal|sf|tt|frak|scr|rm|bf|it)|text(bf|it|rm)?|boldsymbol|boxed|operatorname)$/;

function script(mark: string, plain: string, forms: string) {
  return (text: string): string => {
    const characters = [...text.replace(/\s+/g, "")];
    const raised = characters.map((character) => forms[plain.indexOf(character)]);
    return raised.every(Boolean) ? raised.join("") : `${mark}(${characters.join("")})`;
  };
}

export const toSuper = script("^", "0123456789+-=()ni", "⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾ⁿⁱ");
export const toSub = script("_", "0123456789+-=()", "₀₁₂₃₄₅₆₇₈₉₊₋₌₍₎");

const toScript = (_match: string, mark: string, text: string) => (mark === "^" ? toSuper : toSub)(text);

/** One round: the groups that hold no further braces. */
const resolveInnermost = (tex: string) =>
  tex
    .replace(/\\(?:mathrm|text|mathbf)\s*\{([^{}]*)\}/g, "$1")
    .replace(/\\sqrt\s*\{([^{}]*)\}/g, "√($1)")
    .replace(/\\[dt]?frac\s*\{([^{}]*)\}\s*\{([^{}]*)\}/g, "($1)/($2)")
    .replace(/([_^])\s*\{([^{}]*)\}/g, toScript)
    // A group that is nobody's argument would keep the fraction round it from being read.
    .replace(/\{(?<!(?:[_^}]|\\[a-z]+)\s*\{)([^{}]*)\}/g, "$1");

/** Without blanks that mean nothing. */
export const lines = (formula: string): string =>
  formula.split("\n").map(normalized).filter(Boolean).join("\n");

const takesGroups = /^(mathrm|text|mathbf|sqrt|[dt]?frac)$/;

/** Braces with what they hold, which may have braces in braces. */
const group = String.raw`\{(?:[^{}]|\{(?:[^{}]|\{[^{}]*\})*\})*\}`;
/** The beginning of an environment that is told its columns, and these. */
const columns = new RegExp(
  String.raw`(\\begin\s*\{(?:[a-z]*array|tabular|align(?:ed)?at)\*?\})(?:\s*\[[a-z]\])?\s*${group}`,
  "g",
);
const derivation = /^(?:align(?:ed)?(?:at)?|gather(?:ed)?|split|eqnarray)\*?$/;
const rowParts = new RegExp(String.raw`\\(?:(begin|end)\s*\{([^{}]*)\}|\\${rowDistance}|&)|&`, "g");

/** The rows of a matrix stay in one line, also within a derivation. */
function breakRows(tex: string): string {
  /** For each environment that is open, whether its rows are lines. */
  const open: boolean[] = [];
  const broken = tex
    .replace(/\s+/g, " ")
    .replace(columns, "$1")
    .replace(rowParts, (part, edge: string | undefined, name: string) => {
      const inLines = open.at(-1);
      if (part === "\\&") return part;
      if (part === "&") return inLines === false ? " " : part;
      if (!edge) return inLines ? "\n" : " ";
      if (edge === "begin") open.push(inLines !== false && derivation.test(name));
      else open.pop();
      return "";
    });
  return unaligned(broken);
}

/** Stand in for the braces that are written, while those that group are read. */
const [openBrace, closeBrace] = ["\ue000", "\ue001"];

export function texToPlain(source: string): string {
  let tex = breakRows(source)
    .replace(/\\[,;: ]/g, " ")
    .replace(/\\!|\\(?:left|right)\s*\./g, "")
    .replaceAll("\\{", openBrace)
    .replaceAll("\\}", closeBrace)
    .replace(/\\([%&#$|])/g, "$1")
    // A command is a script's whole argument: "90^\circ" must not raise only the "c".
    .replace(/([_^])(\\(?:mathrm|text)\s*\{[^{}]*\}|\\[a-zA-Z]+(?![a-zA-Z{]))/g, (whole, mark, command) =>
      signs.has(command.slice(1)) ? whole : `${mark}{${command}}`,
    )
    .replace(/\\([a-zA-Z]+)\*?/g, (command, name: string, at: number, whole: string) => {
      if (takesGroups.test(name)) return command;
      if (layout.test(name)) return "";
      // "\sin x" says something even without its backslash. Blanks keep it from running into letters beside it.
      const before = /[a-zA-Z]/.test(whole[at - 1] ?? "") ? " " : "";
      const after = /[{\\]/.test(whole[at + command.length] ?? "") ? " " : "";
      return signs.get(name) ?? before + name + after;
    });
  for (let round = 0, before = ""; round < 32 && tex !== before; round++) {
    before = tex;
    tex = resolveInnermost(tex);
  }
  tex = tex
    .replace(/([_^])(\w)/g, toScript)
    .replace(/\\([a-zA-Z]+)\*?/g, (_command, name: string) => (layout.test(name) ? "" : name))
    .replace(/[{}]/g, "");
  return lines(tex.replaceAll(openBrace, "{").replaceAll(closeBrace, "}"));
}
