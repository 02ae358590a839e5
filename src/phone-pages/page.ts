import type { Size } from "../shared/size.ts";

// What the scripts of the pages for phones have in common. They run on plain http, in browsers of some years ago.

export const part = <Part extends HTMLElement = HTMLElement>(id: string) =>
  document.getElementById(id) as Part;

export type Look = "plain" | "ok" | "err";

export function setLook(line: HTMLElement, look: Look): void {
  line.classList.toggle("ok", look === "ok");
  line.classList.toggle("err", look === "err");
}

export function say(line: HTMLElement, text: string, look: Look = "plain"): void {
  line.textContent = text;
  setLook(line, look);
}

/** The session that a page on the relay belongs to; empty when its address names none. */
export const sessionId = (): string => new URLSearchParams(location.search).get("session")?.trim() ?? "";

export function onViewportChange(listener: () => void): void {
  window.addEventListener("resize", listener);
  window.addEventListener("orientationchange", listener);
  window.visualViewport?.addEventListener("resize", listener);
}

/** Has the stage fill an area, as it is or turned a quarter clockwise, and answers the stage's own size. */
export function placeStage(stage: HTMLElement, area: Size, turned: boolean): Size {
  const size = turned ? { width: area.height, height: area.width } : area;
  Object.assign(stage.style, {
    position: "absolute",
    top: "0",
    left: turned ? `${area.width}px` : "0",
    width: `${size.width}px`,
    height: `${size.height}px`,
    transformOrigin: "0 0",
    transform: turned ? "rotate(90deg)" : "none",
  });
  return size;
}

/** Empties the canvas at a new size, and answers a surface with a round pen that draws in CSS pixels. */
export function sizeCanvas(
  canvas: HTMLCanvasElement,
  { width, height }: Size,
  ratio: number,
): CanvasRenderingContext2D {
  canvas.width = Math.max(1, Math.round(width * ratio));
  canvas.height = Math.max(1, Math.round(height * ratio));
  canvas.style.width = `${width}px`;
  canvas.style.height = `${height}px`;
  const surface = canvas.getContext("2d")!;
  surface.scale(ratio, ratio);
  surface.lineCap = "round";
  surface.lineJoin = "round";
  return surface;
}

export interface Point {
  x: number;
  y: number;
}

export function drawLine(
  surface: CanvasRenderingContext2D,
  points: Point[],
  color: string,
  width: number,
): void {
  surface.strokeStyle = color;
  surface.lineWidth = width;
  surface.beginPath();
  for (const { x, y } of points) surface.lineTo(x, y);
  surface.stroke();
}
