// Sends what was chosen, one item after the other, and tells how it goes.

import { maxFileBytes, maxImageBytes, type UploadPageCopy } from "../../shared/phone.ts";
import type { Look } from "../page.ts";

const maxItems = 10;

export type Outcome = { is: "sent" | "expired" | "unanswered" } | { is: "refused"; message: string };

export interface Sender {
  copy: UploadPageCopy;
  post(body: Blob | string, headers: Record<string, string>): Promise<Outcome>;
  tell(text: string, look?: Look): void;
}

interface Kind {
  maxBytes: number;
  headers(file: File): Record<string, string>;
  texts: Record<"tooMany" | "tooLarge" | "one" | "several" | "some", keyof UploadPageCopy>;
}

export const fill = (text: string, ...args: (string | number)[]): string =>
  text.replace(/\{(\d+)\}/g, (_, index: string) => String(args[Number(index)] ?? ""));

/** Some albums hand over their photos without a type. */
const isLikelyImage = ({ type, name }: File) =>
  type ? type.startsWith("image/") : /\.(jpe?g|png|gif|webp|hei[cf])$/i.test(name);

const imageType = ({ type, name }: File) =>
  type || `image/${/\.(png|gif|webp)$/.exec(name.toLowerCase())?.[1] ?? "jpeg"}`;

const images: Kind = {
  maxBytes: maxImageBytes,
  headers: (file) => ({ "Content-Type": imageType(file) }),
  texts: {
    tooMany: "tooMany",
    tooLarge: "imageTooLarge",
    one: "success",
    several: "successCount",
    some: "partialFail",
  },
};

const files: Kind = {
  maxBytes: maxFileBytes,
  headers: ({ name }) => ({
    "Content-Type": "application/octet-stream",
    "X-Upload-Kind": "file",
    "X-File-Name": encodeURIComponent(name || "file.bin"),
  }),
  texts: {
    tooMany: "fileTooMany",
    tooLarge: "fileTooLarge",
    one: "fileSuccess",
    several: "fileSuccessCount",
    some: "filePartialFail",
  },
};

export function failureOf(outcome: Outcome, copy: UploadPageCopy): string {
  if (outcome.is === "expired") return copy.expiredMessage;
  return (outcome.is === "refused" && outcome.message) || copy.failNetwork;
}

async function sendBatch(
  { copy, post, tell }: Sender,
  { maxBytes, headers, texts }: Kind,
  chosen: File[],
): Promise<void> {
  const batch = chosen.slice(0, maxItems);
  const failures: string[] = [];
  for (const [index, file] of batch.entries()) {
    const progress = fill(copy.uploadingProgress, index + 1, batch.length);
    tell(
      index === 0 && chosen.length > maxItems
        ? `${fill(copy[texts.tooMany], maxItems)} ${progress}`
        : progress,
    );
    const outcome: Outcome =
      file.size > maxBytes
        ? { is: "refused", message: copy[texts.tooLarge] }
        : await post(file, headers(file));
    if (outcome.is === "refused") failures.push(failureOf(outcome, copy));
    else if (outcome.is !== "sent") return tell(failureOf(outcome, copy), "err");
  }
  const sent = batch.length - failures.length;
  if (failures.length === 0) tell(sent === 1 ? copy[texts.one] : fill(copy[texts.several], sent), "ok");
  else if (sent === 0) tell(failures.pop() ?? "", "err");
  else tell(fill(copy[texts.some], sent, failures.length), "err");
}

export async function sendImages(sender: Sender, chosen: File[]): Promise<void> {
  const likely = chosen.filter(isLikelyImage);
  if (likely.length > 0) await sendBatch(sender, images, likely);
  else if (chosen.length > 0) sender.tell(sender.copy.needImage, "err");
}

export async function sendFiles(sender: Sender, chosen: File[]): Promise<void> {
  if (chosen.length > 0) await sendBatch(sender, files, chosen);
  else sender.tell(sender.copy.needFile, "err");
}
