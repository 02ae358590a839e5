import type { BoardDocument, BoardPage } from "../../board/document.ts";
import type { BoardHistory } from "../../board/history.ts";
import { createPage, maxPages } from "../../board/pages.ts";
import { dividerLines } from "../../hid/layout.ts";
import type { BoardRoster } from "../../hid/roster.ts";
import { text } from "../../language.ts";
import { drawing, element } from "../../ui/element.ts";
import { setIcon } from "../../ui/icons.ts";

export interface HidChromeHost {
  roster: BoardRoster;
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember">;
  clearLive(): void;
  paint(): void;
  updateLabel(): void;
  zoomed(): boolean;
}

/** Shows that boards write on the first page, and keeps that page free for them. */
export interface HidChrome {
  /** Fills its texts anew. */
  apply(): void;
  /** Follows the page shown and the zoom. */
  refresh(): void;
  /** Whether any board has a place on the screen. */
  layoutActive(): boolean;
  setLocked(on: boolean): void;
}

/** A number that changes with what a page holds. */
export function contentSig(page: BoardPage): number {
  let sig = 1;
  const mix = (value: number) => {
    sig = Math.imul(sig, 31) + value;
  };
  mix(page.strokes.length);
  for (const stroke of page.strokes) {
    mix(stroke.points.length);
    mix(stroke.kind === "highlighter" ? 1 : 0);
    mix(stroke.size);
    for (let at = 0; at < stroke.color.length; at++) mix(stroke.color.charCodeAt(at));
  }
  mix(page.backgroundImage?.length ?? 0);
  mix(page.images.length);
  mix(page.texts.length);
  for (const item of page.texts) mix(item.text.length);
  return sig;
}

const isBlank = (page: BoardPage) =>
  page.strokes.length === 0 && page.images.length === 0 && page.texts.length === 0;

export function createHidChrome(host: HidChromeHost): HidChrome {
  const { roster, doc, history } = host;
  const lines = drawing("svg", { class: "hid-lines" });
  const glyph = element("span", { class: "glyph" });
  const label = element("span", { class: "hid-badge-text" });
  const badge = element("div", { class: "hid-badge" }, glyph, label);
  const layer = element("div", { id: "hid-chrome", hidden: true }, lines, badge);
  let layoutWas = false;
  /** What the first page held when the boards last left it; the same page then takes them back. */
  let reserved: number | undefined;
  let locked = false;

  const placed = () =>
    roster
      .current()
      .boards.map((board) => board.position)
      .filter((position) => position > 0);
  const layoutActive = () => placed().length > 0;

  function paintLines() {
    const width = Math.max(1, layer.clientWidth);
    const height = Math.max(1, layer.clientHeight);
    lines.setAttribute("viewBox", `0 0 ${width} ${height}`);
    const shown = !host.zoomed() && doc.pageIndex === 0 && layer.clientWidth > 0 && layer.clientHeight > 0;
    lines.replaceChildren(
      ...(shown ? dividerLines(placed()) : []).map(({ vertical, at }) =>
        drawing("line", {
          x1: vertical ? at * width : 0,
          x2: vertical ? at * width : width,
          y1: vertical ? 0 : at * height,
          y2: vertical ? height : at * height,
          stroke: "rgba(255,255,255,0.63)",
          "stroke-width": "1.5",
          "stroke-dasharray": "4 4",
        }),
      ),
    );
  }

  function paintBadge() {
    badge.classList.toggle("locked", locked);
    setIcon(glyph, locked ? "lockClosed" : "pen");
    const page = doc.pageIndex === 0 ? ` · ${text("page.hid_writing")}` : "";
    label.textContent = locked ? text("status.locked") : `${text("status.sync")}${page}`;
  }

  function refresh() {
    layer.hidden = !layoutActive();
    paintLines();
    paintBadge();
  }

  /** Makes the first page one that the boards may write on; false when there is no room for another. */
  function adoptWritingPage(): boolean {
    const first = doc.pages[0];
    if (!first || isBlank(first)) return true;
    if (doc.pages.length >= maxPages) return false;
    host.clearLive();
    history.remember(doc);
    doc.pages.unshift(createPage());
    doc.pageIndex++;
    host.paint();
    host.updateLabel();
    return true;
  }

  function syncRoster() {
    const first = doc.pages[0];
    if (!layoutActive()) {
      if (layoutWas && first) reserved = contentSig(first);
      layoutWas = false;
    } else if (!layoutWas) {
      layoutWas = (first && reserved === contentSig(first)) || adoptWritingPage();
    }
    refresh();
  }

  document.body.append(layer);
  new ResizeObserver(paintLines).observe(layer);
  roster.subscribe(syncRoster);
  syncRoster();

  return {
    apply: paintBadge,
    refresh,
    layoutActive,
    setLocked(on) {
      locked = on;
      paintBadge();
    },
  };
}
