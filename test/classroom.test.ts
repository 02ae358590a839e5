/*
 * Runs the classroom page in a browser against a host played by this test. A call on the page's
 * `api` passes through the exposed callHost, which notes its name in `told` and answers from
 * `host`, whose replies come from `config`, `session` and `boards`. Those three are reset before
 * each test but survive start(), so loading the page again within one test acts as a restart of
 * the program. Board events go the other way, as DOM events dispatched in the page.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import type { BoardCard, BoardPoint } from "../src/shared/boards.ts";
import type { BoardApi } from "../src/shared/channels.ts";
import type { AppConfig } from "../src/shared/config.ts";
import type { SessionSnapshot } from "../src/shared/files.ts";
import { openSourcePage, type SourcePage } from "./support/page.ts";

let source: SourcePage;
let page: Page;
/** What the host keeps between two starts. */
let config: Partial<AppConfig>;
let session: SessionSnapshot | null;
let boards: Partial<BoardCard>[];
/** What the page has asked it since the last one. */
let told: string[];

type Answers = {
  [Name in keyof BoardApi]?: (...args: Parameters<BoardApi[Name]>) => Awaited<ReturnType<BoardApi[Name]>>;
};
const parts: string[] = [];
const host: Answers = {
  loadConfig: () => config as AppConfig,
  saveConfig: (patch) => Object.assign(config, patch) as AppConfig,
  sessionExists: () => session !== null,
  sessionLoad: () => session,
  sessionPart: (index, text) => {
    parts[index] = text;
  },
  sessionSave: (currentIndex, count) => {
    // `parts` is never emptied, so only the first `count` entries belong to this save: after a
    // save of 3 parts, one of 2 must not pick up the old third.
    session = { currentIndex, json: parts.slice(0, count).join("") };
  },
  sessionDelete: () => {
    session = null;
  },
  refreshBoards: () => ({ seq: 1, found: boards.length, boards: boards as BoardCard[] }),
};

beforeAll(async () => {
  source = await openSourcePage({ width: 1366, height: 768 });
  page = source.page;
  await page.exposeFunction("callHost", (name: keyof BoardApi, ...args: never[]) => {
    told.push(name);
    // A name missing from `host`, such as quit, is still noted and answers undefined.
    return (host[name] as ((...args: never[]) => unknown) | undefined)?.(...args);
  });
  // Runs again on every navigation before the page's own scripts, so `api` is there from their
  // first line.
  await page.addInitScript(() => {
    const { callHost } = globalThis as unknown as { callHost(name: string, ...args: unknown[]): unknown };
    const call =
      (name: string) =>
      (...args: unknown[]) =>
        callHost(name, ...args);
    const listen = (name: string) => (listener: (payload: unknown) => void) => {
      addEventListener(name, (event) => listener((event as CustomEvent).detail));
    };
    const get = (_: object, name: string) => (name.startsWith("on") ? listen(name) : call(name));
    Object.assign(globalThis, { api: new Proxy({}, { get }) });
  });
});
afterAll(() => source.close());

beforeEach(() => {
  config = { language: "en" };
  session = null;
  boards = [];
});

async function start(): Promise<void> {
  // Emptied before loading, or the wait below could end on a sessionExists from the previous
  // start.
  told = [];
  await page.goto(`${source.origin}/classroom.html`);
  await expect.poll(() => told).toContain("sessionExists");
}
const press = (name: string) => page.locator(`[data-command=${name}]:visible`).click();
const counter = () => page.locator("#page-label").innerText();

async function exit(): Promise<void> {
  await press("menu");
  await press("exit");
  await expect.poll(() => told.at(-1)).toBe("quit");
}

/** Whether the finished ink covers the spot. */
const inkAt = (x: number, y: number) =>
  page.locator("#dry").evaluate(
    (layer, [x, y]) => {
      const surface = (layer as HTMLCanvasElement).getContext("2d")!;
      // Byte 3 of an RGBA pixel is its alpha, so ink of any colour counts.
      return surface.getImageData(x, y, 1, 1).data[3]! > 0;
    },
    [x, y] as const,
  );

async function write(x: number, y: number): Promise<void> {
  // The stroke is 80 px long with x at its middle: write(400, 300) runs from 360 to 440, and
  // inkAt(400, 300) looks at its centre.
  await page.mouse.move(x - 40, y);
  await page.mouse.down();
  await page.mouse.move(x + 40, y, { steps: 5 });
  await page.mouse.up();
}

it("stores everything before it quits, and offers it at the next start until somebody declines", async () => {
  await start();
  await press("newPage");
  await write(400, 300);
  await page.locator("#bloom-left").click();
  await page.locator("#bloom-left").click();
  await exit();
  expect(config.bloomStartup).toBe("classic");

  await start();
  expect(await inkAt(400, 300)).toBe(false);
  await page.getByText("Yes", { exact: true }).click();
  await expect.poll(counter).toBe("2 / 2");
  expect(await inkAt(400, 300)).toBe(true);
  await exit();

  await start();
  await page.getByText("No", { exact: true }).click();
  // After declining, even this exit must leave no session, or the next start would ask again.
  await exit();
  await start();
  expect(await page.locator("#prompt-backdrop").count()).toBe(0);
  expect(await counter()).toBe("1 / 1");
});

it("shows the page that a board's key puts aside flying into the list of pages", async () => {
  boards = [{ deviceIndex: 1, position: 1, widthMm: 1600, heightMm: 900 }];
  await start();
  const push = (name: string, detail: object) =>
    page.evaluate(([name, detail]) => dispatchEvent(new CustomEvent(name, { detail })), [
      name,
      detail,
    ] as const);
  for (const [x, pressed] of [
    [0.2, true],
    [0.6, true],
    [0.6, false],
  ] as const) {
    // The same contactId in all three frames makes them one stroke: down at 0.2, moved to 0.6,
    // lifted there.
    const contact: BoardPoint = { contactId: 0, x, y: 0.5, width: 5, height: 5, pressed, pressure: 0 };
    await push("onBoardsFrame", { deviceIndex: 1, points: [contact] });
  }
  await push("onBoardsShortcut", { deviceIndex: 1, action: 3 });
  const flight = page.locator("#board-collect canvas");
  await flight.waitFor();
  const size = () => flight.evaluate(({ width, height }: HTMLCanvasElement) => [width, height]);
  // These are the canvas's own pixels, not its size on screen, and match the viewport set in
  // beforeAll.
  await expect.poll(size).toEqual([1366, 768]);
  await flight.waitFor({ state: "hidden" });
  expect(await counter()).toBe("1 / 2");
  expect(await page.locator(".page-card canvas").last().isVisible()).toBe(true);
});

it("keeps a stroke that is still being written when somebody turns the page", async () => {
  await start();
  await page.mouse.move(360, 300);
  await page.mouse.down();
  await page.mouse.move(440, 300, { steps: 5 });
  // A real click would move the mouse and release its button, ending the stroke, so the event goes
  // straight to the command.
  await page.locator("[data-command=newPage]").dispatchEvent("click");
  await page.mouse.move(520, 300, { steps: 5 });
  await page.mouse.up();
  expect(await counter()).toBe("2 / 2");
  expect(await inkAt(400, 300)).toBe(false);
  await press("prevPage");
  expect(await inkAt(400, 300)).toBe(true);
});
