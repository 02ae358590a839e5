import { once } from "node:events";
import { writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { barCopy, bridgeOf, startWithChat } from "./aiProgram.ts";

test("the window is warmed unseen, steps aside and comes back, and keeps conversation and sign-in", async () => {
  const { program, board, api, sites, bar } = await startWithChat();
  const { doubao } = sites;
  await doubao.say("Hello");
  await doubao.signIn();
  expect(await api.aiShown()).toBe(false);
  expect(doubao.visits[0]?.userAgent).toMatch(/Chrome\/(?!.*Electron)/);
  expect(await api.aiOpen(barCopy)).toBe(true);
  await expect.poll(async () => (await bar()).locator("body").innerText()).toMatch(/^paste\s+hint$/);

  async function stepsAside(begin: () => unknown, end: () => unknown): Promise<void> {
    expect(await api.aiShown()).toBe(true);
    await begin();
    await expect.poll(() => api.aiShown()).toBe(false);
    await end();
    await expect.poll(() => api.aiShown()).toBe(true);
  }
  await stepsAside(
    () => board.evaluate(() => void window.api?.pickFolder("")),
    () => program.choose(),
  );
  const broken = join(program.folders.documents, "broken.quillet");
  writeFileSync(broken, "{");
  program.choose(broken);
  await stepsAside(
    async () => {
      await board.locator("[data-command=menu]:visible").click();
      await board.locator("[data-command=open]:visible").click();
      await board.locator("#prompt-backdrop").waitFor();
    },
    () => board.keyboard.press("Escape"),
  );
  await stepsAside(
    async () => {
      await api.showDesktop();
      await expect.poll(() => program.state(board)).toBe("minimized");
    },
    () => api.leaveDesktop(),
  );
  await stepsAside(
    async () => program.close(await bar()),
    () => api.aiOpen(barCopy),
  );
  expect(doubao.visits).toHaveLength(1);
  expect(await doubao.run(() => document.querySelector("main")?.textContent)).toContain("Hello");

  // Each of the two pages has channels that are not the other's.
  expect(await api.aiReadReply()).toEqual({ code: "fail" });
  expect(await bridgeOf(await bar()).aiCapture({ x: 0, y: 0, w: 50, h: 50 })).toBeNull();
  expect(await api.aiCapture({ x: 0, y: 0, w: 3, h: 50 })).toBeNull();
  expect(await api.aiShown()).toBe(true);

  // A page that could not be loaded takes no question, and is asked for again.
  let served = -1;
  const server = createServer((request, response) => {
    if (served < 0) return void request.destroy();
    served += 1;
    response.end("Back");
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void server.close());
  const url = `http://down.localhost:${(server.address() as AddressInfo).port}/`;
  const saved = await api.aiSaveCustom({ name: "Down", url });
  await api.aiSelect(saved.ok ? saved.item.id : "");
  const pngBase64 = (await api.aiCapture({ x: 0, y: 0, w: 50, h: 50 })) ?? "";
  const ask = { pngBase64, prompt: "Anybody?", pasteImages: false, imagesOnly: false, copy: barCopy };
  expect(await api.aiAsk(ask)).toBe(false);
  served = 0;
  await api.aiOpen(barCopy);
  expect(served).toBeGreaterThan(0);
  await api.aiHide();
  await api.aiSelect("doubao");

  await program.quit();
  expect(await program.exited).toBe(0);
  await (await program.startAgain()).board();
  await expect.poll(() => doubao.visits.map(({ signedIn }) => signedIn)).toEqual([false, true]);
}, 360_000);

test("nobody waits for a page that doesn't come: neither snips, nor the window, nor another model", async () => {
  const { board, api, sites, choose } = await startWithChat();
  await api.aiOpen(barCopy);
  sites.plain.leaveUnanswered();
  const chosen = choose("plain");
  await expect.poll(() => sites.plain.visits.length).toBe(1);
  const snip = board.locator("#ai-snip");
  async function startSnip(): Promise<void> {
    await board.locator("[data-command=ai]:visible").click();
    await snip.waitFor({ timeout: 10_000 });
    expect(await api.aiShown()).toBe(false);
  }
  await startSnip();
  expect(await Promise.race([api.aiCapture({ x: 0, y: 0, w: 50, h: 50 }), chosen])).toBeTruthy();
  // A press without a box opens the window.
  await snip.click();
  await expect.poll(api.aiShown, { timeout: 5000 }).toBe(true);
  await startSnip();
  await board.keyboard.press("Escape");
  await expect.poll(api.aiShown, { timeout: 5000 }).toBe(true);
  const other = choose("chatgpt");
  await expect.poll(() => sites.chatgpt.visits.length, { timeout: 10_000 }).toBe(1);
  await Promise.all([chosen, other]);
}, 360_000);
