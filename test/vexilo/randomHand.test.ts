// With VEXILO_HID_SIM=1 in the environment the hand has the tool's simulator instead of two frames below the link.

import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { calNTargets, TOUR } from "../../src/renderer/vexilo/calibration/targets.ts";
import type { LanguageCode } from "../../src/shared/languages.ts";
import { firmwareImage } from "../boards/firmware.ts";
import type { Manner } from "../boards/simulatedBoard.ts";
import { useRandomHand } from "../support/randomHand.ts";
import { startTool } from "./tool.ts";

const withFrames = process.env.VEXILO_HID_SIM !== "1";
const languages: LanguageCode[] = ["ar", "zh", "de", "en"];

/** The hand's own presses are too short for a calibration point, and none of its places would do. */
async function holdStill(page: Page): Promise<void> {
  const { width, height, mode, step } = await page.locator(".stage").evaluate((stage) => ({
    ...{ width: stage.clientWidth, height: stage.clientHeight },
    ...{ mode: stage.dataset.mode, step: Number(stage.dataset.step ?? 0) },
  }));
  const count = mode === "9" ? 9 : 4;
  const { x, y } = calNTargets(count, false, { width, height })[TOUR[count][step]!]!;
  await page.mouse.move(x, y);
  await page.mouse.down();
  await wait(1200);
  await page.mouse.up();
}

test("a random hand breaks nothing in the tool, while frames come and go", async () => {
  const tool = await startTool({
    language: "en",
    display: { width: 1366, height: 768 },
    ...(withFrames && { frames: [{}, { descriptor: "Second" }] }),
  });
  const { program, frames } = tool;
  const files = Object.entries({
    "sound.bin": firmwareImage().file,
    "junk.bin": "junk",
    "junk.ini": "[",
  }).map(([name, content]) => {
    writeFileSync(join(program.folders.documents, name), content);
    return join(program.folders.documents, name);
  });
  let turns = 0;

  const behave = (manner: Manner) => Promise.all([0, 1].map((frame) => frames.behave(frame, manner)));

  async function pull(frame: number): Promise<void> {
    await frames.unplug(frame);
    await wait(300);
    await frames.plug(frame);
  }

  /** Opens a screen where the page is free, and takes its points up to the question. */
  async function calibrate(front: Page): Promise<void> {
    const isFree = front === tool.page && (await front.locator(".layer, #cal-go:disabled").count()) === 0;
    if (isFree) await front.locator("#cal-go").dispatchEvent("click");
    else if (!front.url().includes("calib-overlay")) return;
    const screen = await tool.calibPage();
    await screen.locator(".stage").waitFor();
    for (let point = 0; point < 9 && (await screen.locator(".layer").count()) === 0; point++) {
      await holdStill(screen);
      if ((await screen.locator("[data-step]").count()) === 0) return;
    }
  }

  const hand = await useRandomHand(program, {
    pages: /vexilo\/(index|draw|calib-overlay)\.html/,
    // Left to itself the hand would spend half its time in the long lists of keys.
    avoid: "#btn-close, .pick-list tr:nth-child(n + 4), .hk-slot:nth-of-type(n + 3)",
    waysOut: ".dlg-devices .primary, #cal-no",
    keys: [..."QDFSGHZXP"].map((letter) => `Alt+Key${letter}`).concat("Control+Shift+KeyE", "KeyC", "KeyX"),
    files,
    events: {
      calibrate,
      "change the language": () => tool.setLanguage(languages[turns++ % languages.length]!),
      ...(withFrames && {
        "pull both frames": () => Promise.all([pull(0), pull(1)]),
        "both frames fall silent for a while": async () => {
          await behave("silent");
          // The program may have ended by then.
          setTimeout(() => behave("answer").catch(() => {}), 3000);
        },
        "a key and a printed line": () => Promise.all([frames.touchKey(0, 1, 1), frames.print(0, "<b>line")]),
      }),
    },
  });
  await hand.play(80);
  await hand.leaveTo("#btn-about");
  await hand.quit();
  if (withFrames) expect(program.output()).toMatch(/frames at the exit: 0 open/);
});
