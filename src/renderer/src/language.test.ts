import { afterEach, expect, test } from "vitest";
import { formatBuildDate, htmlLanguage, setLanguage, text, textFontFamilyFor } from "./language.ts";

afterEach(() => setLanguage("zh"));

test("texts follow the language, whose code may be written loosely", () => {
  setLanguage(" EN ");
  expect(text("page.nth", 3)).toBe("Page 3");
  expect(text("upload.mobile.too_many", 9)).toBe("Up to 9 images; using the first 9");
  setLanguage("en-US");
  expect(text("page.nth", 3)).toBe("第 3 页");
});

test("document language tags and board fonts", () => {
  expect(["zh", "zht", "PT", "xx", undefined].map((code) => htmlLanguage(code))).toEqual([
    "zh-CN",
    "zh-TW",
    "pt",
    "zh-CN",
    "zh-CN",
  ]);
  expect(textFontFamilyFor("ko")).toBe("Malgun Gothic, Segoe UI");
  expect(textFontFamilyFor("fr")).toBe("Segoe UI");
});

test.each([
  ["de", "5. März 2026 09:07"],
  ["en", "March 5, 2026 09:07"],
  ["zh", "2026年3月5日 09:07"],
  ["ko", "2026년 3월 5일 09:07"],
  ["pt", "5 de março de 2026 09:07"],
  ["vi", "09:07 5 tháng 3, 2026"],
  ["fr", "5 mars 2026 09:07"],
  ["es", "5 marzo 2026 09:07"],
  ["pl", "5 marca 2026 09:07"],
  ["uk", "5 березня 2026 09:07"],
  ["th", "5 มีนาคม 2026 09:07"],
  ["ar", "5 مارس 2026 09:07"],
])("build date in %s", (code, written) => {
  expect(formatBuildDate("2026-03-05T09:07:00", code)).toBe(written);
});

test("a text that is no stamp gives no build date", () => {
  expect(["2026-13-05T09:07:00", "2026-03-05", ""].map((stamp) => formatBuildDate(stamp, "en"))).toEqual([
    "",
    "",
    "",
  ]);
});
