import type { AppConfig } from "../../shared/config.ts";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { isRecord } from "../../shared/json.ts";
import { readJson } from "../files/readJson.ts";
import { replaceFile } from "../files/replaceFile.ts";
import { type AiPortal, chooseAiPortal, readAiPortal } from "./aiPortal.ts";
import { applyPatch, toPageConfig } from "./pageView.ts";
import { createShareFolder, shareBaseUrl, type UserFolders } from "./sharePlaces.ts";
import { type ConfigFile, readConfigFile, standardConfig, writeConfigFile } from "./stored.ts";

interface ConfigHost {
  /** The path of "config.json". */
  file: string;
  folders: UserFolders;
  applyRunAtStartup(enabled: boolean): void;
  /** Told of the outcome of every load and save. */
  onApplied(config: AppConfig): unknown;
}

export type ConfigStore = ReturnType<typeof createConfigStore>;

export function createConfigStore(host: ConfigHost) {
  const enqueue = createJobQueue();
  let current: ConfigFile = { config: standardConfig(), extra: {} };
  // Until the file has been read or found missing, writing could destroy settings that a person can still mend.
  let saving = false;

  const write = () => replaceFile(host.file, writeConfigFile(current));
  const shareFolder = createShareFolder(host.folders);
  let shownFolder = "";

  async function tell(): Promise<AppConfig> {
    shownFolder = await shareFolder.shown(current.config.ShareFolderPath);
    const config = toPageConfig(current.config, {
      shareFolder: shownFolder,
      cloudShareBaseUrl: shareBaseUrl(current.config.CloudShareBaseUrl),
    });
    await host.onApplied(config);
    return config;
  }

  /** Takes the file's settings over; true when it has to be written again. */
  async function read(): Promise<boolean> {
    const source = await readJson(host.file).catch(() => null);
    if (source === undefined) {
      saving = true;
      return true;
    }
    if (!isRecord(source)) return false;
    const { repaired, ...file } = readConfigFile(source);
    current = file;
    saving = true;
    return repaired;
  }

  /** A file that couldn't be read at the start may have been mended since, or let go by another program. */
  async function maySave(): Promise<boolean> {
    if (!saving) await read();
    return saving;
  }

  return {
    /** Reads the file again, so that changes made to it meanwhile are taken up. */
    load: () =>
      enqueue(async () => {
        if (await read()) {
          await write().catch((error) => console.error("[main] config.json was not written", error));
        }
        return tell();
      }),

    /** Takes over what fits of a page's patch. */
    save: (patch: unknown) =>
      enqueue(async () => {
        if (!(await maySave())) return tell();
        const fields = isRecord(patch) ? { ...patch } : {};
        // Pages send back what they were shown, and that may only stand in for a folder that is out of reach.
        if (fields.shareFolder === shownFolder) delete fields.shareFolder;
        current = { ...current, config: applyPatch(current.config, fields) };
        await write();
        if (typeof fields.runAtStartup === "boolean") host.applyRunAtStartup(current.config.RunAtStartup);
        return tell();
      }),

    shareDirectory: () => shareFolder.find(current.config.ShareFolderPath),
    /** Where a dialog for files may begin. */
    nearDirectory: () => shareFolder.near(current.config.ShareFolderPath),
    shareBaseUrl: () => shareBaseUrl(current.config.CloudShareBaseUrl),

    aiPortal: (): AiPortal => readAiPortal(current.config),

    chooseAiPortal: (portal: AiPortal) =>
      enqueue(async () => {
        if (!(await maySave())) return;
        current = { ...current, config: chooseAiPortal(current.config, portal) };
        await write();
      }),
  };
}
