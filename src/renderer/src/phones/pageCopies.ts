// The texts of the pages that phones see, in the language of this moment.

import {
  fillFields,
  type SignPageCopy,
  signPageTexts,
  type UploadPageCopy,
  uploadPageTexts,
  type ViewerCopy,
  viewerTexts,
} from "../../../shared/phone.ts";
import { currentLanguage, htmlLanguage, text, writingDirection } from "../language.ts";

/**
 * A function, not a constant: each call looks the texts up again, so the next copy follows a
 * change of language.
 */
export const uploadCopy = (): UploadPageCopy => ({
  lang: currentLanguage(),
  ...fillFields(uploadPageTexts, (key) => text(key)),
});

/**
 * Beside the language it carries the writing direction, which the other two copies do without.
 */
export const viewerCopy = (): ViewerCopy => ({
  htmlLang: htmlLanguage(currentLanguage()),
  dir: writingDirection(),
  ...fillFields(viewerTexts, (key) => text(key)),
});

export const signPageCopy = (): SignPageCopy => ({
  htmlLang: htmlLanguage(currentLanguage()),
  ...fillFields(signPageTexts, (key) => text(key)),
});
