import { isAbsolute, join } from "node:path";
import { ensureFolder } from "../files/folders.ts";

export interface UserFolders {
  desktop: string;
  documents: string;
}

const create = (folder: string) =>
  ensureFolder(folder).then(
    () => true,
    () => false,
  );

/** The folder for shared files, made when it is missing. */
export async function findShareFolder(chosen: string | null, folders: UserFolders): Promise<string> {
  const standard = join(folders.desktop, "UserFile");
  const wanted = chosen?.trim() || standard;
  // Part of a path would mean a folder beside the program.
  if (isAbsolute(wanted) && (await create(wanted))) return wanted;
  if (wanted !== standard && (await create(standard))) return standard;
  return folders.documents;
}

/** The cloud share server's address without a slash at its end; empty when none is set that can be used. */
export function shareBaseUrl(stored: string | null): string {
  const address = stored?.trim().replace(/\/+$/, "") ?? "";
  const protocol = URL.parse(address)?.protocol ?? "";
  return protocol === "http:" || protocol === "https:" ? address : "";
}
