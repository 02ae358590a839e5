import { chatGptPictureHost } from "../../shared/ai.ts";
import { maxReplyImageBytes } from "../../shared/chatScripts.ts";

const fetchMs = 4000;
const pictureTypes = new Set(["image/png", "image/jpeg", "image/webp", "image/gif", "image/avif"]);

/** Whole names, or with a leading dot the ends of names. A chat page must not send the host anywhere else. */
const imageHosts = [
  chatGptPictureHost,
  ".oaiusercontent.com",
  ".byteimg.com",
  ".doubao.com",
  "th.bing.com",
  "tse1.mm.bing.net",
  "tse2.mm.bing.net",
  "tse3.mm.bing.net",
  "tse4.mm.bing.net",
];

function isPublicImage(src: string): boolean {
  const host = URL.parse(src)?.hostname;
  // Nothing but the host's name may stand there; parsing alone would overlook the port 443.
  const authority = /^https:\/\/([^/?#]*)/i.exec(src)?.[1]?.toLowerCase();
  if (!host || authority !== host) return false;
  return imageHosts.some((entry) => (entry.startsWith(".") ? host.endsWith(entry) : host === entry));
}

type Fetch = (address: string, options: RequestInit) => Promise<Response>;

/** A picture that the chat page may show but not read, as a data address; null when it is refused. */
export async function fetchPublicImage(src: string, fetch: Fetch): Promise<string | null> {
  if (!isPublicImage(src)) return null;
  const ending = new AbortController();
  const timer = setTimeout(() => ending.abort(), fetchMs);
  try {
    const { ok, headers, body } = await fetch(src, {
      credentials: "omit",
      redirect: "error",
      signal: ending.signal,
    });
    const type = headers.get("content-type")?.split(";")[0]?.trim() ?? "";
    const declared = Number(headers.get("content-length"));
    if (!ok || !body || !pictureTypes.has(type) || declared > maxReplyImageBytes) return null;
    const chunks: Uint8Array[] = [];
    let total = 0;
    for await (const chunk of body) {
      total += chunk.length;
      if (total > maxReplyImageBytes) return null;
      chunks.push(chunk);
    }
    return `data:${type};base64,${Buffer.concat(chunks).toString("base64")}`;
  } catch {
    return null;
  } finally {
    clearTimeout(timer);
    ending.abort();
  }
}
