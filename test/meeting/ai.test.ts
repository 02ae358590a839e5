// One meeting with a chat service, from the choice of the model to the notes. The tests build on each other.

import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { PNG } from "pngjs";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Stroke } from "../../src/renderer/src/document/document.ts";
import { createPage } from "../../src/renderer/src/document/pages.ts";
import { writeQuillet } from "../../src/renderer/src/storage/boardFile/index.ts";
import { bridgeOf, chatOptions } from "../ai/aiProgram.ts";
import { type ChatSites, startChatSites } from "../ai/chatSites.ts";
import { apart } from "../languages/views.ts";
import { keys, line, type Meeting, type Place, sizes, startMeeting } from "./meeting.ts";
import { readWordFile } from "./wordFile.ts";

const slow = { timeout: 60_000 };
const story = 180_000;

const stroke = (...places: Place[]): Stroke => ({
  color: "#000000",
  size: 3,
  baseWidth: 3,
  kind: "pen",
  pointer: "pen",
  points: line(...places).map((point) => ({ ...point, pressure: 0.5 })),
});

/** Twenty-two written pages, each narrower than the next, and an empty one before the last. The first is signed. */
function earlierMeeting(): string {
  const pages = Array.from({ length: 23 }, (_, index) => ({
    ...createPage(),
    strokes:
      index === 21 ? [] : [stroke([200, 200], [500 + 40 * index, 210]), stroke([200, 400], [260, 440])],
  }));
  pages[0]!.strokes.push({ ...stroke([900, 950], [1000, 990]), signClientId: "somebody" });
  return JSON.stringify({ currentIndex: 22, json: writeQuillet({ pageIndex: 0, pages }, 1920, 1034) });
}

let sites: ChatSites;
let meeting: Meeting;

beforeAll(async () => {
  sites = await startChatSites();
  meeting = await startMeeting(
    [{ position: 5 }],
    chatOptions(sites, {
      prepare: ({ userData }) => writeFileSync(join(userData, "meeting-session.json"), earlierMeeting()),
    }),
  );
  meeting.page.setDefaultTimeout(slow.timeout);
  await meeting.page.click("[data-choice=yes]");
}, story);

afterAll(async () => {
  await meeting?.program.stop();
  sites?.close();
});

async function openModels(): Promise<void> {
  await meeting.press("settings");
  await meeting.page.getByRole("button", { name: "Custom model" }).click();
}

const modelRow = (name: string) => meeting.page.locator(".models-row", { hasText: name });

async function choose(name: string): Promise<void> {
  await modelRow(name).locator(".models-pick").click();
  await modelRow(name).locator("[aria-pressed=true]").waitFor();
}

async function askByFinger(): Promise<void> {
  await meeting.boards.press(0, keys.ai);
  await meeting.page.locator("#explain-snip").waitFor();
  await expect.poll(() => bridgeOf(meeting.page).aiShown(), slow).toBe(false);
  await meeting.swipe(0, [0.2, 0.1], [0.3, 0.2], [0.2, 0.3], [0.1, 0.2], [0.2, 0.1]);
  await meeting.page.getByText("AI is thinking…").waitFor();
}

test("a model is added, edited while it is selected, signed in to and deleted", {
  timeout: story,
}, async () => {
  const { page } = meeting;
  const api = bridgeOf(page);
  const selected = () => page.locator(".models-row.selected").innerText();
  async function submit(name: string, address: string): Promise<void> {
    await page.getByLabel("Model name").fill(name);
    await page.getByLabel("Web address").fill(address);
    await page.keyboard.press("Enter");
  }

  await openModels();
  await submit("Mine", "ftp://chat.localhost");
  await page.getByText("Enter a name.").waitFor();
  await submit("Mine", " chat.localhost/talk ");
  await modelRow("https://chat.localhost/talk").waitFor();
  expect(await selected()).toContain("Doubao");

  await choose("Mine");
  await modelRow("Mine").getByText("Edit").click();
  await submit("Ours", `${sites.plain.url}ours`);
  await expect.poll(selected).toContain("Ours");
  expect(readFileSync(join(meeting.program.folders.userData, "config.json"), "utf8")).toContain("/ours");

  for (const [name, site, path] of [
    ["Ours", sites.plain, "/ours"],
    ["ChatGPT", sites.chatgpt, "/"],
  ] as const) {
    await modelRow(name).getByText("Sign in").click();
    await expect.poll(() => site.visits.at(-1)?.path, slow).toBe(path);
    expect(await api.aiShown()).toBe(true);
  }

  await modelRow("Ours").getByText("Edit").click();
  await modelRow("Ours").getByText("Delete").click();
  await expect.poll(selected, slow).toContain("Doubao");
  expect([await modelRow("Ours").count(), await page.getByLabel("Model name").inputValue()]).toEqual([0, ""]);

  await page.keyboard.press("Escape");
  expect([await page.isVisible("#models-dialog"), await page.isVisible("#sheet")]).toEqual([false, true]);
  await page.click("#sheet-close");
});

test("on a signed page a finger circles what the pane shows under it", async () => {
  const { page, boards } = meeting;
  const pane = async () => (await page.locator(".board-glass").boundingBox())!;
  const whole = await pane();
  await page.click("[data-action=thumbs]");
  await page.click("[data-jump=first]");
  await expect.poll(async () => (await pane()).height).toBeLessThan(whole.height - 100);
  const { y, height } = await pane();

  await boards.press(0, keys.ai);
  const layer = page.locator("#explain-snip");
  await layer.waitFor();
  await boards.draw(0, { line: line([0.1, 0.5], [0.9, 0.5]), size: sizes.finger, stays: true });
  const drawnAt = () =>
    layer.evaluate((canvas: HTMLCanvasElement) => {
      const { data, width } = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height);
      return data.findIndex((value, index) => index % 4 === 0 && value > 200) / 4 / width;
    });
  await expect.poll(drawnAt).toBeGreaterThan(0);
  expect(Math.abs((await drawnAt()) - y - height / 2)).toBeLessThan(5);
  await page.keyboard.press("Escape");
  await meeting.swipe(0, [0.9, 0.5]);
  await page.click("[data-jump=live]");
  await page.click("#thumbs-close");
});

test("a circled region is explained in a card that a finger scrolls while a pen writes", {
  timeout: story,
}, async () => {
  const { page, boards, program } = meeting;
  const { doubao } = sites;
  const api = bridgeOf(page);
  const turns = page.locator(".explain-turn");
  const scrolled = () => page.locator(".explain-scroll").evaluate(({ scrollTop }) => scrollTop);
  const inkBefore = await meeting.ink();

  const words = Array.from({ length: 30 }, (_, index) => `Line ${index} of <b>`).join("\n");
  const reply = doubao.reply({ text: words, pictures: [doubao.picture(300, 200)], held: true });
  await askByFinger();
  const { text, images } = await doubao.message(0);
  expect(text).toContain("image-search keywords");
  const { width, height, data } = PNG.sync.read(images[0]!);
  const pixel = (x: number, y: number) => [...data.subarray(4 * (y * width + x)).subarray(0, 4)];
  // The pane is light when it is not dimmed.
  expect(Math.min(...pixel(width >> 1, height >> 2))).toBeGreaterThan(160);
  expect(pixel(4, 4)[3]).toBe(0);
  expect(await meeting.ink()).toEqual(inkBefore);

  // The window that was shown for signing in has gone, and neither a prompt nor the desktop brings it back.
  await meeting.press("save");
  await page.click("[data-choice=ok]");
  expect(await api.aiShown()).toBe(false);
  await boards.press(0, keys.desktop);
  await expect.poll(() => program.state(page)).toBe("minimized");
  await program.restore(page);
  reply.finish();
  await turns.locator(".explain-pictures img").waitFor();
  expect(await turns.locator(".explain-body").innerText()).toContain("Line 29 of");
  expect([await turns.locator(".explain-status").isVisible(), await api.aiShown()]).toEqual([false, false]);

  await Promise.all([
    meeting.write(0, [0.02, 0.8], [0.12, 0.8]),
    boards.draw(0, { line: line([0.9, 0.8], [0.9, 0.6]), size: sizes.finger, contactId: 1 }),
  ]);
  await expect.poll(scrolled).toBeGreaterThan(400);
  await expect.poll(async () => (await meeting.ink()).bottom).toBeGreaterThan(750);
  expect(await meeting.status()).toContain("[24/24]");

  // Closing the card gives up its question; a tap brings the card back with the newest turn at its top.
  await boards.press(0, keys.ai);
  // Of keys that come while the board is not yet back from the desktop only the last counts.
  await page.locator("#explain-card").waitFor({ state: "hidden" });
  const late = doubao.reply({ text: "Late", held: true });
  await askByFinger();
  await doubao.message(1);
  await page.keyboard.press("Escape");
  late.finish();
  await boards.press(0, keys.ai);
  await page.click("#explain-snip");
  await turns.nth(1).getByText("AI request failed").waitFor();
  expect(await turns.nth(1).evaluate((turn: HTMLElement) => turn.offsetTop)).toBeCloseTo(
    await scrolled(),
    -1,
  );
  await page.click("#explain-card .sheet-close");

  // So does the choice of another model. Escape closes the sheets over the card and leaves it.
  const outdated = doubao.reply({ text: "Outdated", held: true });
  await askByFinger();
  await doubao.message(2);
  await openModels();
  await choose("ChatGPT");
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await turns.nth(2).getByText("AI request failed").waitFor();
  expect(await api.aiShown()).toBe(false);
  outdated.finish();
  await page.click("#explain-card .sheet-close");

  // The secondary button ends a snip, and so does the desktop.
  for (const end of [
    () => page.mouse.click(900, 500, { button: "right" }),
    () => boards.press(0, keys.desktop),
  ]) {
    await boards.press(0, keys.ai);
    await page.locator("#explain-snip").waitFor();
    await end();
    await page.locator("#explain-snip").waitFor({ state: "hidden" });
  }
  await expect.poll(() => program.state(page)).toBe("minimized");
  await program.restore(page);
  expect([await page.isVisible("#explain-card"), doubao.received.length]).toEqual([false, 3]);
});

test("23 pages go out in three messages and become a document, unless that is cancelled, and Exit waits for it", {
  timeout: 2 * story,
}, async () => {
  const { page, program } = meeting;
  const { chatgpt } = sites;
  const folder = join(program.folders.desktop, "UserFile");
  const documents = () =>
    (existsSync(folder) ? readdirSync(folder) : []).filter((name) => name.endsWith(".docx"));
  /** Says something about one of so many pictures. */
  const answer = (pictures: number, written: number, markup: string, held = false) => {
    const articles = Array.from({ length: pictures }, (_, index) => {
      const page = index + 1;
      return `<article data-page="${page}">${page === written ? markup : ""}</article>`;
    });
    return chatgpt.reply({ text: `[[start]]\n${articles.join("\n")}\n[[end]]`, held });
  };

  answer(10, 1, "<p>Given up</p>");
  const second = answer(10, 1, "<p>Too late</p>", true);
  await meeting.press("transcript");
  await expect.poll(() => chatgpt.received.length, { timeout: story }).toBe(2);
  expect(await page.innerText("#transcript")).toContain("Recognizing…");
  await page.click("#transcript-cancel");
  expect(await page.isVisible("#transcript")).toBe(false);
  // Neither a circle nor new notes wait for the reply that nobody wants any more, or get it.
  chatgpt.reply({ text: "A circle" });
  await askByFinger();
  await page.locator(".explain-body", { hasText: "A circle" }).waitFor(slow);
  await page.keyboard.press("Escape");

  answer(10, 1, '<p>Budget 预算</p><figure box="0.1,0.7,0.2,0.2">Logo</figure>');
  answer(10, 2, "<table><tr><td>Q1</td><td>7</td></tr></table>");
  answer(3, 3, "<flow><node>Plan</node><arrow></arrow><node>Do</node></flow>");
  await meeting.press("transcript");
  await page.locator("#transcript-bar").waitFor();
  // The meeting goes on meanwhile, on a new page too.
  const pageCount = async () => Number(/\d+(?=\])/.exec(await meeting.status())![0]);
  const pages = await pageCount();
  await meeting.boards.press(0, keys.newPage);
  await expect.poll(pageCount).toBe(pages + 1);
  await meeting.write(0, [0.3, 0.3], [0.6, 0.3]);
  const written = async () => (await meeting.ink()).area;
  await expect.poll(written).toBeGreaterThan(0);
  // Escape is for what was asked last, and never for the notes.
  await askByFinger();
  await apart("#transcript-card", "#explain-card")(page);
  await page.keyboard.press("Escape");
  expect(await page.isVisible("#explain-card")).toBe(false);
  await page.keyboard.press("Escape");
  await meeting.press("exit");
  await page.locator("#please-wait").waitFor();
  await page.keyboard.press("Escape");
  expect([await page.isVisible("#transcript"), documents()]).toEqual([true, []]);
  second.finish();
  await page.getByText("Transcript saved.").waitFor({ timeout: story });
  const before = await written();
  await meeting.write(0, [0.3, 0.6], [0.6, 0.6]);
  await expect.poll(written).toBeGreaterThan(before);

  const messages = chatgpt.received.slice(3);
  expect(messages.map(({ text, images }) => [images.length, text.includes("newly pasted")])).toEqual([
    [10, false],
    [10, true],
    [3, true],
  ]);
  const pictures = messages.flatMap(({ images }) => images.slice(0, 2)).map((image) => PNG.sync.read(image));
  const heights = pictures.map(({ height }) => height);
  expect([pictures[0]?.width, heights]).toEqual([1400, heights.toSorted((one, other) => other - one)]);

  const [name] = documents();
  expect(await page.innerText("#prompt-backdrop")).toContain(join(folder, name!));
  const notes = await readWordFile(page, readFileSync(join(folder, name!)));
  const unread = (first: number, last: number) =>
    Array.from({ length: last - first + 1 }, (_, index) => [
      `Heading1 Page ${first + index}`,
      "(No text recognized on this page)",
    ]).flat();
  expect(notes.outline.filter(Boolean).map((told) => told.replace(/ \d+x\d+$/, ""))).toEqual([
    `Title Transcript ${name!.replace(".docx", "")}`,
    ...["Heading1 Page 1", "Budget 预算", "picture", "Logo", "Heading2 Signatures", "picture"],
    ...unread(2, 11),
    ...["Heading1 Page 12", "table Q1|7"],
    // Nobody has written on page 22.
    ...[...unread(13, 21), ...unread(23, 23)],
    ...["Heading1 Page 24", "diagram Plan|Do"],
  ]);
  const grounds = notes.pictures.map((png) => PNG.sync.read(png).data.toString("hex", 0, 3));
  expect(grounds.sort()).toEqual(["d4e6e8", "ffffff"]);
  expect(program.host.exitCode).toBe(null);
  await page.click("[data-choice=ok]").catch(() => {});
  expect(await program.exited).toBe(0);
});
