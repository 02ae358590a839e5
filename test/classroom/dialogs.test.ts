import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { BoardSettings } from "../../src/renderer/src/classroom/settings.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";

declare global {
  interface Window {
    settings: BoardSettings;
    log: string[];
  }
}

let source: SourcePage;

beforeAll(async () => {
  // Only there do screen contacts have a size.
  source = await openSourcePage({ userAgent: "Windows NT 10.0", hasTouch: true });
});

beforeEach(async () => {
  await source.page.goto(`${source.origin}/empty`);
  await source.page.evaluate(async () => {
    await load("/src/ui/theme.css");
    const { createSettings } = await load<typeof import("../../src/renderer/src/classroom/settings.ts")>(
      "/src/classroom/settings.ts",
    );
    const { setLanguage } =
      await load<typeof import("../../src/renderer/src/language.ts")>("/src/language.ts");
    await setLanguage("en");
    window.settings = createSettings();
    window.log = [];
  });
});

afterAll(() => source.close());

const settings = () => source.page.evaluate(() => window.settings);
const log = () => source.page.evaluate(() => window.log.splice(0));
const press = (selector: string, index = 0) => source.page.locator(selector).nth(index).click();

describe("pen menu", () => {
  beforeEach(async () => {
    await source.page.evaluate(async () => {
      const { createPenMenu } = await load<
        typeof import("../../src/renderer/src/classroom/menus/penMenu.ts")
      >("/src/classroom/menus/penMenu.ts");
      const menu = createPenMenu(window.settings, (kind) => window.log.push(kind));
      const pen = document.createElement("button");
      pen.style.cssText = "position: fixed; left: 600px; top: 600px";
      document.body.append(pen);
      menu.toggle(pen);
    });
  });

  const red = ".swatch[data-color='#e53935']";

  it("gives colour and width to the ink in use", async () => {
    await press(red);
    await press(".pen-width", 2);
    await press(".pen-slot", 1);
    await press(".swatch[data-color='#ff9800']");
    await press(".pen-tab", 1);
    await press(".pen-width", 2);
    await press(".pen-tab", 2);
    await press(".pen-width", 0);
    expect(await settings()).toMatchObject({
      penColor: "#e53935",
      penSize: 6,
      penSlot: 1,
      largePenColor: "#ff9800",
      largePenWidth: 2,
      highlighterSize: 20,
      inkTool: "laser",
      inkBeforeLaser: "highlighter",
      laserSize: 2,
    });
    expect(await log()).toEqual(["color", "size", "tool", "color", "tool", "size", "tool", "size"]);
  });

  it("reports no choice that changes nothing", async () => {
    await press(".pen-tab", 0);
    await press(".pen-slot", 0);
    expect(await log()).toEqual([]);
  });
});

describe("background dialog", () => {
  beforeEach(async () => {
    await source.page.evaluate(async () => {
      const { createBackgroundDialog } = await load<
        typeof import("../../src/renderer/src/classroom/background/backgroundDialog.ts")
      >("/src/classroom/background/backgroundDialog.ts");
      const { settings, log } = window;
      const dialog = createBackgroundDialog(
        () => ({ color: settings.boardColor, grid: settings.boardGrid }),
        (boardColor, boardGrid) => Object.assign(settings, { boardColor, boardGrid }),
        () => log.push("saved"),
      );
      dialog.open();
      dialog.apply();
    });
    await press(".background-card", 4);
    await press(".background-card", 14);
  });

  const look = async () => {
    const { boardColor, boardGrid } = await settings();
    return [boardColor, boardGrid, ...(await log())];
  };

  it("shows each choice on the board and keeps it by OK", async () => {
    expect(await look()).toEqual(["#ffffff", "dot"]);
    await press("text=OK");
    expect(await look()).toEqual(["#ffffff", "dot", "saved"]);
  });

  it.each([
    ["Cancel", () => press("text=Cancel")],
    ["Escape", () => source.page.keyboard.press("Escape")],
    ["a press beside it", () => source.page.mouse.click(5, 5)],
  ])("puts the old look back by %s", async (_way, leave) => {
    await leave();
    expect(await look()).toEqual(["#1b3a2d", "none"]);
    expect(await source.page.locator("#bg-backdrop").isVisible()).toBe(false);
  });
});

describe("touch-threshold dialog", () => {
  const open = () =>
    source.page.evaluate(async () => {
      const { createTouchThresholdDialog } = await load<
        typeof import("../../src/renderer/src/classroom/touchThreshold/touchThresholdDialog.ts")
      >("/src/classroom/touchThreshold/touchThresholdDialog.ts");
      const { settings, log } = window;
      settings.thickPenThreshold = null;
      createTouchThresholdDialog(
        settings,
        () => settings.boardColor,
        () => log.push("saved"),
      ).open();
    });
  const thresholds = async () => {
    const { thickPenThreshold, mainScreenEraserThreshold } = await settings();
    return [thickPenThreshold, mainScreenEraserThreshold];
  };
  /** A contact of this size on the measuring pad. */
  const measure = (size: number, pointerType = "touch") =>
    source.page.locator(".touch-pad").dispatchEvent("pointerdown", {
      pointerType,
      buttons: 1,
      width: size,
      height: size / 2,
      bubbles: true,
    });

  it("measures the selected contact and stores both sizes by OK", async () => {
    await open();
    await press(".touch-gate", 1);
    await measure(60);
    await measure(24.5);
    await measure(90, "mouse");
    await measure(1);
    expect(await source.page.locator(".touch-gate").allInnerTexts()).toEqual([
      "Thick pen threshold:",
      "Eraser threshold: 25",
    ]);
    await press("text=OK");
    expect(await thresholds()).toEqual([null, 25]);
    expect(await log()).toEqual(["saved"]);
  });

  it("leaves the settings alone by Cancel", async () => {
    await open();
    await measure(250);
    expect(await source.page.locator(".touch-gate").first().innerText()).toBe("Thick pen threshold: 200");
    await press("text=Cancel");
    expect(await thresholds()).toEqual([null, 40]);
  });
});
