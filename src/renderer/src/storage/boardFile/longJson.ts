const code = (sign: string) => sign.charCodeAt(0);
const [quote, backslash, comma] = [code('"'), code("\\"), code(",")];
const [openList, closeList, openRecord, closeRecord] = [code("["), code("]"), code("{"), code("}")];

interface LongJson {
  push(stretch: string): void;
  /** The whole, in which each entry that was taken stands as its number. Fails when the text isn't JSON or is cut off. */
  end(): unknown;
}

/**
 * Parses JSON that comes in stretches, since it may be longer than a string can be. Of the lists right below the top
 * record every entry is parsed by itself and handed to `take`, so that only one is in memory twice.
 */
export function createLongJson(take: (entry: unknown) => void): LongJson {
  /** The text without the entries. */
  let frame = "";
  /** What has come of the present entry. */
  let entry = "";
  let taken = 0;
  let depth = 0;
  let inList = false;
  let inString = false;
  /** The next stretch begins with a sign that follows a backslash. */
  let escaped = false;

  function add(text: string): void {
    if (inList) entry += text;
    else frame += text;
  }

  function endEntry(): void {
    if (/\S/.test(entry)) {
      take(JSON.parse(entry));
      frame += taken++;
    }
    entry = "";
  }

  /** Where the open string ends; past the stretch when it goes on in the next one. */
  function endString(stretch: string, from: number): number {
    let at = from;
    for (; at < stretch.length; at++) {
      const sign = stretch.charCodeAt(at);
      if (sign === backslash) at++;
      if (sign === quote) break;
    }
    inString = at >= stretch.length;
    escaped = at > stretch.length;
    return at;
  }

  return {
    push(stretch) {
      let start = 0;
      for (let at = inString ? endString(stretch, Number(escaped)) + 1 : 0; at < stretch.length; at++) {
        const sign = stretch.charCodeAt(at);
        // Most of a file is spaces and digits.
        if (sign < quote || (sign > comma && sign < openList)) continue;
        if (sign === quote) {
          at = endString(stretch, at + 1);
        } else if (sign === openList || sign === openRecord) {
          depth++;
          if (depth === 2 && sign === openList) {
            add(stretch.slice(start, at + 1));
            start = at + 1;
            inList = true;
          }
        } else if (sign === comma || sign === closeList || sign === closeRecord) {
          if (depth === 2 && inList) {
            add(stretch.slice(start, at));
            endEntry();
            start = at;
            // A comma goes into the frame, and what follows it is the next entry.
            inList = sign === comma;
            frame += inList ? "," : "";
            start += Number(inList);
          }
          if (sign !== comma) depth--;
        }
      }
      add(stretch.slice(start));
    },
    end: () => JSON.parse(frame),
  };
}
