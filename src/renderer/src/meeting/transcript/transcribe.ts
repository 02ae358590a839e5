import type { BoardApi } from "../../../../shared/channels.ts";
import type { Stroke } from "../../document/document.ts";
import { text } from "../../language.ts";
import { isSignature } from "../paper.ts";
import { isBlank, readSketchBoxes } from "./blocks.ts";
import { cropSketches, pagePng, signaturePngs } from "./pictures.ts";
import { doubaoPrompt } from "./prompt.ts";
import { type PageReading, pageBodies } from "./reply.ts";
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

  let answered = false;
  /** Messages without an answer, one after another. */
  let silences = 0;
  /** The pictures in the present chat, which is begun anew after a silence. */
  let sent = 0;

  /** Nothing without an answer. After two silences no other message is sent. */
  async function read(batch: InkPage[]): Promise<PageReading[]> {
    if (cancelled() || silences === 2) return [];
    const pngs = batch.map(({ png }) => png.toBase64());
    const answer = await api.aiTranscribe({ prompt: doubaoPrompt(sent > 0), pngs });
    if (!answer.ok) {
      silences += 1;
      sent = 0;
      return [];
    }
    const readings = pageBodies(answer.text, batch.length, sent);
    answered = true;
    silences = 0;
    sent += batch.length;
    return readings;
  }

  /** Answers those that did not come, or not whole. */
  async function ask(wanted: InkPage[]): Promise<InkPage[]> {
    const missing: InkPage[] = [];
    for (let first = 0; first < wanted.length; first += batchSize) {
      const batch = wanted.slice(first, first + batchSize);
      const readings = await read(batch);
      for (const [photo, page] of batch.entries()) {
        const reading = readings[photo];
        page.slot.raw = reading?.body || page.slot.raw;
        if (!reading?.whole) missing.push(page);
      }
    }
    return missing;
  }

  const missing = await ask(inkPages);
  // They are asked for once more. If that fails, the others are still worth having.
  const lost = answered ? await ask(missing) : missing;
  const blank = inkPages.filter(({ slot }) => isBlank(slot.raw));
  if (cancelled() || (blank.length === inkPages.length && lost.length > 0)) return null;
  const isWorthWriting = slots.some(({ raw, signatures }) => !isBlank(raw) || signatures.length > 0);
  if (isWorthWriting) for (const { slot } of blank) slot.raw = text("meeting.transcript.page_empty");
  for (const { slot, writing, png } of inkPages)
    slot.sketches = await cropSketches(writing, readSketchBoxes(slot.raw), png);
  return slots;
}
