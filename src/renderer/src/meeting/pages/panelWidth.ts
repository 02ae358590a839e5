import type { BoardApi } from "../../../../shared/channels.ts";
import { thumbMax, thumbMin } from "../../../../shared/config.ts";
import { writingDirection } from "../../language.ts";
import { pointerDrag } from "../../ui/pointerDrag.ts";

/** So much of the board stays beside the panel where it can, in dip. */
const boardKeep = 480;

export interface PanelWidthHost {
  api: Pick<BoardApi, "loadPreviewWidth" | "savePreviewWidth">;
  handle: HTMLElement;
  canvasWidth(): number;
  /** The width is another, or a drag has begun or ended. */
  onChange(): void;
}

/** The width of the thumbnail panel, which the user drags and the host keeps for the next start. */
interface PanelWidth {
  shown(): number;
  dragging(): boolean;
  endDrag(): void;
}

function clampWidth(width: number, canvasWidth = 0): number {
  const largest = canvasWidth > boardKeep ? Math.min(thumbMax, canvasWidth - boardKeep) : thumbMax;
  return Math.max(thumbMin, Math.min(largest, Math.round(width) || 0));
}

export function createPanelWidth({ api, handle, canvasWidth, onChange }: PanelWidthHost): PanelWidth {
  let preferred = thumbMin;
  let touched = false;
  let start = 0;
  const shown = () => clampWidth(preferred, canvasWidth());

  function finish(): void {
    if (shown() !== start) api.savePreviewWidth(preferred).catch(() => {});
    onChange();
  }

  const drag = pointerDrag(handle, {
    start() {
      start = shown();
      return true;
    },
    move({ dx }) {
      const next = clampWidth(start + (writingDirection() === "rtl" ? -dx : dx), canvasWidth());
      if (next === shown()) return;
      preferred = next;
      touched = true;
      onChange();
    },
    end: finish,
    cancel: finish,
  });

  api.loadPreviewWidth().then(
    (stored) => {
      if (touched || drag.isActive()) return;
      preferred = clampWidth(stored);
      onChange();
    },
    () => {},
  );

  return { shown, dragging: drag.isActive, endDrag: drag.stop };
}
