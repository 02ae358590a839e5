import type { NextStretch } from "../../../shared/files.ts";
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

/** The same for the work that the last session left, however many pages that has. */
export async function readSession(next: NextStretch, { width, height }: Size) {
  const reader = createBoardReader(width, height, Number.POSITIVE_INFINITY);
  const push = (quoted: string) => reader.push(quoted.includes("\\") ? JSON.parse(`"${quoted}"`) : quoted);
  let pageIndex: number | undefined;
  let quoted = "";
  for await (const text of textOf(next)) {
    const start = pageIndex === undefined ? sessionStart.exec(text) : null;
    if (start) pageIndex = Number(start[1]);
    const more = start ? text.slice(start[0].length) : text;
    // A picture goes on as it is. Elsewhere no escape sequence has a comma in it, so none is cut apart there.
    const end = /["\\]/.test(more) ? more.lastIndexOf(",") + 1 : more.length;
    if (end > 0) push(quoted + more.slice(0, end));
    quoted = end > 0 ? more.slice(end) : quoted + more;
  }
  if (pageIndex === undefined || !quoted.endsWith('"}')) throw new SyntaxError("The session is cut off");
  push(quoted.slice(0, -2));
  const file = reader.end();
  return file && { ...file.document, pageIndex };
}
