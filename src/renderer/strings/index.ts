import { en } from "./en.ts";
import { zh } from "./zh.ts";

export type { MessageKey, MessageTable } from "./en.ts";

/** The message tables by language code. */
export const messageTables = { zh, en };
