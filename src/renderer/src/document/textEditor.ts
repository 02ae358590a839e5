import { text, writingDirection } from "../language.ts";
import type { BoardDocument, BoardPage, PageText } from "./document.ts";
import type { BoardHistory } from "./history.ts";
import { drawPageImages } from "./images.ts";
import { currentPage, replaceRecords } from "./pages.ts";
import { boxCorners, pointBounds } from "./rotatedBox.ts";
import { shownSize, writtenSize } from "./shownText.ts";
import { createStillLayer } from "./stillLayer.ts";
import "./textEditor.css";
import {
  defaultFont,
  drawnFontSize,
  fieldShift,
  fontFamilyCss,
  isTooSmall,
  measureText,
  normalizeLineEnds,
  textPadding,
} from "./textLayout.ts";
import { drawPageTexts, newText, sameText, shrinkToLongestLine } from "./texts.ts";
import {
  boardBox,
  boardToScreen,
  boardZoom,
  boardZoomScale,
  clearBoard,
  laidOutRect,
  screenToBoard,
  sizeBitmap,
} from "./zoom.ts";

/** The double tap that opens a text also takes the focus away again; a loss within this time is not meant. */
const openingMs = 400;
const insertMinWidth = 80;

interface PageTextHost {
  doc: BoardDocument;
  history: BoardHistory;
  /** The canvases for pictures and texts below and above the ink. */
  back: HTMLCanvasElement;
  front: HTMLCanvasElement;
  /** The layer whose place and size on the page are the board's. */
  board: HTMLElement;
  boardColor(): string;
  /** Repaints everything that does not move, the texts included. */
  paint(): void;
  /** Lays out the selection anew; a selected text that was replaced goes on by its id. */
  refresh(): void;
  select(item: PageText): void;
  clearSelection(): void;
}

export interface PageTextEditor {
  /** Puts an empty text on the page, to be edited next; null while the board has no size. */
  create(): PageText | null;
  begin(item: PageText): void;
  isEditing(): boolean;
  /** Ends the editing and keeps what was typed. */
  commit(): void;
  /** The document as a commit would leave it now, while the editing goes on. */
  withTyped(): BoardDocument;
  paint(): void;
  /** Draws a text that has just come above all others on them: a page full of long ones takes many frames to paint. */
  paintNewest(item: PageText): void;
  /** After a change of language. */
  apply(): void;
}

interface Edit {
  /** The text as it stands on the page until the edit is committed. */
  readonly item: PageText;
  readonly since: number;
}

export function createPageTexts(host: PageTextHost): PageTextEditor {
  const { doc, history, back, front, board } = host;
  const field = createField();
  const layers = [
    { canvas: back, still: createStillLayer(back), above: false, empty: true },
    { canvas: front, still: createStillLayer(front), above: true, empty: true },
  ];
  let edit: Edit | undefined;

  function focus(): void {
    field.focus({ preventScroll: true });
    field.setSelectionRange(field.value.length, field.value.length);
  }

  function typedText({ item }: Edit): PageText {
    const { fresh: _, ...kept } = editable(item);
    return { ...kept, text: normalizeLineEnds(field.value) };
  }

  function withTyped(): BoardDocument {
    if (!edit) return doc;
    const { item } = edit;
    const typed = shrinkToLongestLine(typedText(edit));
    const kept = item.fresh && typed.text.trim() === "" ? [] : [typed];
    const page = currentPage(doc);
    const texts = page.texts.flatMap((other) => (other === item ? kept : other));
    return { ...doc, pages: doc.pages.with(doc.pageIndex, { ...page, texts }) };
  }

  /** Hides the field and answers what was edited. The state goes first, since hiding takes the focus. */
  function close(): { item: PageText; typed: PageText } | undefined {
    if (!edit) return undefined;
    const { item } = edit;
    const typed = typedText(edit);
    edit = undefined;
    field.hidden = true;
    field.value = "";
    return { item, typed };
  }

  function remove(item: PageText): void {
    const page = currentPage(doc);
    page.texts = page.texts.filter((other) => other !== item);
    host.clearSelection();
  }

  function commit(): void {
    const closed = close();
    if (!closed) return;
    const { item, typed } = closed;
    const next = shrinkToLongestLine(typed);
    if (item.fresh && next.text.trim() === "") {
      remove(item);
    } else if (item.fresh || !sameText(next, item)) {
      history.remember(doc);
      replaceRecords(currentPage(doc).texts, new Map([[item, next]]));
    }
    host.paint();
    host.refresh();
  }

  function cancel(): void {
    if (!edit) return;
    const { item } = edit;
    if (field.value.trim() && field.value !== normalizeLineEnds(item.text)) {
      // Many press Escape when they are done: Undo brings back what they typed.
      history.remember(doc);
      history.keep(withTyped());
    }
    close();
    if (item.fresh) remove(item);
    host.paint();
    if (!item.fresh) host.select(item);
  }

  /** Another size of the board gives the text another record. */
  function followText({ item, since }: Edit, { texts }: BoardPage): void {
    const next = texts.find(({ id }) => id === item.id);
    if (next && next !== item) edit = { item: next, since };
  }

  /** In the size that the text is written in, so that its lines are the same, and magnified as a whole. */
  function placeField({ item }: Edit): void {
    const font = writtenSize(editable(item));
    const scale = boardZoomScale() * (item.scale ?? 1);
    const padding = textPadding(font);
    const { left, top } = laidOutRect(board);
    const [topLeft] = boxCorners(item);
    const corner = boardToScreen(topLeft.x, topLeft.y);
    const px = (length: number) => `${length}px`;
    const paddingTop = Math.max(0, padding.y + fieldShift(font));
    Object.assign(field.style, {
      left: `${left + corner.x}px`,
      top: `${top + corner.y}px`,
      width: px(font.width),
      minHeight: px(font.height),
      transform: `rotate(${item.angleDegrees}deg) scale(${scale})`,
      padding: `${px(paddingTop)} ${px(padding.x)} ${px(padding.y)}`,
      color: item.color,
      fontFamily: fontFamilyCss(item),
      fontSize: px(drawnFontSize(font)),
      fontWeight: item.fontBold ? "700" : "400",
      lineHeight: px(measureText(font).lineHeight),
    });
    field.dir = writingDirection();
    field.placeholder = text("text.placeholder");
  }

  function paint(): void {
    const page = currentPage(doc);
    const { width, height } = boardBox(board);
    for (const layer of layers) {
      const { canvas, still, above } = layer;
      const surface = canvas.getContext("2d")!;
      const images = page.images.filter((item) => item.aboveInk === above);
      const texts = page.texts.filter((item) => item.aboveInk === above && item.id !== edit?.item.id);
      sizeBitmap(canvas, width, height);
      const wasEmpty = layer.empty;
      layer.empty = images.length + texts.length === 0;
      if (layer.empty && wasEmpty) continue;
      clearBoard(surface, canvas);
      still.clear();
      drawPageImages(surface, images);
      drawPageTexts(surface, texts);
      for (const item of [...images, ...texts]) still.update(pointBounds(boxCorners(item))!);
    }
    if (!edit) return;
    followText(edit, page);
    placeField(edit);
  }

  function paintNewest(item: PageText): void {
    const { canvas, still, empty } = layers.find(({ above }) => above === item.aboveInk)!;
    if (empty) {
      paint();
      return;
    }
    drawPageTexts(canvas.getContext("2d")!, [item]);
    still.update(pointBounds(boxCorners(item))!);
  }

  // Whenever the graphics card was reset.
  for (const { canvas } of layers) canvas.addEventListener("contextrestored", paint);

  field.addEventListener("blur", () => {
    if (!edit) return;
    if (promptShows() || performance.now() - edit.since >= openingMs) {
      commit();
      return;
    }
    requestAnimationFrame(() => {
      if (edit && !promptShows()) focus();
    });
  });
  // The menu beside the text acts on what was typed. A commit moves the menu, so it waits until the press is a click.
  window.addEventListener(
    "mousedown",
    (event) => {
      if (edit && isOnMenu(event)) event.preventDefault();
    },
    true,
  );
  window.addEventListener(
    "click",
    (event) => {
      if (edit && isOnMenu(event)) commit();
    },
    true,
  );
  field.addEventListener("wheel", (event) => event.preventDefault(), { passive: false });
  window.addEventListener(
    "keydown",
    (event) => {
      // While an input method composes, Escape belongs to it.
      if (event.key !== "Escape" || event.isComposing || !edit || promptShows()) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      cancel();
    },
    true,
  );

  return {
    create() {
      commit();
      const { width, height } = boardBox(board);
      if (width < 1 || height < 1) return null;
      const page = currentPage(doc);
      const center = screenToBoard(width / 2, height / 2);
      const size = newTextSize(width, height);
      const item: PageText = { ...newText(page, host.boardColor(), "", size, center), fresh: true };
      page.texts.push(item);
      return item;
    },

    begin(item) {
      if (edit?.item.id !== item.id) {
        commit();
        edit = { item, since: performance.now() };
        field.value = normalizeLineEnds(item.text);
        field.hidden = false;
        paint();
        host.select(item);
      }
      focus();
    },

    isEditing: () => edit !== undefined,
    commit,
    withTyped,
    paint,
    paintNewest,
    apply: paint,
  };
}

function createField(): HTMLTextAreaElement {
  const field = document.createElement("textarea");
  field.id = "page-text-edit";
  field.hidden = true;
  field.spellcheck = false;
  field.autocomplete = "off";
  document.body.append(field);
  return field;
}

/** Edited, a text that was written too small to read gets the usual font. */
function editable(item: PageText): PageText {
  const written = writtenSize(item);
  return isTooSmall(written) ? shownSize({ ...written, fontSize: defaultFont }, item.scale) : item;
}

function isOnMenu({ target }: Event): boolean {
  return target instanceof Element && target.closest("#selection-menu, #selection-colors") !== null;
}

function promptShows(): boolean {
  return document.querySelector("#prompt-backdrop [aria-modal]") !== null;
}

/** A share of what the window shows of the board, within what can be read and typed into. */
function newTextSize(boardWidth: number, boardHeight: number): { width: number; height: number } {
  const zoom = boardZoom();
  const zoomed = zoom && zoom.rw > 1 && zoom.rh > 1;
  const viewWidth = zoomed ? zoom.rw : boardWidth;
  const viewHeight = zoomed ? zoom.rh : boardHeight;
  const least = Math.min(280, viewWidth * 0.8);
  const most = Math.min(520, viewWidth * 0.9);
  return {
    width: Math.max(insertMinWidth, Math.min(most, Math.max(least, viewWidth * 0.35))),
    height: Math.min(96, Math.max(48, viewHeight * 0.35)),
  };
}
