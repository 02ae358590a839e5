import { isAbsolute, join, parse } from "node:path";
import { ensureFolder, soon } from "../files/folders.ts";
import { whileMoving } from "../files/whileMoving.ts";

export interface UserFolders {
  desktop: string;
  documents: string;
}

/** A drive may also hang for ever. */
const create = (folder: string) =>
  whileMoving(folder, () => ensureFolder(folder)).then(
    () => true,
    () => false,
  );

/** The folder for shared files. It may lie on a server, and Windows takes many seconds to give up on one. */
export function createShareFolder(folders: UserFolders) {
  const standard = join(folders.desktop, "UserFile");
  /** The look that is under way. More of them would leave no thread for other files. */
  let look: { chosen: string | null; found: Promise<string>; slow: boolean } | undefined;

  // Part of a path would mean a folder beside the program; on Windows one without a drive or server does, too.
  const wanted = (chosen: string | null) => {
    const folder = chosen?.trim() ?? "";
    const whole = isAbsolute(folder) && (process.platform !== "win32" || parse(folder).root.length > 1);
    return whole ? folder : standard;
  };

  async function search(chosen: string | null): Promise<string> {
    for (const folder of new Set([wanted(chosen), standard])) if (await create(folder)) return folder;
    return folders.documents;
  }

  function lookFor(chosen: string | null) {
    if (look?.chosen === chosen) return look;
    const own = { chosen, found: search(chosen), slow: false };
    look = own;
    void own.found.then(() => {
      if (look === own) look = undefined;
    });
    return own;
  }

  /** Undefined while it doesn't answer. */
  async function findSoon(chosen: string | null): Promise<string | undefined> {
    const own = lookFor(chosen);
    const found = own.slow ? undefined : await soon(own.found);
    own.slow = found === undefined;
    return found;
  }

  return {
    /** Makes it when it is missing; another one stands in for it when that fails. */
    find: (chosen: string | null) => lookFor(chosen).found,
    /** For the settings, which wait for no server. */
    shown: async (chosen: string | null) => (await findSoon(chosen)) ?? wanted(chosen),
    /** For dialogs, which would wait for the server too. */
    near: async (chosen: string | null) => (await findSoon(chosen)) ?? folders.documents,
  };
}

/** The cloud share server's address without a slash at its end; empty when none is set that can be used. */
export function shareBaseUrl(stored: string | null): string {
  const address = stored?.trim().replace(/\/+$/, "") ?? "";
  const protocol = URL.parse(address)?.protocol ?? "";
  return protocol === "http:" || protocol === "https:" ? address : "";
}
