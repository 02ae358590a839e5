import { afterAll, beforeAll, expect, test } from "vitest";
import { de } from "../../src/renderer/strings/de.ts";
import { ru } from "../../src/renderer/strings/ru.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";

// The test window from source, under a host that has no frame and at first no texts.

type Layers = typeof import("../../src/renderer/vexilo/ui/layers.ts");
type Texts = typeof import("../../src/renderer/vexilo/core/texts.ts");

declare global {
  var toolLog: unknown[];
  var toolTexts: object | undefined;
}

let source: SourcePage;
beforeAll(async () => {
  source = await openSourcePage({ width: 1366, height: 768 });
  await source.page.addInitScript(() => {
    globalThis.toolLog = [];
    const noting = (what: string) => async () => void toolLog.push(what);
    const vexilo = {
      getStrings: async () => globalThis.toolTexts ?? Promise.reject(new Error("no texts")),
      enterOverlayFullscreen: noting("cover"),
      leaveOverlayFullscreen: noting("uncover"),
      onDrawClosed() {},
      onCalibClosed() {},
    };
    Object.assign(window, { vexilo });
  });
  await source.page.goto(`${source.origin}/vexilo/index.html`);
});
afterAll(() => source.close());

test("without its texts the window shows their keys", async () => {
  await source.page.getByText("vexilo.home.redetect").waitFor();
});

test("one Escape closes the layer in front, once, and answers a question with no", async () => {
  const { page } = source;
  await page.evaluate(async () => {
    const { confirmBox, pushLayer } = await load<Layers>("/vexilo/ui/layers.ts");
    void confirmBox("a <b>\nc").then((answer) => toolLog.push(answer));
    pushLayer({ full: true, coverTaskbar: true, content: [], onClose: () => toolLog.push("closed") });
  });
  expect(await page.innerText(".message")).toBe("a <b>\nc");
  // The second is the repeat of a key that is held.
  await page.keyboard.down("Escape");
  await page.keyboard.down("Escape");
  await page.keyboard.up("Escape");
  expect(await page.evaluate(() => toolLog)).toEqual(["cover", false]);
  await page.keyboard.press("Escape");
  expect(await page.evaluate(() => toolLog)).toEqual(["cover", false, "closed", "uncover"]);
});

test.each(Object.entries({ de, ru }))("long words stay in their boxes: %s", async (_, table) => {
  const { page } = source;
  await page.evaluate(async (table) => {
    globalThis.toolTexts = table;
    await (await load<Texts>("/vexilo/core/texts.ts")).refreshI18n();
  }, table);
  const spilling = (boxes: HTMLElement[]) =>
    boxes
      .filter((box) => box.scrollWidth > box.clientWidth + 1 || box.scrollHeight > box.clientHeight + 4)
      .map((box) => box.textContent);
  const views = ["tab=home", "tab=column", "tab=hotkey", "tab=advanced"];
  for (const view of [...views, "adv=calib", "adv=setup", "adv=analysis", "adv=firmware"]) {
    await page.click(`[data-${view}]`);
    // Without a frame the setup page opens with a notice.
    await page.keyboard.press("Escape");
    await expect.poll(() => page.locator(".fit:visible").evaluateAll(spilling)).toEqual([]);
  }
});
