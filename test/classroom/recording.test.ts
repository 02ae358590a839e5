import { execFileSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { text } from "../../src/renderer/src/language.ts";
import { useHands } from "../support/hands.ts";
import { startProgram } from "../support/program.ts";

/** Encoding is the first to starve on a busy machine. */
const slowly = { timeout: 30_000 };

test("recordings grow while they run and play afterwards, also after a full disk, a lost microphone and an exit", async () => {
  const program = await startProgram({
    display: { width: 960, height: 540 },
    args: ["--use-fake-device-for-media-stream"],
  });
  const hands = await useHands(await program.board());
  const { page } = hands;
  const folder = join(program.folders.desktop, "UserFile");
  const known = new Set<string>();

  async function toggle(): Promise<void> {
    await hands.press("more");
    await hands.press("record");
  }
  /** Twice, by more than a header. */
  async function expectGrowing(file: string): Promise<void> {
    for (const y of [200, 300]) {
      const { size } = statSync(file);
      await hands.pen([200, y], [600, y]);
      await expect.poll(() => statSync(file).size, slowly).toBeGreaterThan(size + 2000);
    }
  }
  async function record(): Promise<string> {
    await toggle();
    const fresh = () => (existsSync(folder) ? readdirSync(folder) : []).find((name) => !known.has(name));
    await expect.poll(fresh).toBeDefined();
    const file = join(folder, fresh()!);
    known.add(fresh()!);
    await expectGrowing(file);
    return file;
  }
  const message = () => page.locator("#prompt-backdrop :is(h2, p)").allInnerTexts();
  const expectMessage = (title: "message.record_complete" | "message.record_fail", file: string) =>
    expect.poll(message, slowly).toEqual([text(title), text("message.record_complete_path", file)]);

  /** The picture's width, and how many seconds lie before its end. */
  const play = (file: string) =>
    page.evaluate(async (base64) => {
      const video = document.createElement("video");
      const next = (event: string) =>
        new Promise((resolve, reject) => {
          video.addEventListener(event, resolve);
          video.onerror = () => reject(new Error(video.error?.message));
        });
      video.src = URL.createObjectURL(await (await fetch(`data:;base64,${base64}`)).blob());
      await next("loadeddata");
      return { width: video.videoWidth, seconds: video.duration };
    }, readFileSync(file).toString("base64"));

  const microphones = await page.evaluateHandle(() => {
    const { mediaDevices } = navigator;
    const ask = mediaDevices.getUserMedia.bind(mediaDevices);
    const tracks: MediaStreamTrack[] = [];
    mediaDevices.getUserMedia = async (wish) => {
      const stream = await ask(wish);
      tracks.push(...stream.getTracks());
      return stream;
    };
    return tracks;
  });
  const listening = () =>
    microphones.evaluate((all) => all.filter((one) => one.readyState === "live").length);

  const began = performance.now();
  const first = await record();
  expect(await listening()).toBe(1);
  expect(await page.evaluate(() => innerHeight)).toBe(540);
  const indicator = await program.page(/^data:text\/html;charset/);
  const clock = async () => Number((await indicator.locator("#time").innerText()).slice(3));
  await expect.poll(clock).toBeGreaterThanOrEqual(5);
  const least = await clock();
  expect(await page.locator("[data-command=record]").getAttribute("class")).toContain("selected");
  await toggle();
  await expectMessage("message.record_complete", first);
  const most = (performance.now() - began) / 1000;
  expect(await listening()).toBe(0);
  await hands.answer(0);
  const { width, seconds } = await play(first);
  expect(width).toBe(960);
  expect(seconds).toBeGreaterThan(least - 1.5);
  expect(seconds).toBeLessThan(most);

  if (process.platform === "linux") {
    const limitFiles = (bytes: number | "unlimited") =>
      execFileSync("prlimit", [`--pid=${program.host.pid}`, `--fsize=${bytes}:`]);
    const second = await record();
    await expect.poll(clock).toBeGreaterThanOrEqual(3);
    limitFiles(statSync(second).size + 100);
    await expectMessage("message.record_fail", second);
    limitFiles("unlimited");
    await hands.answer(0);
    expect((await play(second)).seconds).toBeGreaterThan(0.5);
  }

  const last = await record();
  // Without its permission the microphone ends as one does that is unplugged.
  const browser = await page.context().browser()!.newBrowserCDPSession();
  await browser.send("Browser.setPermission", { permission: { name: "microphone" }, setting: "denied" });
  await expect.poll(listening).toBe(0);
  await expectGrowing(last);
  await expectGrowing(last);
  await hands.exit();
  await expectMessage("message.record_complete", last);
  expect((await play(last)).seconds).toBeGreaterThan(0.5);
  await hands.answer(0);
  expect(await program.exited).toBe(0);
  expect(program.output()).not.toContain("[recording]");
}, 180_000);
