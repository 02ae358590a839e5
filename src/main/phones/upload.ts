/*
 * Lets phones send pictures, texts and files over the local network while a link is good. A
 * request is judged by its head, then its body is read, and then it goes to the share folder or to
 * the board. The session ties this together: it holds the page to be told, the time of expiry, the
 * queue for the board and the memory of what was sent before. Starting again on a good link only
 * changes who is told. settleUpload brings the page's word back to the queue.
 */
import type { Socket } from "node:net";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { isRecord } from "../../shared/json.ts";
import {
  type LinkResult,
  type UploadItem,
  type UploadPageCopy,
  uploadPageTexts,
} from "../../shared/phone.ts";
import { createBoardQueue } from "./boardQueue.ts";
import type { ReadBody } from "./bodies.ts";
import { imageOk } from "./imageTest.ts";
import { type LanServer, openLan } from "./lan.ts";
import { htmlType, jsonType, plainType } from "./mediaTypes.ts";
import { createOneLink } from "./oneLink.ts";
import { uploadPage } from "./pages.ts";
import type { Places } from "./places.ts";
import { type Head, type Reply, rawServer } from "./rawHttp.ts";
import { createTaker } from "./sentAgain.ts";
import { sanitizeFileName, saveBeside } from "./uploadedFile.ts";
import { judgeHead, refuse } from "./uploadRequest.ts";

const sessionMs = 300_000;
const accepted: Reply = { status: 200, type: jsonType, body: Buffer.from('{"ok":true}') };
const failed: Reply = { status: 500, type: plainType };

/** The page that asked last: its texts, and the way to it. */
interface Asker {
  copy: UploadPageCopy;
  tell(item: UploadItem): void;
}

interface Session {
  /**
   * Replaced while the link runs, so what tells the page must look it up at that moment and not
   * keep an earlier one.
   */
  asker: Asker;
  expiresAt: number;
  board: ReturnType<typeof createBoardQueue>;
  takeOnce: ReturnType<typeof createTaker<Reply>>;
}

/**
 * The copy arrives unchecked. Each text must be a string, because refuse trims it and the page is
 * built from it.
 */
const isCopy = (copy: unknown): copy is UploadPageCopy =>
  isRecord(copy) &&
  ["lang", ...Object.keys(uploadPageTexts)].every((field) => typeof copy[field] === "string");

/** Takes pictures, texts and files from phones on the local network, for five minutes. */
export function createUploadService(places: Places) {
  const link = createOneLink<LanServer & { session: Session }>();
  // One queue for the whole service, so pictures are tested one after another even when several
  // phones send at once.
  const pictureByPicture = createJobQueue();
  const isExpired = (session: Session) => Date.now() >= session.expiresAt;

  async function takeFile(session: Session, head: Head, body: Buffer): Promise<Reply> {
    try {
      const folder = await places.shareDirectory();
      // The name that comes back may differ from the one asked for, such as "a (1).txt" for
      // "a.txt", and it is the one the page must hear.
      const name = await saveBeside(folder, sanitizeFileName(head.headers.get("x-file-name") ?? ""), body);
      session.asker.tell({ kind: "file", name, folder });
      return accepted;
    } catch (error) {
      console.error("[upload] not saved", error);
      session.asker.tell({ kind: "file-error" });
      return failed;
    }
  }

  async function takeText({ asker, board }: Session, body: Buffer): Promise<Reply> {
    const text = body.toString("utf8");
    // Blanks alone are refused, but a text with something in it goes to the board untrimmed.
    if (!text.trim()) return refuse("errEmptyText", asker.copy);
    return (await board.text(text)) ? accepted : failed;
  }

  async function takeImage({ asker, board }: Session, body: Buffer): Promise<Reply> {
    // The board sees a picture only after the test has passed. A failure of either gives the phone
    // the same refusal.
    const placed = (await pictureByPicture(() => imageOk(body))) && (await board.picture(body));
    return placed ? accepted : refuse("errInvalidImage", asker.copy);
  }

  async function answer(
    session: Session,
    served: string,
    head: Head,
    readBody: ReadBody,
    connection: Socket,
  ): Promise<Reply | null> {
    const request = judgeHead(head, served, isExpired(session));
    if (typeof request === "string") return refuse(request, session.asker.copy);
    if (request.kind === "page") {
      const page = uploadPage(session.asker.copy, session.expiresAt - Date.now());
      return { status: 200, type: htmlType, body: Buffer.from(page), headOnly: head.method === "HEAD" };
    }
    const body = await readBody(request.length);
    // Without a body there is nothing to answer.
    if (!body) return null;
    // Asked a second time, because a slow body can outlast the link that was good when its head
    // came.
    if (isExpired(session)) return refuse("expiredMessage", session.asker.copy);
    // Files don't pass through takeOnce; one that is sent again is saved beside the first under a
    // name of its own.
    if (request.kind === "file") return takeFile(session, head, body);
    const take = () => (request.kind === "text" ? takeText : takeImage)(session, body);
    // Without this header a phone can't be known again, and its request is taken each time.
    const phone = head.headers.get("x-phone");
    return phone ? session.takeOnce(phone, connection, body, take) : take();
  }

  async function open(turn: AbortSignal, asker: Asker) {
    // Made before the server, whose answers need it. Until the server is open it can't expire, so
    // an early request isn't refused.
    const session: Session = {
      asker,
      expiresAt: Infinity,
      board: createBoardQueue((item) => session.asker.tell(item), turn),
      takeOnce: createTaker(),
    };
    const server = await openLan(places.lan, turn, {
      name: "upload",
      firstPort: 17891,
      path: (token) => `/u/${token}`,
      server: (served) =>
        rawServer({
          maxHeadBytes: 65_536,
          idleMs: 180_000,
          answer: (...request) => answer(session, served, ...request),
        }),
    });
    // A string names the failure. No timer is running yet, so there is nothing to clear.
    if (typeof server === "string") return server;

    // The five minutes count from the open server, not from the wish to start one.
    session.expiresAt = Date.now() + sessionMs;
    const expiry = setTimeout(() => {
      void link.stop();
      session.asker.tell({ kind: "closed" });
    }, sessionMs);
    return {
      ...server,
      session,
      close() {
        // A timer left behind would later stop whichever link is current and tell the page that it
        // had closed.
        clearTimeout(expiry);
        return server.close();
      },
    };
  }

  return {
    /** While a link is good it stays the same, and what arrives goes to whoever asked last. */
    async startUpload(copy: unknown, tell: Asker["tell"]): Promise<LinkResult> {
      if (!isCopy(copy)) return { ok: false, reason: "lan" };
      const running = link.current();
      // After a change of network the old address leads nowhere, so a new link is opened.
      if (running && running.address === places.lan.address()) {
        await places.lan.ensureFirewall();
        // Looked at only after the wait for the firewall, during which the link may have expired,
        // been stopped or been replaced. An expired one gives way to a new link; for one no longer
        // current the start fails, so that no dead address is handed out.
        if (!isExpired(running.session)) {
          if (link.current() !== running) return { ok: false, reason: "lan" };
          running.session.asker = { copy, tell };
          return { ok: true, url: running.url };
        }
      }
      return link.start("lan", (turn) => open(turn, { copy, tell }));
    },
    stopUpload: link.stop,
    /** The page has put something on the board, or can't. */
    settleUpload: (id: string, placed: boolean) => link.current()?.session.board.settle(id, placed),
  };
}
