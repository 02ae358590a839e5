import type { VexiloApi } from "../../../shared/vexilo/channels.ts";
import { api } from "../core/api.ts";

type SetAction = VexiloApi["calib"]["set"];

/** Never rejects: without an answer from the host it gives `{ ok: false }`, which every action may. */
export const callSet = (async (...request: Parameters<SetAction>) =>
  (await api.calib?.set(...request).catch(() => undefined)) ?? { ok: false }) as SetAction;

/** The screens then run without a frame. */
export const isCalibUiTest = (): boolean => new URLSearchParams(location.search).get("uiTest") === "1";
