import { type BoardApi, channels } from "../../shared/channels.ts";

/** Stands in for the bridge where there is none: one can write, but every request fails. */
export function withoutHost(): BoardApi {
  const unreachable = {
    request: () => Promise.reject(new Error("no host")),
    message: () => {},
    event: () => () => {},
  };
  const entries = Object.entries(channels).map(([name, { kind }]) => [name, unreachable[kind]]);
  return Object.fromEntries(entries) as BoardApi;
}
