// Replies come from a foreign page and are often broken. They are cut up here, and never handed to the browser's parser.

export interface MarkupTag {
  /** In lower case. */
  name: string;
  closing: boolean;
  selfClosing: boolean;
  /** By their names as written. */
  attr: Map<string, string>;
}

/** Where a scan stands inside a tag; each is a bit. */
const between = 1;
const inName = 2;
const afterName = 4;
const beforeValue = 8;
const inBareValue = 16;
const inDoubleQuotes = 32;
const inSingleQuotes = 64;

const nameCharacter = /[\w:-]/;
const space = /\s/;
const tagStart = /<(\/?)([a-z][\w:-]*)(?=[\s/>])/iy;
const attributeOrSlash = /([\w:-]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s/]*)))?|\//g;

function nextState(state: number, character: string): number {
  if (state === inDoubleQuotes) return character === '"' ? between : state;
  if (state === inSingleQuotes) return character === "'" ? between : state;
  if (character === "/") return between;
  if (state === inBareValue) return space.test(character) ? between : state;
  if (state === beforeValue) {
    if (character === '"') return inDoubleQuotes;
    if (character === "'") return inSingleQuotes;
    return space.test(character) ? state : inBareValue;
  }
  if (nameCharacter.test(character)) return inName;
  if (state === between) return between;
  if (character === "=") return beforeValue;
  return space.test(character) ? afterName : between;
}

/** In "a<b and c>d" the signs are the writer's own. */
const fitsTag = (inside: string) => /^([\w:-]+\s*=|[\w:-]*\s*\/?$)/.test(inside.trim());

function readTag(slash: string, name: string, inside: string): MarkupTag {
  const tag: MarkupTag = { name: name.toLowerCase(), closing: !!slash, selfClosing: false, attr: new Map() };
  if (!inside) return tag;
  for (const [, key, double, single, bare] of inside.matchAll(attributeOrSlash)) {
    if (key) tag.attr.set(key, double ?? single ?? bare ?? "");
    else tag.selfClosing = true;
  }
  return tag;
}

/** Tells the tags and the character data between them in their order; comments are left out. */
export function scanMarkup(text: string, onTag: (tag: MarkupTag) => void, onData: (data: string) => void) {
  /**
   * The states in which a scan has passed each place. Only one that found no tag is ever met again, and a later one
   * would fare the same from there; so tags that never end are not read over and over.
   */
  const passed = new Uint8Array(text.length);

  function tagEnd(from: number): number {
    let state = between;
    for (let at = from; at < text.length && !(passed[at]! & state); at++) {
      passed[at]! |= state;
      if (state < inDoubleQuotes) {
        if (text[at] === ">") return at;
        if (text[at] === "<") return -1;
      }
      state = nextState(state, text[at]!);
    }
    return -1;
  }

  let dataFrom = 0;
  for (let at = text.indexOf("<"); at >= 0; at = text.indexOf("<", Math.max(at + 1, dataFrom))) {
    if (text.startsWith("<!--", at)) {
      onData(text.slice(dataFrom, at));
      const end = text.indexOf("-->", at + 4);
      dataFrom = end < 0 ? text.length : end + 3;
      continue;
    }
    tagStart.lastIndex = at;
    const start = tagStart.exec(text);
    const end = start ? tagEnd(tagStart.lastIndex) : -1;
    if (!start || end < 0) continue;
    const inside = text.slice(tagStart.lastIndex, end);
    if (!fitsTag(inside)) continue;
    onData(text.slice(dataFrom, at));
    onTag(readTag(start[1]!, start[2]!, inside));
    dataFrom = end + 1;
  }
  onData(text.slice(dataFrom));
}

/** The name is given in lower case. */
export function attribute({ attr }: MarkupTag, name: string): string | undefined {
  for (const [written, value] of attr) if (written.toLowerCase() === name) return value;
  return undefined;
}
