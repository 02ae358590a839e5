// A frame's keys as a file. A notice tells that the work has begun, and gives way to another when it fails.

import { api } from "../core/api.ts";
import { FILTERS } from "../core/filters.ts";
import { state } from "../core/state.ts";
import { t } from "../core/texts.ts";
import { fileBase } from "../ui/dom.ts";
import { alertBox } from "../ui/layers.ts";
import { bySide } from "./keyOrder.ts";
import { request } from "./request.ts";

export async function exportKeys(): Promise<void> {
  // The frame names itself, and must not name a folder by that.
  const name = (state.device.model || state.device.name || "device").replace(/[\\/:*?"<>|]/g, "_");
  const path = await api.saveFile({
    title: "HotKey",
    defaultPath: `HotKey_${name}.ini`,
    filters: FILTERS.hotkey,
  });
  if (!path) return;
  const notice = alertBox(t("vexilo.hk.exporting"));
  const answer = await request("export", { path, ...bySide((side) => state.hk[side]) });
  if (answer?.ok) return;
  notice.close();
  alertBox(t(answer ? "vexilo.adv.connect_retry" : "vexilo.an.create_fail"));
}

/** Whether the frame's keys may have changed, which they also do when only some were written. */
export async function importKeys(): Promise<boolean> {
  const path = await api.openFile({ title: "HotKey", filters: FILTERS.hotkey });
  if (!path) return false;
  const notice = alertBox(t("vexilo.hk.importing", fileBase(path)));
  const answer = await request("import", { path });
  if (answer?.ok) return true;
  const isFileFault = !answer || answer.error === "bad-file";
  notice.close();
  alertBox(t(isFileFault ? "vexilo.adv.read_fail" : "vexilo.adv.connect_retry"));
  return !isFileFault;
}
