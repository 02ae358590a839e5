import type { BoardApi } from "../../../../shared/channels.ts";
import type { Stroke } from "../../document/document.ts";
import { text } from "../../language.ts";
import { isSignature } from "../paper.ts";
import { readSketchBoxes } from "./blocks.ts";
import { cropSketches, pagePng, signaturePngs } from "./pictures.ts";
import { doubaoPrompt } from "./prompt.ts";
import { pageBodies, splitPlainPages } from "./reply.ts";
import type { TranscriptSlot } from "./wordDocument.ts";

/** As many pictures as the chat services take in one message. */
const batchSize = 10;

interface InkPage {
  slot: TranscriptSlot;
  writing: Stroke[];
  png: Uint8Array<ArrayBuffer>;
}

/** One slot for each page; null when it failed or was cancelled. Signatures are never sent to the chat service. */
export async function transcribe(
  api: Pick<BoardApi, "aiTranscribe">,
  pages: readonly (readonly Stroke[])[],
  cancelled: () => boolean,
): Promise<TranscriptSlot[] | null> {
  const slots: TranscriptSlot[] = [];
  const inkPages: InkPage[] = [];
  for (const [index, strokes] of pages.entries()) {
    if (cancelled()) return null;
    const heading = text("meeting.transcript.page_heading", index + 1);
    const slot = { heading, raw: "", signatures: await signaturePngs(strokes), sketches: [] };
    slots.push(slot);
    const writing = strokes.filter((stroke) => !isSignature(stroke) && stroke.points.length > 0);
    if (writing.length === 0) continue;
    const png = await pagePng(writing);
    if (!png) return null;
    inkPages.push({ slot, writing, png });
  }

  for (let first = 0; first < inkPages.length; first += batchSize) {
    if (cancelled()) return null;
    const batch = inkPages.slice(first, first + batchSize);
    const pngs = batch.map(({ png }) => png.toBase64());
    const answer = await api.aiTranscribe({ prompt: doubaoPrompt(first > 0), pngs });
    if (!answer.ok || cancelled()) return null;
    const bodies = pageBodies(answer.text, batch.length) ?? splitPlainPages(answer.text, batch.length);
    for (const [photo, { slot, writing, png }] of batch.entries()) {
      slot.raw = bodies[photo] ?? "";
      slot.sketches = await cropSketches(writing, readSketchBoxes(slot.raw), png);
    }
  }
  return slots;
}
