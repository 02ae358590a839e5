import { createJobQueue } from "../../../../shared/jobQueue.ts";
import { maxTextLength } from "../../../../shared/phone.ts";
import type { Size } from "../../../../shared/size.ts";
import { wait } from "../../../../shared/wait.ts";
import { convertPicture } from "../../document/convertPicture.ts";
import type { BoardDocument, PageImage, PageText } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { newImage } from "../../document/images.ts";
import { currentPage, zAbove } from "../../document/pages.ts";
import type { DecodedPng } from "../../document/png.ts";
import { arrivedText } from "../../document/texts.ts";
import { viewArea } from "../../document/zoom.ts";
import { type Area, createSpotFinder } from "./freeSpot.ts";

/** More than a picture of half a 4K screen each way can show. The rest would only make the lesson large. */
const maxPixels = 3_000_000;

/** A page that is minimised gets no frames. */
const nextFrame = () => Promise.race([new Promise(requestAnimationFrame), wait(100)]);

export interface ArrivalsHost {
  doc: BoardDocument;
  history: BoardHistory;
  /** The layer whose size is the board's. */
  board: HTMLElement;
  boardColor(): string;
  paint(): void;
  /** Of one text above all others; the rest of the page stays as it is painted. */
  paintNewest(item: PageText): void;
  /** The page's preview. */
  refresh(): void;
  selectImage(item: PageImage): void;
}

/**
 * Puts what phones send on the page in view, in the order of arrival, each where the others have left room. Texts don't wait
 * until pictures are decoded.
 */
export function createArrivals(host: ArrivalsHost) {
  const { doc, history } = host;
  const [textByText, pictureByPicture] = [createJobQueue(), createJobQueue()];
  let link = new AbortController();
  let leaving = false;
  let freeSpot = createSpotFinder();

  function centreFor(area: Area, size: Size, isText = false) {
    const { images, texts } = currentPage(doc);
    const taken = [...images, ...texts].map((item) => ({ ...item, x: item.centerX, y: item.centerY }));
    const { x, y } = freeSpot(area, taken, size, isText);
    return { centerX: x, centerY: y };
  }

  function showText(area: Area, text: string): void {
    const page = currentPage(doc);
    const arrived = arrivedText(page, host.boardColor(), text, Math.min(360, 0.32 * area.width), area);
    const item = { ...arrived, ...centreFor(area, arrived, true) };
    page.texts.push(item);
    host.paintNewest(item);
  }

  function showImage(area: Area, { pngBase64, width, height }: DecodedPng): void {
    const scale = Math.min(1, (0.5 * area.width) / width, (0.5 * area.height) / height);
    const size = { width: width * scale, height: height * scale };
    const { images } = currentPage(doc);
    const item = newImage(pngBase64, { ...centreFor(area, size), ...size }, zAbove(images));
    images.push(item);
    host.paint();
    host.selectImage(item);
  }

  /** Shows what `coming` brings; false if that is nothing, or comes too late. */
  function place<Item>(
    inOrder: typeof textByText,
    coming: Item | Promise<Item | null>,
    show: (area: Area, item: Item) => void,
  ): Promise<boolean> {
    const { signal } = link;
    return inOrder(async () => {
      const item = await coming;
      // A whole class may send at once, and the pens need their frames.
      do await nextFrame();
      while (leaving);
      const area = viewArea(host.board);
      if (!item || !area || signal.aborted) return false;
      history.remember(doc);
      show(area, item);
      host.refresh();
      return true;
    });
  }

  return {
    /** Whether it lies on the board now. */
    text: (text: string) => place(textByText, text.trim().slice(0, maxTextLength), showText),
    image: (base64: string) => place(pictureByPicture, convertPicture(base64, maxPixels), showImage),
    /** While the lesson makes way for another, everything waits for that one. */
    hold(on: boolean): void {
      leaving = on;
    },
    /** The phones of what isn't placed yet have been told that it failed. */
    drop(): void {
      link.abort();
      link = new AbortController();
    },
    /** With a new link the cascade begins again. */
    startOver(): void {
      freeSpot = createSpotFinder();
    },
  };
}
