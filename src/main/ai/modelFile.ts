import type { AiCustomModel } from "../../shared/ai.ts";
import { asText, isRecord } from "../../shared/json.ts";
import { builtInAiUrl } from "../config/aiPortal.ts";
import { readJson } from "../files/readJson.ts";
import { replaceOwnFile } from "../files/replaceFile.ts";
import { setAside } from "../files/setAside.ts";
import { isWebAddress } from "./addresses.ts";

const longestName = 10;

export const fitName = (raw: string): string => [...raw.trim()].slice(0, longestName).join("");

/** As it was typed, not normalised. */
export function httpUrl(raw: string): string | null {
  const address = raw.trim();
  return isWebAddress(address) && URL.canParse(address) ? address : null;
}

const prefixedUrl = (raw: string) => (raw && !raw.includes("://") ? httpUrl(`https://${raw}`) : null);

/** Null for JSON that holds no list. */
function parseModels(raw: unknown): AiCustomModel[] | null {
  const entries = (isRecord(raw) ? [raw.Items, raw.items] : [raw]).find(Array.isArray);
  if (!entries) return null;
  return entries.filter(isRecord).flatMap((entry) => {
    const id = asText(entry.Id ?? entry.id).trim();
    const name = fitName(asText(entry.Name ?? entry.name));
    const address = asText(entry.Url ?? entry.url).trim();
    const url = httpUrl(address) ?? prefixedUrl(address);
    return id && name && url && !builtInAiUrl(id) ? [{ id, name, url }] : [];
  });
}

/** "unreadable" may pass, as when another program holds the file. */
type StoredModels = AiCustomModel[] | "damaged" | "unreadable";

export async function readModels(file: string): Promise<StoredModels> {
  try {
    const raw = await readJson(file);
    return raw === undefined ? [] : (parseModels(raw) ?? "damaged");
  } catch (error) {
    return error instanceof SyntaxError ? "damaged" : "unreadable";
  }
}

/** Never loses what it could not read. */
export async function writeModels(
  file: string,
  before: StoredModels,
  models: AiCustomModel[],
): Promise<void> {
  if (before === "unreadable") throw new Error("The list of chat models can't be read");
  if (before === "damaged") await setAside(file);
  const Items = models.map(({ id, name, url }) => ({ Id: id, Name: name, Url: url }));
  await replaceOwnFile(file, JSON.stringify({ Items }, null, 2));
}
