export type LinkFailure = "empty" | "offline" | "lan" | "unreachable" | "upload";
export type LinkResult = { ok: true; url: string } | { ok: false; reason: LinkFailure };

/** Texts of the live view's pages for phones. */
export interface ViewerCopy {
  htmlLang: string;
  dir: "rtl" | "ltr";
  title: string;
  copy: string;
  copied: string;
  ended: string;
  connecting: string;
  connected: string;
  missing: string;
  parseFail: string;
  copyFail: string;
  reconnecting: string;
  eraser: string;
  style: string;
}

/** Texts of the signing page for phones. */
export interface SignPageCopy {
  htmlLang: string;
  title: string;
  resign: string;
  submit: string;
  expired: string;
  hint: string;
  needInk: string;
  wait: string;
  success: string;
  already: string;
  resignOk: string;
  fail: string;
  err: string;
}

export interface SignInk {
  clientId: string;
  /** The phone withdrew its signature; strokes is then empty. */
  revoke: boolean;
  strokes: { x: number; y: number }[][];
}

/** Texts of the upload page for phones: the language code and one text for each field. */
export type UploadPageCopy = { lang: string } & Record<string, string>;

export type UploadItem =
  | { kind: "image"; base64: string }
  | { kind: "text"; text: string }
  | { kind: "file"; name: string; folder: string }
  | { kind: "file-error" }
  | { kind: "closed" };
