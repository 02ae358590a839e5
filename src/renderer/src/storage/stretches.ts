import type { NextStretch } from "../../../shared/files.ts";
import { isRecord } from "../../../shared/json.ts";
import type { Size } from "../../../shared/size.ts";
import { createBoardReader } from "./boardFile/index.ts";

async function* textOf(next: NextStretch): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  let coming = next();
  for (let bytes = await coming; bytes.length > 0; bytes = await coming) {
    // The host fetches the next one while this one is read.
    coming = next();
    yield decoder.decode(bytes, { stream: true });
  }
  yield decoder.decode();
}

/** Reads a board file that the host hands over. Fails with a SyntaxError when it is broken. */
export async function readBoardFile(next: NextStretch, { width, height }: Size) {
  const reader = createBoardReader(width, height);
  for await (const text of textOf(next)) reader.push(text);
  return reader.end();
}

/** How the file of the last session begins; the text of a board file in quotes follows. */
const sessionStart = /^\{"currentIndex":(\d+),"json":"/;

/** Takes the quotes and escapes off a text that may be longer than a string can be. */
async function unquote(
  first: string,
  others: AsyncIterable<string>,
  push: (text: string) => void,
): Promise<void> {
  let quoted = "";
  const pushQuoted = (text: string) => push(text.includes("\\") ? JSON.parse(`"${text}"`) : text);
  function take(more: string): void {
    // A picture goes on as it is. Elsewhere no escape sequence has a comma in it, so none is cut apart there.
    const end = /["\\]/.test(more) ? more.lastIndexOf(",") + 1 : more.length;
    if (end > 0) pushQuoted(quoted + more.slice(0, end));
    quoted = end > 0 ? more.slice(end) : quoted + more;
  }
  take(first);
  for await (const text of others) take(text);
  if (!quoted.endsWith('"}')) throw new SyntaxError("The session is cut off");
  pushQuoted(quoted.slice(0, -2));
}

/** The same of a file that another program has written anew, with an order and blanks of its own. Answers its page. */
async function parseSession(
  first: string,
  others: AsyncIterable<string>,
  push: (text: string) => void,
): Promise<number> {
  let text = first;
  for await (const more of others) text += more;
  const session: unknown = JSON.parse(text);
  if (!isRecord(session) || typeof session.json !== "string") throw new SyntaxError("This is no session");
  push(session.json);
  const index = Number(session.currentIndex);
  return index >= 1 ? Math.trunc(index) : 0;
}

/** The same for the work that the last session left, however many pages that has. */
export async function readSession(next: NextStretch, { width, height }: Size) {
  const reader = createBoardReader(width, height, Number.POSITIVE_INFINITY);
  const texts = textOf(next);
  const { value: first = "" } = await texts.next();
  const start = sessionStart.exec(first);
  const pageIndex = start ? Number(start[1]) : await parseSession(first, texts, reader.push);
  if (start) await unquote(first.slice(start[0].length), texts, reader.push);
  const file = reader.end();
  return file && { ...file.document, pageIndex };
}
