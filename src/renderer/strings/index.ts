import { en } from "./en.ts";

export type { MessageKey, MessageTable } from "./en.ts";

/** The message tables by language code. */
export const messageTables = { en };
