/*
 * Decides by the head of a request whether it gets the page, may send a body of a known kind and
 * length, or is refused, and words the refusals. judgeHead asks kindOf for the kind and holds the
 * length against that kind's limit. What it refuses is only a name, which refuse turns into a
 * status and a phrase.
 */
import { maxFileBytes, maxImageBytes, type UploadPageCopy } from "../../shared/phone.ts";
import { mediaType, plainType } from "./mediaTypes.ts";
import { contentLength, type Head, type Reply, type Status } from "./rawHttp.ts";

/**
 * Bytes, not characters: Chinese letters take three each in UTF-8, so 1365 of them fit.
 */
const maxTextBytes = 4096;
const imageTypes = ["image/jpeg", "image/jpg", "image/png", "image/webp", "image/gif"];

/** Each refusal with its status, and its words where the copy has none. */
const refusals = {
  errMissingLength: [400, "缺少内容长度"],
  fileTooLarge: [413, "文件过大"],
  textTooLarge: [413, "文字过长"],
  imageTooLarge: [413, "图片过大"],
  errNotFound: [404, "链接无效"],
  errMethod: [405, "不支持的请求方式"],
  errUnsupported: [400, "不支持的内容类型"],
  errEmptyText: [400, "文字为空"],
  errInvalidImage: [400, "图片无效或不支持"],
  expiredMessage: [410, ""],
} satisfies { [Field in keyof UploadPageCopy]?: [Status, string] };

type Refusal = keyof typeof refusals;
type UploadKind = "file" | "text" | "image";

const limits: Record<UploadKind, [bytes: number, Refusal]> = {
  file: [maxFileBytes, "fileTooLarge"],
  text: [maxTextBytes, "textTooLarge"],
  image: [maxImageBytes, "imageTooLarge"],
};

export function refuse(refusal: Refusal, copy: UploadPageCopy): Reply {
  const [status, fixed] = refusals[refusal];
  // A phrase of blanks in the copy counts as missing and gives way to the fixed one, if there is
  // one.
  const phrase = copy[refusal].trim() || !fixed ? copy[refusal] : fixed;
  return { status, type: plainType, body: Buffer.from(phrase) };
}

function kindOf({ headers }: Head): UploadKind | null {
  const type = mediaType(headers.get("content-type"));
  // Comes before the content type, so a PNG sent as a file is saved and not put on the board.
  if (headers.get("x-upload-kind")?.toLowerCase() === "file") return "file";
  if (type === "application/octet-stream" && headers.get("x-file-name")) return "file";
  if (type === "text/plain") return "text";
  return imageTypes.includes(type) ? "image" : null;
}

/** What a request is by its head alone, so that no byte of a body is kept for somebody without the link. */
export function judgeHead(
  head: Head,
  served: string,
  expired: boolean,
): Refusal | { kind: "page" } | { kind: UploadKind; length: number } {
  // First of all, so that whoever lacks the link learns nothing but 404.
  if (head.path.toLowerCase() !== served) return "errNotFound";
  const length = contentLength(head);
  if (length === null) return "errMissingLength";
  const kind = kindOf(head);
  // An unknown kind is measured as a file: too large it gets 413, otherwise it goes on to be
  // refused as unsupported.
  const [limit, tooLarge] = limits[kind ?? "file"];
  if (length > limit) return tooLarge;
  // Stands before the expiry, so an old link still shows the page while a POST to it gets 410.
  if (head.method === "GET" || head.method === "HEAD") return { kind: "page" };
  if (expired) return "expiredMessage";
  if (head.method !== "POST") return "errMethod";
  if (!kind) return "errUnsupported";
  // Zero passed the check for a missing length, for the sake of page requests; a POST needs a
  // body.
  return length > 0 ? { kind, length } : "errMissingLength";
}
