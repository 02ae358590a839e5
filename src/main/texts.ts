import { loadTable, tablesAtHand } from "../renderer/strings/index.ts";
import { createTextLookup } from "../shared/textLookup.ts";

/** The few texts that the host shows itself. */
export const { setLanguage, currentLanguage, text, table } = createTextLookup(tablesAtHand, loadTable);

export const textsWithPrefix = (prefix: string): Record<string, string> =>
  Object.fromEntries(Object.entries(table()).filter(([key]) => key.startsWith(prefix)));
