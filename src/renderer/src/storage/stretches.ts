import type { NextStretch } from "../../../shared/files.ts";
import type { JsonRecord } from "../../../shared/json.ts";
import { createBoardReader } from "./boardFile/index.ts";

async function* textOf(next: NextStretch): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  let coming = next();
  for (let bytes = await coming; bytes.length > 0; bytes = await coming) {
    // The host fetches the next one while this one is read. Nobody waits for it when this one is broken.
    coming = next();
    coming.catch(() => {});
    yield decoder.decode(bytes, { stream: true });
  }
  yield decoder.decode();
}

/** Reads a board file that the host hands over. Fails with a SyntaxError when it is broken. */
export async function readBoardFile(next: NextStretch) {
  const reader = createBoardReader();
  for await (const text of textOf(next)) reader.push(text);
  return reader.end();
}

/** A session holds little beside the board's text. A file that holds more is something else. */
const mostBeside = 1_000_000;

/** How much of a text in quotes is whole: up to its end, or to an escape sequence that goes on in the next stretch. */
function wholeLength(quoted: string): number {
  let length = 0;
  while (length < quoted.length && quoted[length] !== '"') {
    const next = quoted[length] !== "\\" ? 1 : quoted[length + 1] === "u" ? 6 : 2;
    if (length + next > quoted.length) break;
    length += next;
  }
  return length;
}

/**
 * Reads the work that the last session left, however many pages that has. The board's text stands there in quotes and may
 * be longer than a string can be; another program may have written the file anew, with blanks and an order of its own.
 */
export async function readSession(next: NextStretch) {
  const reader = createBoardReader(Number.POSITIVE_INFINITY);
  const stretches = textOf(next);
  let text = "";
  async function readOn(): Promise<boolean> {
    const { value, done } = await stretches.next();
    text += value ?? "";
    return !done;
  }

  let start: RegExpExecArray | null = null;
  while (!start) {
    if (text.length > mostBeside || !(await readOn())) throw new SyntaxError("This is no session");
    start = /"json"\s*:\s*"/.exec(text);
  }
  const before = text.slice(0, start.index + start[0].length);
  text = text.slice(before.length);
  do {
    const whole = text.slice(0, wholeLength(text));
    reader.push(whole.includes("\\") ? JSON.parse(`"${whole}"`) : whole);
    text = text.slice(whole.length);
    if (!text.startsWith('"') && !(await readOn())) throw new SyntaxError("The session is cut off");
  } while (!text.startsWith('"'));
  while (text.length < mostBeside && (await readOn()));
  const session: JsonRecord = JSON.parse(before + text);
  const pageIndex = Math.max(0, Math.trunc(Number(session.currentIndex)) || 0);
  const file = reader.end();
  return file && { ...file.document, pageIndex };
}
