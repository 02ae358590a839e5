/*
 * Keeps the work on a board from one start of the program to the next, in both editions: it is stored every half
 * minute, before a long job and at the exit. What the last session stored is never written over before the user has
 * decided about it; until then today's work is stored behind it.
 */
import type { BoardApi } from "../../../shared/channels.ts";
import type { Size } from "../../../shared/size.ts";
import { wait } from "../../../shared/wait.ts";
import { withTimeout } from "../../../shared/withTimeout.ts";
import type { BoardDocument } from "../document/document.ts";
import { boardBox } from "../document/zoom.ts";
import type { MessageKey } from "../language.ts";
import { tellInFront } from "../ui/asides.ts";
import { pleaseWait } from "../ui/waitCard.ts";
import { documentHasContent } from "./boardFile/index.ts";
import { type FileWrites, fileLimitMs } from "./fileWrites.ts";
import { createHandover, type Handover } from "./handover.ts";
import { joinSessions, withinPages } from "./joinSessions.ts";
import { readSession } from "./stretches.ts";

/** A drive takes long for a file that the user has asked for. */
interface LateFile {
  /** Settles when it is there after all, and nothing is left to ask. */
  saved: Promise<void>;
  /** Whether the program may end then. Asks again after a while. */
  waitOn(): Promise<boolean>;
}

/** Over the question of `mayLoseWork`. A late file has not failed. */
export const titleOfLoss = (late?: LateFile): MessageKey =>
  late ? "message.sharing" : "message.save_fail_title";

export interface KeeperHost {
  api: Pick<
    BoardApi,
    | "boardParts"
    | "sessionSave"
    | "sessionExists"
    | "sessionLoad"
    | "sessionNext"
    | "sessionSetAside"
    | "sessionDelete"
    | "holdExit"
    | "onExitRequested"
    | "quit"
  >;
  /** Its layout size is the board area. */
  canvas: HTMLElement;
  pageCap: number;
  /** The document as it is to be stored now. */
  work(): BoardDocument;
  /** The parts end what is going on. Each answers when it has, with true if that had people wait. */
  beforeExit(): readonly unknown[];
  writes: Pick<FileWrites, "done" | "told">;
  /**
   * From the last store on, nothing more can be kept and nothing more is taken: `work` holds all of it, and the page is
   * veiled. False when the program goes on after all.
   */
  leaving(on: boolean): void;
  /**
   * The work could not be stored, or a file is late, and would be gone without a word: asks whether the program may end
   * all the same.
   */
  mayLoseWork(late?: LateFile): Promise<boolean>;
  /** The work is stored; the program ends when this has settled. */
  beforeQuit?(): Promise<unknown>;
}

export interface Keeper {
  /** Remembers the board area's size while it is a usable one. */
  noteCanvas(): void;
  /** Begins to store; tells at once whether the last session has left something. */
  start(): Promise<boolean>;
  /** What the last session left; null when that is nothing or broken, and set aside. Fails while it can't be read. */
  loadLast(): Promise<BoardDocument | null>;
  /** The last session is on the board now. */
  tookLast(): void;
  /** The user doesn't want the last session. */
  dropLast(): Promise<void>;
  /** Brings the board's text to the host; what it has from the last store isn't sent again. */
  handOver: Handover;
  /** Before a job that may take all of the page's memory, and the page with it; never fails. */
  keepNow(): Promise<void>;
  /** Stores the work and ends the program, once, whoever asks how often. */
  exit(): Promise<void>;
}

/** Below this a window is on its way in or out, and its size says nothing about the board. */
const leastSide = 64;

/** A crash or a power cut costs no more work than this. */
const keepMs = 30_000;

/** A slow disk holds a job up no longer than this. */
const keepNowLimitMs = 5000;

/** While an exit is held up people write on, and a computer that shuts down costs no more work than this. */
const keepAtEndMs = 2000;

export function createKeeper(host: KeeperHost): Keeper {
  const { api, canvas, pageCap } = host;
  let lastSize: Size | undefined;
  let undecided = true;
  let lastWork: Promise<BoardDocument | null> | undefined;
  /** "ending" while what is going on comes to its end, "leaving" from the last store on. */
  let state: "running" | "ending" | "leaving" = "running";
  let keeping: Promise<void> | undefined;
  const handOver = createHandover(api);
  /** Page in view and parts as stored. */
  let stored = "";

  function noteCanvas() {
    const size = boardBox(canvas);
    if (Math.min(size.width, size.height) >= leastSide) lastSize = size;
  }

  async function readLast(): Promise<BoardDocument | null> {
    if (!(await api.sessionLoad())) return null;
    const last = await readSession(api.sessionNext).catch((error) => {
      if (!(error instanceof SyntaxError)) throw error;
    });
    if (last) return withinPages(last, pageCap);
    // Before anything is stored in its place.
    await api.sessionSetAside();
    return null;
  }

  /** Once the host has answered it is not asked again: it soon has today's work behind the last session's. */
  function loadLast(): Promise<BoardDocument | null> {
    lastWork ??= readLast().catch((error) => {
      lastWork = undefined;
      throw error;
    });
    return lastWork;
  }

  /** Has the host store the board, unless it is stored as it is or `stop` says so. */
  async function store(work: BoardDocument, size: Size, stop: () => boolean): Promise<void> {
    // Whatever cleans up the computer may have taken the file.
    if (stored !== "" && !(await api.sessionExists())) stored = "";
    await handOver(
      work,
      size,
      async ({ pageIndex, keys, version }) => {
        const now = `${version} ${pageIndex} ${keys}`;
        if (now === stored) return;
        await api.sessionSave(pageIndex, keys);
        stored = now;
      },
      stop,
    );
  }

  /** The board, behind the last session's pages while those wait; nothing when the file can stay as it is. */
  async function sessionNow(): Promise<BoardDocument | null> {
    const written = () => documentHasContent(host.work());
    // Ink that was stored behind the last session's and then erased has to leave the file again.
    const waiting = undecided && (written() || stored !== "") ? await loadLast() : null;
    if (waiting && undecided)
      return written() ? joinSessions(waiting, host.work(), lastSize, pageCap) : waiting;
    if (!written()) return null;
    undecided = false;
    return host.work();
  }

  async function keep(stop: () => boolean): Promise<boolean> {
    const session = await sessionNow();
    if (session && lastSize) await store(session, lastSize, stop);
    return session !== null;
  }

  function keepMeanwhile(): void {
    const leaving = () => state === "leaving";
    if (leaving()) return;
    keeping ??= keep(leaving)
      .catch(() => {})
      .then(() => {
        keeping = undefined;
      });
  }

  async function keepAfresh(): Promise<void> {
    // A store that is under way lacks what was written since it began.
    await keeping;
    keepMeanwhile();
    await keeping;
  }

  /** Tells whether people had to wait, and may have begun something else meanwhile. */
  async function endWork(): Promise<boolean> {
    const ended = await Promise.allSettled(host.beforeExit());
    return ended.some((end) => end.status === "fulfilled" && end.value === true);
  }

  function mayLoseWork(late?: LateFile): Promise<boolean> {
    api.holdExit(true);
    return host.mayLoseWork(late).finally(() => api.holdExit(false));
  }

  /** Whether the program may end: the files are there, or somebody knows that they aren't. */
  async function endFiles(): Promise<boolean> {
    const saved = host.writes.done();
    const ends = await withTimeout(saved, fileLimitMs).then(
      () => true,
      () => mayLoseWork({ saved, waitOn: endFiles }),
    );
    // Who reads that a file has failed may save it again.
    return ends && ((await host.writes.told()) ? endFiles() : true);
  }

  function leave(on: boolean): void {
    state = on ? "leaving" : "ending";
    host.leaving(on);
  }

  async function storeForExit(): Promise<boolean> {
    leave(true);
    try {
      await keeping;
      if (!(await keep(() => false)) && !undecided) await api.sessionDelete().catch(() => {});
      return true;
    } catch {
      // Nobody has to stop writing until that is decided.
      leave(false);
      const ends = await mayLoseWork();
      leave(ends);
      return ends;
    }
  }

  async function exit(): Promise<void> {
    if (state !== "running") return;
    state = "ending";
    tellInFront(true);
    pleaseWait(true);
    // The end of a recording waits for somebody to read its message, and a computer that shuts down does not.
    const storing = setInterval(keepMeanwhile, keepAtEndMs);
    await endWork();
    // People may still save a file meanwhile, and begin a recording while that is written.
    let ends = await endFiles();
    while (ends && (await endWork())) ends = await endFiles();
    clearInterval(storing);
    if (!ends || !(await storeForExit())) {
      state = "running";
      tellInFront(false);
      host.leaving(false);
      return;
    }
    await host.beforeQuit?.().catch(() => {});
    api.quit();
  }

  api.onExitRequested(() => void exit());

  return {
    noteCanvas,
    async start() {
      noteCanvas();
      setInterval(keepMeanwhile, keepMs);
      const exists = await api.sessionExists().catch(() => false);
      return exists && undecided;
    },
    loadLast,
    tookLast() {
      undecided = false;
      lastWork = undefined;
    },
    async dropLast() {
      undecided = false;
      lastWork = undefined;
      // The file may hold today's work too, and stays until that is stored alone.
      if (documentHasContent(host.work())) return;
      await keeping;
      stored = "";
      await api.sessionDelete().catch(() => {});
    },
    handOver,
    keepNow: () => Promise.race([keepAfresh(), wait(keepNowLimitMs)]),
    exit,
  };
}
