/*
 * Writes an element as plain text, with bars in tables, markers before list items and formulas in
 * characters. flattenHtml hands each element to flattenElement, which comes back to it for the
 * children; formulas go to flattenFormula, which prefers their TeX source to what is typeset. The
 * texts already read and the set of elements with their own lines are shared by all calls of one
 * reader. Captions of controls are dropped at the very end, from the whole text.
 */
import { all, normalized } from "../elements.ts";
import { repairBrokenMathLines, stripChrome } from "./lines.ts";
import { markerOf } from "./markers.ts";
import { markup } from "./markup.ts";
import { lines, texToPlain, toSub, toSuper } from "./tex.ts";
import { classText, isElement } from "./tree.ts";

const mute = "script,style,noscript,svg,button";
const raised = "sup,mjx-sup";
const lowered = "sub,mjx-sub";
const blocks =
  "p,li,ul,ol,dl,dt,dd,h1,h2,h3,h4,h5,h6,tr,blockquote,pre,section,article,figure,figcaption,details,summary";
const paragraphs = "p,li,pre,table";
/** Those of a matrix aren't displayed so. */
const derivationRow = 'mtable[displaystyle="true"] > mtr';
/** An equation that is aligned takes two. */
const lastCell = 'mtable:not([columnalign^="right left"]) > mtr > mtd,mtd:nth-child(even)';

const ownText = (node: Node) => (node.nodeType === Node.TEXT_NODE ? (node.nodeValue ?? "") : "");

const typeset = "[class*=katex],mjx-container,math";
/** In pieces that have to be joined. */
const isFormula = (element: Element) =>
  element.matches(markup.formula) && !element.querySelector(`${paragraphs},${typeset}`);

const children = (element: Element, flatten: (node: Node) => string) =>
  Array.from(element.childNodes, flatten).join("");

/**
 * The defaults stand in for children that are missing.
 */
const scripts = (base = "", under = "", over = "") => base + toSub(under) + toSuper(over);

/** MathML tells by their order what the children of these are. */
const mathMl: Record<string, (...parts: string[]) => string> = {
  msub: scripts,
  munder: scripts,
  // The second child is the raised one here, where scripts by itself would lower it.
  msup: (base, over) => scripts(base, "", over),
  mover: (base, over) => scripts(base, "", over),
  msubsup: scripts,
  munderover: scripts,
  // The brackets keep what belongs together: a+b over 2 becomes (a+b)/(2).
  mfrac: (over, under) => `(${over})/(${under})`,
  msqrt: (...parts) => `√(${parts.join("")})`,
  mtable: (...rows) => rows.join("").replace(/ $/, ""),
};

function flattenMath(node: Node): string {
  if (!isElement(node)) return ownText(node).replace(/\s+/g, " ");
  const classes = classText(node);
  if (node.matches("br,newline") || /\bnewline\b/.test(classes)) return " ";
  // KaTeX can hold a formula twice, as MathML and as HTML. Without this it would be read double.
  if (node.matches(mute) || /\b(p?strut|vlist-s|katex-mathml)\b/.test(classes)) return "";
  const write = mathMl[node.localName];
  // The parts are told by their place, so only elements count: blanks between the tags would shift
  // them.
  if (write) return write(...Array.from(node.children, flattenMath));
  const text = children(node, flattenMath);
  if (node.matches(derivationRow)) return `${text}\n`;
  // In an aligned table the blank comes after every second cell: "a", "=b", "c", "=d" give "a=b
  // c=d".
  if (node.matches(lastCell)) return `${text} `;
  if (node.matches(raised) || /\bmsupsub\b/.test(classes)) return toSuper(text);
  return node.matches(lowered) ? toSub(text) : text;
}

function flattenFormula(formula: Element): string {
  // An annotation of another encoding, or of none, is read as TeX too if none is marked as such.
  const source =
    formula.querySelector('annotation[encoding="application/x-tex"]') ?? formula.querySelector("annotation");
  const tex = source?.textContent.trim();
  // querySelector doesn't find the formula itself, so a bare math element comes in by the
  // fallback.
  return tex ? texToPlain(tex) : lines(flattenMath(formula.querySelector(".katex-html,math") ?? formula));
}

/**
 * Gives elements as plain text, without those that are left out. It remembers what it has read, so it serves one look at
 * the page.
 */
export function createPlainText(leftOut: ReadonlySet<Node> = new Set()): (element: Element) => string {
  const flattened = new Map<Element, string>();
  /** Those that take lines of their own. */
  const onOwnLines = new Set<Node>();

  function tableLines(table: Element): string {
    // Cells "a" and "b" give "| a | b |". Line breaks within a cell become blanks, so a row stays
    // one line.
    return all(table, "tr")
      .map((row) => all(row, "th,td").map((cell) => ` ${normalized(flattenHtml(cell))} |`))
      .filter((cells) => cells.length > 0)
      .map((cells) => `|${cells.join("")}\n`)
      .join("");
  }

  function flattenElement(element: Element): string {
    if (element.matches("br")) return "\n";
    if (element.matches("table")) {
      onOwnLines.add(element);
      // A table without any cells in rows is read like other elements.
      return tableLines(element) || children(element, flattenHtml);
    }
    const classes = classText(element);
    if (element.matches(`${mute},[role="button"]`) || markup.suggestionClass.test(classes)) return "";
    const style = getComputedStyle(element);
    const { display, visibility, whiteSpaceCollapse } = style;
    if (display === "none" || visibility === "hidden" || /\bp?strut\b/.test(classes)) return "";
    if (/\bkatex\b/.test(classes) || element.matches("mjx-container,math")) {
      const formula = flattenFormula(element);
      // A formula of one line stays within its sentence; only a longer one gets lines of its own.
      if (!formula.includes("\n")) return formula;
      onOwnLines.add(element);
      return `${formula}\n`;
    }
    const inline = ["inline", "inline-block", "contents"].includes(display);
    // The listed blocks take their own lines however they are displayed, a div only if it isn't
    // inline.
    const ownLines = element.matches(blocks) || (element.matches("div") && !inline);
    const written = flattenContent(element, ownLines, whiteSpaceCollapse === "collapse");
    const text = isFormula(element) ? repairBrokenMathLines(written) : written;
    if (element.matches(raised)) return toSuper(text);
    if (element.matches(lowered)) return toSub(text);
    // An empty block leaves neither a line nor a lone marker.
    if (!ownLines || !text) return text;
    onOwnLines.add(element);
    // A block that ends with another block has its line break already; a second one would leave an
    // empty line.
    return markerOf(element, style) + text + (text.endsWith("\n") ? "" : "\n");
  }

  /** Where blanks collapse, those at the head of a line are only the markup's layout. */
  function flattenContent(element: Element, ownLines: boolean, collapses: boolean): string {
    let text = "";
    for (const node of element.childNodes) {
      // Has to come before onOwnLines is asked, since reading the node is what enters it there.
      const next = flattenHtml(node);
      // With nothing written yet, a block is at the head of a line. An inline element may follow
      // words outside it, so its first blank is kept.
      const atHead = text ? text.endsWith("\n") : ownLines;
      // "Note:" before a list of one item gives "Note:", then "• a" on the next line.
      if (onOwnLines.has(node) && text && !atHead) text += "\n";
      text += atHead && collapses && !isElement(node) ? next.trimStart() : next;
    }
    return text;
  }

  function flattenHtml(node: Node): string {
    if (leftOut.has(node)) return "";
    if (!isElement(node)) return ownText(node);
    // An empty text is remembered as well, so what was left out isn't read again.
    const text = flattened.get(node) ?? flattenElement(node);
    flattened.set(node, text);
    return text;
  }

  return (element) => stripChrome(flattenHtml(element));
}
