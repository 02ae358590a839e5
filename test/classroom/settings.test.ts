import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { BoardSettings } from "../../src/renderer/src/classroom/settings.ts";
import type { SettingsPanel } from "../../src/renderer/src/classroom/settingsDialog/settingsPanel.ts";
import type { BoardCard } from "../../src/shared/boards.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";

interface Room {
  settings: BoardSettings;
  panel: SettingsPanel;
  /** As the boards know their positions. */
  boards: BoardCard[];
  /** The host tells a new list. */
  push(): void;
  /** Somebody touches a board; none while nobody asked for it. */
  touch?: ((deviceIndex: number) => void) | undefined;
  /** Answers of the host wait until it is called. */
  release?: (() => void) | undefined;
  log: unknown[];
}

declare global {
  interface Window {
    room: Room;
  }
}

let source: SourcePage;

beforeAll(async () => {
  source = await openSourcePage({ width: 1366, height: 768 });
});

afterAll(() => source.close());

const board = (deviceIndex: number, change: Partial<BoardCard> = {}): BoardCard => ({
  deviceIndex,
  path: `board ${deviceIndex}`,
  name: `Board ${deviceIndex}`,
  connected: true,
  idLine: "0103&A4F2 | 27C6&0A11",
  ready: true,
  interactive: true,
  position: 0,
  widthMm: 1600,
  heightMm: 900,
  openFailed: false,
  answered: true,
  ...change,
});

async function open(boards: BoardCard[] = []): Promise<void> {
  await source.page.goto(`${source.origin}/empty?v=2.3.4`);
  await source.page.evaluate(async (boards) => {
    await load("/src/ui/theme.css");
    let seq = 0;
    const list = () => ({ seq: ++seq, found: boards.length, boards: structuredClone(boards) });
    const answer = async () => {
      if (window.room.release) await new Promise<void>((resolve) => (window.room.release = resolve));
    };
    const api = {
      onBoardsChanged(listener: (snapshot: ReturnType<typeof list>) => void) {
        window.room.push = () => listener(list());
      },
      async refreshBoards() {
        await answer();
        return list();
      },
      async setBoardPosition(path: string, position: number) {
        await answer();
        for (const one of boards) if (one.path === path) one.position = position;
        return true;
      },
      pickFolder: async (current: string) => current,
      clearBoardPosition: (path: string) => api.setBoardPosition(path, 0),
      aiSuspend: async () => {},
      aiResume: async () => {},
    };
    Object.assign(window, { api });
    const { createSettings } = await load<typeof import("../../src/renderer/src/classroom/settings.ts")>(
      "/src/classroom/settings.ts",
    );
    const { createBoardRoster } = await load<typeof import("../../src/renderer/src/writingBoards/roster.ts")>(
      "/src/writingBoards/roster.ts",
    );
    const { setLanguage } =
      await load<typeof import("../../src/renderer/src/language.ts")>("/src/language.ts");
    const { createSettingsPanel } = await load<
      typeof import("../../src/renderer/src/classroom/settingsDialog/settingsPanel.ts")
    >("/src/classroom/settingsDialog/settingsPanel.ts");
    await setLanguage("en");
    const settings = { ...createSettings(), language: "en", shareFolder: "/lessons" } as const;
    const log: unknown[] = [];
    window.room = { settings, boards, log } as unknown as Room;
    const panel = createSettingsPanel({
      settings,
      roster: createBoardRoster(),
      armDetect: (done) => {
        window.room.touch = done;
      },
      disarmDetect: () => {
        window.room.touch = undefined;
      },
      persist: (patch) => log.push(patch),
      async onLanguage() {
        await setLanguage(settings.language);
        panel.apply();
      },
      onLayout2CrossProject: () => log.push("swapped"),
    });
    window.room.panel = panel;
    panel.apply();
    panel.open();
  }, boards);
}

const { locator, press, log } = {
  locator: (selector: string) => source.page.locator(`#settings-panel ${selector}`).filter({ visible: true }),
  press: (label: string) => source.page.getByText(label, { exact: true }).filter({ visible: true }).click(),
  log: () => source.page.evaluate(() => window.room.log.splice(0)),
};
const settings = () => source.page.evaluate(() => window.room.settings);
const positions = () => source.page.evaluate(() => window.room.boards.map(({ position }) => position));

describe("general settings", () => {
  const change = async () => {
    await locator(".slider").first().fill("80");
    await press("LAN service");
    await press("Run at startup");
    await press("English");
    await press("简体中文");
  };

  beforeEach(() => open());

  it("are written all together by OK, also when the language changes", async () => {
    await change();
    await locator("#share-folder").fill("  ");
    await press("OK");
    const changed = { eraserRadius: 80, shareMode: "lan", runAtStartup: false, language: "zh" };
    expect(await settings()).toMatchObject({ ...changed, shareFolder: "/lessons" });
    expect(await log()).toEqual([{ ...changed, eraserThreshold: 200, subBoardSinglePoint: false }]);
    await source.page.evaluate(() => window.room.panel.open());
    expect(await locator("output").allInnerTexts()).toEqual(["80 px", "200"]);
    expect(await locator("#share-folder").inputValue()).toBe("/lessons");
  });

  it("hold the folder that somebody has chosen, also the one that only stood in for another", async () => {
    const chosen = async (choose: () => Promise<void>) => {
      await choose();
      await press("OK");
      const [patch] = (await log()) as { shareFolder?: string }[];
      await source.page.evaluate(() => window.room.panel.open());
      // The host tells whether it can be used.
      expect(await locator("#share-folder").inputValue()).toBe("/lessons");
      return patch?.shareFolder;
    };
    expect(await chosen(async () => {})).toBeUndefined();
    expect(await chosen(() => locator("#share-folder").fill("relative/folder"))).toBe("relative/folder");
    expect(await chosen(() => press("Browse…"))).toBe("/lessons");
  });

  it("stay as they were by Cancel", async () => {
    await change();
    await press("Cancel");
    expect(await settings()).toMatchObject({ eraserRadius: 36, shareMode: "cloud", language: "en" });
    expect(await log()).toEqual([]);
    await source.page.evaluate(() => window.room.panel.open());
    expect(await locator("output").first().innerText()).toBe("36 px");
  });
});

describe("layout settings", () => {
  const selects = () =>
    locator("select").evaluateAll((lists) => lists.map((list) => (list as HTMLSelectElement).value));

  it("show where the boards are and move them", async () => {
    await open([board(1, { position: 1 }), board(2, { position: 2 }), board(3, { ready: null })]);
    await press("Layout Settings");
    await expect.poll(selects).toEqual(["board 1", "board 2"]);
    expect(await locator("select").first().locator("option").allInnerTexts()).toEqual([
      "(Unassigned)",
      "#1 Board 1",
      "#2 Board 2",
    ]);
    await locator("select").first().selectOption("board 2");
    expect(await selects()).toEqual(["board 2", ""]);
    await expect.poll(positions).toEqual([0, 1, 0]);
    await press("Swap sides");
    expect(await log()).toEqual([{ layout2CrossProject: true }, "swapped"]);
  });

  it("have the left board's list on the left in Arabic too, and an open list takes Escape", async () => {
    await open([board(1, { position: 1 }), board(2, { position: 2 })]);
    await source.page.evaluate(async () => {
      const { setLanguage } =
        await load<typeof import("../../src/renderer/src/language.ts")>("/src/language.ts");
      await setLanguage("ar");
      window.room.panel.apply();
    });
    await locator("input[value=layout] + *").click();
    await expect.poll(selects).toEqual(["board 1", "board 2"]);
    const lists = locator("select");
    const [left, right] = await lists.evaluateAll((all) => all.map((one) => one.getBoundingClientRect().x));
    expect(left).toBeLessThan(right!);

    await lists.first().click();
    const option = lists.first().locator("option").last();
    expect((await option.boundingBox())?.height).toBeGreaterThanOrEqual(48);
    await source.page.keyboard.press("Escape");
    await expect.poll(() => option.isVisible()).toBe(false);
    expect(await lists.first().isVisible()).toBe(true);
    await lists.first().click();
    await option.click();
    await expect.poll(selects).toEqual(["board 2", ""]);
  });

  it("keep the layout that was chosen while the boards were asked", async () => {
    await open([board(1, { position: 1 })]);
    await source.page.evaluate(() => {
      window.room.release = () => {};
    });
    await press("Layout Settings");
    await press("Layout 4: 2×2");
    await source.page.evaluate(() => window.room.release?.());
    await source.page.evaluate(() => window.room.push());
    expect(await selects()).toEqual(["", "", "", ""]);
  });

  it("leave an open list alone when nothing in it changed", async () => {
    await open([board(1, { position: 5 })]);
    await press("Layout Settings");
    await expect.poll(selects).toEqual(["board 1"]);
    const option = await locator("select").evaluateHandle((list) => (list as HTMLSelectElement).options[0]);
    await source.page.evaluate(() => window.room.push());
    expect(await option.evaluate((node) => node?.isConnected)).toBe(true);
  });

  it("find a board by touch, until the dialog closes", async () => {
    await open([board(1), board(2)]);
    await press("Layout Settings");
    const armed = () => source.page.evaluate(() => window.room.touch !== undefined);
    await press("Auto-detect");
    await expect.poll(armed).toBe(true);
    await source.page.evaluate(() => window.room.touch?.(2));
    await expect.poll(positions).toEqual([0, 5]);
    await expect.poll(selects).toEqual(["board 2"]);

    await press("Auto-detect");
    await expect.poll(armed).toBe(true);
    await source.page.evaluate(() => window.room.panel.close());
    await expect.poll(armed).toBe(false);
    expect(await source.page.locator("#prompt-backdrop").count()).toBe(0);
    await expect.poll(positions).toEqual([0, 5]);
  });
});

describe("devices", () => {
  it("tell what each board can do", async () => {
    await open([
      board(1, { position: 5 }),
      board(2, { name: "", interactive: false }),
      board(3, { connected: false, openFailed: true, ready: null, idLine: "" }),
      board(4, { position: 99 }),
    ]);
    await press("Devices");
    await expect.poll(() => locator(".device-status").innerText()).toBe("3 connected (of 4 found)");
    const cards = await locator(".board-card").allInnerTexts();
    expect(cards.map((card) => card.split(/\s*\n\s*/))).toEqual([
      [
        "#1  Board 1",
        "0103&A4F2 | 27C6&0A11 Ready",
        "Interconnection",
        "✓ Supported (Layout 1 - Full (1:1))",
        "Disable interconnection",
      ],
      ["#2  (Unknown device)", "0103&A4F2 | 27C6&0A11 Ready", "Interconnection", "✗ Not supported"],
      ["#3  Board 3", "Open failed"],
      [
        "#4  Board 4",
        "0103&A4F2 | 27C6&0A11 Ready",
        "Interconnection",
        "✓ Supported (unconfigured)",
        "Disable interconnection",
      ],
    ]);
  });

  it("are looked for anew when their tab is chosen, by a key or a second time", async () => {
    await open([board(1)]);
    await press("General");
    await source.page.keyboard.press("ArrowRight");
    await source.page.keyboard.press("ArrowRight");
    await expect.poll(() => locator(".board-card:visible").count()).toBe(1);
    await source.page.evaluate((second) => window.room.boards.push(second), board(2));
    await press("Devices");
    await expect.poll(() => locator(".board-card").count()).toBe(2);
  });

  it("take a board out of the layout once, whatever the host tells meanwhile", async () => {
    await open([board(1, { position: 5 })]);
    await press("Devices");
    await locator(".board-card button").waitFor();
    await source.page.evaluate(() => {
      window.room.release = () => {};
    });
    await press("Disable interconnection");
    await source.page.evaluate(() => window.room.push());
    expect(await locator(".board-card button").innerText()).toBe("Closing…");
    expect(await locator(".board-card button").isDisabled()).toBe(true);
    await source.page.evaluate(() => {
      const { release } = window.room;
      window.room.release = undefined;
      release?.();
    });
    await expect.poll(() => locator(".board-card button").count()).toBe(0);
    expect(await positions()).toEqual([0]);
  });

  it("offer the device test after a run of clicks on nothing", async () => {
    await open([board(1)]);
    await press("Devices");
    const click = async (selector: string, times: number) => {
      for (let count = 0; count < times; count++) await locator(selector).click();
    };
    await click(".device-status", 6);
    await click(".board-card", 1);
    await click(".device-status", 6);
    expect(await source.page.getByText("Device test").isVisible()).toBe(false);
    await click(".device-status", 1);
    expect(await source.page.getByText("Device test").isVisible()).toBe(true);
  });
});
