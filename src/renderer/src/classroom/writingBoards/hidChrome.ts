/*
 * Draws a layer over the page with dashed lines between the boards' slots and a badge for the
 * writing state. A change of the roster passes through `syncRoster`, which tells the writing page
 * whether any board is placed and then repaints. Page and zoom changes come in through `refresh`,
 * and the lock through `setLocked`. The layer is hidden while no board has a place.
 */
import { text } from "../../language.ts";
import { drawing, element } from "../../ui/element.ts";
import { setIcon } from "../../ui/icons.ts";
import { dividerLines } from "../../writingBoards/layout.ts";
import type { BoardRoster } from "../../writingBoards/roster.ts";
import "./hidChrome.css";
import { createWritingPage, type WritingPageHost } from "./writingPage.ts";

interface HidChromeHost extends WritingPageHost {
  roster: BoardRoster;
  zoomed(): boolean;
}

/** Shows that boards write on the first page, and keeps that page free for them. */
interface HidChrome {
  /** Fills its texts anew. */
  apply(): void;
  /** Follows the page shown and the zoom. */
  refresh(): void;
  setLocked(on: boolean): void;
}

export function createHidChrome(host: HidChromeHost): HidChrome {
  const { roster, doc } = host;
  const keepWritingPage = createWritingPage(host);
  const lines = drawing("svg", { class: "hid-lines" });
  const glyph = element("span", { class: "glyph" });
  const label = element("span", { class: "hid-badge-text" });
  const badge = element("div", { class: "hid-badge" }, glyph, label);
  const layer = element("div", { id: "hid-chrome", hidden: true }, lines, badge);
  let locked = false;

  const placed = () => roster.placed().map((board) => board.position);
  const layoutActive = () => placed().length > 0;

  function paintLines() {
    // At least 1, since a hidden layer measures 0 and a view box without area would draw nothing.
    const width = Math.max(1, layer.clientWidth);
    const height = Math.max(1, layer.clientHeight);
    lines.setAttribute("viewBox", `0 0 ${width} ${height}`);
    // The slots match the canvas only on the first page without zoom; otherwise the old lines are
    // replaced by none.
    const shown = !host.zoomed() && doc.pageIndex === 0 && layer.clientWidth > 0 && layer.clientHeight > 0;
    // `at` is a fraction of the layer: a vertical divider at 0.5 on a layer 1200 wide runs from
    // top to bottom at x = 600.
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
    // Must come before the lines are painted, because the layer has no size to measure while
    // hidden.
    layer.hidden = !layoutActive();
    paintLines();
    paintBadge();
  }

  function syncRoster() {
    keepWritingPage(layoutActive());
    refresh();
  }

  document.body.append(layer);
  // The lines are in the layer's pixels, so a new size needs a new view box and new end points.
  new ResizeObserver(paintLines).observe(layer);
  roster.subscribe(syncRoster);
  syncRoster();

  return {
    apply: paintBadge,
    refresh,
    setLocked(on) {
      // The lock changes the badge alone, so the lines needn't be drawn again.
      locked = on;
      paintBadge();
    },
  };
}
