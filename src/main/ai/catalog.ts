/*
 * Manages the custom chat models in a file and keeps the separately stored selection in step with
 * them. An operation reads the file afresh, resolves a key against the built-in models and then
 * the custom ones, and writes the file before it touches the selection. The selection carries a
 * copy of the model's name and address, which has to be renewed when the model changes and serves
 * as a substitute when the file yields no list.
 */
import { randomUUID } from "node:crypto";
import type { AiCatalog, AiCustomInput, AiCustomModel, AiSaveResult } from "../../shared/ai.ts";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { type AiPortal, builtInAiUrl } from "../config/aiPortal.ts";
import { chatServices } from "../config/chatServices.ts";
import type { ConfigStore } from "../config/store.ts";
import { fitName, httpUrl, readModels, writeModels } from "./modelFile.ts";

type Selection = Pick<ConfigStore, "aiPortal" | "chooseAiPortal">;

const doubao: AiPortal = { key: "doubao", name: null, url: chatServices.doubao.url };
const portalOf = ({ id, name, url }: AiCustomModel): AiPortal => ({ key: id, name, url });

/** The chat models on offer and the chosen one. The file is read for every operation, so it may be edited by hand. */
export function createCatalog(file: string, selection: Selection) {
  // One queue serves all operations, because a save reads the list, changes it and writes it back.
  // Two that overlapped could start from the same list, and the later write would lose the other's
  // model.
  const queued = createJobQueue();

  /** Of a file that can't be read, the selection still knows one model. */
  async function read() {
    const stored = await readModels(file);
    if (Array.isArray(stored)) return { stored, models: stored };
    const { key, name, url } = selection.aiPortal();
    // A built-in model must not turn up among the custom ones, so the list is then empty.
    return { stored, models: builtInAiUrl(key) ? [] : [{ id: key, name: name ?? "", url }] };
  }

  function resolve(key: string, models: AiCustomModel[]): AiPortal | null {
    // Built-in keys win, so a custom model with such an id could not be chosen.
    const url = builtInAiUrl(key);
    if (url) return { key, name: null, url };
    const model = models.find(({ id }) => id === key);
    return model ? portalOf(model) : null;
  }

  /** The selection as the list has it, which is stored where it differs. */
  async function selected(models: AiCustomModel[]): Promise<AiPortal> {
    const stored = selection.aiPortal();
    const portal = resolve(stored.key, models) ?? doubao;
    // The key alone isn't enough: if the address of "m1" was edited by hand, the key still matches
    // but the stored copy is out of date.
    if (portal.key !== stored.key || portal.url !== stored.url || portal.name !== stored.name) {
      // A failure to store is only logged, so the caller still gets a usable model. The difference
      // remains, and the next call tries again.
      await selection
        .chooseAiPortal(portal)
        .catch((error) => console.error("[ai] the chosen model was not stored", error));
    }
    return portal;
  }

  return {
    list: (): Promise<AiCatalog> =>
      queued(async () => {
        const { models } = await read();
        return { selected: (await selected(models)).key, custom: models };
      }),

    /** The address that the AI window loads. */
    portalUrl: (): Promise<string> => queued(async () => (await selected((await read()).models)).url),

    select: (id: string): Promise<void> =>
      queued(async () => {
        const { stored, models } = await read();
        const portal = resolve(id.trim(), models);
        // An unknown id selects doubao only if the list could be read. Otherwise the model may
        // still be in the file, and the selection is left alone.
        if (portal || stored !== "unreadable") await selection.chooseAiPortal(portal ?? doubao);
      }),

    save: (input: AiCustomInput): Promise<AiSaveResult> =>
      queued(async () => {
        const name = fitName(input.name);
        const url = httpUrl(input.url);
        if (!name || !url) return { ok: false };
        const { stored, models } = await read();
        const index = models.findIndex(({ id }) => id === input.id);
        // Without a match the index is -1, so there is no model to take an id from and a new one
        // is made.
        const item = { id: models[index]?.id ?? randomUUID(), name, url };
        // The check for a negative index matters, since with(-1, item) would replace the last
        // model. If the write fails, the selection below stays untouched.
        await writeModels(file, stored, index < 0 ? [...models, item] : models.with(index, item));
        if (selection.aiPortal().key === item.id) await selection.chooseAiPortal(portalOf(item));
        return { ok: true, item };
      }),

    remove: (id: string): Promise<void> =>
      queued(async () => {
        const { stored, models } = await read();
        const kept = models.filter((model) => model.id !== id);
        // For an unreadable file the call goes on to the write, which rejects, rather than ending
        // as if the model had been removed.
        if (kept.length === models.length && stored !== "unreadable") return;
        await writeModels(file, stored, kept);
        if (selection.aiPortal().key === id) await selection.chooseAiPortal(doubao);
      }),
  };
}
