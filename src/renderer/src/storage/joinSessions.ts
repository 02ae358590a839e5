import type { Size } from "../../../shared/size.ts";
import type { BoardDocument, BoardPage, SubBoard } from "../document/document.ts";
import { fittedPage, writtenPage } from "../ink/pageFit.ts";
import { maxSubBoardPages } from "./boardFile/format.ts";
import { documentHasContent } from "./boardFile/index.ts";

const isBlank = (page: BoardPage) => !documentHasContent({ pageIndex: 0, pages: [page] });

/** The document with no more pages than a board takes: blank pages go first, then the last ones become one. */
export function withinPages(work: BoardDocument, pageCap: number): BoardDocument {
  const pages = [...work.pages];
  let { pageIndex } = work;
  for (let index = pages.length - 1; index >= 0 && pages.length > pageCap; index--) {
    if (!isBlank(pages[index]!)) continue;
    pages.splice(index, 1);
    if (pageIndex > index) pageIndex--;
  }
  if (pages.length > pageCap) {
    const [first, ...others] = pages.splice(pageCap - 1).map(writtenPage);
    const last = [first!, ...others.map((page) => fittedPage(page, first!))];
    pages.push({
      ...first!,
      strokes: last.flatMap(({ strokes }) => strokes),
      images: last.flatMap(({ images }) => images),
      texts: last.flatMap(({ texts }) => texts),
    });
  }
  return { ...work, pages, pageIndex: Math.min(pageIndex, pages.length - 1) };
}

function joinSubBoards(last: SubBoard, today: SubBoard): SubBoard {
  const pages = [...last.pages, ...today.pages.filter((strokes) => strokes.length > 0)];
  if (pages.length > maxSubBoardPages) pages.push(pages.splice(maxSubBoardPages - 1).flat());
  const [width, height] = [Math.max(last.width, today.width), Math.max(last.height, today.height)];
  return { ...last, width, height, pages };
}

/** Today's pages behind those of the last session, which was perhaps on another canvas. */
export function joinSessions(
  last: BoardDocument,
  today: BoardDocument,
  canvas: Size | undefined,
  pageCap: number,
): BoardDocument {
  const pages = [
    ...last.pages,
    ...today.pages.map((page) => (page.width < 1 ? { ...page, ...canvas } : page)),
  ];
  const joined = { ...last, ...today, pages, pageIndex: last.pages.length + today.pageIndex };
  if (last.subBoard && today.subBoard) joined.subBoard = joinSubBoards(last.subBoard, today.subBoard);
  return withinPages(joined, pageCap);
}
