import type { BoardApi } from "../../../shared/channels.ts";
import type { SessionSnapshot } from "../../../shared/files.ts";
import type { BoardDocument } from "../board/document.ts";
import { documentHasContent, fileParts, readQuillet } from "../board/file/index.ts";
import { copyDocument, sameValue } from "../board/pages.ts";
import { boardBox } from "../board/zoom.ts";
import { text } from "../language.ts";
import { notify } from "../ui/notice.ts";
import { ask } from "../ui/prompt.ts";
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
    const file = session && readQuillet(session.json, width, height);
    if (!file) throw new Error("no pages");
    return { ...file.document, pageIndex: Math.min(session.currentIndex, file.document.pages.length - 1) };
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
        await api.sessionDelete().catch(() => {});
      } else if (await files.mayDropWork("meeting.session.load_title")) {
        try {
          files.show(read(await api.sessionLoad(), lastSize ?? boardBox(canvas)));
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
    const parts = [...fileParts(work, width, height)];
    for (const { key, of, text } of parts) {
      if (sameValue(handedOver.get(key), of)) continue;
      if (stop()) return;
      stored = "";
      await api.sessionPart(key, text());
      handedOver.set(key, of);
    }
    const keys = parts.map(({ key }) => key);
    const now = `${work.pageIndex} ${keys}`;
    if (now === stored || stop()) return;
    await api.sessionSave(work.pageIndex, keys);
    stored = now;
  }

  /** Stores the work while people go on writing. */
  async function keep() {
    if (!lastSize || !documentHasContent(doc)) return;
    // What nobody has decided about yet stays as it is; the exit puts this session's pages behind it.
    if (last === "undecided" && (await api.sessionExists())) return;
    await store(copyDocument(doc), lastSize, () => leaving);
    last = "ours";
  }

  /** The board; until the user has decided about the last session's pages, behind those. */
  async function sessionNow(size: Size): Promise<BoardDocument> {
    const waiting = last === "undecided" ? await api.sessionLoad() : null;
    if (!waiting) return doc;
    const { pages, subBoard } = read(waiting, size);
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
        await store(await sessionNow(lastSize).catch(() => doc), lastSize);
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
