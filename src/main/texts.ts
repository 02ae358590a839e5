import { loadTable, tablesAtHand } from "../renderer/strings/index.ts";
import { createTextLookup } from "../shared/textLookup.ts";

/** The few texts that the host shows itself. */
const lookup = createTextLookup(tablesAtHand, loadTable);

export const { setLanguage, currentLanguage, text } = lookup;

export const textsWithPrefix = (prefix: string): Record<string, string> =>
  Object.fromEntries(Object.entries(lookup.table()).filter(([key]) => key.startsWith(prefix)));
