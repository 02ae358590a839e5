import type { Point, StrokePoint } from "../../document/document.ts";
import { squaredDistance } from "../../document/vector.ts";
import { previewColor } from "../../ink/glass.ts";
import type { LiveInk } from "../../ink/liveInk.ts";
import type { Packet } from "./freehandWidth.ts";
import { applySpeedPressure, body, rebuildGlassStroke } from "./glassStroke.ts";

/** The boards' pens: a plain, lighter line while they write, which turns into glass ink when they lift. */
interface GlassPens {
  has(key: string): boolean;
  /** `pressure` is the board's own value, 0 for none. */
  down(key: string, at: Point, pressure: number, color: string, width: number): void;
  move(key: string, at: Point, pressure: number): void;
  /** Without a place the stroke was cut while the pen was still down. */
  up(key: string, at?: Point, pressure?: number): void;
  /** Forgets the stroke. */
  drop(key: string): void;
}

interface Writing {
  color: string;
  width: number;
  raw: Point[];
  packets: Packet[];
  shown: StrokePoint[];
  cut?: true;
}

/** A pen that rests adds nothing to its way; squared dip. */
const leastStepSquared = 0.0025;
/** Only so many of the newest points still change their width, or every frame would paint the whole stroke anew. */
const liveTail = 100;

const sampleAt = ({ x, y }: Point): StrokePoint => ({ x, y, pressure: body });

export function createGlassPens(ink: LiveInk): GlassPens {
  const pens = new Map<string, Writing>();

  function note(key: string, { x, y }: Point, pressure: number): void {
    const pen = pens.get(key);
    if (!pen) return;
    const last = pen.raw.at(-1);
    if (!last || squaredDistance(last, { x, y }) > leastStepSquared) pen.raw.push({ x, y });
    pen.packets.push({ x, y, pressure });
  }

  ink.setWhileDrawing((key, points) => {
    const pen = pens.get(key);
    if (!pen) return points;
    const settled = pen.shown.slice(0, -liveTail);
    pen.shown = [...settled, ...applySpeedPressure(points, pen.raw, pen.width).slice(settled.length)];
    return pen.shown;
  });

  ink.setBeforeCommit((key, stroke) => {
    const pen = pens.get(key);
    if (!pen) return stroke;
    pens.delete(key);
    const { flat: _, ...finished } = stroke;
    const rebuilt = rebuildGlassStroke(pen.raw, pen.width, pen.packets, pen.cut);
    const points = rebuilt.length >= 2 ? rebuilt : applySpeedPressure(stroke.points, pen.raw, pen.width);
    return { ...finished, points, color: pen.color, glass: true };
  });

  return {
    has: ink.has,
    down(key, at, pressure, color, width) {
      pens.set(key, { color, width, raw: [], packets: [], shown: [] });
      note(key, at, pressure);
      ink.down(key, [sampleAt(at)], previewColor(color), width, "pen", [], width, "flat");
    },
    move(key, at, pressure) {
      note(key, at, pressure);
      ink.move(key, [sampleAt(at)]);
    },
    up(key, at, pressure = 0) {
      const pen = pens.get(key);
      if (at) note(key, at, pressure);
      else if (pen) pen.cut = true;
      ink.up(key, at ? [sampleAt(at)] : []);
      pens.delete(key);
    },
    drop(key) {
      pens.delete(key);
      ink.drop(key);
    },
  };
}
