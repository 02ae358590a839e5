import type {
  BoardCard,
  BoardFrame,
  BoardRosterSnapshot,
  BoardShortcut,
  EraserHull,
} from "../../shared/boards.ts";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { wait } from "../../shared/wait.ts";
import {
  activeAreaCommand,
  activeAreaSize,
  ask,
  descriptorCommand,
  enableObjectShapeCommand,
  idLine,
  informationCommand,
  isInteractive,
  parseDesc,
  physicalSize,
  positionOf,
  type Size,
} from "./commands.ts";
import type { HidAccess } from "./library.ts";
import { type BoardLink, createHidLink } from "./link.ts";
import { type BoardIdentity, type BoardListing, byPath } from "./listing.ts";

const watchMs = 5000;
/** A board shows its interfaces one after another when it is plugged in. */
const settleMs = 600;
const retryQuietMs = 5000;

/** A board's place in the host from its first sight until it is unplugged. */
interface BoardSlot {
  /** Never given twice in a run. */
  readonly index: number;
  readonly path: string;
  link: BoardLink | null;
  opening: Promise<BoardLink | null> | null;
  /** Written since the board was last asked for its position. */
  newPosition: number | null;
}

export interface RosterService {
  startFrames(send: (frame: BoardFrame) => void): void;
  startHulls(send: (hull: EraserHull) => void): void;
  startShortcuts(send: (shortcut: BoardShortcut) => void): void;
  /** Looks for boards that came, went or failed, and tells each new list. */
  startBoardWatch(send: (snapshot: BoardRosterSnapshot) => void): void;
  refreshBoards(): Promise<BoardRosterSnapshot>;
  /** Done once every board is released and the pages know it. */
  pauseBoardsForDeviceTest(): Promise<void>;
  resumeBoardsAfterDeviceTest(): Promise<BoardRosterSnapshot>;
  boardsPausedForDeviceTest(): boolean;
  /** Releases every board for good; while one is open, the library's reading thread keeps the process from ending. */
  closeBoards(): Promise<void>;

  slots: ReadonlyMap<string, BoardSlot>;
  /** The slot's open link, opened now if needed; none when that fails. */
  revive(slot: BoardSlot): Promise<BoardLink | null>;
  shownCard(path: string): BoardCard | undefined;
  requestShapeReports(link: BoardLink): void;
  /** Called with the link of every board whose inspection succeeded. */
  whenInspected(listener: (link: BoardLink) => void): void;
}

const failedCard = (slot: BoardSlot, name: string): BoardCard => ({
  deviceIndex: slot.index,
  path: slot.path,
  name,
  connected: false,
  idLine: "",
  ready: null,
  interactive: null,
  position: 0,
  widthMm: 0,
  heightMm: 0,
  openFailed: true,
  answered: false,
});

const pausedCard = (card: BoardCard): BoardCard => ({
  ...card,
  connected: false,
  ready: null,
  openFailed: false,
  answered: false,
});

/** A board that gave no information has no position and writes nowhere, so it is asked again too. */
const needsRetry = (card: BoardCard) => !card.connected || !card.ready || !card.answered;

export function createRosterService(listing: BoardListing, hid: HidAccess): RosterService {
  const slots = new Map<string, BoardSlot>();
  const enqueue = createJobQueue();
  const quietUntil = new Map<string, number>();
  const sendShapes = new WeakSet<BoardLink>();
  let nextIndex = 1;
  let seq = 0;
  let shown: BoardCard[] = [];
  /** The boards of the last listing; none after a failed one, so that the watch lists them again. */
  let knownPaths: string | null = null;
  let paused = false;
  let closed = false;
  let watching = false;

  let publishFrame: (frame: BoardFrame) => void = () => {};
  let publishHull: (hull: EraserHull) => void = () => {};
  let publishShortcut: (shortcut: BoardShortcut) => void = () => {};
  let publishBoards: (snapshot: BoardRosterSnapshot) => void = () => {};
  let inspected: (link: BoardLink) => void = () => {};

  const signature = (paths: string[]) => paths.join("\n");
  const shownCard = (path: string) => shown.find((card) => card.path === path);

  function hold(path: string): BoardSlot {
    let slot = slots.get(path);
    if (!slot) {
      slot = { index: nextIndex++, path, link: null, opening: null, newPosition: null };
      slots.set(path, slot);
    }
    return slot;
  }

  async function openHeld(slot: BoardSlot): Promise<BoardLink | null> {
    if (paused || closed) return null;
    void slot.link?.close();
    const deviceIndex = slot.index;
    const link = createHidLink(hid, slot.path, {
      frame: (points) => publishFrame({ deviceIndex, points }),
      shortcut: (action) => publishShortcut({ deviceIndex, action }),
      outline: (outline) => publishHull({ deviceIndex, ...outline }),
      gone: () => linkDropped(slot, link),
    });
    slot.link = link;
    return (await link.open()) ? link : null;
  }

  function revive(slot: BoardSlot): Promise<BoardLink | null> {
    if (slot.link?.isOpen()) return Promise.resolve(slot.link);
    if (slot.opening) return slot.opening;
    const opening = openHeld(slot).finally(() => {
      if (slot.opening === opening) slot.opening = null;
    });
    slot.opening = opening;
    return opening;
  }

  function requestShapeReports(link: BoardLink) {
    if (sendShapes.has(link)) return;
    sendShapes.add(link);
    void link.transact(enableObjectShapeCommand());
  }

  async function readSize(link: BoardLink, information: Uint8Array | null): Promise<Size> {
    const size = information && physicalSize(information);
    if (size) return size;
    const area = await ask(link, activeAreaCommand());
    return (area && activeAreaSize(area)) ?? { widthMm: 0, heightMm: 0 };
  }

  async function inspectHeld(board: BoardIdentity): Promise<BoardCard> {
    const slot = hold(board.path);
    const link = await revive(slot);
    if (!link) return failedCard(slot, board.product);
    const descriptor = await ask(link, descriptorCommand());
    const ready = descriptor !== null && parseDesc(descriptor) !== "";
    slot.newPosition = null;
    const information = await ask(link, informationCommand());
    const size = await readSize(link, information);
    if (!link.isOpen()) return failedCard(slot, board.product);
    const interactive = information && isInteractive(information);
    const position = information ? positionOf(information) : 0;
    link.setAcceptInput(ready);
    if (ready && interactive && position !== 0) requestShapeReports(link);
    inspected(link);
    return {
      deviceIndex: slot.index,
      path: board.path,
      name: board.product,
      connected: true,
      idLine: idLine(board, information),
      ready: ready || null,
      interactive,
      position,
      ...size,
      openFailed: false,
      answered: information !== null,
    };
  }

  /** Inspecting a silent board takes seconds; meanwhile others may have been lost or given a position. */
  function upToDate(card: BoardCard): BoardCard {
    const slot = slots.get(card.path);
    if (!slot || !card.connected) return card;
    if (!slot.link?.isOpen()) return failedCard(slot, card.name);
    return slot.newPosition === null ? card : { ...card, position: slot.newPosition };
  }

  function remember(cards: BoardCard[]): BoardRosterSnapshot {
    shown = cards.map(upToDate);
    seq += 1;
    return { seq, found: shown.length, boards: shown };
  }

  /** Lists the boards and gives up those that are gone; none when the system refuses. */
  async function listPresent(): Promise<BoardIdentity[] | null> {
    let boards: BoardIdentity[];
    try {
      boards = await listing.listBoards();
    } catch (error) {
      console.warn("[hid] board list:", error);
      knownPaths = null;
      return null;
    }
    const paths = boards.map((board) => board.path);
    knownPaths = signature(paths);
    for (const [path, slot] of slots) {
      if (paths.includes(path)) continue;
      slots.delete(path);
      quietUntil.delete(path);
      listing.forgetBoard(path);
      void slot.link?.close();
    }
    return boards;
  }

  async function scanBoards(): Promise<BoardRosterSnapshot> {
    if (paused) return remember(shown.map(pausedCard));
    const boards = (await listPresent()) ?? [];
    return remember(await Promise.all(boards.map(inspectHeld)));
  }

  /** Inspects only the boards that are new or have failed, so that the others write on undisturbed. */
  async function reopenBroken(): Promise<BoardRosterSnapshot> {
    if (paused) return { seq, found: shown.length, boards: shown };
    const boards = await listPresent();
    if (!boards) {
      return remember(
        shown.map((card) => {
          const slot = slots.get(card.path);
          return slot && needsRetry(card) ? failedCard(slot, card.name) : card;
        }),
      );
    }
    const working = (path: string) => {
      const card = shownCard(path);
      return card && !needsRetry(card) && slots.get(path)?.link?.isOpen() ? card : undefined;
    };
    return remember(await Promise.all(boards.map((board) => working(board.path) ?? inspectHeld(board))));
  }

  function linkDropped(slot: BoardSlot, link: BoardLink) {
    if (slots.get(slot.path) !== slot || slot.link !== link) return;
    const card = shownCard(slot.path);
    const others = shown.filter((other) => other !== card);
    const now = performance.now();
    if (now < (quietUntil.get(slot.path) ?? 0)) {
      publishBoards(remember([...others, failedCard(slot, card?.name ?? "")].sort(byPath)));
      return;
    }
    quietUntil.set(slot.path, now + retryQuietMs);
    if (card) publishBoards(remember(others));
    void enqueue(async () => publishBoards(await reopenBroken()));
  }

  async function watch() {
    const paths = await listing.presentPaths();
    const changed = signature(paths) !== knownPaths;
    if (!changed && !shown.some(needsRetry)) return;
    await wait(settleMs);
    publishBoards(await enqueue(reopenBroken));
  }

  return {
    startFrames(send) {
      publishFrame = send;
    },
    startHulls(send) {
      publishHull = send;
    },
    startShortcuts(send) {
      publishShortcut = send;
    },
    startBoardWatch(send) {
      publishBoards = send;
      setInterval(() => {
        if (paused || closed || watching) return;
        watching = true;
        watch()
          .catch(() => {})
          .finally(() => {
            watching = false;
          });
      }, watchMs);
    },
    refreshBoards: () => enqueue(scanBoards),
    async pauseBoardsForDeviceTest() {
      paused = true;
      await enqueue(async () => {
        const links = [...slots.values()].map((slot) => {
          const link = slot.link;
          slot.link = null;
          slot.opening = null;
          return link;
        });
        await Promise.all(links.map((link) => link?.close()));
        publishBoards(remember(shown.map(pausedCard)));
      });
    },
    resumeBoardsAfterDeviceTest() {
      paused = false;
      return enqueue(scanBoards);
    },
    boardsPausedForDeviceTest: () => paused,
    async closeBoards() {
      closed = true;
      // Not in turn: the inspection of a silent board takes longer than a quit waits.
      await Promise.all([...slots.values()].map((slot) => slot.link?.close()));
    },
    slots,
    revive,
    shownCard,
    requestShapeReports,
    whenInspected(listener) {
      inspected = listener;
    },
  };
}
