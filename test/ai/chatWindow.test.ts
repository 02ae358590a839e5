import { expect, test } from "vitest";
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
  await board.mouse.move(100, 100);
  await board.mouse.down();
  await board.mouse.move(200, 200);
  await board.mouse.up();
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

  await program.quit();
  expect(await program.exited).toBe(0);
  await (await program.startAgain()).board();
  await expect.poll(() => doubao.visits.map(({ signedIn }) => signedIn)).toEqual([false, true]);
});
