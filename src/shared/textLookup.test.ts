/*
 * Checks language choice, fallbacks and placeholder filling on one shared lookup, so the language
 * that one test chose last still holds when the next begins.
 */
import { expect, test } from "vitest";
import { createTextLookup } from "./textLookup.ts";

const lookup = createTextLookup(
  {
    zh: { exit: "退出{0}", open: "打开", chained: "A {0} B" },
    en: { exit: "Exit {0}", blank: "" },
  },
  async () => ({ saved: "حُفظ في {0}" }),
);

test("a text missing in the current language falls back to Chinese, then to its key", () => {
  // Needs no await: the English table is at hand, so the choice is made before the call returns.
  lookup.setLanguage(" EN ");
  expect(lookup.currentLanguage()).toBe("en");
  expect(lookup.text("exit", "Quillet")).toBe("Exit Quillet");
  expect(lookup.text("open")).toBe("打开");
  expect(lookup.text("nowhere")).toBe("nowhere");
  expect(lookup.text("blank")).toBe("");
  expect(lookup.table()).toEqual({ exit: "Exit {0}", open: "打开", chained: "A {0} B", blank: "" });

  lookup.setLanguage("en-US");
  expect(lookup.currentLanguage()).toBe("zh");
});

test("a table is loaded when its language is chosen, and the last choice holds", async () => {
  // "de" must be loaded and finishes after "en", when it is no longer the wanted one.
  await Promise.all([lookup.setLanguage("de"), lookup.setLanguage("en")]);
  expect(lookup.currentLanguage()).toBe("en");
  await lookup.setLanguage("ar");
  expect(lookup.text("exit", 1)).toBe("退出1");
  // Only the second slash follows Arabic letters, so only it gets a mark.
  expect(lookup.text("saved", "/دروس/1.pdf")).toBe("حُفظ في \u2066/دروس\u200e/1.pdf\u2069");
  expect(lookup.text("saved", "1 a.pdf\n2 b.pdf")).toBe("حُفظ في \u20661 a.pdf\u2069\n\u20662 b.pdf\u2069");
});

test("arguments are put in as they stand, one after another", () => {
  // The first argument makes this "A {1} B", whose place the second then fills.
  expect(lookup.text("chained", "{1}", "x")).toBe("A x B");
  expect(lookup.text("chained", "$& $1")).toBe("A $& $1 B");
  expect(lookup.text("chained")).toBe("A {0} B");
});
