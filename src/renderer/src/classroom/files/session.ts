import type { BoardApi } from "../../../../shared/channels.ts";
import type { SessionSnapshot } from "../../../../shared/files.ts";
import type { BoardDocument } from "../../document/document.ts";
import { sameValue } from "../../document/pages.ts";
import { boardBox } from "../../document/zoom.ts";
import { text } from "../../language.ts";
import { documentHasContent, fileParts, readQuillet } from "../../storage/boardFile/index.ts";
import { notify } from "../../ui/notice.ts";
import { ask } from "../../ui/prompt.ts";
import { type FileActions, openFailed } from "./fileActions.ts";

export interface SessionHost {
  api: Pick<
    BoardApi,
    "sessionPart" | "sessionSave" | "sessionExists" | "sessionLoad" | "sessionDelete" | "holdExit"
  >;
  doc: BoardDocument;
  /** Its layout size is the board area. */
  canvas: HTMLCanvasElement;
  closeChrome(): void;
  files: Pick<FileActions, "mayDropWork" | "show">;
}

/** The work on the board from one start of the program to the next. */
export interface Session {
  /** Remembers the board area's size while it is a usable one. */
  noteCanvas(): void;
  /** Offers what the last session left. */
  offer(): Promise<void>;
  /** Stores the work for the next start; false when it could not be stored and the user wants to stay. */
  captureExit(): Promise<boolean>;
}

interface Size {
  width: number;
  height: number;
}

/** Below this a window is on its way in or out, and its size says nothing about the board. */
const leastSide = 64;

/** A crash or a power cut costs no more work than this. */
const keepMs = 30_000;

export function createSession(host: SessionHost): Session {
  const { api, doc, canvas, files } = host;
  let lastSize: Size | undefined;
  /** What the last session stored: waiting for the user's decision, of no use to us, or ours by now. */
  let last: "undecided" | "unreadable" | "ours" = "undecided";
  let lastWork: Promise<BoardDocument> | undefined;
  let leaving = false;
  let keeping: Promise<void> | undefined;
  /** What the parts of the text that the host has are made of. */
  const handedOver = new Map<string, readonly unknown[]>();
  /** Page in view and parts as stored; nothing while a part has changed since. */
  let stored = "";

  function noteCanvas() {
    const size = boardBox(canvas);
    if (Math.min(size.width, size.height) >= leastSide) lastSize = size;
  }

  function read(session: SessionSnapshot | null, { width, height }: Size): BoardDocument {
    // Pages of two sessions may be more than a board takes otherwise.
    const file = session && readQuillet(session.json, width, height, Number.POSITIVE_INFINITY);
    if (!file) throw new Error("no pages");
    return { ...file.document, pageIndex: Math.min(session.currentIndex, file.document.pages.length - 1) };
  }

  /** Asks the host only once: it soon has today's work behind the last session's. */
  function loadLast(size: Size): Promise<BoardDocument> {
    lastWork ??= api.sessionLoad().then((session) => read(session, size));
    return lastWork;
  }

  async function offer() {
    noteCanvas();
    setInterval(() => {
      keeping ??= keep()
        .catch(() => {})
        .finally(() => {
          keeping = undefined;
        });
    }, keepMs);
    const exists = await api.sessionExists().catch(() => false);
    while (exists && last === "undecided") {
      const answer = await ask({
        title: text("meeting.session.load_title"),
        body: text("meeting.session.load_prompt"),
        mark: "question",
        choices: [
          { id: "yes", label: text("common.yes") },
          { id: "no", label: text("common.no") },
        ],
        focus: "yes",
        // A hand that rests on the board must not throw yesterday's work away.
        outside: false,
      });
      if (answer !== "yes") {
        last = "ours";
        // The file may hold today's work too, and stays until that is stored alone.
        if (!documentHasContent(doc)) await api.sessionDelete().catch(() => {});
      } else if (await files.mayDropWork("meeting.session.load_title")) {
        try {
          files.show(await loadLast(lastSize ?? boardBox(canvas)));
          last = "ours";
        } catch {
          last = "unreadable";
          await notify(...openFailed);
        }
      }
    }
  }

  /** Hands over what has changed since the last time and has the host store the whole, unless `stop` says so. */
  async function store(work: BoardDocument, { width, height }: Size, stop = () => false): Promise<void> {
    // All at once, since people write on meanwhile.
    const { pageIndex } = work;
    const parts = [...fileParts(work, width, height)];
    for (const { key, of, text } of parts) {
      if (sameValue(handedOver.get(key), of)) continue;
      if (stop()) return;
      stored = "";
      await api.sessionPart(key, text());
      handedOver.set(key, of);
    }
    const keys = parts.map(({ key }) => key);
    const now = `${pageIndex} ${keys}`;
    if (now === stored || stop()) return;
    await api.sessionSave(pageIndex, keys);
    stored = now;
  }

  /** Stores the work while people go on writing. */
  async function keep() {
    if (!lastSize || !documentHasContent(doc)) return;
    await store(await sessionNow(lastSize), lastSize, () => leaving);
  }

  /** The board; until the user has decided about the last session's pages, behind those. */
  async function sessionNow(size: Size): Promise<BoardDocument> {
    const waiting = last === "undecided" && (await loadLast(size).catch(() => undefined));
    if (!waiting || last !== "undecided") {
      last = "ours";
      return doc;
    }
    const { pages, subBoard } = waiting;
    const pageIndex = pages.length + doc.pageIndex;
    return { ...(subBoard && { subBoard }), ...doc, pageIndex, pages: [...pages, ...doc.pages] };
  }

  async function captureExit(): Promise<boolean> {
    leaving = true;
    try {
      host.closeChrome();
      await keeping;
      if (!documentHasContent(doc)) {
        if (last === "ours") await api.sessionDelete();
      } else if (lastSize) {
        await store(await sessionNow(lastSize), lastSize);
      }
    } catch {
      // A full disk, say: the work would be gone without a word.
      api.holdExit();
      leaving = await files.mayDropWork("message.save_fail_title");
    }
    return leaving;
  }

  return { noteCanvas, offer, captureExit };
}
