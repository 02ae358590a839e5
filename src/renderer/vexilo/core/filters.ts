import type { FileFilter } from "../../../shared/vexilo/windows.ts";
import { t } from "./texts.ts";

const only = (name: string, ...extensions: string[]): FileFilter[] => [{ name, extensions }];

/** For the file dialogs; each is named in the language of the moment. */
export const FILTERS = {
  get hotkey() {
    return only("HotKey", "ini");
  },
  get firmBin() {
    return only("FirmWare", "bin");
  },
  get log() {
    return only(t("vexilo.filter.log"), "txt", "log");
  },
  get dat() {
    return only(t("vexilo.filter.dat"), "dat", "bin");
  },
};
