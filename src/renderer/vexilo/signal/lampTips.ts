/*
 * Shows which lamps the bar under the pointer belongs to. A pointer move is matched to a bar,
 * which is marked in the shared column at once; its text comes from lampText, perhaps after a
 * question to the frame, and is stored with a key that says what it was made for. Each change ends
 * in paintHist, which draws from the same column.
 */
import type { ColumnState } from "../core/columnState.ts";
import { measureChart } from "./chart.ts";
import { type Bar, barAt } from "./chartGeometry.ts";
import { type AskLedPos, lampText } from "./lampText.ts";
import { isAllView } from "./passes.ts";

const doubleClickMs = 450;
const rightButton = 2;

/** A right double click on a running chart switches the tips on and off; then they follow the pointer. */
export function createLampTips(column: ColumnState, ask: AskLedPos | undefined, paintHist: () => void) {
  let lastRightPress = -Infinity;
  /** The hover whose text is on its way; an answer for any other is dropped. */
  let awaited: { key: string } | null = null;

  function clearSelection(): void {
    awaited = null;
    Object.assign(column, { selectLed: 0, selectLedDir: null, lampTip: "", lampTipKey: "" });
  }

  function toggleLampTipMode(): void {
    column.textLampNO = !column.textLampNO;
    clearSelection();
    paintHist();
  }

  async function select(bar: Bar): Promise<void> {
    Object.assign(column, { selectLed: bar.index, selectLedCoord: bar.coord, selectLedDir: bar.direction });
    // Holds what picks the bar and its text, so moves within one bar don't ask the frame again.
    const key = [bar.coord, bar.direction, bar.index, Number(column.showAll), column.direction].join(":");
    if (key === awaited?.key) return;
    awaited = null;
    // An empty text doesn't count as an answer, so the next move over the bar asks once more.
    if (key === column.lampTipKey && column.lampTip) return;
    const own = { key };
    awaited = own;
    const lampTip = await lampText(column, bar, ask);
    // Compares the object and not its key: after leaving a bar and coming back, the answer to the
    // first visit is still dropped.
    if (awaited !== own) return;
    awaited = null;
    Object.assign(column, { lampTip, lampTipKey: key });
    paintHist();
  }

  function point(bar: Bar | null): void {
    // select marks the bar before its first wait, so the paint below already shows it while the
    // text is on its way.
    if (bar) void select(bar);
    else clearSelection();
    paintHist();
  }

  function onPress(event: PointerEvent): void {
    if (event.button !== rightButton) return;
    const isSecond = event.timeStamp - lastRightPress < doubleClickMs;
    // A completed pair is forgotten, so of presses at 0, 300 and 500 ms the third begins a new
    // pair instead of switching back.
    lastRightPress = isSecond ? -Infinity : event.timeStamp;
    if (!isSecond || !column.running) return;
    event.preventDefault();
    toggleLampTipMode();
  }

  return {
    clearSelection,
    bindLampTip(canvas: HTMLCanvasElement): void {
      canvas.addEventListener("contextmenu", (event) => event.preventDefault());
      canvas.addEventListener("pointerdown", onPress);
      canvas.addEventListener("pointerleave", () => column.textLampNO && point(null));
      canvas.addEventListener("pointermove", ({ offsetX, offsetY }) => {
        if (!column.textLampNO) return;
        Object.assign(column, { tipX: offsetX, tipY: offsetY });
        // Uses the same layout choice as the painting, so the pointer meets the bars where they
        // were drawn.
        const { geometry } = measureChart(canvas, { ...column, zoomLayout: isAllView(column) });
        point(barAt(geometry, column, offsetX, offsetY));
      });
    },
    clearLampTipMode(): void {
      column.textLampNO = false;
      clearSelection();
    },
  };
}
