import type {
  AiAskRequest,
  AiBarCopy,
  AiCaptureRect,
  AiCustomInput,
  AiExplainRequest,
  AiPlacementResult,
  AiTranscribeRequest,
} from "../../shared/ai.ts";
import { maxReplyImages } from "../../shared/chatScripts.ts";
import { asList, asText, isRecord, type JsonRecord } from "../../shared/json.ts";

// What pages send, checked. Each reader answers null for what it refuses.

const longestPrompt = 20_000;
const longestAskPicture = 24_000_000;
const mostTranscriptPages = 10;
const mostExplainPrompts = 4;

/** A record, or the JSON text of one; anything else counts as an empty one. */
export function asRecord(value: unknown): JsonRecord {
  try {
    const parsed: unknown = typeof value === "string" ? JSON.parse(value) : value;
    return isRecord(parsed) ? parsed : {};
  } catch {
    return {};
  }
}

const clip = (value: unknown) => asText(value).slice(0, 500);

const optionalCopy = ["generating", "unconfirmed", "partial", "sendNotReady", "sendUnconfirmed"] as const;

export function readCopy(value: unknown): AiBarCopy | null {
  if (!isRecord(value)) return null;
  const copy: AiBarCopy = {
    title: clip(value.title),
    paste: clip(value.paste),
    hint: clip(value.hint),
    done: clip(value.done),
    emptyText: clip(value.emptyText),
    emptyImages: clip(value.emptyImages),
  };
  for (const key of optionalCopy) {
    if (clip(value[key])) copy[key] = clip(value[key]);
  }
  return copy.title && copy.paste ? copy : null;
}

export function readRect(value: unknown): AiCaptureRect | null {
  if (!isRecord(value)) return null;
  const rect = { x: Number(value.x), y: Number(value.y), w: Number(value.w), h: Number(value.h) };
  const isSide = (side: number) => side >= 4 && side <= 10_000;
  return Object.values(rect).every(Number.isFinite) && isSide(rect.w) && isSide(rect.h) ? rect : null;
}

export function readAsk(value: unknown): AiAskRequest | null {
  if (!isRecord(value)) return null;
  const pngBase64 = asText(value.pngBase64);
  const prompt = asText(value.prompt).slice(0, longestPrompt);
  const copy = readCopy(value.copy);
  if (!pngBase64 || pngBase64.length > longestAskPicture || !prompt || !copy) return null;
  return {
    pngBase64,
    prompt,
    pasteImages: value.pasteImages === true,
    imagesOnly: value.imagesOnly === true,
    copy,
  };
}

export function readCustom(value: unknown): AiCustomInput | null {
  if (!isRecord(value)) return null;
  const [id, name, url] = [asText(value.id).trim(), asText(value.name), asText(value.url)];
  return name && url ? { name, url, ...(id ? { id } : {}) } : null;
}

const isPrompt = (value: unknown): value is string =>
  typeof value === "string" && value.trim() !== "" && value.length <= longestPrompt;
const isPicture = (value: unknown): value is string =>
  typeof value === "string" && value.length >= 32 && value.length <= 12_000_000;

export function readTranscribe(value: unknown): AiTranscribeRequest | null {
  if (!isRecord(value)) return null;
  const prompt = asText(value.prompt).trim();
  const pngs = [...asList(value.pngs)];
  const fits = pngs.length > 0 && pngs.length <= mostTranscriptPages;
  return isPrompt(prompt) && fits && pngs.every(isPicture) ? { prompt, pngs } : null;
}

export function readExplain(value: unknown): AiExplainRequest | null {
  if (!isRecord(value)) return null;
  const { png } = value;
  const [prompt, webPrompt] = [asText(value.prompt).trim(), asText(value.webPrompt).trim()];
  const prompts = asList(value.prompts).filter(isPrompt).slice(0, mostExplainPrompts);
  const fits = isPrompt(prompt) && isPrompt(webPrompt) && prompts.length > 0;
  return fits && isPicture(png) ? { prompt, webPrompt, prompts, png } : null;
}

export function readPlacement(value: unknown): AiPlacementResult | null {
  const { text, images } = asRecord(value);
  if (typeof text !== "boolean" || typeof images !== "number" || !Number.isInteger(images)) return null;
  return images >= 0 && images <= maxReplyImages ? { text, images } : null;
}
