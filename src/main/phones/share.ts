/*
 * Offers one PDF at a time to phones, from a server on the local network or through the relay, and
 * writes and removes transcripts in the share folder. startShare turns what it gets into bytes and
 * a name fit for a header, picks the opener for the mode and hands it to the one link, which runs
 * it with a signal for its turn. Either opener ends in a link or in a word for the failure. The
 * transcript methods leave the link alone.
 */
import { basename, resolve } from "node:path";
import type { ShareMode } from "../../shared/config.ts";
import { asText } from "../../shared/json.ts";
import type { LinkFailure, LinkResult } from "../../shared/phone.ts";
import { replaceFile } from "../files/replaceFile.ts";
import { removeWhenFree } from "../files/whenFree.ts";
import { openLan } from "./lan.ts";
import { createOneLink, type Link, type OpenLink } from "./oneLink.ts";
import type { Places } from "./places.ts";
import { rawServer } from "./rawHttp.ts";
import { relayAnswers, uploadPdf } from "./relay.ts";

/**
 * Takes "12345678-1234.docx" and nothing around it. With no room for a slash, a name that passes
 * can't lead out of the folder.
 */
const transcriptName = /^\d{8}-\d{4}\.docx$/;
const maxTranscriptBytes = 40_000_000;

/**
 * Wraps an ArrayBuffer without copying it. Empty bytes and values of another type both give null.
 */
function asBytes(value: unknown): Uint8Array | null {
  const bytes = value instanceof ArrayBuffer ? new Uint8Array(value) : value;
  return bytes instanceof Uint8Array && bytes.length > 0 ? bytes : null;
}

/** A name that can stand in a header. */
function safeName(name: string): string {
  // "My board (2).pdf" becomes "Myboard2.pdf". \w knows only ASCII letters, so "作业" leaves nothing
  // and becomes "board.pdf".
  const plain = name.replace(/[^\w.-]+/g, "") || "board.pdf";
  return /\.pdf$/i.test(plain) ? plain : `${plain}.pdf`;
}

/** One PDF for phones to download, and the transcripts in the share folder. */
export function createShareService(places: Places) {
  const link = createOneLink<Link>();

  const serve =
    (pdf: Uint8Array, fileName: string): OpenLink<Link> =>
    (turn) =>
      openLan(places.lan, turn, {
        name: "share",
        firstPort: 17890,
        lastPort: 17909,
        path: (token) => `/s/${token}.pdf`,
        server: (served) =>
          rawServer({
            maxHeadBytes: 8192,
            idleMs: 30_000,
            answer: ({ method, path }) =>
              path === served && (method === "GET" || method === "HEAD")
                ? { status: 200, type: "application/pdf", fileName, body: pdf, headOnly: method === "HEAD" }
                : { status: 404 },
          }),
      });

  const uploadCloud =
    (pdf: Uint8Array, fileName: string): OpenLink<Link> =>
    async (turn) => {
      const base = places.shareBaseUrl();
      // Asked before the upload, so that a relay out of reach is told apart from an upload that
      // failed.
      if (!(await relayAnswers(base, turn))) return "unreachable";
      const url = await uploadPdf(base, pdf, fileName, turn);
      // How long the PDF stays there is the relay's affair.
      return url ? { url, close: async () => {} } : "upload";
    };

  return {
    async startShare(bytes: unknown, fileName: string, mode: ShareMode): Promise<LinkResult> {
      const pdf = asBytes(bytes);
      if (!pdf) {
        // Otherwise the PDF shared before would stay on offer although the new one was refused.
        await link.stop();
        return { ok: false, reason: "empty" };
      }
      return link.start(mode, (mode === "lan" ? serve : uploadCloud)(pdf, safeName(asText(fileName))));
    },

    stopShare: link.stop,

    async probeShare(mode: ShareMode): Promise<LinkFailure | null> {
      if (mode === "lan") return places.lan.address() ? null : "offline";
      return (await relayAnswers(places.shareBaseUrl())) ? null : "unreachable";
    },

    async writeShareDoc(name: string, data: unknown): Promise<string | null> {
      const bytes = asBytes(data);
      if (!transcriptName.test(asText(name)) || !bytes || bytes.length > maxTranscriptBytes) return null;
      const path = resolve(await places.shareDirectory(), name);
      return replaceFile(path, bytes).then(
        () => path,
        () => null,
      );
    },

    async removeShareDoc(given: string): Promise<void> {
      const path = resolve(asText(given));
      const name = basename(path);
      // Only the path that writeShareDoc would build from this name passes; a file of the same
      // name in another folder is left alone.
      if (!transcriptName.test(name) || path !== resolve(await places.shareDirectory(), name)) return;
      await removeWhenFree(path).catch(() => {});
    },
  };
}
