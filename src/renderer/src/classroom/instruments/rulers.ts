/*
 * Sets up the layer that the instruments lie on, the picker that adds them and the hooks by which
 * the board steers them. A pick builds an instrument at the middle of the view; it then lives on
 * in the layer and, for rulers and set squares, in the set of guides that the snapping reads. That
 * set, the running drags and the rescalers are shared by all that is placed here, so the returned
 * methods reach instruments added later too.
 */
import type { BoardDocument, Point } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { currentPage } from "../../document/pages.ts";
import { at } from "../../document/vector.ts";
import { overlayBoard, pointerOnBoard, screenToBoard } from "../../document/zoom.ts";
import { instrumentPen } from "../../ink/evenInk.ts";
import type { BoardView } from "../../ink/view.ts";
import { element } from "../../ui/element.ts";
import { createInkPreview } from "../input/inkPreview.ts";
import type { PenGuide } from "../input/pointerInput.ts";
import { createToolPicker, type ToolPicker } from "../menus/toolPicker.ts";
import type { BoardSettings } from "../settings.ts";
import { buildCompass, type CompassHost } from "./compass.ts";
import type { InstrumentLayer } from "./frame.ts";
import {
  drawCompassIcon,
  drawProtractorIcon,
  drawSetSquareIcon,
  drawStraightIcon,
} from "./instrumentIcons.ts";
import "./instruments.css";
import { buildProtractor } from "./protractor.ts";
import { buildRuler } from "./ruler.ts";
import { buildSquare } from "./setSquare.ts";
import { createSnapping, type Straightedge } from "./snapping.ts";

/**
 * The picker gets this list, and the type below is taken from it: a new kind here also demands an
 * entry in the table of instruments.
 */
const kinds = ["straight", "square45", "square30", "protractor", "compass"] as const;

type InstrumentKind = (typeof kinds)[number];

interface RulersHost {
  canvas: HTMLElement;
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember">;
  view: Pick<BoardView, "drawCommitted">;
  settings: Pick<BoardSettings, "penColor" | "penSize">;
  /** Whether a compass draws now. */
  penMode(): boolean;
  /** The picker showed or hid. */
  onOpen(open: boolean): void;
}

/** The instruments on the board. They are no part of the document: each stays until it is closed. */
interface Rulers extends PenGuide {
  panel: ToolPicker<InstrumentKind>;
  /** Ends a compass's sweep where it is, and keeps its arc. */
  finish(): void;
  /** Ends every drag of an instrument where it is. */
  letGo(): void;
  /** The board has another size, by these factors. */
  rescale(scale: Point): void;
}

export function createRulers(host: RulersHost): Rulers {
  const { canvas, doc, history, view, settings } = host;
  // Only the ruler and the set squares are given this set, so a protractor or a compass neither
  // guides a pen nor blocks one.
  const guides = new Set<Straightedge>();
  let lastZ = 0;
  const layer: InstrumentLayer = {
    root: element("div", { id: "rulers" }),
    boardPoint: ({ clientX, clientY }) => pointerOnBoard(canvas, clientX, clientY),
    // Each call gives a number above all earlier ones, so whoever asked last lies on top.
    nextZ: () => ++lastZ,
    drags: new Map(),
    rescalers: new Set(),
  };
  const compassHost: CompassHost = {
    penMode: host.penMode,
    // Asked for anew at each call, so a pen color or size changed in the meantime counts.
    pen: () => instrumentPen(settings),
    arc: createInkPreview("compass-arc"),
    commit(strokes) {
      // The history is told before the strokes go in, and once for them all, however many pieces
      // the arc has.
      history.remember(doc);
      currentPage(doc).strokes.push(...strokes);
      for (const stroke of strokes) view.drawCommitted(stroke);
    },
  };
  overlayBoard(layer.root);

  const instruments: Record<InstrumentKind, { icon(): SVGElement; place(center: Point): void }> = {
    straight: { icon: drawStraightIcon, place: (center) => buildRuler(layer, guides, center) },
    square45: {
      // The size here only sets the proportions of the icon; a placed set square begins with its
      // own default.
      icon: () => drawSetSquareIcon({ kind: "square45", horiz: 5 }),
      place: (center) => buildSquare(layer, guides, "square45", center),
    },
    square30: {
      icon: () => drawSetSquareIcon({ kind: "square30", horiz: 6 }),
      place: (center) => buildSquare(layer, guides, "square30", center),
    },
    protractor: { icon: drawProtractorIcon, place: (center) => buildProtractor(layer, center) },
    compass: { icon: drawCompassIcon, place: (center) => buildCompass(layer, compassHost, center) },
  };

  /** Of what is in view: the middle of the whole board may lie outside a zoomed part. */
  function boardCenter(): Point {
    const { clientWidth: width, clientHeight: height } = canvas;
    // A canvas less than 160 wide or high is not measured: 1200 by 150 gives the fixed point (400,
    // 300), while 1200 by 800 gives the board point under (600, 400).
    return Math.min(width, height) < 160 ? at(400, 300) : screenToBoard(width / 2, height / 2);
  }

  const panel = createToolPicker({
    id: "ruler-picker",
    title: "toolbar.ruler",
    kinds,
    icon: (kind) => instruments[kind].icon(),
    pick(kind) {
      instruments[kind].place(boardCenter());
      panel.makeWay();
    },
    onChange: host.onOpen,
  });

  return {
    ...createSnapping(guides),
    panel,
    // Without a running compass drag there is nothing under this key, and the call does nothing.
    finish: () => layer.drags.get("compass")?.stop(),
    letGo() {
      // A Map may lose entries while it is looped over, so a drag can take itself out as it stops.
      for (const drag of layer.drags.values()) drag.stop();
    },
    rescale(scale) {
      for (const rescale of layer.rescalers) rescale(scale);
    },
  };
}
