import { decodeHTML } from "entities/decode";
import { lastMarked, markupOf } from "../../../../shared/replyMarks.ts";
import { linesOf, type TranscriptPageBody } from "./blocks.ts";
import { parsePages } from "./markup.ts";

const emptyPages = (count: number) => new Array<TranscriptPageBody>(Math.max(1, count)).fill("");

const sliceMarked = (reply: string) =>
  lastMarked(linesOf(reply).join("\n"), (inner) => markupOf(inner, decodeHTML));

/** One body for each picture of a request; nothing when the reply holds no markup of any use. */
export function pageBodies(reply: string, count: number): TranscriptPageBody[] | undefined {
  const pages = parsePages(sliceMarked(reply) ?? "");
  const bodies = emptyPages(count);
  for (const [number, blocks] of pages) {
    const known = number >= 1 && number <= bodies.length;
    if (blocks.length > 0 && (known || pages.size === 1))
      bodies[known ? number - 1 : 0] = JSON.stringify({ blocks });
  }
  return bodies.some(Boolean) ? bodies : undefined;
}

/** For a reply without markup, in which lines like "第2页" may head the pages. */
export function splitPlainPages(reply: string, count: number): TranscriptPageBody[] {
  const pages: string[][] = emptyPages(count).map(() => []);
  let filling = pages[0]!;
  for (const line of linesOf(reply)) {
    const headed = pages[Number(/^第\s*(\d+)\s*页$/.exec(line.trim())?.[1]) - 1];
    if (headed) {
      filling = headed;
      filling.length = 0;
    } else {
      filling.push(line);
    }
  }
  return pages.map((lines) => lines.join("\n").trim());
}
