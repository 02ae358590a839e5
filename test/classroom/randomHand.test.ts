import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { uploadCopy } from "../../src/renderer/src/phones/pageCopies.ts";
import { bridgeOf, chatOptions } from "../ai/aiProgram.ts";
import { startChatSites } from "../ai/chatSites.ts";
import { startWithBoards } from "../boards/program.ts";
import { blackPng, statusOf } from "../phones/wire.ts";
import { useHands } from "../support/hands.ts";
import type { Program } from "../support/program.ts";
import { useRandomHand } from "../support/randomHand.ts";
import { slideDeck } from "../support/slides.ts";

const display = { width: 1280, height: 720 };

/** The pages of the board as "Save" writes them, but for the last digits of their numbers. */
async function saved(program: Program): Promise<unknown> {
  const board = await program.board();
  const file = join(program.folders.documents, `${crypto.randomUUID()}.quillet`);
  const asked = program.questions.length;
  program.choose(file);
  // A PDF that the hand asked for may still be in the making, and its message may lie over the menu.
  async function written() {
    if (existsSync(file)) return true;
    await board.keyboard.press("Escape");
    if (program.questions.length === asked) await board.locator("[data-command=save]").dispatchEvent("click");
    return false;
  }
  await expect.poll(written, { timeout: 90_000, interval: 500 }).toBe(true);
  return JSON.parse(readFileSync(file, "utf8"), (_key, value) =>
    typeof value === "number" ? Math.fround(value) : value,
  );
}

test("whatever a hand does, nothing fails or sticks, the program ends and the work comes back", {
  timeout: process.env.HAND_STEPS ? 0 : 300_000,
}, async () => {
  const sites = await startChatSites();
  onTestFinished(sites.close);
  const { program, boards } = await startWithBoards(
    [
      { path: "/dev/hidraw1", position: 1 },
      { path: "/dev/hidraw2", position: 2 },
    ],
    chatOptions(sites, {
      online: false,
      display,
      args: ["--use-fake-device-for-media-stream"],
    }),
  );
  const board = await program.board();
  const api = bridgeOf(board);
  // While it records, Chromium without a display would take a strip of the page for a bar of its own.
  const emulation = await board.context().newCDPSession(board);
  await emulation.send("Emulation.setDeviceMetricsOverride", {
    ...display,
    deviceScaleFactor: 0,
    mobile: false,
  });
  const slides = join(program.folders.documents, "slides.pdf");
  writeFileSync(slides, await slideDeck(3));

  /** A computer without a network makes no link. */
  const sendFromPhone = (type: string, body: string | Buffer) => async () => {
    const link = await api.uploadStart(uploadCopy());
    const request = {
      method: "POST",
      headers: { "Content-Type": type },
      body: new Blob([Buffer.from(body)]),
    };
    if (link.ok) await statusOf(link.url, request);
  };

  const hand = await useRandomHand(program, {
    pages: /classroom\.html/,
    avoid: "[data-command=exit]",
    waysOut:
      "body:has(#toolbar[inert]) #bloom-left, .qr-card button, #share-wait button, #sub-board [data-action=close]",
    files: [slides],
    events: {
      "a phone's picture": sendFromPhone("image/png", blackPng(200, 150)),
      "a phone's text": sendFromPhone("text/plain", "Question 3 is hard"),
    },
    boards: { count: 2, controls: boards },
  });
  await hand.play(150);
  await hand.leaveTo("[data-command=menu]");

  const work = await saved(program);
  await hand.quit();

  const again = await program.startAgain();
  await (await useHands(await again.board())).answer(0);
  await expect.poll(() => saved(again), { timeout: 60_000 }).toEqual(work);
});
