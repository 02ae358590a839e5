import type { AppConfig } from "../../shared/config.ts";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { isRecord } from "../../shared/json.ts";
import { readJson } from "../files/readJson.ts";
import { replaceOwnFile } from "../files/replaceFile.ts";
import { setAside } from "../files/setAside.ts";
import { type AiPortal, chooseAiPortal, readAiPortal } from "./aiPortal.ts";
import { applyPatch, toPageConfig } from "./pageView.ts";
import { createShareFolder, shareBaseUrl, type UserFolders } from "./sharePlaces.ts";
import {
  type ConfigFile,
  readConfigFile,
  type StoredConfig,
  standardConfig,
  writeConfigFile,
} from "./stored.ts";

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
  // Until the file has been read or found missing, writing could destroy settings that are only out of reach.
  let saving = false;

  const write = () => replaceOwnFile(host.file, writeConfigFile(current));
  const shareFolder = createShareFolder(host.folders);

  async function tell(): Promise<AppConfig> {
    const config = toPageConfig(current.config, {
      shareFolder: await shareFolder.shown(current.config.ShareFolderPath),
      cloudShareBaseUrl: shareBaseUrl(current.config.CloudShareBaseUrl),
    });
    await host.onApplied(config);
    return config;
  }

  /** Takes the file's settings over; true when it has to be written again. Fails while the file can't be read. */
  async function read(): Promise<boolean> {
    const source = await readJson(host.file).catch((error) => {
      if (!(error instanceof SyntaxError)) throw error;
    });
    if (isRecord(source)) {
      const { repaired, ...file } = readConfigFile(source);
      current = file;
      saving = true;
      return repaired;
    }
    await setAside(host.file);
    saving = true;
    return true;
  }

  /** Takes over a change; a file that couldn't be read at the start may have been let go since. */
  async function change(next: (config: StoredConfig) => StoredConfig): Promise<void> {
    if (!saving) await read();
    current = { ...current, config: next(current.config) };
    await write();
  }

  return {
    /** Reads the file again, so that changes made to it meanwhile are taken up. */
    load: () =>
      enqueue(async () => {
        try {
          if (await read()) await write();
        } catch (error) {
          console.error("[main] config.json was not read or not written", error);
        }
        return tell();
      }),

    /** Takes over what fits of a page's patch. */
    save: (patch: unknown) =>
      enqueue(async () => {
        const fields = isRecord(patch) ? patch : {};
        await change((config) => applyPatch(config, fields));
        if (typeof fields.runAtStartup === "boolean") host.applyRunAtStartup(current.config.RunAtStartup);
        return tell();
      }),

    shareDirectory: () => shareFolder.find(current.config.ShareFolderPath),
    /** Where a dialog for files may begin. */
    nearDirectory: () => shareFolder.near(current.config.ShareFolderPath),
    shareBaseUrl: () => shareBaseUrl(current.config.CloudShareBaseUrl),

    aiPortal: (): AiPortal => readAiPortal(current.config),

    chooseAiPortal: (portal: AiPortal) => enqueue(() => change((config) => chooseAiPortal(config, portal))),
  };
}
