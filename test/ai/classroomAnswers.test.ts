import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { BoardFile } from "../../src/renderer/src/storage/boardFile/format.ts";
import { en } from "../../src/renderer/strings/en.ts";
import { startWithBoards } from "../boards/program.ts";
import { stopClock } from "../support/clock.ts";
import { useHands } from "../support/hands.ts";
import { bridgeOf, chatOptions, siteNames, startWithChat } from "./aiProgram.ts";
import { startChatSites } from "./chatSites.ts";

const aiKey = 9;

test("replies of each kind of page land on the board, selected and as one undo step", async () => {
  const sites = await startChatSites();
  onTestFinished(sites.close);
  const { program, boards } = await startWithBoards([{}], chatOptions(sites));
  const board = await program.board();
  const api = bridgeOf(board);
  const hands = await useHands(board);
  const selectionMenu = board.locator("#selection-menu");
  const empty = await hands.picture();

  async function copyToBoard(hint: string): Promise<void> {
    const bar = await program.page(/ai-bar\.html/);
    // The hint's colours are made for a light ground, not for the board's.
    expect(await bar.evaluate(() => getComputedStyle(document.body).backgroundColor)).toMatch(
      /^rgb\(2\d\d, 2\d\d, 2\d\d/,
    );
    await bar.locator("#paste").click();
    await expect.poll(() => bar.locator("#hint").innerText(), { timeout: 30_000 }).toBe(hint);
  }

  /** What is on the page, which is then taken back. */
  async function placed() {
    expect(await selectionMenu.isVisible()).toBe(true);
    const file = join(program.folders.documents, "answer.quillet");
    program.choose(file);
    await hands.press("menu");
    await hands.press("save");
    await hands.answer(0);
    await hands.press("undo");
    expect(await hands.picture()).toBe(empty);
    const { Texts, Images } = (JSON.parse(readFileSync(file, "utf8")) as BoardFile).Pages[0]!;
    return { texts: Texts ?? [], images: Images ?? [] };
  }

  for (const name of siteNames) {
    const site = sites[name];
    await api.aiSelect(name);
    const formula = site.reply({ text: "Sure!\n[[start]]\n$x^2 \\le \\frac{1}{2}$\n[[end]]", held: true });
    await hands.press("ai");
    await board.locator("#ai-snip").waitFor();
    await hands.mouse([100, 100], [140, 130]);
    await board.getByRole("button", { name: "Solve" }).click();
    await site.message(0);
    await copyToBoard(en["ai_answer.web_reply_generating"]);
    expect(await hands.picture()).toBe(empty);
    formula.finish();
    await site.idle();
    await copyToBoard(en["ai_answer.paste_to_canvas_done"]);
    expect(await placed()).toMatchObject({ texts: [{ Text: "x² ≤ (1)/(2)" }], images: [] });
  }

  // The board's key puts the window away; pressed again, it asks for words and pictures without a menu.
  const { chatgpt } = sites;
  await api.aiSelect("chatgpt");
  const pictures = [chatgpt.picture(300, 200), chatgpt.brokenPicture, chatgpt.picture(1600, 1200, "cc6633")];
  chatgpt.reply({
    text: `![one](${pictures[0]})\nTwo **cats**. ${pictures[2]}`,
    html: "<p>Two cats.</p>",
    pictures,
  });
  await boards.press(0, aiKey);
  await expect.poll(() => api.aiShown()).toBe(false);
  await boards.press(0, aiKey);
  await board.locator("#ai-snip").waitFor();
  // Put away from the taskbar, the board would still hear its boards, and ask about a piece of the desktop.
  await program.minimize(board);
  await expect.poll(() => board.locator("#ai-snip").isVisible()).toBe(false);
  expect(await api.aiCapture({ x: 0, y: 0, w: 50, h: 50 })).toBeNull();
  await board.evaluate(
    () =>
      new Promise<void>((back) => {
        window.api?.onDesktopReturned(back);
        window.api?.leaveDesktop();
      }),
  );
  await boards.press(0, aiKey);
  await board.locator("#ai-snip").waitFor();
  await boards.draw(0, { line: [0.1, 0.15].map((share) => ({ x: share, y: share })) });
  expect((await chatgpt.message(1)).images).toHaveLength(1);
  await chatgpt.idle();
  await copyToBoard(en["ai_answer.web_images_partial"]);
  const { texts, images } = await placed();
  expect(texts.map(({ Text }) => Text)).toEqual(["Two cats."]);
  const textTop = texts[0]!.CenterY - texts[0]!.Height / 2;
  expect(images.map(({ CenterY, Height }) => CenterY + Height / 2 < textTop)).toEqual([true, true]);

  // Whoever has just written writes on.
  await stopClock(board);
  await hands.press("pen");
  await hands.pen([100, 900], [200, 900]);
  await copyToBoard(en["ai_answer.web_images_partial"]);
  expect(await selectionMenu.isVisible()).toBe(false);
  await hands.pen([300, 900], [400, 900]);
  expect((await hands.inked()).filter(([x]) => x > 300 && x < 400).length).toBeGreaterThan(100);
}, 360_000);

test("a model of the user's is added, edited, kept over a restart and deleted", async () => {
  const started = await startWithChat();
  const { program, sites, api } = started;
  let { board } = started;
  const button = (name: string) => board.locator("#ai-models").getByRole("button", { name, exact: true });
  const current = () => board.locator(".ai-model-row.is-current");
  const currentText = () => current().locator("div").innerText();

  async function openDialog(): Promise<void> {
    const hands = await useHands(board);
    await hands.press("menu");
    await hands.press("aiModel");
    await board.getByRole("button", { name: "Custom" }).click();
    await current().waitFor();
  }
  async function enter(name: string, address: string): Promise<void> {
    await board.getByLabel("Model name").fill(name);
    await board.getByLabel("Web address").fill(address);
    await board.keyboard.press("Enter");
  }

  // A tap instead of a box just opens the window.
  await board.locator("[data-command=ai]:visible").click();
  await board.locator("#ai-snip").click();
  await expect.poll(() => api.aiShown()).toBe(true);
  await openDialog();
  await expect.poll(() => api.aiShown()).toBe(false);

  await enter("Mine", "ftp://x");
  await board.getByText(en["ai_custom.invalid"]).waitFor();
  await enter("<b>Mine", `${sites.plain.url}app/legal`);
  await expect.poll(currentText).toBe(`<b>Mine\n${sites.plain.url}app/legal`);
  await current().getByRole("button", { name: "Edit" }).click();
  await button("Save").waitFor();
  await enter("Ours", `${sites.plain.url}app`);
  await expect.poll(currentText).toBe(`Ours\n${sites.plain.url}app`);
  await board.keyboard.press("Escape");
  await expect.poll(() => sites.plain.visits.at(-1)?.path).toBe("/app");
  expect(await api.aiShown()).toBe(true);

  await program.quit();
  board = await (await program.startAgain()).board();
  await openDialog();
  expect(await currentText()).toBe(`Ours\n${sites.plain.url}app`);
  await current().getByRole("button", { name: "Edit" }).click();
  await current().getByRole("button", { name: "Delete" }).click();
  await expect
    .poll(() => board.locator(".ai-model-row b").allInnerTexts())
    .toEqual(["Doubao", "ChatGPT", "Plain", "Loose"]);
  expect(await currentText()).toContain("Doubao");
  expect([await board.getByLabel("Model name").inputValue(), await button("Add").isVisible()]).toEqual([
    "",
    true,
  ]);
}, 360_000);
