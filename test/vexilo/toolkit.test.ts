import { afterAll, beforeAll, expect, test } from "vitest";
import { openSourcePage, type SourcePage } from "../support/page.ts";

// The test window from source, under a host that has no frame and no texts.

type Layers = typeof import("../../src/renderer/vexilo/ui/layers.ts");

declare global {
  var toolLog: unknown[];
}

let source: SourcePage;
beforeAll(async () => {
  source = await openSourcePage({ width: 1366, height: 768 });
  // An init script runs before the page's own scripts at every navigation, so the later goto in
  // Arabic also finds the host, and an empty log.
  await source.page.addInitScript(() => {
    globalThis.toolLog = [];
    const noting = (what: string) => async () => void toolLog.push(what);
    const vexilo = {
      getStrings: () => Promise.reject(new Error("no texts")),
      enterOverlayFullscreen: noting("cover"),
      leaveOverlayFullscreen: noting("uncover"),
      onDrawClosed: () => () => {},
      onCalibClosed: () => () => {},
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
    // Not awaited, since the answer comes only with the Escape below. The question is asked before
    // the full layer is pushed and still has to be in front: the first Escape logs false, the next
    // one "closed".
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

// A Latin letter counts as typed, wherever its key lies: q from KeyA leads home, while a from KeyQ
// stays on the column page where the test starts. For й the place of the key decides, so KeyQ
// leads home.
test.each([
  { keyboard: "French", key: "q", code: "KeyA", shown: "page-home" },
  { keyboard: "French", key: "a", code: "KeyQ", shown: "page-column" },
  { keyboard: "Russian", key: "й", code: "KeyQ", shown: "page-home" },
])("on a $keyboard keyboard Alt with $key leads to $shown", async ({ key, code, shown }) => {
  const { page } = source;
  await page.click("[data-tab=column]");
  await page.evaluate(
    (typed) => window.dispatchEvent(new KeyboardEvent("keydown", { ...typed, altKey: true })),
    { key, code },
  );
  expect(await page.getAttribute(".page.on", "id")).toBe(shown);
});

test("in Arabic places count from the right, but left stays on the left", async () => {
  const { page, origin } = source;
  await page.goto(`${origin}/vexilo/index.html?lang=ar`);
  const sides = async (selector: string) => {
    const { x, width } = (await page.locator(selector).boundingBox())!;
    return [x, x + width] as const;
  };
  await page.click("[data-tab=hotkey]");
  expect((await sides("#hk-left"))[1]).toBeLessThan((await sides("#hk-right"))[0]);
  await page.click("[data-tab=advanced]");
  await page.click("[data-adv=calib]");
  // The values have a direction of their own.
  const gap = (await sides("[data-text='vexilo.adv.touch_cal']"))[0] - (await sides("#cal-dev"))[1];
  // Positive means that the label lies to the right of its value; the upper bound keeps the value
  // next to it instead of at the far edge.
  expect(gap).toBeGreaterThan(0);
  expect(gap).toBeLessThan(40);
  await page.click("[data-adv=setup]");
  expect((await sides("[name=internet][value=left]"))[1]).toBeLessThan(
    (await sides("[name=internet][value=right]"))[0],
  );
});
