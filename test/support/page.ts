import { resolve } from "node:path";
import type { Page } from "playwright-core";
import { createServer, type ViteDevServer } from "vite";
import { launchBrowser } from "./browser.ts";
import { removeFolder } from "./shell.ts";

declare global {
  /**
   * Inside the page: imports a module of src/renderer, as
   * `load<typeof import("../src/renderer/src/ink/view.ts")>("/src/ink/view.ts")`.
   * A plain import() would be rewritten by the test runner.
   */
  function load<Module>(path: string): Promise<Module>;
}

export interface SourcePage {
  page: Page;
  origin: string;
  close(): Promise<void>;
}

interface PageOptions {
  width?: number;
  height?: number;
  deviceScaleFactor?: number;
  userAgent?: string;
  hasTouch?: boolean;
  /** Further switches of the browser. */
  switches?: string[];
}

/**
 * An empty page in headless Chromium that can import the renderer's modules straight from source.
 * For code that needs a real canvas or DOM; pure logic is tested without it.
 */
export async function openSourcePage(options: PageOptions = {}): Promise<SourcePage> {
  const cacheDir = resolve(import.meta.dirname, `../../node_modules/.vite-page-${process.pid}-${Date.now()}`);
  const server: ViteDevServer = await createServer({
    configFile: false,
    root: resolve(import.meta.dirname, "../../src/renderer"),
    logLevel: "error",
    cacheDir,
    server: { host: "127.0.0.1", port: 0, hmr: false, watch: null, fs: { strict: false } },
    plugins: [
      {
        name: "empty-page",
        configureServer(vite) {
          vite.middlewares.use("/empty", (_request, response) => {
            response.setHeader("Content-Type", "text/html");
            response.end('<!doctype html><html><head><meta charset="utf-8"></head><body></body></html>');
          });
        },
      },
    ],
  });
  await server.listen();
  const origin = server.resolvedUrls?.local[0]?.replace(/\/$/, "") ?? "";
  const viewport = { width: options.width ?? 1280, height: options.height ?? 720 };
  const scale = options.deviceScaleFactor;
  const browser = await launchBrowser([
    ...(scale ? [`--force-device-scale-factor=${scale}`] : []),
    ...(options.switches ?? []),
  ]);
  const context = await browser.newContext({
    viewport: scale ? null : viewport,
    hasTouch: options.hasTouch ?? false,
    ...(options.userAgent ? { userAgent: options.userAgent } : {}),
  });
  await context.addInitScript({ content: "globalThis.load = (path) => import(path);" });
  const page = await context.newPage();
  if (scale) {
    // An emulated scale puts layers at fractions of a pixel, which no display does. 0 leaves the real one alone.
    const session = await context.newCDPSession(page);
    const metrics = { ...viewport, deviceScaleFactor: 0, mobile: false };
    await session.send("Emulation.setDeviceMetricsOverride", metrics);
  }
  await page.goto(`${origin}/empty`);
  return {
    page,
    origin,
    async close() {
      await browser.close();
      await server.close();
      // The server's bundler may still be writing there.
      await removeFolder(cacheDir);
    },
  };
}
