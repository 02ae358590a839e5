import { isRecord } from "../../../shared/json.ts";
import type { Actions } from "../../../shared/vexilo/channels.ts";
import type { DeviceInfo } from "../../../shared/vexilo/device.ts";
import type { CommandLink } from "./link.ts";

/** Carries out each action of a table. A page may leave out any field of a payload. */
export type Handlers<Table extends Actions> = {
  [Name in keyof Table]: (
    link: CommandLink,
    payload: Partial<NonNullable<Parameters<Table[Name]>[0]>>,
    device: DeviceInfo,
  ) => Promise<ReturnType<Table[Name]>>;
};

export const notConnected = { ok: false, error: "not-connected" } as const;
export const unknownAction = { ok: false, error: "unknown-action" } as const;

/** The job that carries out what a page has named. */
export const actionOf =
  (
    handlers: Record<string, (link: CommandLink, payload: never, device: DeviceInfo) => Promise<unknown>>,
    action: string,
    payload: unknown,
  ) =>
  async (link: CommandLink, device: DeviceInfo): Promise<unknown> =>
    Object.hasOwn(handlers, action)
      ? handlers[action]?.(link, (isRecord(payload) ? payload : {}) as never, device)
      : unknownAction;
