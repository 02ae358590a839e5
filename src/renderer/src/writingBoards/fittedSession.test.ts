import { describe, expect, it } from "vitest";
import type { Point, Stroke } from "../document/document.ts";
import { cutStrokeRects, type EraserMark } from "../ink/eraserGeometry.ts";
import { createEarlyHulls } from "./earlyHulls.ts";
import { applyHullToSession, createFittedRectSession, hidEraserContactId } from "./fittedSession.ts";
import type { HullFitTrack } from "./hullFit.ts";

const contact = hidEraserContactId("1:44");
const rect = { centerX: 110, centerY: 105, width: 48, height: 36, angleDegrees: 30 };

function createTestClock() {
  let now = 0;
  const timers = new Set<{ at: number; run: () => void }>();
  return {
    now: () => now,
    after(ms: number, run: () => void) {
      const timer = { at: now + ms, run };
      timers.add(timer);
      return () => timers.delete(timer);
    },
    pass(ms: number) {
      now += ms;
      for (const timer of timers) {
        if (timer.at > now) continue;
        timers.delete(timer);
        timer.run();
      }
    },
  };
}

function createTestSession() {
  const clock = createTestClock();
  const page = { hasStrokes: true, fallbacks: 0 };
  const host = { hasStrokes: () => page.hasStrokes, onTimedFallback: () => page.fallbacks++ };
  return { session: createFittedRectSession(host, clock), clock, page };
}

const centers = (marks: EraserMark[]) => marks.map(({ x, y }) => [x, y]);

describe("an eraser on a board", () => {
  it("waits for its outline and erases with it, also where it was before", () => {
    const { session, clock, page } = createTestSession();
    session.onSample(contact, { x: 100, y: 100 }, 60, 60);
    clock.pass(10);
    expect(session.drain()).toEqual([]);
    session.noteFittedRect(contact, rect);
    session.onSample(contact, { x: 100, y: 100.2 }, 60, 60);
    const footprint = { w: 48, h: 36, rotationDeg: 30 };
    expect(session.drain()).toMatchObject([
      { x: 110, y: 105, ...footprint },
      { x: 110, y: 105.2, ...footprint },
    ]);
    clock.pass(50);
    expect(page.fallbacks).toBe(0);
  });

  it("erases upright with the reported size when no outline comes in time, until one does", () => {
    const { session, clock, page } = createTestSession();
    session.onSample(contact, { x: 100, y: 100 }, 50, 40);
    clock.pass(20);
    expect(page.fallbacks).toBe(1);
    // A single report may be much larger than the hand.
    session.onSample(contact, { x: 104, y: 100 }, 90, 60);
    expect(session.drain()).toMatchObject([
      { x: 100, y: 100, w: 50, h: 40, rotationDeg: 0 },
      { x: 104, y: 100, w: 60, h: 45, rotationDeg: 0 },
    ]);
    session.noteFittedRect(contact, rect);
    session.onSample(contact, { x: 105, y: 100 }, 60, 40);
    expect(session.drain().every(({ w }) => w === 48)).toBe(true);
  });

  it("fills the way between two frames", () => {
    const { session } = createTestSession();
    session.onSample(contact, { x: 100, y: 100 }, 0, 0);
    session.noteFittedRect(contact, { ...rect, centerX: 100, centerY: 100 });
    session.drain();
    session.onSample(contact, { x: 200, y: 100 }, 0, 0);
    const path = centers(session.drain());
    expect(path).toHaveLength(9);
    expect(path.at(-1)).toEqual([200, 100]);
  });

  it("leaves nothing to erase on an empty page, but goes on from where it was", () => {
    const { session, page } = createTestSession();
    page.hasStrokes = false;
    session.onSample(contact, { x: 100, y: 100 }, 0, 0);
    session.noteFittedRect(contact, rect);
    session.onSample(contact, { x: 300, y: 100 }, 0, 0);
    expect(session.drain()).toEqual([]);
    page.hasStrokes = true;
    session.onSample(contact, { x: 300, y: 100 }, 0, 0);
    expect(centers(session.drain())).toEqual([[310, 105]]);
  });

  it("shows where it is until its outline is released", () => {
    const { session } = createTestSession();
    session.onSample(contact, { x: 100, y: 100 }, 50, 41);
    expect([...session.previews()]).toEqual([{ x: 100, y: 100, kind: "circle", radius: 23 }]);
    session.noteFittedRect(contact, rect);
    expect([...session.previews()]).toEqual([
      { x: 110, y: 105, kind: "rect", width: 48, height: 36, rotationDeg: 30 },
    ]);
    session.noteEraserLifted(contact);
    session.drain();
    session.noteFittedRect(contact, rect);
    session.onSample(contact, { x: 100, y: 100 }, 50, 41);
    expect([...session.previews()]).toEqual([]);
    session.allowPreview(contact);
    session.onSample(contact, { x: 100, y: 100 }, 50, 41);
    expect([...session.previews()]).toHaveLength(1);
  });

  it("hands out what is left when it lifts", () => {
    const { session, clock, page } = createTestSession();
    session.onSample(contact, { x: 100, y: 100 }, 50, 40);
    expect(centers(session.endContact(contact))).toEqual([[100, 100]]);
    clock.pass(50);
    expect(page.fallbacks).toBe(0);
  });

  it.each([
    ["a tilted felt", 220, 90, 35],
    ["a felt on its edge, moved across it", 220, 14, 90],
  ])("%s cuts without gaps when it moves fast and jitters", (_name, long, short, angleDegrees) => {
    const { session } = createTestSession();
    const tracks = new Map<number, HullFitTrack>();
    const content = { x: 0, y: 0, w: 1920, h: 1080 };
    const angle = (angleDegrees * Math.PI) / 180;
    const marks: EraserMark[] = [];
    for (let frame = 0; frame <= 16; frame++) {
      const center = { x: 160 + frame * 100, y: 540 };
      const vertices = Array.from({ length: 4 }, (_, index): Point => {
        const along = (index === 0 || index === 3 ? -0.5 : 0.5) * (long + (frame % 3));
        const across = (index < 2 ? -0.5 : 0.5) * (short - (frame % 2));
        return {
          x: (center.x + along * Math.cos(angle) - across * Math.sin(angle)) / content.w,
          y: (center.y + along * Math.sin(angle) + across * Math.cos(angle)) / content.h,
        };
      });
      session.onSample(contact, center, 100, 100);
      const hull = { deviceIndex: 1, contactId: contact, pressed: true, vertices };
      applyHullToSession(hull, session, tracks, { content, mmPerDip: 0.8 });
      marks.push(...session.drain());
    }
    for (let x = 160; x <= 1760; x += 3) {
      const points = [530, 550].map((y) => ({ x, y, pressure: 0.5, width: 0.1 }));
      const upright: Stroke = { color: "#000000", size: 2, kind: "pen", pointer: "pen", points };
      expect(cutStrokeRects(upright, marks), `ink at x ${x}`).toEqual([]);
    }
  });
});

it("an outline that comes before its contact is kept for 50 ms", () => {
  const clock = createTestClock();
  const early = createEarlyHulls(clock.now);
  const hull = (key: string, pressed = true) => {
    const contactId = hidEraserContactId(key);
    return { deviceIndex: 1, contactId, pressed, vertices: [] };
  };
  early.remember(hull("2:44"), false);
  clock.pass(40);
  expect([early.take(556), early.take(556)]).toEqual([hull("2:44"), undefined]);
  early.remember(hull("1:1"), false);
  early.remember(hull("1:2"), false);
  early.remember(hull("1:2", false), false);
  clock.pass(60);
  expect([early.take(257), early.take(258)]).toEqual([undefined, undefined]);
});
