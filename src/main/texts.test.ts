import { expect, test } from "vitest";
import { setLanguage, text, textsWithPrefix } from "./texts.ts";

test("the host speaks the chosen language and hands its texts on", () => {
  setLanguage("en");
  expect(text("menu.quit_app", "Quillet")).toBe("Exit Quillet");
  const languages = textsWithPrefix("menu.lang_");
  expect(Object.keys(languages)).toHaveLength(21);
  expect(languages["menu.lang_zh"]).toBe("简体中文");
});
