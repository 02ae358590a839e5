import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import type { AppConfig } from "../src/shared/config.ts";
import type { SessionSnapshot } from "../src/shared/files.ts";
import { openSourcePage, type SourcePage } from "./support/page.ts";

let source: SourcePage;
let page: Page;
/** What the host keeps between two starts. */
let config: Partial<AppConfig>;
let session: SessionSnapshot | null;
/** What the page has asked it since the last one. */
let told: string[];

const host: Record<string, (argument: never) => unknown> = {
  loadConfig: () => config,
  saveConfig: (patch: Partial<AppConfig>) => Object.assign(config, patch),
  sessionLoad: () => session,
  sessionSave: (snapshot: SessionSnapshot) => {
    session = snapshot;
  },
  sessionDelete: () => {
    session = null;
  },
  refreshBoards: () => ({ seq: 1, found: 0, boards: [] }),
};

beforeAll(async () => {
  source = await openSourcePage({ width: 1366, height: 768 });
  page = source.page;
  await page.exposeFunction("callHost", (name: string, argument: never) => {
    told.push(name);
    return host[name]?.(argument);
  });
  await page.addInitScript(() => {
    const { callHost } = globalThis as unknown as { callHost(name: string, argument: unknown): unknown };
    const call = (name: string) => (argument: unknown) => callHost(name, argument);
    const get = (_: object, name: string) => (name.startsWith("on") ? () => () => {} : call(name));
    Object.assign(globalThis, { api: new Proxy({}, { get }) });
  });
});
afterAll(() => source.close());

beforeEach(() => {
  config = { language: "en" };
  session = null;
});

async function start(): Promise<void> {
  told = [];
  await page.goto(`${source.origin}/classroom.html`);
  await expect.poll(() => told).toContain("sessionLoad");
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
      return surface.getImageData(x, y, 1, 1).data[3]! > 0;
    },
    [x, y] as const,
  );

async function write(x: number, y: number): Promise<void> {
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
  await exit();
  await start();
  expect(await page.locator("#prompt-backdrop").count()).toBe(0);
  expect(await counter()).toBe("1 / 1");
});
