// The pages that phones get, filled with the texts that a board page has handed over.

import cloudPad from "../../phone-pages/pad/cloud.ts?bundled";
import lanPad from "../../phone-pages/pad/lan.ts?bundled";
import padStyle from "../../phone-pages/pad/pad.css?bundled";
import padMarkup from "../../phone-pages/pad/pad.html?raw";
import uploadStyle from "../../phone-pages/upload/upload.css?bundled";
import uploadMarkup from "../../phone-pages/upload/upload.html?raw";
import uploadScript from "../../phone-pages/upload/upload.ts?bundled";
import cloudViewer from "../../phone-pages/viewer/cloud.ts?bundled";
import lanViewer from "../../phone-pages/viewer/lan.ts?bundled";
import viewerStyle from "../../phone-pages/viewer/viewer.css?bundled";
import viewerMarkup from "../../phone-pages/viewer/viewer.html?raw";
import type { ShareMode } from "../../shared/config.ts";
import { asText } from "../../shared/json.ts";
import { directionOf } from "../../shared/languages.ts";
import {
  fillFields,
  signPageTexts,
  type UploadPageCopy,
  type UploadPageData,
  uploadPageTexts,
  viewerTexts,
} from "../../shared/phone.ts";
import { fillPage, pageLanguage } from "./fillPage.ts";
import { field, textField } from "./looseFields.ts";

/**
 * Looks up each text in the copy by the name that fillFields hands over, or by that name with a
 * capital first letter when the first lookup gives null or undefined.
 */
const copyOf = <Field extends string>(table: Record<Field, string>, copy: unknown) =>
  fillFields(table, (_key, name) => asText(field(copy, name)));

/**
 * The copy is typed as unknown, so each value is read through the loose field helpers. The texts
 * go into the page twice, once together with language and direction and once alone.
 */
export function viewerPage(mode: ShareMode, copy: unknown): string {
  const texts = copyOf(viewerTexts, copy);
  const lang = pageLanguage(textField(copy, "htmlLang"));
  // Anything but "rtl" counts as left to right, also a missing field, so the page gets one of two
  // values.
  const dir = textField(copy, "dir") === "rtl" ? "rtl" : "ltr";
  const script = mode === "lan" ? lanViewer : cloudViewer;
  return fillPage({ markup: viewerMarkup, style: viewerStyle, script }, { ...texts, lang, dir }, texts);
}

/**
 * Unlike the viewer's page, this one takes no direction from the copy but derives it from the
 * language.
 */
export function signPage(mode: ShareMode, copy: unknown): string {
  const texts = copyOf(signPageTexts, copy);
  const lang = pageLanguage(asText(field(copy, "htmlLang")));
  const script = mode === "lan" ? lanPad : cloudPad;
  return fillPage(
    { markup: padMarkup, style: padStyle, script },
    { ...texts, lang, dir: directionOf(lang) },
    texts,
  );
}

/**
 * The language is set after the texts are spread, so it wins over a text of the same name, and it
 * decides the direction too.
 */
export function uploadPage(given: UploadPageCopy, leftMs: number): string {
  const copy = { ...copyOf(uploadPageTexts, given), lang: given.lang };
  // The time left becomes whole milliseconds and never negative: 1499.6 gives 1500, and -20 gives
  // 0.
  const data: UploadPageData = { copy, expireMs: Math.max(0, Math.round(leftMs)) };
  const template = { markup: uploadMarkup, style: uploadStyle, script: uploadScript };
  return fillPage(template, { ...copy, dir: directionOf(copy.lang) }, data);
}
