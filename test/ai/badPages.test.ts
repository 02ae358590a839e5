import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { expect, test } from "vitest";
import type { AiReply } from "../../src/shared/ai.ts";
import { barCopy, startWithChat } from "./aiProgram.ts";

/** The chat page runs in a Chromium of its own. */
async function crashChatPage(userData: string): Promise<void> {
  const [port] = readFileSync(join(userData, "Partitions/ai/DevToolsActivePort"), "utf8").split("\n");
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
  const page = browser.contexts()[0]!.pages()[0]!;
  const crashed = page.waitForEvent("crash");
  (await page.context().newCDPSession(page)).send("Page.crash").catch(() => {});
  await crashed;
  await browser.close();
}

async function start() {
  const started = await startWithChat();
  const { api, bar } = started;
  const pngBase64 = (await api.aiCapture({ x: 10, y: 10, w: 80, h: 60 })) ?? "";
  return {
    ...started,
    ask: (prompt: string) =>
      api.aiAsk({ pngBase64, prompt, pasteImages: true, imagesOnly: false, copy: barCopy }),
    hint: async () => (await bar()).locator("#hint").innerText(),
    press: async () => (await bar()).locator("#paste").click(),
  };
}

test("a page that hangs or dies is reported and replaced, and a quit doesn't wait for a question", async () => {
  const { program, api, sites, choose, ask, hint, press } = await start();
  const { doubao, plain } = sites;
  // The page hangs only once it is loaded and shown, or the host would notice before the question and replace it.
  await doubao.run(() => document.title);
  await api.aiOpen(barCopy);
  await doubao.hang();
  const since = performance.now();
  expect(await ask("First")).toBe(true);
  expect(performance.now() - since).toBeLessThan(15_000);
  await expect.poll(hint).toBe("sendNotReady");
  expect(await ask("Second")).toBe(true);
  expect((await doubao.message(0)).text).toBe("Second");

  await crashChatPage(program.folders.userData);
  expect([await ask("After the crash"), doubao.visits.length]).toEqual([true, 3]);

  // This one spins instead of waiting, as soon as it is read.
  await choose("plain");
  await plain.run(() => {
    document.querySelectorAll = () => {
      for (;;);
    };
  });
  await press();
  await expect.poll(hint, { timeout: 15_000 }).toBe("emptyText");

  const visits = plain.visits.length;
  const asking = ask("Third").catch(() => false);
  await expect.poll(() => plain.visits.length).toBe(visits + 1);
  await expect.poll(() => plain.run(() => document.querySelector("textarea")?.value)).toBe("Third");
  await program.quit();
  await asking;
  expect([await program.exited, plain.received]).toEqual([0, []]);
}, 360_000);

test("a hostile page reaches neither the bridge nor a file, and stalls nothing", async () => {
  const { program, board, api, sites, choose, ask, hint, press } = await start();
  const { plain } = sites;
  await choose("plain");
  const markup = '<img src=x onerror="window.api.quit()"><script>alert(1)</script>';
  plain.reply({
    text: `Look: ${markup} [secret](file:///etc/passwd)`,
    pictures: ["file:///etc/passwd", plain.picture(30_000, 2400), plain.picture(300, 200)],
  });
  const prompt = '"); window.escaped = true; ("` \\';
  expect(await ask(prompt)).toBe(true);
  expect((await plain.message(0)).text).toBe(prompt);
  await plain.idle();

  expect(await plain.attack()).toEqual({
    globals: [],
    file: "refused",
    microphone: "refused",
    clipboardRead: "refused",
  });
  await plain.run(() => {
    alert("Wait");
    Object.assign(document.createElement("a"), {
      href: "data:text/plain,x",
      download: "dropped.txt",
    }).click();
  });

  const replies = await board.evaluateHandle(() => {
    const heard: AiReply[] = [];
    window.api?.onAiReply((reply) => heard.push(reply));
    return heard;
  });
  await press();
  await expect.poll(hint, { timeout: 20_000 }).toBe("partial");
  const [reply] = await replies.jsonValue();
  expect(reply?.text).toEqual({ shown: expect.stringContaining(markup) });
  expect(reply?.images).toHaveLength(1);
  expect(await board.locator("img[src=x]").count()).toBe(0);

  // A window for a site opens in the view itself.
  await plain.run(() => void setTimeout(() => open("/elsewhere"), 100));
  await expect.poll(() => plain.visits.at(-1)?.path).toBe("/elsewhere");
  expect(await api.aiShown()).toBe(true);
  expect(program.opened).toEqual([]);
  expect(readdirSync(program.folders.home).filter((name) => name === "Downloads")).toEqual([]);
}, 360_000);
