import { lampPacket, positionCommand } from "./commands.ts";
import type { BoardLink } from "./link.ts";
import type { RosterService } from "./roster.ts";

const positionWaitMs = 3000;
const lampWaitMs = 800;
const lampKeepAliveMs = 5000;
const lampFlash = 255;
const lampFlashWaitMs = 300;

export interface Positions {
  /** True when the board took the position; 0 takes it out of the layout. */
  setBoardPosition(path: string, position: number): Promise<boolean>;
  clearBoardPosition(path: string): Promise<boolean>;
  /** Shows the meeting pen's colour, 0 to 7, on every board; null stops following the pen. */
  setMeetingPenLamp(lamp: number | null): void;
  /** Tells the writer at the board that the page has acted on a key. */
  pulseShortcutLed(deviceIndex: number): void;
}

/** Writes that must not wait for the roster's inspections; each link keeps its own order. */
export function createPositions(roster: RosterService): Positions {
  let followedLamp: number | null = null;
  let keepAlive: ReturnType<typeof setInterval> | undefined;
  let keepAliveRunning = false;

  async function setBoardPosition(path: string, position: number): Promise<boolean> {
    const slot = roster.slots.get(path);
    const link = slot && (await roster.revive(slot));
    if (!link || !(await link.transact(positionCommand(position), positionWaitMs))) return false;
    slot.newPosition = position & 0xff;
    const card = roster.shownCard(path);
    if (position !== 0 && card?.ready && card.interactive) roster.requestShapeReports(link);
    return true;
  }

  async function writeLamp(link: BoardLink | null, lamp: number) {
    if (link?.isOpen())
      await link.transact(lampPacket(lamp), lamp === lampFlash ? lampFlashWaitMs : lampWaitMs);
  }

  async function sendMeetingLamp() {
    if (followedLamp === null) return;
    const lamp = followedLamp;
    await Promise.all([...roster.slots.values()].map((slot) => writeLamp(slot.link, lamp)));
  }

  roster.whenInspected((link) => {
    if (followedLamp !== null) void writeLamp(link, followedLamp);
  });

  return {
    setBoardPosition,
    clearBoardPosition: (path) => setBoardPosition(path, 0),
    setMeetingPenLamp(lamp) {
      if (lamp === null) {
        followedLamp = null;
        clearInterval(keepAlive);
        keepAlive = undefined;
        return;
      }
      if (!Number.isInteger(lamp) || lamp < 0 || lamp > 7) return;
      followedLamp = lamp;
      void sendMeetingLamp();
      keepAlive ??= setInterval(() => {
        if (keepAliveRunning) return;
        keepAliveRunning = true;
        void sendMeetingLamp().finally(() => {
          keepAliveRunning = false;
        });
      }, lampKeepAliveMs);
    },
    pulseShortcutLed(deviceIndex) {
      const slot = [...roster.slots.values()].find(({ index }) => index === deviceIndex);
      if (slot) void writeLamp(slot.link, lampFlash);
    },
  };
}
