import type { Page } from "playwright-core";
import { PNG } from "pngjs";
import { expect, onTestFinished, test } from "vitest";
import { en } from "../../src/renderer/strings/en.ts";
import { startWithBoards } from "../boards/program.ts";
import { useHands } from "../support/hands.ts";
import { barCopy, chatOptions, siteNames, startWithChat, widthsOf } from "./aiProgram.ts";
import { type ChatSite, startChatSites } from "./chatSites.ts";

const prompt = `${en["ai_answer.solve_prompt"]}\n${en["ai_answer.web_board_prompt_suffix"]}`;
/** In the middle, where the AI window lies. */
const box = { x: 640, y: 360, width: 320, height: 180 };

/** Writes into the box and across its edges, and gives the pixels that the screen then shows there. */
async function writeFormula(board: Page, scale: number): Promise<Buffer> {
  const hands = await useHands(board);
  await hands.mouse([600, 340], [760, 500], [820, 400], [1000, 560]);
  await board.mouse.move(10, 10);
  await board.evaluate(
    () => new Promise((shown) => requestAnimationFrame(() => requestAnimationFrame(shown))),
  );
  const { data } = await (await board.context().newCDPSession(board)).send("Page.captureScreenshot");
  const region = new PNG({ width: box.width * scale, height: box.height * scale });
  const screen = PNG.sync.read(Buffer.from(data, "base64"));
  PNG.bitblt(screen, region, box.x * scale, box.y * scale, region.width, region.height, 0, 0);
  expect(new Set(region.data).size).toBeGreaterThan(10);
  return region.data;
}

async function startSnip(board: Page): Promise<void> {
  await board.locator("[data-command=ai]:visible").click();
  await board.locator("#ai-snip").waitFor();
}

async function expectQuestion(site: ChatSite, pixels: Buffer, scale: number): Promise<void> {
  const { text, images } = await site.message(0);
  const pictures = images.map((image) => PNG.sync.read(image));
  expect(text.replace(/\s+/g, " ")).toBe(prompt.replace(/\s+/g, " ").trim());
  expect(pictures.map(({ width, height }) => [width, height])).toEqual([
    [box.width * scale, box.height * scale],
  ]);
  expect(pictures[0]?.data.equals(pixels)).toBe(true);
}

const solve = (board: Page) => board.getByRole("button", { name: "Solve", exact: true });

test("each kind of page gets one message with the prompt and exactly the boxed region", async () => {
  const { board, api, sites, choose } = await startWithChat();
  const pixels = await writeFormula(board, 1);
  const hands = await useHands(board);
  for (const name of siteNames) {
    await choose(name);
    // What somebody has left in the input gives way.
    if (name === "plain")
      await sites.plain.run(() => document.querySelector("textarea")?.setRangeText("Draft"));
    await sites[name].run(() => {
      addEventListener("paste", () => {
        document.title += "+";
      });
    });
    await startSnip(board);
    await hands.mouse([box.x, box.y], [box.x + box.width, box.y + box.height]);
    await solve(board).click();
    await expectQuestion(sites[name], pixels, 1);
    // One paste for the prompt and one for the picture.
    expect(await sites[name].run(() => document.title)).toBe(`${name}++`);
    await sites[name].idle();
    // Takes its turn after the question: another model would give that up until the host has heard of the send.
    await api.aiOpen(barCopy);
  }
  expect(siteNames.map((name) => sites[name].received.length)).toEqual([1, 1, 1]);
}, 360_000);

test("a question asked while another waits for its page or uploads goes out after it, each with its own picture", async () => {
  const { board, api, sites, choose } = await startWithChat();
  const { loose } = sites;
  const hands = await useHands(board);
  async function box(width: number): Promise<void> {
    await hands.mouse([100, 100], [100 + width, 140]);
    await solve(board).click();
  }
  const load = loose.leaveUnanswered();
  await choose("loose");
  await startSnip(board);
  await box(50);
  await expect.poll(() => loose.visits.length).toBe(1);
  await startSnip(board);
  await load.succeed();
  await loose.message(0);
  expect([await api.aiShown(), await board.locator("#ai-snip").isVisible()]).toEqual([false, true]);

  await loose.idle();
  await loose.run(() => {
    window.uploadMs = 60_000;
  });
  await box(60);
  await expect.poll(() => loose.run(() => document.querySelectorAll(".previews img").length)).toBe(1);
  await startSnip(board);
  await box(70);
  // Whoever has asked sees at once where the answer will be.
  await expect.poll(api.aiShown).toBe(true);
  expect(loose.received).toHaveLength(1);
  await loose.run(() => {
    window.uploadMs = 0;
    window.finishUploads();
  });
  await loose.message(2);
  expect(loose.received.map(({ images }) => widthsOf(images))).toEqual([[50], [60], [70]]);
}, 360_000);

test("so it does where the system asks before each look at the screen, and a recording runs there", async () => {
  const { board, sites } = await startWithChat({
    display: { width: 1920, height: 1080, scale: 1.5 },
    env: { XDG_SESSION_TYPE: "wayland", WAYLAND_DISPLAY: "wayland-0" },
  });
  const pixels = await writeFormula(board, 1.5);
  const hands = await useHands(board);
  await startSnip(board);
  await hands.mouse([box.x, box.y], [box.x + box.width, box.y + box.height]);
  await solve(board).click();
  await expectQuestion(sites.doubao, pixels, 1.5);
  await hands.press("more");
  await hands.press("record");
  await board.locator("[data-command=record].selected").waitFor({ state: "attached" });
});

test("so it does at scale 1.5, boxed and asked with a board's pen", async () => {
  const sites = await startChatSites();
  onTestFinished(sites.close);
  const display = { width: 1920, height: 1080, scale: 1.5 };
  const { program, boards } = await startWithBoards([{ position: 5 }], chatOptions(sites, { display }));
  const board = await program.board();
  const pixels = await writeFormula(board, 1.5);
  const onBoard = (x: number, y: number) => ({ x: x / 1280, y: y / 720 });

  await startSnip(board);
  await boards.draw(0, { line: [onBoard(box.x, box.y), onBoard(box.x + box.width, box.y + box.height)] });
  await solve(board).waitFor();
  const { x, y, width, height } = (await solve(board).boundingBox())!;
  await boards.draw(0, { line: [onBoard(x + width / 2, y + height / 2)] });
  await expectQuestion(sites.doubao, pixels, 1.5);
}, 360_000);
