import type { VexiloApi } from "../../../shared/vexilo/channels.ts";
import { api } from "../core/api.ts";

type SetAction = VexiloApi["calib"]["set"];

const NO_ANSWER = { ok: false };

/** Never rejects: without an answer from the host it fails as every action may. */
export const callSet: SetAction = async (action, ...payload) =>
  (await api.calib?.set(action, ...payload).catch(() => undefined)) ?? (NO_ANSWER as never);

/** The screens then run without a frame. */
export const isCalibUiTest = (): boolean => new URLSearchParams(location.search).get("uiTest") === "1";
