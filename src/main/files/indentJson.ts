const pieceSize = 2 ** 18;
/** Longer strings go as they are; what is shorter, with the line that may follow, fits behind a piece that is not full. */
const longString = 500;
const reserve = longString + 100;

const code = (sign: string) => sign.charCodeAt(0);
const [quote, backslash, comma, colon] = [code('"'), code("\\"), code(","), code(":")];
const [newLine, space] = [code("\n"), code(" ")];
const [openList, closeList, openRecord, closeRecord] = [code("["), code("]"), code("{"), code("}")];

/** Where the string's last quote is that goes on from there; -1 when it goes on in the next part. */
function stringEnd(json: Uint8Array, from: number): number {
  let end = json.indexOf(quote, from);
  for (; end >= 0; end = json.indexOf(quote, end + 1)) {
    let escapes = 0;
    while (json[end - 1 - escapes] === backslash) escapes++;
    if (escapes % 2 === 0) break;
  }
  return end;
}

/**
 * The form in which board files stand: like `JSON.stringify(value, null, 2)`, but for a text without blanks that comes
 * in parts, none of which ends within an escape sequence, and in pieces that let the host do other work in between.
 */
export function* indentJson(parts: Iterable<string>): Generator<Uint8Array> {
  let piece = Buffer.allocUnsafe(pieceSize);
  let length = 0;
  let depth = 0;
  let inString = false;
  /** The last sign has begun a list or a record. */
  let opened = false;

  function finish(): Uint8Array {
    const full = piece.subarray(0, length);
    piece = Buffer.allocUnsafe(pieceSize);
    length = 0;
    return full;
  }
  function startLine(): void {
    piece[length++] = newLine;
    for (let blank = 0; blank < 2 * depth; blank++) piece[length++] = space;
  }

  for (const part of parts) {
    const json = Buffer.from(part);
    for (let at = 0; at < json.length; at++) {
      if (length > pieceSize - reserve) yield finish();
      const sign = json[at]!;
      // Most of a file is digits.
      if (sign > comma && sign < colon && !inString && !opened) {
        piece[length++] = sign;
        continue;
      }
      if (!inString) {
        const closes = sign === closeList || sign === closeRecord;
        if (closes) depth--;
        // Between the signs of an empty list stands nothing.
        if (closes !== opened) startLine();
        opened = sign === openList || sign === openRecord;
        if (opened) depth++;
      }
      if (inString || sign === quote) {
        const last = stringEnd(json, inString ? at : at + 1);
        inString = last < 0;
        const end = inString ? json.length : last + 1;
        if (end - at > longString) {
          yield finish();
          yield json.subarray(at, end);
        } else {
          for (let from = at; from < end; from++) piece[length++] = json[from]!;
        }
        at = end - 1;
      } else {
        piece[length++] = sign;
        if (sign === comma) startLine();
        else if (sign === colon) piece[length++] = space;
      }
    }
  }
  yield finish();
}
