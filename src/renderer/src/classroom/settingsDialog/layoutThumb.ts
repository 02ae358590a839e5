/*
 * Draws the small picture on a layout card. The arrangement is worked out first, in CSS pixels and
 * from the canvas's size on the page; then come the background, the boards with their names, and
 * last the display, which would cover a board that reached under it. Calling it again repaints
 * everything, as a change of size or language needs.
 */
import { type Surface, sizeBitmap } from "../../document/zoom.ts";
import { text } from "../../language.ts";
import { type LayoutTemplate, layoutTemplates, type SlotRect } from "../../writingBoards/layout.ts";

const slotColors = ["#2d5a3e", "#3c7350", "#1e412c", "#4b8a64", "#163222", "#346646"];

/** Paints the display of the room with the boards that share it: on both sides of it, or beside it. */
export function paintLayoutThumb(canvas: HTMLCanvasElement, template: LayoutTemplate): void {
  const { clientWidth: width, clientHeight: height } = canvas;
  // A canvas that is not laid out has no width, and there is nothing to paint yet.
  if (width === 0) return;
  const surface = canvas.getContext("2d")!;
  const ratio = sizeBitmap(canvas, width, height);
  // Has to follow the sizing, because setting a canvas's size resets its transform. From here on
  // one unit is one CSS pixel.
  surface.setTransform(ratio, 0, 0, ratio, 0, 0);
  surface.fillStyle = "#0f1f16";
  surface.fillRect(0, 0, width, height);
  const { display, boards } = arrange(width, height, template);
  for (const [index, { key }] of template.slots.entries()) {
    const board = boards[index];
    if (board) paintSlot(surface, board, slotColors[index % slotColors.length]!, text(key));
  }
  paintDisplay(surface, display);
}

/**
 * The display is 16:9, as tall as fits, but leaves 48 px of the inner width to the boards unless
 * that makes it narrower than 36. At 160 by 58, inner is 156 and field 54, so the display is 96 by
 * 54.
 */
function arrange(width: number, height: number, template: LayoutTemplate) {
  const inner = width - 4;
  const field = Math.max(4, height - 4);
  const w = Math.max(36, Math.min((field * 16) / 9, inner - 48));
  const h = (w * 9) / 16;
  const y = 2 + Math.max(0, (field - h) / 2);
  const full = Math.max(8, height - 4);
  if (template === layoutTemplates[1]) {
    // In the same example each side gets 28: the boards span 4 to 28 and 132 to 156, with the
    // display from 32 to 128 between them.
    const side = (inner - w - 4) / 2;
    const display: SlotRect = { x: side + 4, y, w, h };
    const board = { y: 2, w: Math.max(4, side - 4), h: full };
    return {
      display,
      boards: [
        { ...board, x: 4 },
        { ...board, x: display.x + w + 4 },
      ],
    };
  }
  // Here all boards stand left of the display. In the example side is 60 and across 56, so a slot
  // from 0 to 0.5 begins at 4 and is 28 wide.
  const side = inner - w;
  const across = Math.max(8, side - 4);
  const boards = template.slots.map(({ x0, y0, x1, y1 }) => ({
    x: 4 + x0 * across,
    y: 2 + y0 * full,
    w: Math.max(4, (x1 - x0) * across),
    h: Math.max(4, (y1 - y0) * full),
  }));
  return { display: { x: 2 + side, y, w, h }, boards };
}

function paintSlot(surface: Surface, { x, y, w, h }: SlotRect, color: string, name: string): void {
  surface.fillStyle = color;
  surface.beginPath();
  surface.roundRect(x, y, w, h, 2);
  surface.fill();
  // A name in a smaller field could not be read, so the colour has to do.
  if (w < 16 || h < 10) return;
  surface.fillStyle = "rgb(255 255 255 / 78.4%)";
  surface.font = "8px system-ui, sans-serif";
  surface.textAlign = "left";
  surface.textBaseline = "top";
  surface.fillText(name, x + 3, y + 2, Math.max(8, w - 6));
}

/** A desktop with sky, hill and task bar, which everybody takes for the room's display. */
function paintDisplay(surface: Surface, { x, y, w, h }: SlotRect): void {
  // Takes the box around the ellipse in fractions of the display, so the picture scales with it.
  const ellipse = (left: number, top: number, width: number, height: number) => {
    surface.beginPath();
    surface.ellipse(
      x + (left + width / 2) * w,
      y + (top + height / 2) * h,
      (width / 2) * w,
      (height / 2) * h,
      0,
      0,
      2 * Math.PI,
    );
    surface.fill();
  };
  surface.save();
  surface.beginPath();
  surface.rect(x, y, w, h);
  // The hill is one and a half times as wide as the display and reaches below it; the clip cuts
  // off what sticks out, until restore lifts it.
  surface.clip();
  const sky = surface.createLinearGradient(0, y, 0, y + h);
  sky.addColorStop(0, "#4b8bcb");
  sky.addColorStop(1, "#c3e1f4");
  surface.fillStyle = sky;
  surface.fillRect(x, y, w, h);
  surface.fillStyle = "#69a35a";
  ellipse(-0.25, 0.37, 1.5, 1);
  if (w > 50) {
    surface.fillStyle = "white";
    ellipse(0.04, 0.07, 0.22, 0.13);
    ellipse(0.62, 0.08, 0.18, 0.1);
  }
  // A tenth of the height, but at least 3 px so that it stays visible: 5.4 px for a height of 54.
  const bar = Math.max(3, 0.1 * h);
  surface.fillStyle = "#2d62b0";
  surface.fillRect(x, y + h - bar, w, bar);
  if (w > 55) {
    surface.fillStyle = "#479a55";
    surface.beginPath();
    surface.roundRect(x + 2, y + h - bar, Math.min(22, 0.23 * w), bar, 3);
    surface.fill();
  }
  surface.restore();
}
