import { chmodSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { PDFDocument } from "pdf-lib";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { primaryLanIpv4 } from "../../src/main/phones/lanAddress.ts";
import { setLanguage, text } from "../../src/renderer/src/language.ts";
import { signPageCopy, uploadCopy, viewerCopy } from "../../src/renderer/src/phones/pageCopies.ts";
import { bridgeOf } from "../ai/aiProgram.ts";
import { startMeeting } from "../meeting/meeting.ts";
import { stopClock } from "../support/clock.ts";
import { useHands } from "../support/hands.ts";
import { photoSlides } from "../support/photos.ts";
import { type Program, type ProgramOptions, startProgram } from "../support/program.ts";
import { type Phones, scan, startPhones } from "./phone.ts";
import { startRelay } from "./relay.ts";
import { blackPng, connectTo, isDead, linkOf, onLoopback, scannedJpeg, statusOf, watch } from "./wire.ts";

let phones: Phones;
beforeAll(async () => {
  await setLanguage("en");
  phones = await startPhones();
});
afterAll(() => phones.close());

/** A computer without a network makes no links. */
const onNetwork = test.runIf(primaryLanIpv4());

const configured = (config: object): ProgramOptions => ({
  prepare: ({ userData }) =>
    writeFileSync(join(userData, "config.json"), JSON.stringify({ Language: "en", ...config })),
});
const startWith = (config: object) => startProgram(configured(config));

const prompt = (board: Page) => board.locator("#prompt-backdrop p").innerText();

/** The button rests until the host has answered the share that was given up. */
const shareAgain = (board: Page, press: () => Promise<void>) =>
  expect
    .poll(async () => {
      await press();
      return board.locator("#share-qr, #share-wait").filter({ visible: true }).count();
    })
    .toBeGreaterThan(0);

/** How many pixels of the layer of pictures and texts have that colour. */
const painted = (board: Page, color: number[]) =>
  board.locator("#texts").evaluate((canvas: HTMLCanvasElement, color) => {
    const { data } = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height);
    const wanted = new Uint32Array(Uint8Array.from([...color, 255]).buffer)[0];
    return new Uint32Array(data.buffer).filter((pixel) => pixel === wanted).length;
  }, color);

onNetwork("a class gets the board as a PDF, and sends a photo, a text and files to it", async () => {
  const program = await startWith({ ShareMode: "lan" });
  const board = await program.board();
  const hands = await useHands(board);
  const box = async (id: string) => (await board.locator(`#${id}`).boundingBox())!;
  await hands.pen([300, 300], [500, 300]);
  await hands.press("share");
  const shared = await scan(board.locator("#share-qr-code"));
  const download = await fetch(onLoopback(shared));
  expect((await PDFDocument.load(await download.arrayBuffer())).getPageCount()).toBe(1);

  await hands.press("upload");
  const link = await scan(board.locator("#upload-qr-code"));
  const [home, stacked] = [await box("share-qr"), await box("upload-qr")];
  expect(stacked.y + stacked.height + 12).toBeCloseTo(home.y, -0.5);
  await hands.touch([
    [home.x + 50, home.y + 99],
    [home.x + 47, home.y + 96],
  ]);
  expect(await box("share-qr")).toEqual(home);
  await hands.touch([
    [home.x + 150, home.y + 99],
    [900, home.y + 99],
    [10, home.y + 99],
  ]);
  expect(await box("share-qr")).toEqual({ ...home, x: 0 });
  await board.locator("#share-close").click();
  await expect.poll(() => isDead(shared)).toBe(true);
  expect((await box("upload-qr")).y).toBeCloseTo(home.y, -0.5);

  // The card may stay for the whole lesson: it lies under the pages when those are asked for.
  await hands.touch([
    [home.x + 99, home.y + 99],
    [home.x + 99, 199],
  ]);
  await hands.press("pagePreview");
  await board.locator(".page-card").click();
  await hands.press("pagePreview");

  const phone = await phones.open(link);
  await phone.choose("album", { name: "bomb.png", mimeType: "image/png", buffer: blackPng(30_000, 30_000) });
  await expect.poll(() => phone.text("image-status")).toContain("(400)");
  await phone.page.locator("#text").fill("Question 3 is hard");
  await phone.tap("send-text");
  await expect.poll(() => painted(board, [255, 255, 255])).toBeGreaterThan(300);
  const photo = await phone.page.evaluate(() =>
    Object.assign(document.createElement("canvas"), { width: 2000, height: 1500 }).toDataURL("image/jpeg"),
  );
  await hands.press("more");
  await hands.press("text");
  await board.keyboard.type("Look he");
  await phone.choose("camera", {
    name: "photo.jpg",
    mimeType: "image/jpeg",
    buffer: Buffer.concat([Buffer.from(photo.split(",")[1]!, "base64")], 2 ** 20),
  });
  await expect.poll(async () => (await painted(board, [0, 0, 0])) / (720 * 540)).toBeCloseTo(1, 1);
  await board.keyboard.type("re");
  expect(await board.locator("#page-text-edit").inputValue()).toBe("Look here");
  await hands.press("undo");
  await hands.press("undo");
  await expect.poll(() => painted(board, [0, 0, 0])).toBe(0);

  const file = { name: "a.txt", mimeType: "text/plain", buffer: Buffer.from("homework") };
  const folder = join(program.folders.desktop, "UserFile");
  await phone.choose("files", file, file);
  expect(await prompt(board)).toBe(text("upload.file_saved_count", 2, "a.txt\na (1).txt"));
  expect(readdirSync(folder).sort()).toEqual(["a (1).txt", "a.txt"]);
  await board.evaluate((path) => window.api?.uploadOpenFolder(path), join(folder, "a.txt"));
  await hands.answer(0);
  await expect.poll(() => program.opened).toEqual([folder]);

  // Nothing is closed to root but the system's own folders.
  const closed = process.getuid?.() === 0 ? "/proc" : join(program.folders.home, "closed");
  mkdirSync(closed, { recursive: true });
  if (closed !== "/proc") chmodSync(closed, 0o500);
  await board.evaluate((shareFolder) => window.api?.saveConfig({ shareFolder }), closed);
  await phone.choose("files", file);
  await expect.poll(() => phone.text("file-status")).toContain("Upload failed (500)");
  expect(await prompt(board)).toBe(text("upload.file_save_fail"));
  await hands.answer(0);

  await board.locator("#upload-close").click();
  await expect.poll(() => isDead(link)).toBe(true);
});

onNetwork(
  "photos told as uploaded are on the board, and those cut off by the end of the link aren't",
  async () => {
    const program = await startWith({});
    const board = await program.board();
    const hands = await useHands(board);
    await hands.press("upload");
    const link = await scan(board.locator("#upload-qr-code"));
    const post = (type: string, body: BodyInit) =>
      statusOf(link, { method: "POST", headers: { "Content-Type": type }, body });
    const send = (photo: Buffer) => post("image/jpeg", new Blob([Uint8Array.from(photo)]));

    expect(await send(scannedJpeg(8000, 8000, 90))).toBe(400);

    // No picture is converted until it is let through.
    const gate = await board.evaluateHandle(() => {
      const gate = { held: 0, open() {} };
      const { Worker } = window;
      window.Worker = class extends Worker {
        constructor(url: string | URL, options?: WorkerOptions) {
          super(url, options);
          if (!String(url).includes("pictureWorker")) return;
          this.postMessage = (message: unknown) => {
            gate.held++;
            gate.open = () => super.postMessage(message);
          };
        }
      };
      return gate;
    });
    const held = () => gate.evaluate((gate) => gate.held);
    const answers: number[] = [];
    void send(blackPng(40, 30)).then((status) => answers.push(status));
    await expect.poll(held).toBe(1);
    // A word doesn't wait for the photos of a class.
    expect(await post("text/plain", "yes")).toBe(200);
    expect(answers).toEqual([]);
    await gate.evaluate((gate) => gate.open());
    await expect.poll(() => answers).toEqual([200]);

    void send(blackPng(50, 30)).then((status) => answers.push(status));
    await expect.poll(held).toBe(2);
    await board.locator("#upload-close").click();
    await expect.poll(() => answers).toEqual([200, 0]);
    await gate.evaluate((gate) => gate.open());
    await program.quit();
    const session = readFileSync(join(program.folders.userData, "classroom-session.json"), "utf8");
    expect(session.match(/\bPngBase64/g)).toHaveLength(1);
  },
);

onNetwork("what phones send while people are asked about a page or a lesson doesn't go with it", async () => {
  async function open(program: Program) {
    const board = await program.board();
    const link = linkOf(await bridgeOf(board).uploadStart(uploadCopy()));
    const send = (body: string) =>
      statusOf(link, { method: "POST", headers: { "Content-Type": "text/plain" }, body });
    return {
      board,
      hands: await useHands(board),
      send,
      async sendBefore(answer: string): Promise<void> {
        const choice = board.locator(`[data-choice=${answer}]`);
        await choice.waitFor();
        const late = send("Late");
        const moment = board.evaluate(() => new Promise((resolve) => setTimeout(resolve, 300)));
        expect(await Promise.race([late, moment])).toBe(undefined);
        await choice.click();
        expect(await late).toBe(200);
      },
      seen: (...color: number[]) => expect.poll(() => painted(board, color)).toBeGreaterThan(50),
    };
  }

  const first = await startWith({});
  const yesterday = await open(first);
  await yesterday.hands.press("newPage");
  await yesterday.hands.press("pagePreview");
  await yesterday.board.locator(".page-delete").last().click();
  await yesterday.sendBefore("ok");
  await yesterday.seen(0xff, 0xff, 0xff);
  await yesterday.hands.press("newPage");
  await yesterday.hands.exit();
  await first.exited;

  const second = await first.startAgain();
  const today = await open(second);
  // What waits for a frame has it at once.
  await today.board.evaluate(() => {
    const { port1, port2 } = new MessageChannel();
    const waiting: FrameRequestCallback[] = [];
    port1.onmessage = () => {
      for (const paint of waiting.splice(0)) paint(performance.now());
    };
    window.requestAnimationFrame = (paint) => {
      port2.postMessage(0);
      return waiting.push(paint);
    };
  });
  expect(await today.send("Today")).toBe(200);
  await today.hands.answer(0);
  await today.sendBefore("discard");
  await today.seen(0xff, 0xff, 0xff);

  const slides = join(second.folders.documents, "slides.pdf");
  writeFileSync(slides, await photoSlides());
  second.choose(slides);
  await today.hands.press("menu");
  await today.hands.press("open");
  await today.board.locator("[data-choice=replace]").click();
  await today.sendBefore("discard");
  // Only on slides texts are dark.
  await today.seen(0x21, 0x21, 0x21);
});

onNetwork("photos leave the tool in a hand that draws, and are selected for one that rests", async () => {
  const board = await (await startWith({})).board();
  const hands = await useHands(board);
  const clock = await stopClock(board);
  const api = bridgeOf(board);
  const link = linkOf(await api.uploadStart(uploadCopy()));
  let photos = 0;

  async function sendPhoto(): Promise<void> {
    const request = {
      method: "POST",
      headers: { "Content-Type": "image/png" },
      body: new Blob([Uint8Array.from(blackPng(20, 20))]),
    };
    expect(await statusOf(link, request)).toBe(200);
    photos++;
    await expect.poll(() => painted(board, [0, 0, 0])).toBeGreaterThan(photos * 350);
    await board.evaluate(() => new Promise(requestAnimationFrame));
  }
  /** A photo arrives in the middle of the line and another right after it. */
  async function drag(y: number): Promise<void> {
    await board.mouse.move(100, y);
    await board.mouse.down();
    await board.mouse.move(200, y, { steps: 10 });
    await sendPhoto();
    await board.mouse.move(300, y + 40, { steps: 10 });
    await board.mouse.up();
    await sendPhoto();
  }

  const drawn = async (y: number) =>
    (await hands.inked()).filter(([px, py]) => px > 220 && py > y && py < y + 50).length;

  await drag(100);
  await drag(200);
  expect(Math.min(await drawn(100), await drawn(200))).toBeGreaterThan(50);
  await hands.press("more");
  await hands.press("shapes");
  await board.locator("#shape-picker [data-kind]").first().click();
  await drag(300);
  expect(await drawn(300)).toBeGreaterThan(50);

  const menu = board.locator("#selection-menu");
  await hands.press("pen");
  await sendPhoto();
  expect(await menu.isVisible()).toBe(false);
  await clock.pass(5000);
  await hands.press("more");
  await hands.press("subBoard");
  await hands.mouse([900, 500], [1000, 520]);
  await sendPhoto();
  expect(await menu.isVisible()).toBe(false);
  await clock.pass(5000);
  await sendPhoto();
  await sendPhoto();
  expect(await menu.isVisible()).toBe(true);
});

onNetwork(
  "a signature that was taken stays, though the collection ends before the board shows it",
  async () => {
    const { page, press } = await startMeeting([], configured({ ShareMode: "lan" }));
    await press("sign");
    const link = await scan(page.locator("#sign-qr-code"));
    const begins = page.waitForEvent("console", (message) => message.text() === "busy");
    const busy = page.evaluate(() => {
      console.log("busy");
      const end = performance.now() + 1000;
      while (performance.now() < end);
      document.getElementById("sign-close")!.click();
    });
    const points = [40, 80, 120].map((x) => ({ x, y: x / 2 }));
    const body = JSON.stringify({ clientId: "phone-one", strokes: [{ points }] });
    const headers = { "Content-Type": "application/json" };
    await begins;
    expect(await statusOf(link, { method: "POST", headers, body })).toBe(200);
    await busy;
    await page.locator("#sign-toast").waitFor();
    expect(await page.locator("#sign-qr").isVisible()).toBe(false);
  },
);

test("a share through the relay can be given up, and one that fails leaves no card of the share before", async () => {
  const relay = await startRelay();
  onTestFinished(relay.close);
  const board = await (await startWith({ ShareMode: "cloud", CloudShareBaseUrl: relay.url })).board();
  const hands = await useHands(board);
  relay.trouble["POST /share"] = "stall";
  await hands.press("share");
  await expect.poll(() => relay.heard).toContain("POST /share");
  await hands.press("share");
  await board.locator("#share-wait button").click();

  relay.trouble["POST /share"] = undefined;
  await shareAgain(board, () => hands.press("share"));
  expect(await statusOf(await scan(board.locator("#share-qr-code")))).toBe(200);
  expect(relay.count("POST /share")).toBe(2);
  expect(relay.files[0]?.name).toMatch(/^\d{8}-\d{4}\.pdf$/);

  relay.trouble["GET /"] = "drop";
  await hands.press("share");
  expect(await prompt(board)).toBe(text("message.share_server_unreachable"));
  expect(await board.locator("#share-qr, #share-wait").filter({ visible: true }).count()).toBe(0);
});

onNetwork("a meeting is shared; its end reaches viewers and relay past a silent phone", async () => {
  const relay = await startRelay();
  onTestFinished(relay.close);
  const meeting = await startMeeting([{ position: 5 }], configured({ CloudShareBaseUrl: relay.url }));
  const { program, page: board } = meeting;
  await meeting.press("share");
  expect(await prompt(board)).toBe(text("message.export_no_content"));
  await board.keyboard.press("Escape");
  // The button rests until the host has answered that the notice is gone; who asks after that is answered after it.
  await board.evaluate(() => window.api?.loadConfig());

  await meeting.write(0, [0.2, 0.5], [0.4, 0.5]);
  await expect.poll(async () => (await meeting.ink()).area).toBeGreaterThan(0);
  relay.trouble["POST /share"] = "stall";
  await meeting.press("share");
  await expect.poll(() => relay.heard).toContain("POST /share");
  await board.keyboard.press("Escape");
  relay.trouble["POST /share"] = undefined;
  await shareAgain(board, () => meeting.press("share"));
  expect(await statusOf(await scan(board.locator("#share-qr-code")))).toBe(200);

  const startLive = async (mode: "lan" | "cloud") =>
    linkOf(
      await board.evaluate(([mode, copy]) => window.api?.liveStart(mode, "en", copy), [
        mode,
        viewerCopy(),
      ] as const),
    );
  const viewer = await phones.open(await startLive("cloud"));
  await expect.poll(() => viewer.text("status")).toBe(viewerCopy().connected);
  const link = await startLive("lan");
  await expect.poll(() => viewer.shows("ended")).toBe(true);

  linkOf(await board.evaluate((copy) => window.api?.signStart("cloud", "en", copy), signPageCopy()));
  const listener = await watch(link);
  await connectTo(link);
  await board.evaluate(() => window.api?.quit());
  await listener.over;
  await expect.poll(() => relay.sessions.size).toBe(0);
  expect(await program.exited).toBe(0);
  expect(listener.events).toEqual(["reset", "ended"]);
});
