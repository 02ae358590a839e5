const pieceSize = 2 ** 18;
/** Longer strings go as they are; what is shorter, with the line that may follow, fits behind a piece that is not full. */
const longString = 500;
const reserve = longString + 100;

const code = (sign: string) => sign.charCodeAt(0);
const [quote, backslash, comma, colon, space] = [code('"'), code("\\"), code(","), code(":"), code(" ")];
const opening = [code("{"), code("[")];
const closing = [code("}"), code("]")];

/** Where the string ends that starts there. */
function stringEnd(json: Uint8Array, start: number): number {
  for (let end = json.indexOf(quote, start + 1); end > 0; end = json.indexOf(quote, end + 1)) {
    let escapes = 0;
    while (json[end - 1 - escapes] === backslash) escapes++;
    if (escapes % 2 === 0) return end + 1;
  }
  return json.length;
}

/**
 * The form in which board files stand: like `JSON.stringify(value, null, 2)`, but for a text without blanks that comes
 * in parts, none of which ends within a string or an empty list, and in pieces that let the host do other work in
 * between.
 */
export function* indentJson(parts: Iterable<string>): Generator<Uint8Array> {
  let piece = Buffer.allocUnsafe(pieceSize);
  let length = 0;
  let depth = 0;

  function finish(): Uint8Array {
    const full = piece.subarray(0, length);
    piece = Buffer.allocUnsafe(pieceSize);
    length = 0;
    return full;
  }
  function startLine(): void {
    piece[length++] = code("\n");
    for (let blank = 0; blank < 2 * depth; blank++) piece[length++] = space;
  }

  for (const part of parts) {
    const json = Buffer.from(part);
    for (let at = 0; at < json.length; at++) {
      if (length > pieceSize - reserve) yield finish();
      const sign = json[at]!;
      if (sign === quote) {
        const end = stringEnd(json, at);
        if (end - at > longString) {
          yield finish();
          yield json.subarray(at, end);
        } else {
          while (at < end) piece[length++] = json[at++]!;
        }
        at = end - 1;
        continue;
      }
      const closes = closing.includes(sign);
      if (closes) depth--;
      if (closes && !opening.includes(json[at - 1] ?? 0)) startLine();
      piece[length++] = sign;
      if (sign === colon) piece[length++] = space;
      else if (sign === comma) startLine();
      else if (opening.includes(sign)) {
        depth++;
        if (!closing.includes(json[at + 1] ?? 0)) startLine();
      }
    }
  }
  yield finish();
}
