import { setTimeout as pause } from "node:timers/promises";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { isRecord } from "../../shared/json.ts";
import {
  type LinkResult,
  type UploadItem,
  type UploadPageCopy,
  uploadPageTexts,
} from "../../shared/phone.ts";
import type { ReadBody } from "./bodies.ts";
import { imageOk } from "./imageTest.ts";
import { type LanServer, openLan } from "./lan.ts";
import { htmlType, jsonType, plainType } from "./mediaTypes.ts";
import { createOneLink } from "./oneLink.ts";
import { uploadPage } from "./pages.ts";
import type { Places } from "./places.ts";
import { type Head, type Reply, rawServer } from "./rawHttp.ts";
import { sanitizeFileName, saveBeside } from "./uploadedFile.ts";
import { judgeHead, refuse } from "./uploadRequest.ts";

const sessionMs = 300_000;
/** A multiple of three, so that the parts' texts join up. */
const partBytes = 3 * 2 ** 17;
/** After each part the way to the page is left to the pens for a moment. */
const partPauseMs = 2;
const accepted: Reply = { status: 200, type: jsonType, body: Buffer.from('{"ok":true}') };

/** The page that asked last: its texts, and the way to it. */
interface Asker {
  copy: UploadPageCopy;
  tell(item: UploadItem): void;
}

interface Session {
  asker: Asker;
  expiresAt: number;
}

const isCopy = (copy: unknown): copy is UploadPageCopy =>
  isRecord(copy) &&
  ["lang", ...Object.keys(uploadPageTexts)].every((field) => typeof copy[field] === "string");

/** Takes pictures, texts and files from phones on the local network, for five minutes. */
export function createUploadService(places: Places) {
  const link = createOneLink<LanServer & { session: Session }>();
  const pictureByPicture = createJobQueue();
  const isExpired = (session: Session) => Date.now() >= session.expiresAt;

  async function takeFile(session: Session, head: Head, body: Buffer): Promise<Reply> {
    try {
      const folder = await places.shareDirectory();
      const name = await saveBeside(folder, sanitizeFileName(head.headers.get("x-file-name") ?? ""), body);
      session.asker.tell({ kind: "file", name, folder });
      return accepted;
    } catch (error) {
      console.error("[upload] not saved", error);
      session.asker.tell({ kind: "file-error" });
      return { status: 500, type: plainType };
    }
  }

  function takeText({ asker }: Session, body: Buffer): Reply {
    const text = body.toString("utf8");
    if (!text.trim()) return refuse("errEmptyText", asker.copy);
    asker.tell({ kind: "text", text });
    return accepted;
  }

  async function takeImage(session: Session, body: Buffer): Promise<Reply> {
    if (!(await imageOk(body))) return refuse("errInvalidImage", session.asker.copy);
    // The phone was cut off while its picture waited, and has been told that it failed.
    if (link.current()?.session !== session) return refuse("expiredMessage", session.asker.copy);
    const { tell } = session.asker;
    for (let start = 0; start < body.length; start += partBytes) {
      const end = start + partBytes;
      tell({ kind: end < body.length ? "image-part" : "image", base64: body.toString("base64", start, end) });
      await pause(partPauseMs);
    }
    return accepted;
  }

  async function answer(
    session: Session,
    served: string,
    head: Head,
    readBody: ReadBody,
  ): Promise<Reply | null> {
    const request = judgeHead(head, served, isExpired(session));
    if (typeof request === "string") return refuse(request, session.asker.copy);
    if (request.kind === "page") {
      const page = uploadPage(session.asker.copy, session.expiresAt - Date.now());
      return { status: 200, type: htmlType, body: Buffer.from(page), headOnly: head.method === "HEAD" };
    }
    const body = await readBody(request.length);
    if (!body) return null;
    if (isExpired(session)) return refuse("expiredMessage", session.asker.copy);
    if (request.kind === "file") return takeFile(session, head, body);
    if (request.kind === "text") return takeText(session, body);
    return pictureByPicture(() => takeImage(session, body));
  }

  async function open(turn: AbortSignal, asker: Asker) {
    const session = { asker, expiresAt: Infinity };
    const server = await openLan(places.lan, turn, {
      name: "upload",
      firstPort: 17891,
      path: (token) => `/u/${token}`,
      server: (served) =>
        rawServer({
          maxHeadBytes: 65_536,
          idleMs: 180_000,
          answer: (head, readBody) => answer(session, served, head, readBody),
        }),
    });
    if (typeof server === "string") return server;

    session.expiresAt = Date.now() + sessionMs;
    const expiry = setTimeout(() => {
      void link.stop();
      session.asker.tell({ kind: "closed" });
    }, sessionMs);
    return {
      ...server,
      session,
      close() {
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
      if (running && running.address === places.lan.address()) {
        await places.lan.ensureFirewall();
        if (!isExpired(running.session)) {
          if (link.current() !== running) return { ok: false, reason: "lan" };
          running.session.asker = { copy, tell };
          return { ok: true, url: running.url };
        }
      }
      return link.start("lan", (turn) => open(turn, { copy, tell }));
    },
    stopUpload: link.stop,
  };
}
