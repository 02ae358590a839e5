import type { EraserHull } from "../../../shared/boards.ts";
import type { Bounds } from "../../../shared/size.ts";
import type { Point, RotatedBox } from "../document/document.ts";
import { type EraserMark, eraserWay, wayStep } from "../ink/eraserGeometry.ts";
import type { EraserPreview } from "../ink/view.ts";
import { type HullFitOptions, type HullFitTrack, tryFit } from "./hullFit.ts";
import { mapInto } from "./layout.ts";

interface FittedRectHost {
  /** Nothing is erased on an empty page. */
  hasStrokes(): boolean;
  /** Positions were released because no outline came in time. */
  onTimedFallback(): void;
}

/**
 * Joins what a board tells of its erasers: the contacts' positions, and their outlines on a channel of their own.
 * Contacts go by the number of `hidEraserContactId`. A gesture lasts from its first contact until `discard`.
 */
interface FittedRectSession {
  /** One frame of a contact with its reported size; 0 when that is unknown. Nothing is erased where it is `spared`. */
  onSample(
    contactId: number,
    position: Point,
    width: number,
    height: number,
    spared?: readonly Bounds[],
  ): void;
  noteFittedRect(contactId: number, rect: RotatedBox): void;
  touchAnchor(contactId: number): Point | undefined;
  /** The outline was released: the contact shows no preview until it is allowed again. */
  noteEraserLifted(contactId: number): void;
  allowPreview(contactId: number): void;
  /** The contact was lifted. Returns what is still to be erased, of every contact. */
  endContact(contactId: number): EraserMark[];
  /** Returns what is to be erased since the last time. */
  drain(): EraserMark[];
  /** Every eraser as it is now, the one that moved last on top. */
  previews(): Iterable<EraserPreview>;
  discard(): void;
}

/** Timers by the page's clock, or by a test's. */
interface Clock {
  now(): number;
  /** Returns how to cancel it. */
  after(ms: number, run: () => void): () => void;
}

const pageClock: Clock = {
  now: () => performance.now(),
  after(ms, run) {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  },
};

/** What one erase position cuts, in dip; the rotation turns clockwise. */
interface Footprint {
  width: number;
  height: number;
  rotationDeg: number;
}

interface FittedRect extends Footprint {
  /** From the touch point to the rectangle's centre. */
  offset: Point;
}

interface Contact {
  anchor?: Point;
  spared: readonly Bounds[];
  fitted?: FittedRect;
  /** Positions that wait for an outline. */
  held: Point[];
  /** Smoothed, since single reports are up to half larger than what touches the board. */
  reported: Footprint;
  heldSince: number;
  stopWaiting?: () => void;
  /** No outline came in time: the reported size erases. */
  fallback: boolean;
  lastCenter?: Point;
  hidden: boolean;
}

/** How long a new contact waits for its outline. */
const fitWaitMs = 20;

export function createFittedRectSession(host: FittedRectHost, clock: Clock = pageClock): FittedRectSession {
  const contacts = new Map<number, Contact>();
  /** The latest comes last. */
  const previews = new Map<number, EraserPreview>();
  let queue: EraserMark[] = [];

  function contactOf(contactId: number): Contact {
    let contact = contacts.get(contactId);
    if (!contact) {
      const reported = { width: 0, height: 0, rotationDeg: 0 };
      contact = { spared: [], held: [], reported, heldSince: 0, fallback: false, hidden: false };
      contacts.set(contactId, contact);
    }
    return contact;
  }

  function show(contactId: number, preview: EraserPreview): void {
    if (contactOf(contactId).hidden) return;
    previews.delete(contactId);
    previews.set(contactId, preview);
  }

  function showFitted(contactId: number, center: Point, { width, height, rotationDeg }: FittedRect): void {
    show(contactId, { ...center, kind: "rect", width, height, rotationDeg });
  }

  function erase(contact: Contact, center: Point, { width, height, rotationDeg }: Footprint): void {
    if (host.hasStrokes()) {
      const step = Math.min(width, height, wayStep(Math.hypot(width, height) / 2));
      for (const { x, y } of eraserWay(contact.lastCenter ?? center, center, step))
        queue.push({ x, y, w: width, h: height, rotationDeg, circle: false, spared: contact.spared });
    }
    contact.lastCenter = center;
  }

  function fittedCenter({ offset }: FittedRect, position: Point): Point {
    return { x: position.x + offset.x, y: position.y + offset.y };
  }

  /** Erases where the contact was while it waited; false when it did not wait. */
  function releaseHeld(contact: Contact): boolean {
    const { held, fitted, reported } = contact;
    contact.stopWaiting?.();
    contact.held = [];
    for (const position of held) {
      erase(contact, fitted ? fittedCenter(fitted, position) : position, fitted ?? reported);
    }
    return held.length > 0;
  }

  function fallBack(contact: Contact): void {
    contact.fallback = true;
    releaseHeld(contact);
  }

  function hold(contact: Contact, position: Point): void {
    if (contact.held.length === 0) {
      contact.heldSince = clock.now();
      contact.stopWaiting = clock.after(fitWaitMs, () => {
        fallBack(contact);
        host.onTimedFallback();
      });
    }
    contact.held.push(position);
    // A busy page may bring the next frame before the timer that is due.
    if (clock.now() - contact.heldSince >= fitWaitMs) fallBack(contact);
  }

  function drain(): EraserMark[] {
    const marks = queue;
    queue = [];
    return marks;
  }

  return {
    onSample(contactId, position, width, height, spared = []) {
      const contact = contactOf(contactId);
      contact.anchor = position;
      contact.spared = spared;
      if (contact.fitted) {
        const center = fittedCenter(contact.fitted, position);
        showFitted(contactId, center, contact.fitted);
        erase(contact, center, contact.fitted);
        return;
      }
      if (width < 1 || height < 1) return;
      const { reported } = contact;
      const share = reported.width > 0 ? 1 / 4 : 1;
      reported.width += (width - reported.width) * share;
      reported.height += (height - reported.height) * share;
      const radius = Math.max(2, Math.round((reported.width + reported.height) / 4));
      show(contactId, { ...position, kind: "circle", radius });
      if (contact.fallback) erase(contact, position, reported);
      else hold(contact, position);
    },
    noteFittedRect(contactId, { centerX, centerY, width, height, angleDegrees }) {
      if (width < 1 || height < 1) return;
      const contact = contactOf(contactId);
      const center = { x: centerX, y: centerY };
      const { x, y } = contact.anchor ?? center;
      const fitted = { width, height, rotationDeg: angleDegrees, offset: { x: centerX - x, y: centerY - y } };
      contact.fitted = fitted;
      const released = releaseHeld(contact);
      showFitted(contactId, center, fitted);
      if (contact.anchor && !released && !contact.hidden) erase(contact, center, fitted);
    },
    touchAnchor: (contactId) => contacts.get(contactId)?.anchor,
    noteEraserLifted(contactId) {
      contactOf(contactId).hidden = true;
      previews.delete(contactId);
    },
    allowPreview(contactId) {
      contactOf(contactId).hidden = false;
    },
    endContact(contactId) {
      releaseHeld(contactOf(contactId));
      contacts.delete(contactId);
      previews.delete(contactId);
      return drain();
    },
    drain,
    previews: () => previews.values(),
    discard() {
      for (const { stopWaiting } of contacts.values()) stopWaiting?.();
      contacts.clear();
      previews.clear();
      queue = [];
    },
  };
}

/** Fits the next outline of a contact and gives the session its rectangle. */
export function applyHullToSession(
  { contactId, vertices }: EraserHull,
  session: FittedRectSession,
  tracks: Map<number, HullFitTrack>,
  options: Omit<HullFitOptions, "anchor">,
): void {
  const track = tracks.get(contactId) ?? {};
  tracks.set(contactId, track);
  const points = vertices.map(({ x, y }) => mapInto(options.content, x, y));
  const rect = tryFit(points, track, { ...options, anchor: session.touchAnchor(contactId) });
  if (rect) session.noteFittedRect(contactId, rect);
}

/** The number of a board's contact whose key is the board's index, a colon and the contact's id. */
export function hidEraserContactId(key: string): number {
  const [deviceIndex, contactId] = key.split(":");
  return Number(deviceIndex) * 256 + Number(contactId);
}

/** The index of the board to which the contact of such a number belongs. */
export const hidBoardOf = (contactNumber: number): number => Math.floor(contactNumber / 256);
