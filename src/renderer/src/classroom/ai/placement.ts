/*
 * Turns a chat reply into pictures and a text on the current board page. The slow work, converting
 * pictures and asking whether the reply is still current, comes first and leaves the document
 * untouched. From then on everything runs in one go: remember the old state, lay out, add the
 * items, repaint, select.
 */
import type { AiPlacementResult, AiReply, ReplyImage } from "../../../../shared/ai.ts";
import { formatBoardText, removeInsertedImageLinks } from "../../../../shared/boardText/index.ts";
import { maxReplyImages } from "../../../../shared/chatScripts.ts";
import { convertPicture } from "../../document/convertPicture.ts";
import type { BoardDocument, BoardPage, PageImage, PageText } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { newImage } from "../../document/images.ts";
import { currentPage, zAbove } from "../../document/pages.ts";
import { rawBase64 } from "../../document/png.ts";
import { arrivedText } from "../../document/texts.ts";
import { viewArea } from "../../document/zoom.ts";
import { replyLayout } from "./layout.ts";

export interface AiSessionHost {
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember">;
  /** The layer whose size is the board's. */
  board: HTMLElement;
  boardColor(): string;
  /** Repaints the page and its preview. */
  paint(): void;
  selectText(item: PageText): void;
  selectImages(items: PageImage[]): void;
}

export const nothingPlaced: AiPlacementResult = { text: false, images: 0 };

const longestText = 20_000;

const nextZ = ({ texts, images }: BoardPage) => zAbove([...texts, ...images]);

/**
 * Gives a list of one or none, so that flattening drops pictures that could not be converted.
 */
async function decode({ data, addresses }: ReplyImage) {
  const png = await convertPicture(rawBase64(data));
  return png ? [{ ...png, addresses }] : [];
}

/** Puts a reply on the page in view as one undo step, if `current` says that it still is the chat's latest. */
export async function placeAiReply(
  host: AiSessionHost,
  reply: AiReply,
  current: () => Promise<boolean>,
): Promise<AiPlacementResult> {
  const page = currentPage(host.doc);
  const pictures = (await Promise.all(reply.images.slice(0, maxReplyImages).map(decode))).flat();
  const addresses = pictures.flatMap((picture) => picture.addresses);
  // Only links of converted pictures are removed; a failed picture keeps its link in the text.
  const words = formatBoardText(removeInsertedImageLinks(reply.text, addresses), reply.includeImages)
    .slice(0, longestText)
    .trim();
  if (pictures.length === 0 && !words) return nothingPlaced;
  // Nothing is awaited after this: the reply or the page could be another by then.
  if (!(await current()) || currentPage(host.doc) !== page) return nothingPlaced;
  const view = viewArea(host.board);
  if (!view) return nothingPlaced;

  // Must come before the first push, or undo would bring back a page that already holds the
  // pictures.
  host.history.remember(host.doc);
  const layout = replyLayout(view, pictures, words !== "");
  // Counts up through the pictures and leaves the next number to the text: from 5, two pictures
  // get 5 and 6, the text 7.
  let zIndex = nextZ(page);
  const images = pictures.map(({ pngBase64 }, index) =>
    newImage(pngBase64, layout.pictures[index]!, zIndex++),
  );
  page.images.push(...images);

  let text: PageText | undefined;
  if (words) {
    const fitted = arrivedText(page, host.boardColor(), words, layout.textWidth, layout.textRoom);
    // The centre depends on the fitted height, so the text is measured first and placed
    // afterwards.
    text = { ...fitted, ...layout.textCenter(fitted.height), zIndex };
    page.texts.push(text);
  }

  host.paint();
  // With both kinds placed, only the pictures are selected.
  if (text && images.length === 0) host.selectText(text);
  else host.selectImages(images);
  return { text: text !== undefined, images: images.length };
}
