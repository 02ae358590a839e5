// What is the same in every table.

export const appName = "Quillet";

export const meetingCopyright = "© Pellmar 版权所有\n© Pellmar. All rights reserved.";

/** Each in its own script, so that everybody finds theirs. */
export const languageNames = {
  "menu.lang_zh": "简体中文",
  "menu.lang_zht": "繁體中文",
  "menu.lang_en": "English",
  "menu.lang_es": "Español",
  "menu.lang_fr": "Français",
  "menu.lang_de": "Deutsch",
  "menu.lang_it": "Italiano",
  "menu.lang_pt": "Português",
  "menu.lang_nl": "Nederlands",
  "menu.lang_ja": "日本語",
  "menu.lang_ko": "한국어",
  "menu.lang_tr": "Türkçe",
  "menu.lang_th": "ไทย",
  "menu.lang_id": "Bahasa Indonesia",
  "menu.lang_vi": "Tiếng Việt",
  "menu.lang_hi": "हिन्दी",
  "menu.lang_pl": "Polski",
  "menu.lang_ru": "Русский",
  "menu.lang_uk": "Українська",
  "menu.lang_bg": "Български",
  "menu.lang_ar": "العربية",
};
