// Finds Markdown's tokens in one pass from left to right, in time that grows only with the text's length.

import { createSource, type Source } from "./source.ts";

export type Token =
  /** Stands for `text`, which is not looked into. */
  | { kind: "literal"; text: string }
  | { kind: "link"; picture: boolean; label: string; address: string }
  | { kind: "angle" | "bare"; address: string }
  | { kind: "math" | "emphasis"; text: string };

type Found = { token: Token; end: number } | null;

/**
 * A rule is only tried at the characters in `starts`, so a pattern that allows leading blanks has
 * to list blank and tab too. `find` gives the index behind the token, or null to let the next rule
 * try.
 */
interface Rule {
  /** The characters that it can begin with. */
  starts: string;
  find(source: Source, at: number): Found;
}

const literal = (text: string): Token => ({ kind: "literal", text });
const math = (text: string): Token => ({ kind: "math", text });
const emphasis = (text: string): Token => ({ kind: "emphasis", text });

/** For tokens whose pattern can't run far and then fail. */
const simple = (starts: string, pattern: RegExp, token: (match: RegExpExecArray) => Token | null): Rule => ({
  starts,
  // The pattern must be sticky, or it could match further on and `end` would be wrong. `token` may
  // still refuse a match by giving null.
  find(source, at) {
    const match = source.match(pattern, at);
    const made = match && token(match);
    return made && { token: made, end: at + match[0].length };
  },
});

const lineBreak = /[\r\n]/g;

interface Enclosure {
  starts: string;
  /** Both are sticky. */
  opener: RegExp;
  /**
   * Must have no capturing group, because `next` skips a match whose first group is set.
   */
  closer: RegExp;
  oneLine?: boolean;
  token(body: string): Token;
}

/** A body, as short as possible, between an opener and a closer. */
function enclosed({ starts, opener, closer, oneLine, token }: Enclosure): Rule {
  // The lookahead takes up no characters, so overlapping closers are all found. The expression is
  // built once for each rule, since the source remembers places by this very object.
  const closerPlaces = new RegExp(`(?=${closer.source})`, "gu");
  return {
    starts,
    find(source, at) {
      const opened = source.match(opener, at);
      if (!opened) return null;
      const from = at + opened[0].length;
      // One further on, so that a body has at least one character: "$$$$" is no math.
      const to = source.next(closerPlaces, from + 1);
      if (to === Infinity || (oneLine && source.next(lineBreak, from) < to)) return null;
      return { token: token(source.text.slice(from, to)), end: to + source.match(closer, to)![0].length };
    },
  };
}

/**
 * An open fence runs to the end of the text, so the search can't fail after a long way.
 */
const fencedCode = simple(
  " \t`~",
  /^[ \t]{0,3}(`{3,}(?!`)|~{3,}(?!~)).*\r?\n([\s\S]*?)(?:^[ \t]{0,3}\1[ \t]*$|(?![\s\S]))/my,
  ([whole, , body]) => literal(body ? body.replace(/(?<![\r\n])[\r\n]+$/, "") : whole),
);

const backticksEnd = /(?<=`)(?!`)/g;
const codeEnd = /[`\r\n]/g;

const inlineCode: Rule = {
  starts: "`",
  // In "``c``" the opening run ends at 2 and the next backtick is at 3, so `end` is 3 + 2 = 5. The
  // closing run must reach that far; a shorter one makes this no code.
  find(source, at) {
    const from = source.next(backticksEnd, at + 1);
    const to = source.next(codeEnd, from);
    const end = to + from - at;
    if (source.text[to] !== "`" || source.next(backticksEnd, to + 1) < end) return null;
    return { token: literal(source.text.slice(from, to)), end };
  },
};

/**
 * The first group takes escaped characters, so that "\]" doesn't end a label.
 */
const labelEnd = /(\\.)|[\]\r\n]/g;
const angleEnd = /[>\r\n]/g;
const destinationStep = /[^()\s\\]+|\\.|\([^()\s]*\)/y;
const linkClose = /(?:[ \t]+(?:"[^"\r\n]*"|'[^'\r\n]*'))?[ \t]*\)/y;

/**
 * Notes the end for every place passed on the way, so that later links which run into the same
 * stretch stop there instead of reading it again.
 */
function destinationEnd(source: Source, from: number): number {
  const ends = source.notes(destinationStep);
  const steps: number[] = [];
  let at = from;
  while (!ends.has(at)) {
    steps.push(at);
    const step = source.match(destinationStep, at);
    if (step) at += step[0].length;
    else ends.set(at, at);
  }
  const end = ends.get(at)!;
  for (const step of steps) ends.set(step, end);
  return end;
}

/** The length of the title and the closing parenthesis; 0 when they aren't there. */
function closeLength(source: Source, at: number): number {
  const lengths = source.notes(linkClose);
  if (!lengths.has(at)) lengths.set(at, source.match(linkClose, at)?.[0].length ?? 0);
  return lengths.get(at)!;
}

const link: Rule = {
  starts: "![",
  find(source, at) {
    const { text } = source;
    const picture = text[at] === "!";
    const labelFrom = at + (picture ? 2 : 1);
    if (text[labelFrom - 1] !== "[") return null;
    const labelTo = source.next(labelEnd, labelFrom);
    if (!text.startsWith("](", labelTo)) return null;

    const from = labelTo + 2;
    // Angle brackets count only when a closing parenthesis follows, after a title at most.
    // Otherwise the "<" is read as part of an ordinary destination.
    const angle = text[from] === "<" ? source.next(angleEnd, from) : Infinity;
    const inAngles = text[angle] === ">" && closeLength(source, angle + 1) > 0;
    const to = inAngles ? angle + 1 : destinationEnd(source, from);
    if (to === from || closeLength(source, to) === 0) return null;
    const address = inAngles ? text.slice(from + 1, angle) : text.slice(from, to);
    const label = text.slice(labelFrom, labelTo);
    return { token: { kind: "link", picture, label, address }, end: to + closeLength(source, to) };
  },
};

const bareAddress = simple(
  "hHbBdD",
  /(?:https?:\/\/|blob:|data:image\/)[^\s<>"'`[\]，。；！？、）】”’]+/iy,
  ([address]) => ({ kind: "bare", address }),
);

/**
 * Code stands first, and the scan goes on behind it, so links and addresses inside code are never
 * seen as such.
 */
const linkRules = [
  fencedCode,
  inlineCode,
  link,
  simple("<", /<((?:https?:\/\/|blob:|data:image\/)[^\s<>]+)>/iy, ([, address = ""]) => ({
    kind: "angle",
    address,
  })),
  bareAddress,
];

/**
 * The lookarounds let an opener match only a run of exactly `count` signs. An underscore beside a
 * letter or digit doesn't open or close, which keeps "snake_case_name", and the blanks keep "2 * 3
 * * 4".
 */
const emphases = [1, 2, 3].flatMap((count) =>
  [
    { mark: "*", beside: "[*]" },
    { mark: "_", beside: String.raw`[\p{L}\p{N}_]` },
  ].map(({ mark, beside }) =>
    enclosed({
      starts: mark,
      opener: new RegExp(String.raw`(?<!${beside})[${mark}]{${count}}(?![\s${mark}])`, "uy"),
      closer: new RegExp(String.raw`(?<!\s)[${mark}]{${count}}(?!${beside})`, "uy"),
      oneLine: true,
      token: emphasis,
    }),
  ),
);

const nothing = () => literal("");

/**
 * Closing number signs go only if their line began as a heading: "## Result ##" loses them, "* C
 * #" keeps its own.
 */
function headingEnd({ 0: whole, index, input }: RegExpExecArray): Token {
  const line = input.slice(input.lastIndexOf("\n", index) + 1, index);
  return literal(line.trimStart().startsWith("#") ? "" : whole);
}

/**
 * The order matters. Math comes before escapes, so "\[" is an escaped bracket only where no "\]"
 * follows; the rule comes before the bullet, or "* * *" would become one; and bullets come before
 * emphasis.
 */
const displayRules = [
  ...linkRules,
  enclosed({ starts: "$", opener: /\$\$/y, closer: /\$\$/y, token: math }),
  // A digit behind the second dollar sign makes both of them prices.
  simple("$", /(?<!\$)\$(?!\s)([^$\r\n]+)(?<!\s)\$(?![\d$])/y, ([, body = ""]) => math(body)),
  simple("$", /(?<!\$)\$[ \t]([^$\r\n]+)[ \t]\$(?![\d$])/y, ([, body = ""]) =>
    body.trim() ? math(body) : null,
  ),
  enclosed({ starts: "\\", opener: /(?<!\\)\\{1,2}\[/y, closer: /\\{1,2}\]/y, token: math }),
  enclosed({ starts: "\\", opener: /(?<!\\)\\{1,2}\(/y, closer: /\\{1,2}\)/y, oneLine: true, token: math }),
  simple("\\", /\\([\\`*_~#[\]>])/y, ([, escaped = ""]) => literal(escaped)),
  // Rule, heading, quote, bullet.
  simple(" \t-*", /^[ \t]{0,3}(?:[-*][ \t]*){2}[-*][-* \t]*$/my, nothing),
  simple(" \t#", /^[ \t]{0,3}#{1,6}(?:[ \t]+|$)/my, nothing),
  simple(" \t", /(?<![ \t])[ \t]+#+[ \t]*$/my, headingEnd),
  simple(" \t>", /^[ \t]{0,3}(?:>[ \t]?)+/my, nothing),
  simple(" \t-+*", /^[ \t]*[-+*][ \t]+(?:\[([ xX])\][ \t]+)?/my, ([, box]) =>
    literal(box === undefined ? "• " : box === " " ? "☐ " : "☑ "),
  ),
  ...emphases,
  simple("~", /~~(?!\s)([^~\r\n]+)(?<!\s)~~/y, ([, text = ""]) => emphasis(text)),
];

/** Where several rules match at one place, the first of the list wins. */
function scanner(rules: Rule[]) {
  const byStart = new Map<string, Rule[]>();
  for (const rule of rules) {
    for (const start of rule.starts) byStart.set(start, [...(byStart.get(start) ?? []), rule]);
  }

  function findAt(source: Source, at: number): Found {
    const candidates = byStart.get(source.text[at]!);
    if (!candidates) return null;
    for (const rule of candidates) {
      const found = rule.find(source, at);
      if (found) return found;
    }
    return null;
  }

  return (text: string, replace: (token: Token, written: string) => string): string => {
    const source = createSource(text);
    let result = "";
    let copied = 0;
    // Goes on behind a token, or by one character where there is none, so tokens never overlap.
    // The text between them is copied in one piece when the next is found.
    for (let at = 0; at < text.length; at = Math.max(at + 1, copied)) {
      const found = findAt(source, at);
      if (!found) continue;
      result += text.slice(copied, at) + replace(found.token, text.slice(at, found.end));
      copied = found.end;
    }
    return result + text.slice(copied);
  };
}

/** Replaces addresses alone. */
export const replaceAddresses = scanner([bareAddress]);
/** Replaces code, links and addresses. */
export const replaceLinkTokens = scanner(linkRules);
/** Replaces those, math and all other markers. */
export const replaceDisplayTokens = scanner(displayRules);
