/*
 * Starts the classroom program and the meeting program, switches each through all language codes,
 * and expects the walk over its table of views to bring back no faults. Control goes from choosing
 * a language, through a wait for the page's lang attribute, to faultsIn. The suites share one
 * running program, so their order counts: the test tool and its windows come first, then the tool
 * is closed and the board takes its turn.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { type LanguageCode, languageCodes } from "../../src/shared/languages.ts";
import { type Meeting, startMeeting } from "../meeting/meeting.ts";
import { type Relay, startRelay } from "../phones/relay.ts";
import { until } from "../support/shell.ts";
import { startTool, type Tool } from "../vexilo/tool.ts";
import { escapeKey, faultsIn, take } from "./tour.ts";
import {
  apart,
  calibrationViews,
  chooseInClassroom,
  chooseInMeeting,
  classroomViews,
  drawViews,
  meetingViews,
  toolViews,
} from "./views.ts";

// Each program runs once and changes its language as it goes, so a text that isn't refilled stays behind and is found.

const display = { width: 1366, height: 768 };
/** A full-HD laptop at 150 % and a 4K board at 300 % have as little room as the second. */
const sizes = [display, { width: 1280, height: 720 }];

/**
 * Codes without an entry are their own tag: "zht" waits for "zh-TW", while "en" waits for "en".
 */
const tags: Partial<Record<LanguageCode, string>> = { zh: "zh-CN", zht: "zh-TW" };
/**
 * Without this wait the texts could still be those of the language before. The tag goes in as an
 * argument, since the function runs in the page and sees no variables from here.
 */
const speaking = (page: Page, language: LanguageCode) =>
  page.waitForFunction((tag) => document.documentElement.lang === tag, tags[language] ?? language);

/**
 * The page comes as a function because describe bodies run before any beforeAll, when the program
 * that owns the page hasn't started yet.
 */
function testBoard(page: () => Page, choose: typeof chooseInClassroom, views: typeof classroomViews): void {
  describe.each(sizes)("at $width x $height", (size) => {
    beforeAll(() => page().setViewportSize(size));

    test.each(languageCodes)("reads well in %s", async (language) => {
      await take(page(), choose(language));
      await speaking(page(), language);
      // Comparing with an empty list makes a failure print all faults of the language at once, not
      // just the first.
      expect(await faultsIn(page(), language, views)).toEqual([]);
    });
  });
}

describe("with the classroom", () => {
  let tool: Tool;
  beforeAll(async () => {
    tool = await startTool({
      display,
      prepare: ({ userData }) =>
        writeFileSync(join(userData, "config.json"), JSON.stringify({ ShareMode: "lan" })),
      // Only there does the menu offer all its rows.
      userAgent: "Mozilla/5.0 (Windows NT 10.0; Win64; x64)",
      libraries: { "node-hid": join(import.meta.dirname, "../boards/hid.ts") },
      env: { SIMULATED_BOARDS: JSON.stringify([{ position: 5 }]) },
    });
    // The draw window is opened by a click on this button, so no test may begin before it is
    // enabled.
    await tool.page.locator("#btn-home-draw:enabled").waitFor();
  });
  afterAll(() => tool.program.stop());

  describe("the test tool", () => {
    test.each(languageCodes)("reads well in %s", async (language) => {
      await tool.setLanguage(language);
      await speaking(tool.page, language);
      expect(await faultsIn(tool.page, language, toolViews)).toEqual([]);
    });
  });

  describe.each([
    { name: "draw", views: drawViews, open: () => tool.page.click("#btn-home-draw").then(tool.drawPage) },
    {
      name: "calibration",
      views: calibrationViews,
      open: () =>
        tool.page.evaluate(() => window.vexilo?.openCalibOverlayWindow({ mode: "4" })).then(tool.calibPage),
    },
  ])("the $name window", ({ views, open }) => {
    // Stays open through all languages, so a change made in the tool has to reach a window that is
    // already showing.
    let page: Page;
    beforeAll(async () => {
      page = await open();
    });
    afterAll(async () => {
      // A window that closes gives no answer.
      await take(page, [escapeKey]).catch(() => {});
      // The catch hides every failure of the key press, so this wait is what proves that the
      // window went.
      await until("the window to close", () => page.isClosed() || undefined);
    });

    test.each(languageCodes)("reads well in %s", async (language) => {
      await tool.setLanguage(language);
      await speaking(page, language);
      expect(await faultsIn(page, language, views)).toEqual([]);
    });
  });

  describe("the board", () => {
    // Stands after the suites that work on tool.page, which must stay above it.
    beforeAll(() => tool.close());

    testBoard(() => tool.board, chooseInClassroom, classroomViews);

    test("the badge of the writing boards stands clear of the settings on low windows", async () => {
      // This view has no closing steps of its own, so the panel stays open while the window
      // changes its height, and the Escape below closes it.
      const [open, root] = classroomViews["general settings"]!;
      await take(tool.board, open);
      for (const height of [744, 751]) {
        await tool.board.setViewportSize({ width: 1280, height });
        await take(tool.board, [apart(".hid-badge", root)]);
      }
      await take(tool.board, [escapeKey]);
    });
  });
});

describe("the meeting", () => {
  let meeting: Meeting;
  let relay: Relay;
  beforeAll(async () => {
    // Must come first, because the relay's address goes into the config.
    relay = await startRelay();
    const config = { Language: "en", ShareMode: "cloud", CloudShareBaseUrl: relay.url };
    meeting = await startMeeting([{ position: 5 }], {
      display,
      prepare: ({ userData }) => writeFileSync(join(userData, "config.json"), JSON.stringify(config)),
    });
    // There must be something to edit.
    await meeting.write(0, [0.2, 0.5], [0.4, 0.5]);
  });
  afterAll(() => Promise.all([meeting.program.stop(), relay.close()]));

  testBoard(() => meeting.page, chooseInMeeting, meetingViews);

  // Arabic runs from right to left, so going from en to ar and back tries the change in both
  // directions, with the code and the thumbnails left open.
  test("a code that shows stays across from the thumbnails when the language changes", async () => {
    await take(meeting.page, [...chooseInMeeting("en"), "[data-action=thumbs]"]);
    await meeting.press("share");
    await meeting.page.locator("#share-qr").waitFor();
    for (const language of ["ar", "en"] as const) {
      await take(meeting.page, chooseInMeeting(language));
      await speaking(meeting.page, language);
      await take(meeting.page, [apart("#share-qr", "#thumbs")]);
    }
  });
});
