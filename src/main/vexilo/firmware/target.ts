// The one frame that an update is for. It is named when Start is pressed and followed from then on: a frame comes back
// from each restart as another device, which tells nothing of who it was.

import type { CommandLink } from "../device/link.ts";
import type { PluggedIn } from "../device/listing.ts";

export type Target = Running | Restarting | InBootloader;

export type InBootloader = Waiting | Erased;

/** Known by its open link, which no other frame can take over. */
interface Running {
  at: "application";
  link: CommandLink;
  /** Set once it was told to restart, which it may not have heard. */
  reset: Departure | null;
}

/** On its way from the application to the bootloader. */
interface Restarting extends Departure {
  at: "restarting";
  /** Its bootloader's interfaces that have come so far. */
  come: PluggedIn[];
}

/** In its bootloader, from where it can go back to its application. */
interface Waiting {
  at: "bootloader";
  /** Those of its interfaces that may be the one for commands; a single one once that has answered. */
  interfaces: PluggedIn[];
}

/** Without an application until all of the new one is written. */
interface Erased {
  at: "erased";
  interfaces: PluggedIn[];
}

/** What tells the frame from others when it comes back. */
interface Departure {
  socket: string | null;
  /** What was plugged in before. */
  others: readonly PluggedIn[];
  since: number;
}

/** Some seconds, since a system that meets a bootloader for the first time looks for its driver. */
const restartMs = 8000;

const isOverdue = ({ since }: Departure, now: number) => now - since > restartMs;

/** Two frames have the same interfaces twice, unless their bootloaders are of different versions. */
function isOneFrame(interfaces: readonly PluggedIn[]): boolean {
  const different = (key: "socket" | "release" | "role") => new Set(interfaces.map((each) => each[key])).size;
  if (interfaces.length > 0 && interfaces.every(({ socket }) => socket)) return different("socket") === 1;
  return different("release") === 1 && different("role") === interfaces.length;
}

const isSamePlace = (one: PluggedIn, other: PluggedIn) =>
  one.socket && other.socket ? one.socket === other.socket : one.path === other.path;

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
  return isOneFrame(come) ? come : come.filter((each) => before.some((known) => isSamePlace(known, each)));
}

const bootloadersOf = (plugged: readonly PluggedIn[]) => plugged.filter(({ kind }) => kind === "bootloader");
const applicationsOf = (plugged: readonly PluggedIn[]) => plugged.filter(({ kind }) => kind === "app");

/** The connected frame. */
export const connectedTarget = (link: CommandLink): Running => ({ at: "application", link, reset: null });

/** Without a connected frame it is the selected bootloader, or the only frame there is if that is in its bootloader. */
export function waitingTarget(plugged: readonly PluggedIn[], selectedPath: string): Waiting | null {
  const bootloaders = bootloadersOf(plugged);
  const selected = bootloaders.filter(({ path }) => path === selectedPath);
  const isAlone = isOneFrame(bootloaders);
  if (selected.length > 0) return { at: "bootloader", interfaces: isAlone ? bootloaders : selected };
  return isAlone && bootloaders.length === plugged.length
    ? { at: "bootloader", interfaces: bootloaders }
    : null;
}

/** Whether a single frame is there that runs its application, and no other was selected. */
export const isLoneApplication = (plugged: readonly PluggedIn[], selectedPath: string): boolean =>
  isOneFrame(plugged) &&
  applicationsOf(plugged).length === plugged.length &&
  (!selectedPath || plugged.some(({ path }) => path === selectedPath));

export function wasReset({ link }: Running, plugged: readonly PluggedIn[], now: number): Running {
  const socket = plugged.find(({ path }) => path === link.path())?.socket ?? null;
  return { at: "application", link, reset: { socket, others: bootloadersOf(plugged), since: now } };
}

/** Whether it may still restart though nobody wants it to any more. */
export const mayLeave = ({ reset }: Running, now: number): boolean =>
  reset !== null && !isOverdue(reset, now);

/** The target as the system's list shows it; null when it is lost. */
export function seen(target: Target, plugged: readonly PluggedIn[], now: number): Target | null {
  switch (target.at) {
    case "application": {
      const path = target.link.path();
      if (target.link.isOpen() && applicationsOf(plugged).some((each) => each.path === path)) return target;
      const left: Restarting | null = target.reset && { at: "restarting", ...target.reset, come: [] };
      return left && seen(left, plugged, now);
    }
    case "restarting": {
      if (!isOverdue(target, now))
        return { ...target, come: comeback(target, bootloadersOf(plugged), target.come) };
      const waiting: Waiting = { at: "bootloader", interfaces: target.come };
      return seen(waiting, plugged, now);
    }
    case "bootloader":
      return withinReach(target, plugged).length > 0 ? target : null;
    // Whoever has pulled it may plug it in again, at the same place.
    case "erased":
      return target;
  }
}

/** The interfaces at which its bootloader can be asked for. */
export function withinReach(target: Restarting | InBootloader, plugged: readonly PluggedIn[]): PluggedIn[] {
  const known = target.at === "restarting" ? target.come : target.interfaces;
  return bootloadersOf(plugged).filter((each) => known.some((place) => isSamePlace(place, each)));
}

/** It has answered there. */
export const reached = (target: Restarting | InBootloader, at: PluggedIn): InBootloader => ({
  at: target.at === "erased" ? "erased" : "bootloader",
  interfaces: [at],
});

/** It was told to begin, and may have obeyed even if it didn't answer. */
export const begun = ({ interfaces }: InBootloader): Erased => ({ at: "erased", interfaces });

/** On its way from the bootloader to the application. */
export interface Leaving extends Departure {
  from: readonly PluggedIn[];
  hasAnswered: boolean;
}

/** `plugged` is what was there before it was told to go. */
export const leaving = (
  { interfaces }: InBootloader,
  plugged: readonly PluggedIn[],
  hasAnswered: boolean,
  now: number,
): Leaving => ({
  from: interfaces,
  hasAnswered,
  socket: interfaces[0]?.socket ?? null,
  others: applicationsOf(plugged),
  since: now,
});

/** An application may have ids by which it isn't known as a frame's; then its bootloader is merely gone. */
export function whereabouts(
  frame: Leaving,
  plugged: readonly PluggedIn[],
  now: number,
): "away" | "back" | "lost" {
  const stays = bootloadersOf(plugged).some((each) => frame.from.some((known) => isSamePlace(known, each)));
  if (!stays && comeback(frame, applicationsOf(plugged)).length > 0) return "back";
  if (!isOverdue(frame, now)) return "away";
  return frame.hasAnswered && !stays ? "back" : "lost";
}
