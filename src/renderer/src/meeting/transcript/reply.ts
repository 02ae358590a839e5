import { decodeHTML } from "entities/decode";
import {
  holdsTags,
  lastMarkup,
  markedSpans,
  markupOf,
  unclosedPart,
  withoutMarks,
} from "../../../../shared/replyMarks.ts";
import { linesOf, type TranscriptBlock, type TranscriptPageBody } from "./blocks.ts";
import { parsePages } from "./markup.ts";

/** What a reply says of one picture of its request. */
export interface PageReading {
  body: TranscriptPageBody;
  /** False when the page did not come, or the reply broke off in it. */
  whole: boolean;
}

const readMarkup = (text: string) => markupOf(text, decodeHTML);

/** Some models forget the marks. */
function unmarkedMarkup(reply: string): string {
  const markup = readMarkup(withoutMarks(reply));
  return /<\/[a-z]/i.test(markup) ? markup : "";
}

const articlesIn = (markup: string): string[] => markup.match(/<article[^<>]*>/gi) ?? [];

/**
 * Some models put marks around each page. A page that comes again begins all of them anew, for those before it may be a
 * draft or answer an earlier message.
 */
function withPagesBefore(last: string, reply: string): string {
  if (articlesIn(last).length === 0) return last;
  const marked = [...markedSpans(reply)].reverse().map(({ from, to }) => readMarkup(reply.slice(from, to)));
  let pages: string[] = [];
  for (const markup of [...marked.filter((one) => one !== last), last]) {
    const articles = articlesIn(markup);
    if (articles.length === 0) continue;
    const isAgain = (page: string) => articles.some((article) => page.includes(article));
    // Some write each page twice.
    if (isAgain(pages.at(-1) ?? "")) pages.pop();
    if (pages.some(isAgain)) pages = [];
    pages.push(markup);
  }
  return pages.join("\n");
}

/** What is to be read as markup, and whether all of it came. Some remarks quote the marks, and some replies stop. */
function sliceMarked(reply: string): { markup: string; ended: boolean } | undefined {
  const begun = readMarkup(unclosedPart(reply));
  const marked = lastMarkup(reply, decodeHTML) ?? "";
  const markup = [begun, marked].find(holdsTags) || unmarkedMarkup(reply) || marked || begun;
  if (!markup) return undefined;
  if (markup === marked) return { markup, ended: true };
  const tags = markup.toLowerCase();
  const [opened, closed] = [tags.lastIndexOf("<article"), tags.lastIndexOf("</article")];
  return {
    markup: markup.replace(/<\/?[a-z][^<>]*$/i, ""),
    ended: closed > opened || (markup !== begun && opened < 0),
  };
}

/** The picture that each article belongs to. Models may count on from the last message, or in a way of their own. */
function picturesOf(numbers: number[], count: number, earlier: number): number[] {
  for (const before of [0, earlier]) {
    const pictures = numbers.map((number) => number - before - 1);
    if (pictures.every((picture) => picture >= 0 && picture < count)) return pictures;
  }
  // Some repeat the last message before they count on from it. Its pages have no picture here.
  const newest = Math.max(...numbers) - earlier;
  if (numbers.length > count && newest > 0 && newest <= count)
    return numbers.map((number) => number - earlier - 1);
  return numbers.map((_number, index) => Math.min(index, count - 1));
}

/** One reading for each of a request's pictures; the requests before it had `earlier` pictures. */
export function pageBodies(reply: string, count: number, earlier = 0): PageReading[] {
  const text = linesOf(reply).join("\n");
  const slice = sliceMarked(text);
  if (!slice) return splitPlainPages(withoutMarks(text), count).map((body) => ({ body, whole: true }));

  const { pages, last } = parsePages(withPagesBefore(slice.markup, text));
  const pictures = picturesOf([...pages.keys()], count, earlier);
  // Without an article nothing tells which pages came.
  const whole = last === undefined && slice.ended;
  const readings = Array.from({ length: count }, () => ({ blocks: [] as TranscriptBlock[], whole }));
  for (const [index, [number, blocks]] of [...pages].entries()) {
    const reading = readings[pictures[index]!];
    if (!reading) continue;
    reading.blocks.push(...blocks);
    reading.whole = slice.ended || number !== (last ?? 1);
    if (!reading.whole && blocks.length > 0) reading.blocks.push({ type: "text", lines: ["…"] });
  }
  return readings.map(({ blocks, whole }) => ({
    body: blocks.length > 0 ? JSON.stringify({ blocks }) : "",
    whole,
  }));
}

/** For a reply without markup, in which lines like "第2页" may head the pages. */
export function splitPlainPages(reply: string, count: number): TranscriptPageBody[] {
  const pages: string[][] = Array.from({ length: count }, () => []);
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
