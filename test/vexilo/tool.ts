// Starts the program and opens the test tool in it.
//
//   const tool = await startTool();                          // with the tool's own simulator
//   const tool = await startTool({ frames: [{}, { descriptor: "Second" }] });    // with frames below the link
//   await tool.page.click(…);                                // the test window's page
//   const draw = await tool.drawPage();                      // once something has opened it; also calibPage()
//   await tool.frames.unplug(0);                             // the controls of test/boards/frameHid.ts
//   await tool.close();                                      // and `await tool.open()` for a new tool.page
//
// `tool.program` answers file dialogs; test/boards/firmware.ts makes firmware files.

import { join } from "node:path";
import type { Page } from "playwright-core";
import type { LanguageCode } from "../../src/shared/languages.ts";
import type { FrameControls } from "../boards/frameHid.ts";
import type { FrameTraits } from "../boards/simulatedFrame.ts";
import { type ProgramOptions, startProgram } from "../support/program.ts";
import { until } from "../support/shell.ts";

interface ToolOptions extends ProgramOptions {
  /** Without them the tool's simulator is switched on. */
  frames?: Partial<FrameTraits>[];
  uiTest?: boolean;
  language?: LanguageCode;
}

export type Tool = Awaited<ReturnType<typeof startTool>>;

export async function startTool({ frames, uiTest, language, ...options }: ToolOptions = {}) {
  const program = await startProgram({
    ...options,
    libraries: { "node-hid": join(import.meta.dirname, "../boards/frameHid.ts"), ...options.libraries },
    env: {
      HID_LISTING: "library",
      SIMULATED_FRAMES: JSON.stringify(frames ?? []),
      VEXILO_HID_SIM: frames ? "" : "1",
      VEXILO_CALIB_UITEST: uiTest ? "1" : "",
      ...options.env,
    },
  });
  const board = await program.board();

  async function loaded(file: RegExp): Promise<Page> {
    const page = await program.page(file);
    await page.waitForLoadState();
    return page;
  }
  async function covering(file: RegExp): Promise<Page> {
    const page = await loaded(file);
    await until(
      "the display to be covered",
      async () => (await program.state(page)) === "fullscreen" || undefined,
    );
    return page;
  }
  async function open(): Promise<Page> {
    const answer = await board.evaluate(() => window.api?.openDeviceTest());
    if (!answer?.ok) throw new Error(`The tool did not open: ${answer?.error}`);
    const page = await loaded(/vexilo\/index\.html/);
    // Its first paint shows the window and puts it on the work area once more.
    await page.waitForFunction(() => performance.getEntriesByType("paint").length > 0);
    return page;
  }
  const setLanguage = (code: LanguageCode) =>
    board.evaluate((language) => window.api?.saveConfig({ language }), code);

  if (language) await setLanguage(language);
  const tool = {
    program,
    board,
    frames: program.controls<FrameControls>(),
    page: await open(),
    drawPage: () => covering(/vexilo\/draw\.html/),
    calibPage: () => covering(/vexilo\/calib-overlay\.html/),
    /** The host's language, which the tool's windows follow. */
    setLanguage,

    async open(): Promise<Page> {
      tool.page = await open();
      return tool.page;
    },
    /** Waits until the board covers its display again; closes the test window unless the page has done so. */
    async close(): Promise<void> {
      // A window that closes gives no answer.
      await tool.page.evaluate(() => void window.vexilo?.close()).catch(() => {});
      await until("the test window to close", () => tool.page.isClosed() || undefined);
      await program.board();
    },
  };
  return tool;
}
