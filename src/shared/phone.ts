export type LinkFailure = "empty" | "offline" | "lan" | "unreachable" | "upload";
export type LinkResult = { ok: true; url: string } | { ok: false; reason: LinkFailure };

/** The link with the language in its query, unless it names one. */
export function withLang(link: string, language: unknown): string {
  if (!link || /lang=/i.test(link)) return link;
  const code = (typeof language === "string" && language.trim()) || "zh";
  return `${link}${link.includes("?") ? "&" : "?"}lang=${encodeURIComponent(code)}`;
}

/** How long the board and the phones wait before each try to reach the relay again. */
export const pauseBefore = (tries: number): number => [0, 2000, 5000][tries] ?? 10_000;

/*
 * Phones have no message tables: a board page hands the host the texts of the page that they are to see.
 * Each table gives the fields of such a copy with their message keys.
 */

export const viewerTexts = {
  title: "live.viewer.title",
  copy: "live.viewer.copy",
  copied: "live.viewer.copied",
  ended: "live.viewer.ended",
  connecting: "live.viewer.connecting",
  connected: "live.viewer.connected",
  missing: "live.viewer.missing",
  parseFail: "live.viewer.parse_fail",
  copyFail: "live.viewer.copy_fail",
  reconnecting: "live.viewer.reconnecting",
  eraser: "live.viewer.eraser",
  style: "live.viewer.style",
} as const;

export type ViewerCopy = Record<"htmlLang" | keyof typeof viewerTexts, string> & { dir: "rtl" | "ltr" };

export const signPageTexts = {
  title: "sign.title",
  resign: "sign.mobile.resign",
  submit: "sign.mobile.submit",
  expired: "sign.mobile.expired",
  hint: "sign.mobile.hint",
  needInk: "sign.mobile.need_ink",
  wait: "sign.mobile.wait",
  success: "sign.mobile.success",
  already: "sign.mobile.already",
  resignOk: "sign.mobile.resign_ok",
  fail: "sign.mobile.fail",
  err: "sign.mobile.err",
} as const;

export type SignPageCopy = Record<"htmlLang" | keyof typeof signPageTexts, string>;

export const uploadPageTexts = {
  title: "upload.mobile.title",
  heading: "upload.mobile.heading",
  hint: "upload.mobile.hint",
  pick: "upload.mobile.pick",
  camera: "upload.mobile.camera",
  textHeading: "upload.mobile.text_heading",
  textHint: "upload.mobile.text_hint",
  textPlaceholder: "upload.mobile.text_placeholder",
  textSend: "upload.mobile.text_send",
  fileHeading: "upload.mobile.file_heading",
  fileHint: "upload.mobile.file_hint",
  filePick: "upload.mobile.file_pick",
  expiredTitle: "upload.mobile.expired_title",
  expiredMessage: "upload.mobile.expired_message",
  needImage: "upload.mobile.need_image",
  uploading: "upload.mobile.uploading",
  uploadingProgress: "upload.mobile.uploading_progress",
  failStatus: "upload.mobile.fail_status",
  success: "upload.mobile.success",
  successCount: "upload.mobile.success_count",
  partialFail: "upload.mobile.partial_fail",
  failNetwork: "upload.mobile.fail_network",
  needText: "upload.mobile.need_text",
  textSuccess: "upload.mobile.text_success",
  tooMany: "upload.mobile.too_many",
  needFile: "upload.mobile.need_file",
  fileSuccess: "upload.mobile.file_success",
  fileSuccessCount: "upload.mobile.file_success_count",
  filePartialFail: "upload.mobile.file_partial_fail",
  fileTooLarge: "upload.mobile.file_too_large",
  fileTooMany: "upload.mobile.file_too_many",
  imageTooLarge: "upload.mobile.image_too_large",
  textTooLarge: "upload.mobile.text_too_large",
  errBadRequest: "upload.mobile.err_bad_request",
  errNotFound: "upload.mobile.err_not_found",
  errMethod: "upload.mobile.err_method",
  errUnsupported: "upload.mobile.err_unsupported_type",
  errMissingLength: "upload.mobile.err_missing_length",
  errIncomplete: "upload.mobile.err_incomplete_body",
  errEmptyText: "upload.mobile.err_empty_text",
  errInvalidImage: "upload.mobile.err_invalid_image",
} as const;

export type UploadPageCopy = Record<"lang" | keyof typeof uploadPageTexts, string>;

/** One text for each field of such a table. */
export const fillFields = <Field extends string, Key>(
  table: Record<Field, Key>,
  fill: (key: Key, field: Field) => string,
) =>
  Object.fromEntries(
    Object.entries<Key>(table).map(([field, key]) => [field, fill(key, field as Field)]),
  ) as Record<Field, string>;

/** Paper and pen. `ar` is the paper's width by its height; sizes are in mm, `eTh` in units of contact size. */
export interface StylePacket {
  t: "style";
  canvasBg?: string;
  pen?: string;
  ar?: number;
  mmW?: number;
  mmH?: number;
  eTh?: number;
}

/** A finished stroke: colour, width by the paper's shorter side, and points from 0 to 1 of the paper. */
export interface StrokePacket {
  t: "stroke";
  c?: string;
  wN?: number;
  p: [x: number, y: number][];
  ar?: number;
}

/** The contacts of board number `d`, as it reports them. */
export interface ContactsPacket {
  t: "hidf";
  d: number;
  pts: [id: number, pressed: number | boolean, x: number, y: number, width: number, height: number][];
  c?: string;
  pen?: string;
  ar?: number;
}

/** What viewers are told. The strokes between "snapBegin" and "snapEnd" replace the whole drawing. */
export type LivePacket =
  StylePacket | StrokePacket | ContactsPacket | { t: "snapBegin" } | { t: "snapEnd" } | { t: "clear" };

/** The host tells a packet's kind by how its text begins, so the kind goes first. */
export const packetText = ({ t, ...fields }: LivePacket): string => JSON.stringify({ t, ...fields });

export interface SignPoint {
  x: number;
  y: number;
}

/** What a signature pad sends. */
export type SignSubmission =
  { clientId: string; strokes: { points: SignPoint[] }[] } | { clientId: string; revoke: true };

export const isSignId = (id: string): boolean => /^[\w-]{8,64}$/.test(id);

export interface SignInk {
  clientId: string;
  /** The phone withdrew its signature; strokes is then empty. */
  revoke: boolean;
  /** In pixels of the phone's pad. */
  strokes: SignPoint[][];
}

/** What the upload page starts with. */
export interface UploadPageData {
  copy: UploadPageCopy;
  /** The time left on the link. */
  expireMs: number;
}

export const maxImageBytes = 8 * 2 ** 20;
export const maxFileBytes = 50 * 2 ** 20;
export const maxTextLength = 4000;

/** What has an id is answered with `uploadSettled`. */
export type UploadItem =
  | { kind: "image"; id: string; base64: string }
  /** A large picture comes in parts, so that pens needn't wait for it; "image" brings the last of them. */
  | { kind: "image-part"; base64: string }
  | { kind: "text"; id: string; text: string }
  | { kind: "file"; name: string; folder: string }
  | { kind: "file-error" }
  | { kind: "closed" };
