// Where the one frame is that an update is for. It is named when Start is pressed and followed from then on: a frame
// comes back from each restart as another device, which tells nothing of who it was.

import type { CommandLink } from "../device/link.ts";
import type { PluggedIn } from "../device/listing.ts";

export type Frame = Ready | Connected | Restarting | Overdue | InBootloader | Returning | Lost;

/** It runs its application, and isn't connected. */
export interface Ready {
  at: "ready";
  interfaces: PluggedIn[];
}

/** Known by its open link, which no other frame can take over. */
export interface Connected {
  at: "connected";
  link: CommandLink;
}

/** It was told to leave its application for its bootloader. */
interface Restarting extends Departure {
  at: "restarting";
  link: CommandLink;
}

/** It has been away for so long that a bootloader which comes may be another's. */
export interface Overdue extends Departure {
  at: "overdue";
  interfaces: PluggedIn[];
}

export interface InBootloader {
  at: "bootloader";
  /** Those that may be the one for commands; a single one once that has answered. */
  interfaces: PluggedIn[];
  /** While it hasn't answered, more of its interfaces may come, or go for a moment. */
  arrival: Restarting | null;
  /**
   * In doubt once an image was announced without an answer: the bootloader may have erased it, or heard nothing. So it
   * is when the whole image was confirmed, until it runs.
   */
  application: "kept" | "in doubt" | "none";
}

/** It was told to leave its bootloader for its application. */
interface Returning extends Departure {
  at: "returning";
  from: InBootloader | Overdue;
  hasAnswered: boolean;
}

interface Lost {
  at: "lost";
}

/** What tells the frame from others when it comes back. */
interface Departure {
  socket: string | null;
  /** What it was before. */
  left: readonly PluggedIn[];
  /** What else was there of the kind that it becomes. */
  others: readonly PluggedIn[];
  /** When it was last told to go. */
  since: number;
  /** When it was first seen to be gone. */
  goneAt: number | null;
}

/** Nobody waits longer for a frame that doesn't move. */
export const unmovedMs = 1000;
const usualRestartMs = 8000;
/** A frame that is still there after this hasn't obeyed. */
const obeyMs = 3000;
/** A system that meets a bootloader for the first time looks for its driver, which may take a minute. */
const strangersMs = 60_000;
/** No system looks for a driver for longer. */
const lostMs = 600_000;
/** An application may have ids by which it isn't known as a frame's. Then it is merely gone, and never seen. */
const goneMs = 3000;
const unseenMs = 20_000;

export const lost: Lost = { at: "lost" };

/** Two frames have the same interfaces twice, unless their bootloaders are of different versions. */
function isOneFrame(interfaces: readonly PluggedIn[]): boolean {
  const different = (key: "socket" | "release" | "role") => new Set(interfaces.map((each) => each[key])).size;
  if (interfaces.length > 0 && interfaces.every(({ socket }) => socket)) return different("socket") === 1;
  return different("release") === 1 && different("role") === interfaces.length;
}

const isSamePlace = (one: PluggedIn, other: PluggedIn) =>
  one.socket && other.socket ? one.socket === other.socket : one.path === other.path;

const among = (known: readonly PluggedIn[], plugged: readonly PluggedIn[]) =>
  plugged.filter((each) => known.some((place) => isSamePlace(place, each)));

const bootloadersOf = (plugged: readonly PluggedIn[]) => plugged.filter(({ kind }) => kind === "bootloader");
const applicationsOf = (plugged: readonly PluggedIn[]) => plugged.filter(({ kind }) => kind === "app");

/** What has come since the departure, if that can only be the frame that left. The first to come is taken for it. */
function comeback(
  { socket, others }: Departure,
  found: readonly PluggedIn[],
  before: readonly PluggedIn[] = [],
): PluggedIn[] {
  const come = found.filter(
    (each) =>
      !others.some((known) => isSamePlace(known, each)) &&
      (!socket || !each.socket || socket === each.socket),
  );
  return isOneFrame(come) ? come : among(before, come);
}

export const connectedFrame = (link: CommandLink): Connected => ({ at: "connected", link });

const inBootloader = (interfaces: PluggedIn[], arrival: Restarting | null = null): InBootloader => ({
  at: "bootloader",
  interfaces,
  arrival,
  application: "kept",
});

/**
 * What Start means without a connected frame: the selected bootloader, or the only frame there is unless another was
 * selected. `former` is what the update before was for.
 */
export function chosenFrame(
  plugged: readonly PluggedIn[],
  selectedPath: string,
  former: Frame | null = null,
): Ready | InBootloader | null {
  const bootloaders = bootloadersOf(plugged);
  const selected = plugged.filter(({ path }) => path === selectedPath);
  const [{ kind, socket } = { kind: null, socket: null }] = selected;
  if (kind === "bootloader") {
    if (isOneFrame(bootloaders)) return inBootloader(bootloaders);
    return inBootloader(socket ? bootloaders.filter((each) => each.socket === socket) : selected);
  }
  // A frame on its way isn't listed, and yet the others are not alone.
  const isOnItsWay = former?.at === "restarting" || former?.at === "returning";
  if (!isOneFrame(plugged) || (isOnItsWay && !kind)) return null;
  if (bootloaders.length === plugged.length) return inBootloader(bootloaders);
  // Whatever runs an application is not the frame that has lost its own.
  const hasLostOne = former?.at === "bootloader" && former.application !== "kept";
  if (bootloaders.length > 0 || hasLostOne || (selectedPath && !kind)) return null;
  return { at: "ready", interfaces: [...plugged] };
}

/** Whether Start means the frame of the update before once more, if `chosen` is what it would mean without that. */
export function isMeantAgain(
  former: Frame,
  chosen: Frame | null,
  isStillSelected: boolean,
  picked: readonly PluggedIn[],
  plugged: readonly PluggedIn[],
): boolean {
  if (chosen?.at === "connected") return "link" in former && former.link === chosen.link;
  if (former.at === "restarting" || former.at === "returning") return isStillSelected;
  if (former.at !== "bootloader" && former.at !== "ready") return false;
  const near = withinReach(former, plugged);
  // Who has picked since that update may mean another frame, which has got the path.
  const nearOrPicked = among([...near, ...picked], plugged);
  return isStillSelected
    ? near.length > 0 && isOneFrame(nearOrPicked)
    : chosen?.at === "bootloader" && near.some((each) => chosen.interfaces.includes(each));
}

/** Its interfaces that can be opened now. */
export function withinReach(frame: Ready | Overdue | InBootloader, plugged: readonly PluggedIn[]) {
  const kind = frame.at === "ready" ? "app" : "bootloader";
  return among(frame.interfaces, plugged).filter((each) => each.kind === kind);
}

/** Whether its bootloader can be told to start an application. */
export const mayGoHome = (frame: InBootloader, plugged: readonly PluggedIn[]): boolean =>
  frame.application !== "none" && withinReach(frame, plugged).length > 0;

/** `plugged` is what was there before it was told to restart. */
export function restarting({ link }: Connected, plugged: readonly PluggedIn[], now: number): Restarting {
  const left = plugged.filter(({ path }) => path === link.path());
  const socket = left[0]?.socket ?? null;
  return { at: "restarting", link, socket, left, others: bootloadersOf(plugged), since: now, goneAt: null };
}

/** It has answered there. */
export const answered = <Place extends InBootloader | Overdue>(frame: Place, at: PluggedIn): Place => ({
  ...frame,
  interfaces: [at],
  arrival: null,
});

/** It was told of an image, and begins with erasing its application. */
export const announced = (frame: InBootloader, isAccepted: boolean): InBootloader => ({
  ...frame,
  application: isAccepted || frame.application === "none" ? "none" : "in doubt",
});

/** All of an image was sent. Without the bootloader's word for that, it counts as not there. */
export const written = (frame: InBootloader, isConfirmed: boolean): InBootloader => ({
  ...frame,
  application: isConfirmed ? "in doubt" : "none",
});

/** `plugged` is what was there before it was told to go. */
export function returning(
  from: InBootloader | Overdue,
  plugged: readonly PluggedIn[],
  hasAnswered: boolean,
  now: number,
): Returning {
  const bootloaders = bootloadersOf(plugged);
  return {
    at: "returning",
    from,
    hasAnswered,
    socket: from.interfaces[0]?.socket ?? null,
    // Also those that haven't answered.
    left: isOneFrame(bootloaders) ? bootloaders : from.interfaces,
    others: applicationsOf(plugged),
    since: now,
    goneAt: null,
  };
}

function seenRestarting(frame: Restarting, plugged: readonly PluggedIn[], now: number): Frame {
  const awayMs = now - frame.since;
  if (among(frame.left, applicationsOf(plugged)).length > 0) {
    if (awayMs < obeyMs) return frame;
    return frame.link.isOpen() ? connectedFrame(frame.link) : lost;
  }
  if (awayMs > lostMs) return lost;
  if (!frame.socket && awayMs > strangersMs) return { ...frame, at: "overdue", interfaces: [] };
  const come = comeback(frame, bootloadersOf(plugged));
  return come.length > 0 ? inBootloader(come, frame) : { ...frame, goneAt: frame.goneAt ?? now };
}

function seenReturning(frame: Returning, plugged: readonly PluggedIn[], now: number): Frame {
  const { from, goneAt, hasAnswered } = frame;
  const awayMs = now - frame.since;
  if (among(frame.left, bootloadersOf(plugged)).length > 0) {
    if (goneAt === null && awayMs < obeyMs) return frame;
    // The frame that is waited for had its application.
    if (from.at === "overdue") return lost;
    return hasAnswered || goneAt !== null ? { ...from, application: "none" } : from;
  }
  const mayHaveNone = from.at === "bootloader" && from.application === "none";
  if (awayMs > (mayHaveNone ? strangersMs : unseenMs)) return lost;
  const come = comeback(frame, applicationsOf(plugged));
  return come.length > 0 ? { at: "ready", interfaces: come } : { ...frame, goneAt: goneAt ?? now };
}

/** The frame as the system's list shows it. */
export function seen(frame: Frame, plugged: readonly PluggedIn[], now: number): Frame {
  switch (frame.at) {
    case "ready":
      return withinReach(frame, plugged).length > 0 ? frame : lost;
    case "connected": {
      const isListed = applicationsOf(plugged).some(({ path }) => path === frame.link.path());
      return frame.link.isOpen() && isListed ? frame : lost;
    }
    case "restarting":
      return seenRestarting(frame, plugged, now);
    case "overdue":
      if (now - frame.since > lostMs) return lost;
      return { ...frame, interfaces: comeback(frame, bootloadersOf(plugged), frame.interfaces) };
    case "bootloader": {
      const { arrival, interfaces, application } = frame;
      if (arrival) {
        const come = comeback(arrival, bootloadersOf(plugged), interfaces);
        return come.length > 0 ? { ...frame, interfaces: come } : seenRestarting(arrival, plugged, now);
      }
      // Whoever has pulled it in the middle of a write may plug it in again, at the same place.
      return application !== "kept" || withinReach(frame, plugged).length > 0 ? frame : lost;
    }
    case "returning":
      return seenReturning(frame, plugged, now);
    case "lost":
      return frame;
  }
}

/** Whether it is between its bootloader and its application, and gets there soon if at all. */
export function isOnItsWay(frame: Frame, now: number, longestRestartMs = usualRestartMs): boolean {
  if (frame.at !== "restarting" && frame.at !== "returning") return false;
  if (frame.goneAt === null) return now - frame.since < unmovedMs;
  return now - frame.goneAt < (frame.at === "restarting" ? longestRestartMs : goneMs);
}

/** Whether it has left its bootloader, and nobody need wait for it unless it may come back there. */
export const isAway = ({ goneAt }: Returning, now: number, mayComeBack: boolean): boolean =>
  goneAt !== null && now - goneAt > (mayComeBack ? unseenMs : goneMs);
