/*
 * Gives the text table for a language code. Chinese and English are imported with this module,
 * while the other tables come through dynamic imports, so loadTable answers with a promise in
 * every case. A table that has been loaded once is kept by the module system and isn't evaluated
 * again.
 */
import type { LanguageCode } from "../../shared/languages.ts";
import { en, type MessageTable } from "./en.ts";
import { zh } from "./zh.ts";

export type { MessageKey, MessageTable } from "./en.ts";

/** The two that every page carries. */
export const tablesAtHand = { zh, en };

/**
 * Being a Record over LanguageCode, this doesn't compile while a code lacks its loader. Each path
 * is a literal, so that a bundler can see which table to split off.
 */
const loaders: Record<LanguageCode, () => Promise<MessageTable>> = {
  ar: async () => (await import("./ar.ts")).ar,
  bg: async () => (await import("./bg.ts")).bg,
  de: async () => (await import("./de.ts")).de,
  en: async () => en,
  es: async () => (await import("./es.ts")).es,
  fr: async () => (await import("./fr.ts")).fr,
  hi: async () => (await import("./hi.ts")).hi,
  id: async () => (await import("./id.ts")).id,
  it: async () => (await import("./it.ts")).it,
  ja: async () => (await import("./ja.ts")).ja,
  ko: async () => (await import("./ko.ts")).ko,
  nl: async () => (await import("./nl.ts")).nl,
  pl: async () => (await import("./pl.ts")).pl,
  pt: async () => (await import("./pt.ts")).pt,
  ru: async () => (await import("./ru.ts")).ru,
  th: async () => (await import("./th.ts")).th,
  tr: async () => (await import("./tr.ts")).tr,
  uk: async () => (await import("./uk.ts")).uk,
  vi: async () => (await import("./vi.ts")).vi,
  zh: async () => zh,
  zht: async () => (await import("./zht.ts")).zht,
};

/** All others are files of their own, so that they cost nothing until somebody chooses them. */
export const loadTable = (code: LanguageCode): Promise<MessageTable> => loaders[code]();
