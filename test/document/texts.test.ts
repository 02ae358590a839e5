import { afterAll, beforeAll, expect, test } from "vitest";
import { openSourcePage, type SourcePage } from "../support/page.ts";

let source: SourcePage;
beforeAll(async () => {
  source = await openSourcePage({ width: 640, height: 400 });
});
afterAll(() => source.close());

test("elements that name a message key are refilled, the root itself is not", async () => {
  const filled = await source.page.evaluate(async () => {
    const { applyTexts, setLanguage } =
      await load<typeof import("../../src/renderer/src/language.ts")>("/src/language.ts");
    document.body.innerHTML = `<div data-text="menu"><b data-text="dialog.ok">old</b><i data-text="">kept</i>
      <input data-text="text.placeholder" value="typed"></div>`;
    await setLanguage("en");
    const root = document.querySelector("div");
    if (root) applyTexts(root);
    const input = document.querySelector("input");
    return [root?.textContent.trim(), input?.placeholder, input?.value, document.documentElement.lang];
  });
  expect(filled).toEqual(["OKkept", "Double-tap to edit", "typed", "en"]);
});

test.each([
  ["classroom", "lang=en&v=2.3.4&shell=win32", "en", "ltr", "solid win", "Starting…", "Version 2.3.4"],
  ["classroom", "lang=EN&shell=linux", "zh-CN", "ltr", "", "正在启动…", "版本 1.0.0"],
  ["classroom", "lang=ar&shell=darwin", "ar", "rtl", "solid", "", ""],
  ["meeting", "lang=en&v=2.3.4&shell=linux", "en", "ltr", "", "Starting…", "2.3.4"],
])("%s splash page opened with %s", async (edition, query, language, direction, classes, ...texts) => {
  await source.page.goto(`${source.origin}/${edition}-splash.html?${query}`);
  await source.page.waitForSelector(".marks svg");
  const html = source.page.locator("html");
  expect(await html.getAttribute("lang")).toBe(language);
  expect(await html.getAttribute("dir")).toBe(direction);
  expect((await html.getAttribute("class")) ?? "").toBe(classes);
  const shown = await source.page.innerText("main");
  for (const text of texts) expect(shown).toContain(text);
});
