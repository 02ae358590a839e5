import type { Lan } from "./lan.ts";

/** Where the services are reached and where they keep files; each is asked anew whenever it is needed. */
export interface Places {
  lan: Lan;
  /** The relay's address; empty when none is set. */
  shareBaseUrl(): string;
  shareDirectory(): Promise<string>;
}
