// The whole program with the stand-in sites in the place of the chat services.
//
//   const { program, board, sites, bar, choose } = await startWithChat();   // Doubao's is chosen, in English
//   await choose("plain");
//   await (await bar()).locator("#paste").click();

import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { PNG } from "pngjs";
import { onTestFinished } from "vitest";
import type { AiBarCopy } from "../../src/shared/ai.ts";
import type { BoardApi } from "../../src/shared/channels.ts";
import { type ProgramOptions, startProgram } from "../support/program.ts";
import { type ChatSites, startChatSites } from "./chatSites.ts";
import type { SiteName } from "./chatSitesPage.ts";

export const siteNames = ["doubao", "chatgpt", "plain"] as const;

/** Each text is its own name. */
export const barCopy: Required<AiBarCopy> = {
  title: "title",
  paste: "paste",
  hint: "hint",
  done: "done",
  emptyText: "emptyText",
  emptyImages: "emptyImages",
  generating: "generating",
  unconfirmed: "unconfirmed",
  partial: "partial",
  sendNotReady: "sendNotReady",
  sendUnconfirmed: "sendUnconfirmed",
};

/** The bridge of a page, called from the test; for requests and messages. */
export const bridgeOf = (page: Page) =>
  new Proxy({} as BoardApi, {
    get:
      (_target, name: string) =>
      (...args: unknown[]) =>
        page.evaluate((call) => Reflect.get(window.api ?? {}, call.name)(...call.args), { name, args }),
  });

/** Options under which the program knows the stand-ins as its services, and the others as models of the user's. */
export const chatOptions = (sites: ChatSites, options: ProgramOptions = {}): ProgramOptions => ({
  online: true,
  ...options,
  env: { AI_DOUBAO_URL: sites.doubao.url, AI_CHATGPT_URL: sites.chatgpt.url, ...options.env },
  async prepare(folders) {
    const models = [
      { Id: "plain", Name: "Plain", Url: sites.plain.url },
      { Id: "loose", Name: "Loose", Url: sites.loose.url },
    ];
    writeFileSync(join(folders.userData, "ai-models.json"), JSON.stringify({ Items: models }));
    writeFileSync(join(folders.userData, "config.json"), JSON.stringify({ Language: "en" }));
    await options.prepare?.(folders);
  },
});

/** Inside a test, with which it ends. */
export async function startWithChat(options: ProgramOptions = {}) {
  const sites = await startChatSites();
  onTestFinished(sites.close);
  const program = await startProgram(chatOptions(sites, options));
  const board = await program.board();
  const api = bridgeOf(board);
  return {
    program,
    board,
    api,
    sites,
    bar: () => program.page(/ai-bar\.html/),
    choose: (name: SiteName) => api.aiSelect(name),
    /** Chooses a site, and waits until the window shows its page. */
    async openSite(name: SiteName) {
      await api.aiSelect(name);
      await api.aiOpen(barCopy);
      return sites[name];
    },
  };
}

/** A question of the classroom with a picture that its width tells from others. */
export const question = (width: number) => ({
  pngBase64: pngOf(width),
  prompt: "Solve",
  pasteImages: false,
  imagesOnly: false,
  copy: barCopy,
});

export const pngOf = (width: number) =>
  PNG.sync.write({ width, height: 40, data: Buffer.alloc(width * 160, 255) } as PNG).toString("base64");

export const widthsOf = (pictures: Buffer[]) => pictures.map((picture) => PNG.sync.read(picture).width);
