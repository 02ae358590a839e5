import { maxTextLength } from "../../../../shared/phone.ts";
import type { Size } from "../../../../shared/size.ts";
import { wait } from "../../../../shared/wait.ts";
import { convertPicture } from "../../document/convertPicture.ts";
import type { BoardDocument, PageImage } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { newImage } from "../../document/images.ts";
import { currentPage, zAbove } from "../../document/pages.ts";
import { arrivedText } from "../../document/texts.ts";
import { viewArea } from "../../document/zoom.ts";
import { type Area, createSpotFinder } from "./freeSpot.ts";

/** More than a picture of half a 4K screen each way can show. The rest would only make the lesson large. */
const maxPixels = 3_000_000;

/** The part of a frame that arrivals may take; the pens have the rest. */
const sliceMs = 8;

/** A page that is minimised gets no frames. */
const nextFrame = () => Promise.race([new Promise(requestAnimationFrame), wait(100)]);

export interface ArrivalsHost {
  doc: BoardDocument;
  history: BoardHistory;
  /** The layer whose size is the board's. */
  board: HTMLElement;
  boardColor(): string;
  paint(): void;
  /** The page's preview. */
  refresh(): void;
  selectImage(item: PageImage): void;
}

type Arrival = { text: string } | { image: string };

/** Puts what phones send on the page in view, in the order of arrival, each where the others have left room. */
export function createArrivals(host: ArrivalsHost) {
  const { doc, history } = host;
  const waiting: Arrival[] = [];
  let placing: Promise<void> | undefined;
  let freeSpot = createSpotFinder();

  function centreFor(area: Area, size: Size, isText = false) {
    const { images, texts } = currentPage(doc);
    const taken = [...images, ...texts].map(({ centerX, centerY }) => ({ x: centerX, y: centerY }));
    const { x, y } = freeSpot(area, taken, size, isText);
    return { centerX: x, centerY: y };
  }

  function insertText(sent: string): void {
    const area = viewArea(host.board);
    const text = sent.trim().slice(0, maxTextLength);
    if (!area || !text) return;
    history.remember(doc);
    const page = currentPage(doc);
    const item = arrivedText(page, host.boardColor(), text, Math.min(360, 0.32 * area.width), area);
    page.texts.push({ ...item, ...centreFor(area, item, true) });
  }

  async function insertImage(base64: string): Promise<PageImage | undefined> {
    const png = await convertPicture(base64, maxPixels);
    const area = viewArea(host.board);
    if (!png || !area) return undefined;
    const scale = Math.min(1, (0.5 * area.width) / png.width, (0.5 * area.height) / png.height);
    const size = { width: png.width * scale, height: png.height * scale };
    history.remember(doc);
    const { images } = currentPage(doc);
    const item = newImage(png.pngBase64, { ...centreFor(area, size), ...size }, zAbove(images));
    images.push(item);
    return item;
  }

  /** Places some texts, or up to a picture, and shows them together. */
  async function placeSome(): Promise<void> {
    const start = performance.now();
    let picture: PageImage | undefined;
    while (!picture && performance.now() - start < sliceMs) {
      const next = waiting.shift();
      if (!next) break;
      try {
        if ("text" in next) insertText(next.text);
        else picture = await insertImage(next.image);
      } catch (error) {
        console.error("[upload]", error);
      }
    }
    host.paint();
    host.refresh();
    if (picture) host.selectImage(picture);
  }

  /** A whole class may send at once. */
  async function placeAll(): Promise<void> {
    while (waiting.length > 0) {
      await placeSome();
      await nextFrame();
    }
    placing = undefined;
  }

  function add(arrival: Arrival): void {
    waiting.push(arrival);
    placing ??= placeAll();
  }

  return {
    text: (text: string) => add({ text }),
    image: (base64: string) => add({ image: base64 }),
    /** Settles when all that has arrived is on the page. */
    placed: async () => placing,
    /** With a new link the cascade begins again. */
    startOver(): void {
      freeSpot = createSpotFinder();
    },
  };
}
