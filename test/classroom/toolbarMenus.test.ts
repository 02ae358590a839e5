import type { JSHandle, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { BoardMenu } from "../../src/renderer/src/classroom/menus/boardMenu.ts";
import type { BoardSettings } from "../../src/renderer/src/classroom/settings.ts";
import type { AiCatalog } from "../../src/shared/ai.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";

interface Menu {
  menu: BoardMenu;
  settings: BoardSettings;
  ran: string[];
  saved: object[];
  /** Missing while the host cannot answer. */
  models?: AiCatalog;
}

const windows = "Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/140.0.0.0";
let source: SourcePage;
let page: Page;
let made: JSHandle<Menu>;

beforeAll(async () => {
  source = await openSourcePage({ width: 1000, height: 700 });
  page = source.page;
});
afterAll(() => source.close());

/** The board menu with its button in the middle of the window's lower edge. */
async function open({ userAgent = windows, dir = "ltr", mirrored = false } = {}): Promise<void> {
  await page.goto(`${source.origin}/empty`);
  made = await page.evaluateHandle(
    async (options) => {
      Object.defineProperty(navigator, "userAgent", { value: options.userAgent });
      await load("/src/ui/theme.css");
      const { createBoardMenu } = await load<
        typeof import("../../src/renderer/src/classroom/menus/boardMenu.ts")
      >("/src/classroom/menus/boardMenu.ts");
      const { createSettings } = await load<typeof import("../../src/renderer/src/classroom/settings.ts")>(
        "/src/classroom/settings.ts",
      );
      const { setLanguage } =
        await load<typeof import("../../src/renderer/src/language.ts")>("/src/language.ts");
      await setLanguage("en");
      document.documentElement.dir = options.dir;
      const settings = createSettings();
      const ran: string[] = [];
      const saved: object[] = [];
      const menu = createBoardMenu({
        run: (name) => ran.push(name),
        boardColor: () => settings.boardColor,
        settings,
        persist: (patch) => saved.push(patch),
        ai: {
          catalog: async () => {
            if (!parts.models) throw new Error("no answer");
            return parts.models;
          },
          async select(selected) {
            if (parts.models) parts.models = { ...parts.models, selected };
          },
          openCustom: () => ran.push("custom"),
        },
      });
      const parts: Menu = { menu, settings, ran, saved };
      menu.apply();
      menu.setMirrored(options.mirrored);
      const button = document.createElement("button");
      button.dataset.command = "menu";
      button.style.cssText = "position: fixed; left: 460px; top: 620px; width: 80px; height: 60px";
      button.addEventListener("click", () => menu.toggle(button));
      document.body.append(button);
      return parts;
    },
    { userAgent, dir, mirrored },
  );
  await page.locator("body > [data-command=menu]").click();
}

const item = (name: string) => page.locator(`#board-menu [data-command=${name}]`);
const texts = (selector: string) => page.locator(selector).allInnerTexts();
const box = async (selector: string) => (await page.locator(selector).boundingBox())!;

describe("the board menu", () => {
  it.each([
    { dir: "ltr", mirrored: false, opens: "right" },
    { dir: "ltr", mirrored: true, opens: "left" },
    { dir: "rtl", mirrored: false, opens: "left" },
    { dir: "rtl", mirrored: true, opens: "right" },
  ])(
    "lines up with its button and opens to the $opens ($dir, mirrored: $mirrored)",
    async ({ opens, ...place }) => {
      await open(place);
      const main = await box("#board-menu > :first-child");
      await item("boardSettings").click();
      const [whole, side] = [await box("#board-menu"), await box("#board-settings")];
      expect((await box("#board-menu > :first-child")).x).toBeCloseTo(main.x, 0);
      expect(opens === "right" ? whole.x : whole.x + whole.width).toBeCloseTo(
        opens === "right" ? 460 : 540,
        0,
      );
      expect(whole.y + whole.height).toBeCloseTo(612, 0);
      expect(side.x > main.x ? "right" : "left").toBe(opens);
    },
  );

  it.each([
    { userAgent: windows, rows: ["Dual pen", "Pressure", "Touch threshold…", "Background"] },
    { userAgent: "X11; Linux x86_64", rows: ["Pressure", "Background"] },
    { userAgent: "Macintosh; Intel Mac OS X", rows: ["Background"] },
  ])("offers $rows on $userAgent", async ({ userAgent, rows }) => {
    await open({ userAgent });
    await item("boardSettings").click();
    expect(await texts("#board-settings > *")).toEqual(rows);
  });

  it("saves each switch alone and goes back to the fine pen without the second one", async () => {
    await open();
    await made.evaluate(({ settings }) => {
      settings.penSlot = 1;
    });
    await item("boardSettings").click();
    await page.locator("#board-settings input").first().click();
    await page.locator("#board-settings input").last().click();
    expect(await made.evaluate(({ saved, settings }) => [settings.penSlot, ...saved])).toEqual([
      0,
      { dualPenEnabled: false },
      { pressureEnabled: true },
    ]);
  });

  it("closes before it runs a command, and opens again without its second column", async () => {
    await open();
    await item("boardSettings").click();
    await page.getByText("Background").click();
    expect(await page.locator("#board-menu").isVisible()).toBe(false);
    await page.locator("body > [data-command=menu]").click();
    expect(await page.locator("#board-settings").isVisible()).toBe(false);
    await item("save").click();
    expect(await made.evaluate(({ ran }) => ran)).toEqual(["background", "save"]);
  });
});

describe("the choice of an AI model", () => {
  const rows = "#ai-picker .menu-row";
  const current = () => texts("#ai-picker .is-current");

  beforeEach(() => open());

  it("shows what the host has stored after every choice", async () => {
    await made.evaluate((parts) => {
      const custom = Array.from({ length: 9 }, (_, index) => ({
        id: `${index}`,
        name: `Own ${index}`,
        url: "",
      }));
      parts.models = { selected: "chatgpt", custom };
    });
    await item("aiModel").click();
    await expect.poll(current).toEqual(["ChatGPT"]);
    // The way to one's own models shows however many there are.
    const [column, custom] = [await box("#ai-picker"), await box(`${rows} >> nth=-1`)];
    expect(custom.y + custom.height).toBeLessThanOrEqual(column.y + column.height);
    await page.getByText("Own 8").click();
    await expect.poll(current).toEqual(["Own 8"]);
    const whole = await box("#board-menu");
    expect(whole.y).toBeGreaterThan(0);
    await page.getByText("Custom").click();
    expect(await made.evaluate(({ ran }) => ran)).toEqual(["custom"]);
  });

  it("offers the built-in models while the host does not answer", async () => {
    await item("aiModel").click();
    await expect.poll(() => texts(rows)).toEqual(["Doubao", "ChatGPT", "Custom"]);
    expect(await current()).toEqual(["Doubao"]);
  });
});
