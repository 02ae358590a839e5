import { clamp } from "../../../../shared/clamp.ts";
import type { Point, StrokePoint } from "../../document/document.ts";
import { distance } from "../../document/vector.ts";
import { fitCubics, runningLengths, sampleCubics } from "./curveFit.ts";

/**
 * How wide the meeting pen writes along its way, as a factor of which 0.5 is the pen's own width: thinner where it
 * runs fast, thicker where it is pressed.
 */

/** A value (y) over the length of a way (x, rising). */
type Profile = readonly Point[];

/** A pen sample with the pressure that the board reported, 0 for none. */
export type Packet = StrokePoint;

/** Share of the way to the next sample that the smoothed line goes. */
const streamlineT = 0.575;
const thinning = 0.6;
const fastFloor = 0.35;
const pressureRate = 0.7;
/** A step of so many pen widths counts as full speed. */
const fullSpeed = 3.4;
const firstPressure = 0.25;
const startEntries = 10;
/** In dip. */
const minRadius = 0.01;
/** The weight of the board's pressure against that of the speed. */
const deviceBlend = 0.75;
/** A stroke whose reported pressure spreads less than this has none worth showing. */
const deviceSpan = 200;
/** Reported pressure that counts as much as a dip of the way when the curve is fitted. */
const pressurePerDip = 100;
const zero = 1e-6;

/** How long the point is in which a stroke ends. */
export const taperLength = (penWidth: number): number => 2 * penWidth;

const unit = (value: number) => clamp(value, 0, 1);
const widthFactor = (pressure: number) => Math.max(fastFloor, 0.5 - thinning * (0.5 - unit(pressure)));

/** Reads a profile at lengths that never fall. */
function reader(profile: Profile): (length: number) => number {
  let next = 0;
  return (length) => {
    while (next < profile.length && profile[next]!.x < length) next++;
    const [from, to] = [profile[next - 1], profile[next]];
    if (!from || !to) return (from ?? to)!.y;
    const span = to.x - from.x;
    return span < zero ? from.y : from.y + ((to.y - from.y) * (length - from.x)) / span;
  };
}

/** The steps of the smoothed way. The shaky first pen width counts as one. */
export function streamline(raw: readonly Point[], penWidth: number): { distance: number; running: number }[] {
  const entries = [{ distance: 0, running: 0 }];
  let from = raw[0]!;
  let running = 0;
  for (let index = 1; index < raw.length; index++) {
    const last = index === raw.length - 1;
    const { x, y } = raw[index]!;
    const to = last
      ? { x, y }
      : { x: from.x + (x - from.x) * streamlineT, y: from.y + (y - from.y) * streamlineT };
    const step = distance(from, to);
    if (step < zero) continue;
    running += step;
    if (!last && running < penWidth) continue;
    entries.push({ distance: step, running });
    from = to;
  }
  return entries;
}

function rising(points: readonly Point[], least: number): Point[] {
  const kept: Point[] = [];
  for (const point of points) {
    const last = kept.at(-1);
    if (last && point.x <= last.x + least) kept[kept.length - 1] = { x: last.x, y: point.y };
    else kept.push(point);
  }
  return kept;
}

/** The board's pressure along the way, smoothed: 0 at the stroke's lowest, 1 at its highest. */
function fitDeviceCurve(packets: readonly Packet[]): Profile | undefined {
  const first = packets.findIndex(({ pressure }) => pressure > 0);
  if (first < 0) return undefined;
  const pressed = packets.slice(first);
  // A board reports no pressure while a second contact is on it.
  let held = 0;
  const reported = rising(
    runningLengths(pressed).map((x, index) => {
      held = pressed[index]!.pressure || held;
      return { x, y: held };
    }),
    zero,
  );
  const low = reported.reduce((least, { y }) => Math.min(least, y), Number.POSITIVE_INFINITY);
  const span = reported.reduce((most, { y }) => Math.max(most, y), 0) - low;
  if (span < deviceSpan) return undefined;
  const scaled = reported.map(({ x, y }) => ({ x, y: (y - low) / pressurePerDip }));
  const fitted = sampleCubics(fitCubics(scaled, false)).map(({ x, y }) => ({
    x,
    y: (y * pressurePerDip) / span,
  }));
  const curve = rising(fitted, 1e-9);
  return curve.length >= 2 ? curve : undefined;
}

function widthProfile(
  raw: readonly Point[],
  penWidth: number,
  packets: readonly Packet[] | undefined,
  cut: boolean,
): Profile {
  const entries = streamline(raw, penWidth);
  const total = entries.at(-1)!.running;
  const taper = packets && !cut ? taperLength(penWidth) : 0;
  const device = packets && fitDeviceCurve(packets);
  const deviceAt = device && reader(device);
  const stretch = device && total > zero ? device.at(-1)!.x / total : 0;

  function simulate(previous: number, step: number): number {
    const speed = Math.min(1, step / (penWidth * fullSpeed));
    return unit(previous + (1 - speed - previous) * speed * pressureRate);
  }

  let pressure = entries
    .slice(0, startEntries)
    .reduce((start, entry) => (start + simulate(start, entry.distance)) / 2, firstPressure);
  return entries.map(({ distance: step, running }) => {
    pressure = simulate(pressure, step);
    let factor = widthFactor(pressure);
    if (deviceAt) factor += deviceBlend * (widthFactor(deviceAt(running * stretch)) - factor);
    if (total - running < taper) factor *= ((total - running) / taper - 1) ** 3 + 1;
    return { x: running, y: clamp(factor || 0, minRadius / penWidth, 1) };
  });
}

/**
 * The drawn points with the width factors of the raw way as their pressure. The board's pressure and the pointed end
 * come only with the packets, once the stroke is finished; one that was cut under the pen has no point.
 */
export function withFreehandWidth(
  drawn: readonly Point[],
  raw: readonly Point[],
  penWidth: number,
  packets?: readonly Packet[],
  cut = false,
): StrokePoint[] {
  const profile = widthProfile(raw, penWidth, packets, cut);
  const factorAt = reader(profile);
  const lengths = runningLengths(drawn);
  const total = lengths.at(-1) ?? 0;
  const stretch = total > zero ? profile.at(-1)!.x / total : 0;
  return drawn.map(({ x, y }, index) => ({ x, y, pressure: factorAt(lengths[index]! * stretch) }));
}
