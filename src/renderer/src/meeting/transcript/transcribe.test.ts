import { expect, test, vi } from "vitest";
import type { Stroke } from "../../document/document.ts";
import { text } from "../../language.ts";
import { isSignature } from "../paper.ts";
import { transcribe } from "./transcribe.ts";

vi.mock("./pictures.ts", () => ({
  pagePng: async () => ({ toBase64: () => "" }),
  signaturePngs: async (strokes: Stroke[]) => strokes.filter(isSignature).map(() => new Uint8Array(1)),
  cropSketches: async () => [],
}));

const ink = (signClientId?: string): Stroke => ({
  color: "#000000",
  size: 2,
  kind: "pen",
  pointer: "pen",
  points: [{ x: 0, y: 0, pressure: 1 }],
  ...(signClientId ? { signClientId } : {}),
});
const unread = text("meeting.transcript.page_empty");

test.each([
  ["beside a signature", ink("phone_01"), [unread, ""]],
  ["but not where the notes would hold nothing else", ink(), ["", ""]],
])("tells of written pages in which nothing was recognized, %s", async (_name, second, told) => {
  const reply = '[[start]]\n<article data-page="1"></article><article data-page="2"></article>\n[[end]]';
  const aiTranscribe = async () => ({ ok: true, text: reply }) as const;
  const slots = await transcribe({ aiTranscribe }, [[ink()], [second]], () => false);
  expect(slots?.map(({ raw }) => raw)).toEqual(told);
});
